/*
 * Leads each command through its dialogue with the communication server, by walking down a table
 * of steps. begin() sets up the run, walkFrom() sends the request of the next step that is needed,
 * and take() turns the answer into stepDone() or stepRefused(), which walk on until end() reports
 * the result. The open server, the connected site and the log-on outlast a run, so the next
 * command skips what is already in place. A command that arrives during a run waits and cancels
 * the running one.
 */
#include "serverlink.h"

#include "domain/gaugetime.h"
#include "domain/protocol.h"
#include "domain/sitecommands.h"
#include "platform/system/error.h"
#include "shared/logging.h"
#include "texts/commclient/commands.h"

#include <algorithm>

namespace commclient {

namespace {
constexpr int Work = 0;             // in the table: send the command's own request
constexpr int CancelTime = 15;      // seconds
constexpr int MostLogOnsAgain = 2;  // for a session that has run out, and for another client's log-off

enum Refusal {
    Fails,    // the command fails, and goes on to hang up
    Passes,   // the command can do without the step
    Belated,  // this step is never refused: a refusal now is the late answer to an earlier one
};
}  // namespace

// One row of the table. isNeeded is asked only when the walk reaches the row, so it sees what
// earlier steps have changed; the order of the rows is therefore the order of the dialogue.
struct ServerLink::Step {
    bool (ServerLink::*isNeeded)() const;
    int request;
    int flags;
    int answer;
    Refusal refusal;
    int seconds;  // of silence, after which the server is given up
    TextEntry activity;
};

// clang-format off
const ServerLink::Step ServerLink::road[] = {
    {&ServerLink::mustOpen,        CMD_OPEN_SERVER, SendImmediateStarting, RSP_PORT_OPENED, Belated,  60, Text::Opening},
    {&ServerLink::isNewlyOpen,     CMD_DETLOG_ON,   SendImmediate,         RSP_OK,          Passes,   60, Text::Opening},
    {&ServerLink::isNewBatch,      CMD_BATCH_MODE,  SendImmediate,         RSP_OK,          Belated,  60, Text::Opening},
    {&ServerLink::mustLogOffFirst, CMD_LOGOFF,      MessageSocket::Queued, RSP_OK,          Passes,   15, Text::Disconnecting},
    {&ServerLink::mustMakeRoom,    CMD_HANGUP,      SendImmediate,         RSP_OK,          Belated,  60, Text::Disconnecting},
    {&ServerLink::mustConnect,     CMD_CONNECT,     SendImmediate,         RSP_CONNECTED,   Fails,   300, Text::Connecting},
    {&ServerLink::mustLogOn,       CMD_LOGON,       SendQueued,            RSP_LOGGED_ON,   Fails,   300, Text::LoggingOn},
    {&ServerLink::isNewlyLoggedOn, CMD_DETLOG_ON,   SendImmediate,         RSP_OK,          Passes,   60, Text::LoggingOn},
    {&ServerLink::goesOn,          Work,            SendQueued,            RSP_COMPLETED,   Fails,   600, Text::Working},
    {&ServerLink::mustLogOff,      CMD_LOGOFF,      MessageSocket::Queued, RSP_OK,          Passes,   15, Text::Disconnecting},
    {&ServerLink::mustHangUp,      CMD_HANGUP,      SendImmediate,         RSP_OK,          Belated,  60, Text::Disconnecting},
    {&ServerLink::mustClose,       CMD_CLOSE,       SendImmediate,         RSP_PORT_CLOSED, Belated,  60, Text::Disconnecting},
};
// clang-format on

bool ServerLink::goesOn() const {
    // Once this turns false, through a failure or a cancel, the steps towards the work drop out
    // and only those for leaving remain. Log-off and close have no job, so it is false for them
    // from the start.
    return m_run.job && !m_run.job->hasNothingToDo() && m_run.result.Status == TWComDLL::Success &&
           !m_run.cancelled;
}
bool ServerLink::mustOpen() const {
    return goesOn() && !m_open;
}
bool ServerLink::isNewlyOpen() const {
    // True only in the run that opened the server itself, so these settings are sent once per
    // opening.
    return m_open && m_run.opened;
}
bool ServerLink::isNewBatch() const {
    return isNewlyOpen() && !m_run.command.attended;
}
/// Whether the site must be hung up first. A link is kept for the same request, or the site's other device.
bool ServerLink::mustMakeRoom() const {
    if (!goesOn()) return false;
    // A second try hangs up even if no site is known here, as the server may hold a link we don't
    // know of.
    if (m_run.secondTry || !m_site) return m_run.secondTry;
    ConnectRequest wanted = m_run.job->request();
    if (wanted.connectionKey() != m_site->connectionKey()) return true;
    // Evens out ConnectWho before comparing, so that a request differing only there keeps the
    // link.
    wanted.ConnectWho = m_site->ConnectWho;
    return wanted.toRecord() != m_site->toRecord();
}
bool ServerLink::mustLogOffFirst() const {
    return m_loggedOn && mustMakeRoom();
}
bool ServerLink::mustConnect() const {
    // For the site's other device this connects again without a hang-up before it.
    return goesOn() && (!m_site || m_site->ConnectWho != m_run.job->request().ConnectWho);
}
/// The terminal needs no log-on: the operator does that by hand, and may need it because ours fails.
bool ServerLink::mustLogOn() const {
    return goesOn() && !m_loggedOn && m_run.command.code != CMD_OPEN_TERMINAL;
}
bool ServerLink::isNewlyLoggedOn() const {
    return goesOn() && m_run.loggedOn;
}
bool ServerLink::mustLogOff() const {
    // After a failure or a cancel the log-off is left out, and the hang-up alone ends the session.
    return m_loggedOn && mustHangUp() && m_run.result.Status == TWComDLL::Success && !m_run.cancelled;
}
bool ServerLink::mustHangUp() const {
    if (!m_site) return false;
    if (m_run.command.code == CMD_LOGOFF || m_run.command.code == CMD_CLOSE) return true;
    // A successful command leaves the site connected for the next one, except CMD_ATG_POLL. A job
    // with nothing to do leaves an existing link alone.
    return m_run.job && !m_run.job->hasNothingToDo() && (!goesOn() || m_run.command.code == CMD_ATG_POLL);
}
bool ServerLink::mustClose() const {
    return m_open && m_run.command.code == CMD_CLOSE;
}

ServerLink::ServerLink(int second) : m_second(second), m_channel(SocketName::Server) {
    connect(&m_channel, &Channel::received, this, &ServerLink::take);
    connect(&m_channel, &Channel::silent, this, &ServerLink::stepUnanswered);
    connect(&m_channel, &Channel::lost, this, &ServerLink::serverLost);
    m_idle.setSingleShot(true);
    connect(&m_idle, &QTimer::timeout, this, &ServerLink::leaveIdleSite);
}

ServerLink::~ServerLink() {
    // Nobody is left to wait for the answer.
    if (m_open) m_channel.send(protocolMessage(CMD_CLOSE), SendImmediate);
}

void ServerLink::start(const Command &command) {
    m_waiting.push_back(command);
    // The new command stays queued; end() begins it once the cancelled run is over.
    if (isBusy()) return cancel();
    beginNext();
}

void ServerLink::cancel() {
    // A run that has failed, is already cancelled or only leaves has nothing to cancel.
    if (!isBusy() || !goesOn()) return;
    m_run.cancelled = true;
    emit progressed(text(Text::Cancelling));
    m_channel.await(CancelTime * m_second);
    // Only connecting, logging on and the work itself are cancelled at the server; other steps
    // just finish, and the walk then skips the rest. The count lets take() tell the OK to this
    // cancel from the OK that a following hang-up waits for.
    if (m_step->refusal == Fails && m_channel.send(protocolMessage(CMD_CANCEL), SendImmediate))
        ++m_cancelsUnanswered;
}

/// Starts the time-out for leaving an idle site: the server reaches no other meanwhile, and hangs up only
/// dialled links by itself. A time-out of 0 or none counts as one minute.
void ServerLink::watchIdleSite() {
    m_idle.stop();
    if (!m_site || isBusy() || m_terminalOpen) return;
    // A time-out of 30 gives 30 minutes, and 120 is cut to 99.
    const int minutes = std::clamp(m_site->InActiveTimeout.toInt(), 1, 99);
    m_idle.start(minutes * 60 * m_second);
}

void ServerLink::leaveIdleSite() {
    // Reuses the last command for its socket name and logging database. Being unasked, this
    // log-off reports no result to the caller.
    Command command = m_run.command;
    command.code = CMD_LOGOFF;
    begin({.command = command, .unasked = true});
}

void ServerLink::beginNext() {
    const Command command = m_waiting.front();
    m_waiting.pop_front();
    begin({command});
}

void ServerLink::begin(const Run &run) {
    m_idle.stop();
    // Replaces the whole run, so flags and counters of the previous one can't carry over.
    m_run = run;
    const Command &command = m_run.command;
    // The result counts as a success until fail() changes it.
    m_run.result = command.endedWith(TWComDLL::Success);
    m_channel.use(command);
    if (command.code == CMD_CLOSE && !m_open)
        LogError(0, text(Text::NeverLoaded), "R", command.logDatabase, "Conduit/TWComDLL/StartComLink");
    try {
        if (siteCommand(command.code)) {
            const Site &site = m_run.job.emplace(command).site();
            m_run.result.systype = site.request.Systype;
            m_run.result.bUpdateCards = site.updatesCardsAfterPoll && command.code != CMD_ATG_POLL;
        } else if (command.code != CMD_LOGOFF && command.code != CMD_CLOSE) {
            throw Error(ERR_UNKNOWN_COMMAND, text(Text::UnknownCommand));
        }
    } catch (const Error &error) {
        // A database that others hold locked may be free at the next try, so this isn't critical.
        const bool passes =
            error.number() == ErrorNumber::Locked || error.number() == ErrorNumber::OpenedExclusively;
        fail({passes ? TWComDLL::NonCritical : TWComDLL::Critical, error.number(), error.text()});
    }
    // Walks on even after a failure, because the walk reaches end(), which reports the result and
    // begins the next command.
    walkFrom(road);
}

void ServerLink::walkFrom(const Step *step) {
    while (step != std::end(road) && !(this->*step->isNeeded)()) ++step;
    if (step == std::end(road)) return end();
    // Must be set before the sending, since request() reads it.
    m_step = step;
    emit progressed(text(step->activity));
    if (!m_channel.send(request(), step->flags)) return giveUpServer(m_channel.lastFailure());
    awaitAnswer();
}

void ServerLink::awaitAnswer() {
    // The server may stay silent while it waits for the gauge, so its longest command is added to
    // the step's own limit.
    const bool gaugeSpeaks =
        m_run.command.code == CMD_ATG_POLL && (m_step->request == CMD_LOGON || m_step->request == Work);
    m_channel.await((m_step->seconds + (gaugeSpeaks ? LongestGaugeCommand : 0)) * m_second);
}

QString ServerLink::request() const {
    switch (m_step->request) {
        case CMD_OPEN_SERVER:
            return protocolMessage(CMD_OPEN_SERVER, "Tarnwell");
        case CMD_DETLOG_ON:
            // One row of the table serves both settings: the caller's property decides whether
            // detailed logging goes on or off.
            return protocolMessage(m_run.command.detailLog ? CMD_DETLOG_ON : CMD_DETLOG_OFF);
        case CMD_CONNECT:
            return protocolMessage(CMD_CONNECT, m_run.job->request().toRecord());
        case Work:
            return m_run.job->message();
        default:
            return protocolMessage(m_step->request);
    }
}

void ServerLink::end() {
    m_step = nullptr;
    m_channel.await(0);
    setWorking(false);
    Result result = m_run.result;
    // A cancel that came too late to stop the work doesn't hide its result.
    if (m_run.cancelled && !m_run.done) {
        result = m_run.command.endedWith(TWComDLL::Cancelled);
        result.systype = m_run.result.systype;
    }
    if (m_run.job) m_run.job->clearAway();
    watchIdleSite();
    if (!m_run.unasked) emit ended(result);
    // A receiver of ended() may already have started another command.
    if (!isBusy() && !m_waiting.empty()) beginNext();
}

void ServerLink::take(int code, const QString &field, const QString &detail) {
    // The first OKs after a cancel belong to it, and must not complete the step under way.
    if (code == RSP_OK && m_cancelsUnanswered > 0) {
        --m_cancelsUnanswered;
        return;
    }
    if (code == MSG_TERMINAL_CLOSED) return setTerminalOpen(false);
    if (code == MSG_SERVER_DISCONNECTED || code == MSG_INACTIVE_TIMEOUT) return setSite({});
    if (code == MSG_SERVER_CLOSED || (code == RSP_ERR && field.toInt() == ERR_SERVER_ENDING)) {
        // The server may be closing just as we ask it to open. The run then waits for it to
        // vanish, and serverLost() walks from the top to start another, instead of failing.
        m_run.awaitsSuccessor = isBusy() && m_step->request == CMD_OPEN_SERVER;
        if (!m_run.awaitsSuccessor) serverLost();
        return;
    }
    if (!isBusy()) return;

    // An opened terminal answers with RSP_OK, other work with RSP_COMPLETED.
    const bool opensTerminal = m_step->request == Work && m_run.command.code == CMD_OPEN_TERMINAL;
    if (code == (opensTerminal ? RSP_OK : m_step->answer)) return stepDone();
    if (code == RSP_ERR || code == RSP_BUSY)
        return stepRefused(code == RSP_BUSY ? code : field.toInt(), detail);
    if (code == RSP_STARTED) setWorking(true);
    // Doesn't renew the time-out, so progress messages can't stretch the 15 seconds a cancel has.
    if (m_run.cancelled) return;
    if (code == RSP_DIALING) emit progressed(text(Text::Dialing));
    if (code == RSP_IN_PROGRESS) emit progressed(text(Text::Records).arg(++m_run.records));
    // Each sign of life starts the wait anew: the seconds in the table limit silence, not the
    // length of a step.
    awaitAnswer();
}

void ServerLink::stepDone() {
    switch (m_step->request) {
        case CMD_OPEN_SERVER:
            m_run.opened = true;
            setOpen(true);
            break;
        case CMD_CONNECT:
            setSite(m_run.job->request());
            break;
        case CMD_LOGON:
            // If the site was lost meanwhile, a late confirmation doesn't count as a log-on.
            m_loggedOn = m_run.loggedOn = bool(m_site);
            break;
        case Work:
            complete();
            break;
        case CMD_HANGUP:
            setSite({});
            break;
        case CMD_CLOSE:
            setOpen(false);
            break;
    }
    walkFrom(m_step + 1);
}

/// Finished work counts as a success, even if a cancel was already on its way.
void ServerLink::complete() {
    m_run.done = true;
    setWorking(false);
    if (m_run.command.code == CMD_OPEN_TERMINAL) return setTerminalOpen(true);
    try {
        m_run.job->complete();
        m_run.result.NeedLogIn = true;
    } catch (const Error &error) {
        // The work was done at the site but couldn't be finished here; the failure makes the walk
        // hang up.
        fail({TWComDLL::Critical, error.number(), error.text()});
    }
}

void ServerLink::stepRefused(int number, const QString &detail) {
    // Keeps waiting for this step's own answer, with its time-out still running.
    if (m_step->refusal == Belated) return;
    if (m_step->refusal == Passes) return walkFrom(m_step + 1);

    // Only the clearing was refused: what has come is stored and confirmed.
    if (number == ERR_NETWORK_TRANSACTIONS && m_step->request == Work) {
        // note() gives the reason but leaves the status a success.
        note(serverFailure(number));
        return stepDone();
    }

    const bool connects = m_step->request == CMD_CONNECT;
    // The server may still hold a link for a program of our name that was killed.
    const bool isInTheWay = number == RSP_BUSY || number == ERR_OTHER_SITE || number == ERR_OTHER_LINE;
    if (connects && isInTheWay && !std::exchange(m_run.secondTry, true)) {
        // The second try happens once per run. It hangs up and connects again; clearing opened
        // keeps the settings after opening from being sent twice.
        m_run.opened = false;
        return walkFrom(road);
    }

    // The controller has ended the session, or another client of the site has logged off.
    if (number == ERR_NOT_LOGGED_ON && std::exchange(m_loggedOn, false) &&
        ++m_run.logOnsAgain <= MostLogOnsAgain) {
        // Walks from the top, which logs on again and repeats the request. Two such rounds are
        // allowed; the third refusal counts as a failure.
        m_run.opened = false;
        return walkFrom(road);
    }

    if (!connects && !m_site) number = ERR_LINK_LOST;                 // the real cause of the device's error
    if (connects && number == ERR_INTERNAL) number = ERR_CONNECTION;  // a failed TCP connect comes as this
    if (number == ERR_ABORTED) m_run.cancelled = true;                // perhaps in the server's own window
    if (number == RSP_BUSY) {
        // A busy answer to the connect shows the device as busy until end() takes that back.
        setWorking(connects);
        fail({TWComDLL::NonCritical, number, text(Text::ServerBusy) + m_run.command.siteId});
    } else if (!m_run.cancelled) {
        Failure failure = serverFailure(number);
        if (!detail.isEmpty()) failure.reason = failure.reason.arg(detail, m_run.command.siteId);
        fail(failure);
    }
    m_run.result.LinkTaken = (connects && isInTheWay) || number == ERR_TERMINAL_OPEN;
    m_run.result.NeedLogIn = m_step->request == Work && m_run.command.code == CMD_ATG_POLL;
    walkFrom(m_step + 1);
}

void ServerLink::stepUnanswered() {
    // Other silent steps give up the server, but here the link can still be used.
    if (m_step->request == CMD_LOGOFF)
        return walkFrom(m_step + 1);  // the hang-up that follows ends the session anyway
    giveUpServer({TWComDLL::NonCritical, MessageSocket::TimedOut, text(Text::ServerSilent)});
}

void ServerLink::serverLost() {
    if (!std::exchange(m_run.awaitsSuccessor, false)) return giveUpServer(serverFailure(ERR_SERVER_ENDING));
    walkFrom(road);
}

/// Closing our socket tells a server that still lives to drop our work.
void ServerLink::giveUpServer(const Failure &failure) {
    // Work that is done keeps its success, even if the server vanishes while we hang up.
    if (isBusy() && goesOn() && !m_run.done) fail(failure);
    // Comes before end(), which may begin a waiting command: that one must find the server closed
    // and open it anew.
    setOpen(false);
    if (isBusy()) end();
}

void ServerLink::fail(const Failure &failure) {
    m_run.result.Status = failure.status;
    note(failure);
}

/// Tells the operator, in the result and in the caller's log.
void ServerLink::note(const Failure &failure) {
    m_run.result.Reason = failure.reason;
    m_channel.log(m_run.command.code, failure, m_run.command.siteId);
}

void ServerLink::setOpen(bool open) {
    if (!open) {
        // The site goes first, so the signals come in order: terminal closed, site disconnected,
        // server closed.
        setSite({});
        m_channel.close();
        // Cancels sent to the old server get no more answers; a leftover count would swallow an OK
        // of the next one.
        m_cancelsUnanswered = 0;
        m_run.awaitsSuccessor = false;
    }
    if (std::exchange(m_open, open) != open) emit serverOpen(open);
}

void ServerLink::setSite(const std::optional<ConnectRequest> &site) {
    // Terminal and log-on belong to the link, so neither survives a change of it.
    setTerminalOpen(false);
    m_loggedOn = false;
    // Compares only whether there is a site, so changing to its other device emits nothing.
    if (bool(std::exchange(m_site, site)) != bool(site)) emit siteConnected(bool(site));
    watchIdleSite();
}

void ServerLink::setTerminalOpen(bool open) {
    if (open) m_loggedOn = false;  // the operator may log off there
    if (std::exchange(m_terminalOpen, open) == open) return;
    watchIdleSite();
    emit terminalOpen(open);
}

void ServerLink::setWorking(bool working) {
    // Emits on changes only, so the caller gets busy and free in pairs.
    if (std::exchange(m_run.working, working) != working) emit deviceBusy(m_run.result.exeCmd, working);
}

}  // namespace commclient
