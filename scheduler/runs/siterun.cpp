/*
 * Takes an event through its sites as a loop of command and reply. ExecuteConduit() sends the
 * round's current command; the client's callback leads to receive(), where record() logs the
 * outcome and moves the round on, and a short alarm later goOn() sends what is next. Once the
 * round is done that is the close, whose reply leads to finish(), the imports and the end of the
 * run. Two flags, m_processing and m_closing, tell which reply is awaited; a reply that isn't
 * awaited is dropped.
 */
#include "commclient/twcomdll.h"
#include "run.h"
#include "shared/logging.h"
#include "siteround.h"

using namespace std::chrono_literals;

namespace scheduler {

namespace {
constexpr char OwnSocket[] = "Skt_KELTCom";
constexpr char NoCardFile[] = "CMD_UPDATE_CARD: File not created (KELT)";
const QString Close = protocolMessage(CMD_CLOSE);

// The letter 'C' in Options is looked at for polls only; for other kinds it has no effect here.
bool updatesCardsAfterPoll(const KELTEvent &event) {
    return event.kind() == Kind::Poll && event.Options.contains('C');
}

KELTConduit roundOf(const Job &job) {
    const KELTEvent &event = job.event;
    std::vector<KELTConduit::Stop> stops;
    // Both extras belong to polls. With 'C' in Options and UpdateCards off, only the sites with
    // wantsCardUpdate get a card update; with UpdateCards on, all of them do. For any other kind
    // both flags are false and a site gets just the event's own command.
    for (const Site &site : job.sites)
        stops.push_back({site.id,
                         updatesCardsAfterPoll(event) && (job.settings.UpdateCards || site.wantsCardUpdate),
                         event.kind() == Kind::Poll && event.PollATG && site.hasGauge});
    return {siteCommandOf(event.kind()), stops, event.Retries};
}

QString statusWord(int status) {
    if (status == TWComDLL::Success) return "PROC_SUCCESS";
    return status == TWComDLL::NonCritical ? "PROC_FAIL_NON_CRIT" : "PROC_FAIL_CRIT";
}

QString forSite(const QString &id) {
    return id.isEmpty() || id == "???" ? QString() : " for site: " + id;
}

/// Polls, backups and card updates: sends the round's commands one by one, keeps the poll log, and
/// imports what has come when the client has closed.
class SiteRun : public Run {
public:
    explicit SiteRun(const Setting &setting) : Run(setting, "ExecuteConduit"), m_round(roundOf(m_job)) {
        // The callback captures this run while the client belongs to Services, so the destructor
        // has to take it back. The reply is logged before step(), which means that replies dropped
        // later still show in the log.
        m_services.client.ComSvrExecutionStatus = [this](const TWComDLL::Result &reply) {
            logMessage(ClientOrigin, reply.exeCmd,
                       statusWord(reply.Status) + " received from Conduit.DLL, timer set to 100msec..." +
                           forSite(reply.SiteID));
            step([&] { receive(reply); });
        };
    }
    ~SiteRun() override { m_services.client.ComSvrExecutionStatus = nullptr; }

private:
    void begin() override;
    void interrupt() override;

    QString command() const { return protocolMessage(m_round.Command()); }
    void ExecuteConduit();
    void receive(const TWComDLL::Result &reply);
    void record(const TWComDLL::Result &reply);
    void goOn();
    void finish();
    void logSite(const QString &site, const QString &code, const QString &comment, bool passed = false);

