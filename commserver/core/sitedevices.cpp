/*
 * Keeps the dialogues with a site's controller and gauge, and steers commands to the one in use.
 * adopt() takes over a connect request and comes before setUp(), which makes the devices from it
 * and prepares the link. Work that waits on the site goes to m_core.work with copies of what it
 * needs, and its callback settles m_loggedOn before the caller hears the result. That flag decides
 * what prepareHangup() still has to close or log off, so it must be called before linkEnded()
 * clears the flag.
 */
#include "sitedevices.h"

#include "commandstring.h"
#include "domain/protocol.h"
#include "platform/system/files.h"

namespace commserver {

namespace {
constexpr char closingPassthrough[] =
    "ProcessPreHangup, this client has passthrough.  Closing passthrough port.";
}

void SiteDevices::adopt(const ConnectRequest &request) {
    m_preDialText = ParseText(request.PreDialStr, m_core.logs);
    m_postConnectText = ParseText(request.PostDialStr, m_core.logs);
    m_switchText = ParseText(request.SwitchStr, m_core.logs);
    // Reached once the three strings have parsed, so a wrong one leaves the old request and
    // secrets in place.
    m_request = request;
    m_core.logs.secrets.set({toAnsi(request.LoginName.trimmed()), toAnsi(request.Password1.trimmed()),
                             toAnsi(request.Password2.trimmed()), toAnsi(request.SecCode.trimmed())});
}

void SiteDevices::createDevices() {
    try {
        m_controller = m_factory.controller(m_request.Systype, *this);
        m_gauge = m_factory.gauge(m_request.GaugeType, *this);
        for (const Device &device : {m_controller, m_gauge}) {
            // Retries and timeout are kept in this class and handed on to new devices. The delay
            // is not kept: it starts at 100 ms again, whatever setDelay() was given before.
            device->setRetries(m_retries);
            device->setTimeout(m_timeout);
            device->setDelay(100);
        }
    } catch (const Error &error) {
        m_core.logs.raise(ERR_DEVICE, "frmMain.AllocateAndInitDevices", error.text());
    }
}

void SiteDevices::setUp(const QString &client, const Done &done) {
    createDevices();
    const bool toGauge = m_request.ConnectWho == ConnectRequest::Gauge;
    const bool passthrough = m_request.usesPassthrough();
    m_device = toGauge ? m_gauge : m_controller;
    // A passthrough link to the gauge begins at the controller, so it gets the post-connect text
    // too. The switch text is for a gauge reached without passthrough.
    const QByteArray text = toGauge && !passthrough ? m_switchText : m_postConnectText;
    // controller and command are copied before the job starts, so a later createDevices() or
    // adopt() can neither destroy the device nor change the request under it.
    m_core.work.run(
        client,
        [=, this, controller = m_controller, command = command(client, CMD_PASSTHRU_OPEN)] {
            sendLinkString(text);
            if (passthrough) openPassthrough(*controller, command);
        },
        [=, this](const std::optional<Error> &error) {
            // openPassthrough() logs on to the controller first, so an open port means that we are
            // logged on.
            m_loggedOn = passthrough && !error;
            done(error);
        });
}

// The link keeps its connect method: passthrough is read from the request in use, while target and
// text come from the new one. A parse error here reaches the caller directly, before anything is
// sent.
void SiteDevices::switchTo(const ConnectRequest &request, const QString &client, const Done &done) {
    const bool toGauge = request.ConnectWho == ConnectRequest::Gauge;
    const bool passthrough = m_request.ConnectMethod == ConnectRequest::Passthrough;
    const QByteArray text = ParseText(toGauge ? request.SwitchStr : request.PostDialStr, m_core.logs);
    m_core.work.run(
        client,
        [=, this, controller = m_controller, command = command(client, CMD_PASSTHRU_OPEN)] {
            if (!passthrough)
                sendLinkString(text);
            else if (toGauge)
                openPassthrough(*controller, command);
            else
                closePassthrough(*controller, command);
        },
        [=, this](std::optional<Error> error) {
            // The new request is taken over after the site has followed, so a failed exchange
            // leaves request and device as they were. adopt() can throw as well; that error goes
            // to done().
            try {
                if (!error) adopt(request);
            } catch (const Error &wrong) {
                error = wrong;
            }
            if (!error) m_device = toGauge ? m_gauge : m_controller;
            if (!error && passthrough) m_loggedOn = true;
            done(error);
        });
}

void SiteDevices::sendLinkString(const QByteArray &text) {
    if (text.isEmpty()) return;
    link().Transmit(text);
    link().Delay(250);
}

void SiteDevices::openPassthrough(clsDevice &controller, const DeviceCommand &command) {
    // The controller opens the port, and wants a log-on first. This uses the same credentials but
    // names no client, as the server itself asks.
    const DeviceReply logOn = controller.DispatchCommand({CMD_LOGON, {}, {}, command.request});
    if (logOn.code != RSP_LOGGED_ON)
        link().logs().raise(logOn.error, "FinishConnectCommPort",
                            QStringLiteral("%1 -- Cannot logon to DRU before ATG").arg(logOn.error));
    const DeviceReply opened = controller.DispatchCommand(command);
    if (opened.code != RSP_OK)
        link().logs().raise(
            ERR_PASSTHROUGH, "frmMain.OpenPassthroughPort",
            QStringLiteral("Could not open passthrough port, response: %1").arg(opened.error));
}

// Takes the command by value: just the code changes here, and prepareHangup() sends its own copy
// on as a log-off.
void SiteDevices::closePassthrough(clsDevice &controller, DeviceCommand command) {
    command.code = CMD_PASSTHRU_CLOSE;
    if (controller.DispatchCommand(command).code != RSP_OK)
        link().logs().raise(ERR_PORT_CONFIG, "frmMain.ClosePassthroughPort",
                            "Could not close passthrough port");
}

DeviceCommand SiteDevices::command(const QString &client, int code, const QString &message) const {
    return {code, message, client, m_request};
}

void SiteDevices::run(const Device &device, const DeviceCommand &command, bool closing,
                      const Replied &replied) {
    // Filled by the job and read in the callback. If the job ends with an error, this stays unused
    // and the answer is RSP_ERR with the error's number.
    const auto reply = std::make_shared<DeviceReply>();
    m_core.work.run(
        command.client,
        [=, this, controller = m_controller] {
            try {
                if (closing) closePassthrough(*controller, command);
            } catch (const Error &) {  // is in the log; the controller may let us log off all the same
            }
            *reply = device->DispatchCommand(command);
        },
        [=, this](const std::optional<Error> &error) {
            if (error)
                m_core.logs.error.WriteError(error->number(), "clsDevice.DispatchCommand", error->text());
            const DeviceReply answer = error ? DeviceReply{RSP_ERR, error->number()} : *reply;
            // Comes before replied(), so that a callback which goes on to hang up finds m_loggedOn
            // up to date.
            noteReply(*device, command.code, answer);
            emit m_core.status.done();
            replied(answer);
        });
}

/// Keeps track of the controller's log-on.
void SiteDevices::noteReply(const clsDevice &device, int code, const DeviceReply &reply) {
    clsLogFile &log = m_core.logs.debug;
    const QString sent = QStringLiteral("Sent command %1 got back %2 and error %3")
                             .arg(code)
                             .arg(reply.code)
                             .arg(reply.error ? QString::number(reply.error) : QString());
    if (code != CMD_LOGON && code != CMD_LOGOFF) return log.WriteLog(sent);

    const bool logsOn = code == CMD_LOGON;
    const QString handler = logsOn ? "CommandLogOn " : "CommandLogOff ";
    log.WriteLog(handler + sent);
    // A log-on counts when the present controller gave the reply: RSP_LOGGED_ON from the gauge
    // leaves m_loggedOn alone. A log-off counts with RSP_OK from either device.
    const bool done =
        logsOn ? &device == m_controller.get() && reply.code == RSP_LOGGED_ON : reply.code == RSP_OK;
    if (!done) return log.WriteLog(handler + "not setting bLoggedIn: " + QString::number(reply.code));
    log.WriteLog(handler + "is setting bLoggedIn to " + (logsOn ? "true" : "false"));
    m_loggedOn = logsOn;
}

// Call it while inUse(), because the job dereferences m_device.
void SiteDevices::dispatch(const QString &client, int code, const QString &message, const Replied &replied) {
    run(m_device, command(client, code, message), false, replied);
}

void SiteDevices::logOff(const QString &client, const QString &message, const Replied &replied) {
    const bool passthrough = m_request.usesPassthrough();
    if (passthrough) {
        m_core.logs.debug.WriteLog(closingPassthrough);
        // The log-off is meant for the controller, and later commands go there too, as the way to
        // the gauge is closed.
        m_device = m_controller;
    }
    run(m_device, command(client, CMD_LOGOFF, message), passthrough, replied);
}

/// A controller on the network doesn't notice when the link ends: it has to be logged off.
bool SiteDevices::mustLogOffAtHangup() {
    clsLogFile &log = m_core.logs.debug;
    const Port &port = m_core.port;
    const eConnectType type = port.ConnectionType();
    log.WriteLog(QStringLiteral("ProcessPreHangup, frmComPort connection type is %1").arg(type));
    log.WriteLog(QStringLiteral("ProcessPreHangup, frmMyPort connection type is  %1").arg(type));
    log.WriteLog(QStringLiteral("ProcessPrehangup, the winsock state is: %1").arg(port.socketState()));
    const bool viaController =
        m_request.usesPassthrough() || m_request.ConnectWho == ConnectRequest::Controller;
    // For example, a gauge reached over the network without passthrough needs no log-off, and
    // neither does a controller on another kind of connection.
    if (!port.IsConnected() || type != CONNECT_NETWORK || !viaController) {
        log.WriteLog("ProcessPreHangup, not a network connection or port is closed");
        log.WriteLog(QStringLiteral("ProcessPreHangup commstate is  %1").arg(port.CommState()));
        log.WriteLog(QStringLiteral("ProcessPreHangup connectwho is %1").arg(m_request.ConnectWho));
        return false;
    }
    log.WriteLog(m_loggedOn ? "ProcessPreHangup, doing the logoff/send (forcing client state to logged in)"
                            : "ProcessPreHangup flag is not set, so no logoff");
    return m_loggedOn;
}

void SiteDevices::prepareHangup(const QString &client, const std::function<void()> &done) {
    clsLogFile &log = m_core.logs.debug;
    // A log-off has closed the passthrough port already.
    const bool passthrough = m_loggedOn && m_core.port.IsConnected() && m_request.usesPassthrough();
    if (passthrough) log.WriteLog(closingPassthrough);
    log.WriteLog("ProcessPreHangup, logging off the DRU start of routine.");
    if (!m_controller) {
        log.WriteLog("ProcessPreHangup, no device to do the logoff!");
        return done();
    }
    const bool logsOff = mustLogOffAtHangup();
    // A passthrough port on a link that is no network connection is closed without a log-off; on a
    // network connection both happen. With nothing to undo, done() is called at once.
    if (!passthrough && !logsOff) return done();

    m_core.work.run(
        {},
        [=, this, controller = m_controller, command = command(client, CMD_LOGOFF, {})] {
            try {
                if (passthrough) closePassthrough(*controller, command);
            } catch (const Error &) {  // is in the log; the controller may let us log off all the same
            }
            if (logsOff) controller->DispatchCommand(command);
        },
        [=, this](const std::optional<Error> &) {
            m_loggedOn = false;
            done();
        });
}

void SiteDevices::linkEnded() {
    // Makes inUse() false. Controller and gauge stay until the next createDevices() replaces them.
    m_device.reset();
    m_core.logs.debug.WriteLog("Disconnect event is setting bLoggedIn to false");
    m_loggedOn = false;
}

void SiteDevices::setRetries(int retries) {
    for (const Device &device : {m_controller, m_gauge}) device->setRetries(retries);
    // The devices check the range, so a refused value throws before it is stored for later ones.
    m_retries = retries;
}

void SiteDevices::setTimeout(int milliseconds) {
    m_core.port.setTimeout(milliseconds);
    for (const Device &device : {m_controller, m_gauge}) device->setTimeout(milliseconds);
    m_timeout = milliseconds;
}

void SiteDevices::setDelay(int milliseconds) {
    for (const Device &device : {m_controller, m_gauge}) device->setDelay(milliseconds);
}

void SiteDevices::SocketSend(const QString &client, int code, const QString &text) {
    // Dialogues call this from the device thread. The queued call holds copies of the arguments
    // and runs in the thread that m_core.work belongs to.
    QMetaObject::invokeMethod(
        &m_core.work,
        [=, this] { m_core.replies.SocketSend(client, code, text, SendQueued, "clsDevice.DispatchCommand"); },
        Qt::QueuedConnection);
}

}  // namespace commserver