    KELTConduit m_round;
    int m_waitsLeft = 10;       // of a minute each, while somebody else has the link
    bool m_awaitsLink = false;  // to send the same command again, which costs no retry
    // Set once in begin(); goOn() then passes over the card updates of a poll.
    bool m_cardFilesMissing = false;
    bool m_processing = false;  // the reply to a site's command is awaited
    bool m_closing = false;     // the reply to the close is awaited
};

void SiteRun::begin() {
    const bool onlyUpdates = m_event.kind() == Kind::UpdateCards;
    // The files are built before the first command goes out. If that fails, a pure card update
    // logs each site and ends without using the link, while a poll carries on. The failed build
    // has already failed the run, though, so such a poll imports its transactions only with 'P' in
    // Options.
    if (onlyUpdates || updatesCardsAfterPoll(m_event)) m_cardFilesMissing = !GenerateCardUpdateFiles();
    if (!onlyUpdates || !m_cardFilesMissing) return ExecuteConduit();
    for (const Site &site : m_job.sites) logSite(site.id, command(), NoCardFile);
    end();
}

void SiteRun::ExecuteConduit() {
    const QString code = command(), site = m_round.SiteID();
    // With an empty list of sites the round is done from the start, and the first command sent is
    // already the close.
    if (m_round.isDone())
        m_closing = true;
    else
        m_processing = true;
    TWComDLL &client = preparedClient();
    if (m_round.Command() == CMD_CARD_BACK) client.R410BankString = m_event.Options;
    logMessage(
        OwnOrigin, code,
        code + " sending to Conduit.DLL (calling StartComLink)" + forSite(site) + " [" + m_event.Name + "]");
    client.StartComLink(code, OwnSocket, site);
    logMessage(OwnOrigin, code, code + " sent to Conduit.DLL (returned from StartComLink)" + forSite(site));
}

void SiteRun::receive(const TWComDLL::Result &reply) {
    const bool isClosed = reply.exeCmd == Close;
    // A site command's reply is late when its command or its site isn't the round's current one,
    // for example an answer from the site before. A code that is no site command isn't caught here
    // and goes on to record(), which logs it as unexpected.
    const bool isLate = isSiteCommand(reply.exeCmd.toInt()) &&
                        (reply.exeCmd != command() || reply.SiteID != m_round.SiteID());
    const bool isAwaited = isClosed ? m_closing : m_processing;
    if (isLate || !isAwaited) return;

    if (isClosed) {
        m_closing = false;
    } else {
        m_processing = false;
        record(reply);
    }
    if (m_closing) return;  // interrupted: after() would replace the watchdog
    // The next command is sent from a step of its own, not from within the client's callback. The
    // reply is captured by value, since the reference may be gone by then.
    after(100ms, [this, reply, isClosed] {
        logMessage(ClientOrigin, reply.exeCmd,
                   "Timer kicked, " + statusWord(reply.Status) + " parsing response from Conduit.DLL" +
                       forSite(reply.SiteID));
        if (isClosed)
            finish();
        else
            goOn();
    });
}

void SiteRun::record(const TWComDLL::Result &reply) {
    // Read before advance(), which changes both: the log must name the command and site that the
    // reply is about.
    const QString code = command(), site = m_round.SiteID();
    // Extra means added to a poll: the card update or the gauge poll after it. In a gauge event
    // the gauge poll is the event's own command and not an extra.
    const bool isExtra = m_round.Command() != siteCommandOf(m_event.kind());
    const bool isExtraGauge = isExtra && m_round.Command() == CMD_ATG_POLL;
    // The waits are counted for the whole run, not for each site. The count goes from 10 to 0 over
    // ten replies with LinkTaken; the eleventh is judged by its status like any other. The &&
    // keeps replies without LinkTaken from using up a wait.
    m_awaitsLink = reply.LinkTaken && m_waitsLeft-- > 0;
    if (m_awaitsLink) return;

    if (reply.exeCmd != code) {
        logMessage(ClientOrigin, reply.exeCmd,
                   "Unexpected response from Conduit.DLL received:" + reply.exeCmd + " expected: " + code);
        logSite(site, code, reply.exeCmd + " failed critical, unknown response from Conduit.DLL (KELT)");
        m_round.advance(KELTConduit::Final);
        fail();
    } else if (reply.Status == TWComDLL::Success) {
        logSite(site, code, reply.Reason, true);
        m_round.advance(KELTConduit::Passed);
    } else if (reply.Status == TWComDLL::NonCritical) {
        // With 2 retries the event's command is tried three times: the first failure leaves 1, the
        // second 0, and the third gets false, is logged and fails the run. A card update gets
        // false at once. Failures that will be tried again aren't logged here, except those of an
        // extra gauge poll.
        const bool again = m_round.advance(KELTConduit::MayPass);
        if (isExtraGauge)
            logSite(site, code, code + " failed non-critical(KELT)");
        else if (!again)
            logSite(site, code, code + " failed non-critical, but exceded retry limit (KELT)");
        if (!again) fail();
    } else if (reply.Status == TWComDLL::Cancelled) {
        // Gives up this command only: the round goes on with what is left.
        m_round.advance(KELTConduit::Final);
        cancel();
    } else {
        logSite(site, code, code + " failed critical (KELT)");
        m_round.advance(KELTConduit::Final);
        fail();
    }
}

void SiteRun::goOn() {
    // Must come before the test of mustPause(), which advance() sets. One pass is enough, since
    // after a card update the round goes to a gauge or to another site's visit, never straight to
    // a second update.
    if (m_cardFilesMissing && m_round.Command() == CMD_UPDATE_CARD) {
        logSite(m_round.SiteID(), command(), NoCardFile);
        m_round.advance(KELTConduit::Final);
    }
    if (!m_awaitsLink && !m_round.mustPause()) return ExecuteConduit();
    m_listener.runDelays(true);
    after(1min, [this] {
        m_listener.runDelays(false);
        ExecuteConduit();
    });
}

/// The readings of a poll come with its fuellings, or the tanks would seem short by what was sold. Those of a
/// gauge event always come: a silent gauge doesn't keep the others out of the reconciliation.
void SiteRun::finish() {
    const bool isPoll = m_event.kind() == Kind::Poll;
    // One failed site is enough to fail the run, so a poll of five sites with one failure imports
    // nothing unless Options has 'P'. A cancelled run imports nothing even then.
    const bool imports = result() == Text::ResultSuccess || m_event.Options.contains('P');
    if (isStopping()) {
        logMessage(ClientOrigin, Close, "Event Terminated");
    } else if (result() != Text::ResultCanceled) {
        if (isPoll && imports) ImportPolledTransactions();
        if (isPoll && !imports) logFailure(0, text(Text::NothingImported).arg(m_event.Name));
        if (m_event.kind() == Kind::Gauge || (isPoll && imports && m_event.PollATG)) ImportGaugeData();
    }
    end();
}

void SiteRun::interrupt() {
    if (!m_round.isDone())
        logSite(m_round.SiteID(), command(), command() + " event interrupted in Form.QueryUnload (KELT)");
    // Replaces any pending alarm, so a command that was waiting for its delay is no longer sent.
    // If the close doesn't come back within the minute, the run ends as failed.
    StartWatchDog(1);
    // Where the close is already on its way, a second one isn't sent; the run just waits for the
    // reply.
    if (std::exchange(m_closing, true)) return;
    const QString why = " to Conduit.DLL, cancel processing before exiting app... ";
    logMessage(OwnOrigin, Close, Close + " sending" + why + "(calling StartComLink) [" + m_event.Name + "]");
    preparedClient().StartComLink(Close, OwnSocket);
    logMessage(OwnOrigin, Close, Close + " sent" + why + "(returned from StartComLink)");
}

/// The other sites are polled also where the log can't be written.
void SiteRun::logSite(const QString &site, const QString &code, const QString &comment, bool passed) {
    try {
        LogPollStatus(site, code, m_event.HFWDBPath(), m_event.HFWDBName(), comment, passed ? "P" : "F");
    } catch (const Error &error) {
        logFailure(error.number(), error.text() + " (poll log of site " + site + ")");
        // The lost entry fails the run, and with it the import of a poll that has no 'P' in
        // Options.
        fail();
    }
}
}  // namespace

std::unique_ptr<Run> makeSiteRun(const Run::Setting &setting) {
    return std::make_unique<SiteRun>(setting);
}

}  // namespace scheduler
