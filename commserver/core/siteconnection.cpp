/*
 * Drives one link through its states, from idle over opening, dialing and preparing to ready, and
 * back through retry to idle. Two sides move m_state: ConnectionStep(), called on the heartbeat,
 * starts the next action, and the port's signals report what came of it. The states of the clients
 * follow along, and they get their replies on the way. m_triesLeft and m_retryTimer decide whether
 * and when the port may be opened again. begin() must come first, because it stores the request
 * that the later steps read.
 */
#include "siteconnection.h"

#include "domain/protocol.h"
#include "domain/settingskeys.h"
#include "platform/system/files.h"
#include "platform/system/settings.h"

namespace commserver {

SiteConnection::SiteConnection(ServerCore &core, SiteDevices &devices, const Timing &timing)
    : m_core(core), m_devices(devices), m_timing(timing), m_connectTimeout(timing.link.ConnectTimeout) {
    Port &port = core.port;
    connect(&port, &Port::inited, this, &SiteConnection::inited);
    connect(&port, &Port::dialing, this, &SiteConnection::dialing);
    connect(&port, &Port::established, this, &SiteConnection::established);
    connect(&port, &Port::disconnected, this, &SiteConnection::disconnected);
    connect(&port, &Port::closing, this, &SiteConnection::closing);
    connect(&port, &Port::modemError, this, &SiteConnection::modemError);
    connect(&port, &Port::commError, this, &SiteConnection::commError);
    connect(&port, &Port::inactive, this, &SiteConnection::inactive);
    connect(&core.work, &DeviceWork::idle, this, [&port] { port.deviceLink().touch(); });
}

// Opens nothing itself: it stores the request and marks the client, and a later ConnectionStep()
// opens the port.
void SiteConnection::begin(clsClient &client, const ConnectRequest &request) {
    m_core.logs.debug.WriteLog("NewConnection, assigning the PortInfo");
    m_devices.adopt(request);
    m_client = client.SocketId;
    // The first attempt is not a retry, hence the 1: a retry count of 2 gives 3 tries.
    m_triesLeft = m_tries = m_devices.retryCount() + 1;
    client.setState(CLIENT_OPEN);
    emit m_core.status.batchMode(client.BatchMode);
}

void SiteConnection::ConnectionStep() {
    // The branches below form one chain, so a beat takes at most one step. Their order counts: a
    // link in APP_RETRY is opened again if that is allowed now, and falls through to
    // RetryConnect() if not.
    const bool connecting = m_core.clients.ConnectingCount() > 0;
    const bool needed = connecting || m_core.clients.ConnectedCount() > 0;
    // m_finishing holds back a new link until the preparation of the former one has reported.
    // Otherwise that late report could find the new link in APP_CONNECTED and be taken for its
    // own.
    if (connecting && m_retryTimer.Expired() && m_state & (APP_IDLE | APP_RETRY) && m_triesLeft > 0 &&
        !m_finishing)
        OpenCommPort();
    else if (connecting && m_state == APP_INITED && m_triesLeft > 0)
        StartConnectCommPort();
    else if (!needed && !(m_state & (APP_HANGINGUP | APP_RETRY | APP_IDLE)))
        HangupCommPort();
    else if (connecting && m_state == APP_CONNECTED && !m_finishing)
        FinishConnectCommPort();
    else if (m_state == APP_RETRY)
        RetryConnect();
}

void SiteConnection::OpenCommPort() {
    m_core.logs.debug.WriteLog("Ok, starting to connect");
    emit m_core.status.showable(true);
    // Set before OpenComm(), so that a signal from inside that call has the last word on the
    // state.
    m_state = APP_OPEN;
    try {
        const LinkSettings settings = linkSettings();
        // The last value is the number of tries used up: with 3 tries and 2 left it is 1.
        emit m_core.status.calling(m_devices.request().SiteID.trimmed(),
                                   settings.ConnectionType == CONNECT_DIRECT, m_tries - m_triesLeft);
        m_core.port.OpenComm(settings);
    } catch (const Error &error) {
        // The log gets a fixed text, while the clients get the number of the real error. An Error
        // from linkSettings() ends here too. No further try follows, as the same settings would be
        // used again.
        m_core.logs.error.WriteError(ERR_PORT, "frmAPComm.OpenCommPort", "Could not open COM port");
        refuseConnecting(error.number(), "OpenCommPort, Exception");
        m_triesLeft = 0;
        waitBeforeRetry();
        setIdle("OpenCommPort");
    }
}

/// How the device that the request names is reached.
LinkSettings SiteConnection::linkSettings() const {
    // A controller, or a device reached by passthrough, uses the site's line and phone; otherwise
    // the gauge's own apply. The two checks below concern the gauge's way alone, so ConnectWho and
    // ConnectMethod are not checked when the link goes by the site.
    const ConnectRequest &request = m_devices.request();
    const bool viaSite = request.ConnectWho == ConnectRequest::Controller || request.usesPassthrough();
    const bool ownLine = request.ConnectMethod == ConnectRequest::OwnLine;
    const auto refuse = [this](const QString &text) {
        m_core.logs.raise(ERR_PORT_CONFIG, "frmMain.SetConnectionProperties", text);
    };
    if (!viaSite && request.ConnectWho != ConnectRequest::Gauge)
        refuse(QStringLiteral("Bad value for ConnectWho: %1").arg(request.ConnectWho));
    if (!viaSite && !ownLine && request.ConnectMethod != ConnectRequest::OwnPhone)
        refuse(QStringLiteral("Bad value for ConnectMethod: %1").arg(request.ConnectMethod));

    const ConnectRequest::Line &line = viaSite ? request.SiteLine : request.GaugeLine;
    const QString phone = (viaSite ? request.SitePhone : request.GaugePhone).trimmed();
    const bool direct = viaSite ? request.isDirect() : ownLine;

    // Starts as a copy of the configured link, so fields not set below keep their configured
    // values. ConnectTimeout is replaced by m_connectTimeout, which may have grown since.
    LinkSettings settings = m_timing.link;
    settings.PortNumber = line.Port.trimmed();
    settings.BaudRate = line.Baud.trimmed();
    settings.Parity = line.Parity.toUpper();
    settings.length = line.length;
    settings.stopbits = line.StopBits.trimmed();
    settings.PreDialString = m_devices.preDialText();
    settings.ConnectTimeout = m_connectTimeout;
    m_core.logs.debug.WriteLog("The phone number is: " + (direct ? QString() : phone));
    // ConnectionType is not set on this path and stays as m_timing.link has it.
    if (direct) {
        m_core.logs.debug.WriteLog("Connecting over serial cable");
        return settings;
    }
    // A slash in the phone field marks a network address: "host/4001" gives the address host and
    // port 4001. Everything after the first slash is read as the port, and text that is not a
    // number from 0 to 65535 gives 0.
    if (phone.contains('/')) {
        m_core.logs.debug.WriteLog("Connecting over network");
        settings.ConnectionType = CONNECT_NETWORK;
        settings.NetworkAddress = phone.section('/', 0, 0).trimmed();
        settings.NetworkPort = phone.section('/', 1).toUShort();
        return settings;
    }
    m_core.logs.debug.WriteLog("Connecting over modem");
    settings.ConnectionType = CONNECT_MODEM;
    settings.PhoneNumber = phone.toUpper();
    settings.InitString = toAnsi(Settings(SettingsKey::Server).text(SettingName::ModemInit));
    if (settings.InitString.isEmpty()) {
        settings.InitString = DefaultModemInit;
        m_core.logs.error.WriteLog("No init string in registry, assigning default: " + settings.InitString);
    }
    return settings;
}

// Leaves m_state alone on success: dialing() or established() moves it on when the port reports.
void SiteConnection::StartConnectCommPort() {
    try {
        m_core.port.Connect();
    } catch (const Error &error) {
        giveUp(error, "StartConnectCommPort");
    }
}

void SiteConnection::FinishConnectCommPort() {
    m_core.logs.debug.WriteLog("OK, we're connected, now processing client/connection stuff");
    // Runs when the devices have been prepared. The flag is cleared before the state is checked,
    // because ConnectionStep() opens no new link while it is set, even if this one has gone.
    const auto finished = [this](const std::optional<Error> &error) {
        m_finishing = false;
        if (m_state != APP_CONNECTED) return;  // the link has gone meanwhile
        if (error) return giveUp(*error, "FinishConnectCommPort");
        m_state = APP_READY;
        showConnected();
        // Takes whoever is connecting now, not just m_client, so clients that joined during the
        // preparation are told as well.
        for (clsClient *client : m_core.clients.inState(CLIENT_CONNECTING_STATES)) {
            client->setState(CLIENT_CONNECTED);
            m_core.replies.SocketSend(client->SocketId, RSP_CONNECTED, {}, SendImmediate,
                                      "MarkClientsConnected");
        }
    };
    try {
        applyInactivityTimeout();
        m_devices.setUp(m_client, finished);
        // Set after setUp() has returned, so an Error thrown there leaves it false. This needs
        // setUp() to call finished later and not from inside: the flag would then stay true and
        // block the next link.
        m_finishing = true;
    } catch (const Error &error) {
        giveUp(error, "FinishConnectCommPort");
    }
}

void SiteConnection::showConnected() {
    const Port &port = m_core.port;
    emit m_core.status.online(m_devices.request().SiteID.trimmed(), port.Settings(), port.modemPort());
}

void SiteConnection::applyInactivityTimeout() {
    const QString minutes = m_devices.request().InActiveTimeout.trimmed();
    // An empty value keeps the timeout that the port already has.
    if (minutes.isEmpty()) return;
    bool isNumber;
    const int number = minutes.toInt(&isNumber);
    if (!isNumber)
        m_core.logs.raise(ERR_SET_TIMEOUT, "frmMain.FinishConnectCommPort",
                          "Inactive Timeout value is non-numeric: " + minutes);
    m_core.port.setInactivityTimeout(number);
}

void SiteConnection::giveUp(const Error &error, const char *source) {
    m_core.logs.error.WriteError(error.number(), QString("frmMain.") + source, error.text());
    // Tries and clients are dealt with before Hangup(). If disconnected() came first in
    // APP_CONNECTED, it would refuse the clients with 0 instead of this error.
    m_triesLeft = 0;
    refuseConnecting(error.number(), source);
    m_core.port.Hangup();
}

void SiteConnection::refuseConnecting(int error, const char *source) {
    for (clsClient *client : m_core.clients.inState(CLIENT_CONNECTING_STATES)) {
        client->setState(CLIENT_IDLE);
        m_core.replies.refuse(client->SocketId, error, SendImmediate, source);
    }
}

/// Handles a link that has failed or ended. Each call uses up a try, so that the clients hear of a failed
/// dial at once: the operator or the scheduler decides whether to dial again.
void SiteConnection::RetryConnect() {
    clsLogFile &log = m_core.logs.debug;
    const int error = m_core.port.LastError();
    const auto end = [&](const char *reason, const char *place) {
        log.WriteLog(reason);
        refuseConnecting(error, "RetryConnect");
        setIdle(place);
    };
    // A link that was once established also ends here, because established() set the tries to 0.
    // It is not dialed again for the old request.
    if (m_triesLeft == 0 || m_core.clients.ConnectingCount() == 0)
        return end("hide status...", "RetryConnect3");

    log.WriteLog("we're still trying to connect...");
    // With 3 tries, the beats after a failed dial count 2, 1, 0, and the third one refuses the
    // clients. That takes about 300 ms, far less than the default wait of 15000 before the port
    // may be opened again.
    if (--m_triesLeft == 0) return end("done with all retrys...", "RetryConnect1");
    // Returning without end() keeps APP_RETRY, so the next beat comes back to this link. Errors
    // other than these two and a silent modem refuse the clients at once.
    if (error == ERR_NO_CARRIER || error == ERR_NO_ANSWER) return log.WriteLog("let heartbeat try again...");
    if (error != ERR_MODEM_SILENT) return end("modem error such that we can't go on.", "RetryConnect2");
    // The limit is 120 seconds: 105 still grows to 120, and 120 stays as it is.
    if (m_connectTimeout + 15 > 120)
        return log.WriteLog("modem timeout! cannot increment any more, we are at maximum");
    m_connectTimeout += 15;
    log.WriteLog(QStringLiteral("modem timeout! incrementing to %1").arg(m_connectTimeout));
}

void SiteConnection::setIdle(const char *place) {
    m_core.logs.debug.WriteLog(QStringLiteral("replacing connect timeout (%1) with %2")
                                   .arg(place)
                                   .arg(m_timing.link.ConnectTimeout));
    // Takes back what RetryConnect() added, so the next request starts with the configured
    // timeout.
    m_connectTimeout = m_timing.link.ConnectTimeout;
    m_state = APP_IDLE;
    emit m_core.status.showable(false);
}

// The wait holds back new requests too, since ConnectionStep() asks the timer in APP_IDLE as well
// as in APP_RETRY.
void SiteConnection::waitBeforeRetry() {
    m_retryTimer.setDuration(m_timing.retryWait);
    m_retryTimer.Start();
}

void SiteConnection::HangupCommPort() {
    m_core.logs.debug.WriteLog("No connected clients so tmrHeartbeat is hanging up");
    m_core.work.Cancel();
    m_core.logs.debug.WriteLog("Ok, HangupCommPort() is now going to call HangupAndWait()");
    // Must be set before Hangup(): the signals from inside move the state to APP_RETRY, and
    // setting it afterwards would overwrite that.
    m_state = APP_HANGINGUP;
    m_core.port.Hangup();  // disconnected() or closing() comes from inside
    m_core.logs.debug.WriteLog("Done with HangupCommPort()");
    if (m_state == APP_RETRY) return;
    m_core.logs.debug.WriteLog(
        QStringLiteral("Augh, the HangupCommPort did not move the state to APP_RETRY: %1").arg(m_state));
    // Without this the link would stay in APP_HANGINGUP, a state from which ConnectionStep() takes
    // no step. From APP_RETRY the next beats bring it to idle.
    m_state = APP_RETRY;
}

void SiteConnection::HangupClients() {
    for (clsClient *client : m_core.clients.inState(CLIENT_DISCONNECTING)) {
        client->setState(CLIENT_IDLE);
        m_core.replies.refuse(client->SocketId, ERR_ABORTED, SendImmediate, "HangupClients");
    }
}

void SiteConnection::CancelConnect() {
    // The clients are refused first, so that they hear ERR_ABORTED and not what a disconnect
    // during Hangup() would send. With no tries left, RetryConnect() goes to idle instead of
    // trying on.
    refuseConnecting(ERR_ABORTED, "CancelConnect");
    m_triesLeft = 0;
    m_core.work.Cancel();  // the work that prepares the link
    m_core.port.Hangup();
    emit m_core.status.showable(false);
}

void SiteConnection::inited() {
    m_state = APP_INITED;
    for (clsClient *client : m_core.clients.inState(CLIENT_OPEN)) {
        client->setState(CLIENT_INITED);
        // A further try brings the client through CLIENT_OPEN again, but InitedSent lets the reply
        // go out once. The exchange tests and sets the flag in one go; dialing() does the same
        // with DialingSent.
        if (!std::exchange(client->InitedSent, true))
            m_core.replies.SocketSend(client->SocketId, RSP_PORT_INITED, {}, SendImmediate,
                                      "frmMyPort_Inited");
    }
    emit m_core.status.opened(m_devices.request().SiteID.trimmed());
}

void SiteConnection::dialing() {
    m_state = APP_DIALING;
    emit m_core.status.dialing(m_core.port.Settings());
    for (clsClient *client : m_core.clients.inState(CLIENT_INITED)) {
        client->setState(CLIENT_DIALING);
        if (!std::exchange(client->DialingSent, true))
            m_core.replies.SocketSend(client->SocketId, RSP_DIALING, {}, SendImmediate, "frmMyPort_Dialing");
    }
}

void SiteConnection::established() {
    m_state = APP_CONNECTED;
    // The tries are for reaching the site. With 0 left, a link lost from now on is not opened
    // again by itself.
    m_triesLeft = 0;
    m_connectTimeout = m_timing.link.ConnectTimeout;
}

void SiteConnection::disconnected() {
    m_core.logs.debug.WriteLog(QStringLiteral("Disconnect event processing in state %1").arg(m_state));
    // Comes before the check of the state, so the devices learn of the end even when the rest of
    // the event is ignored.
    m_devices.linkEnded();
    if (m_state & (APP_RETRY | APP_IDLE))
        return m_core.logs.error.WriteLog(
            QStringLiteral("Ignoring a Disconnect event in wrong state: %1").arg(m_state));

    // The old state is kept for the decision below, while m_state already says APP_RETRY. A second
    // disconnect would then be ignored and tell nobody twice.
    const eAppState state = std::exchange(m_state, APP_RETRY);
    // After an inactivity timeout the link counts as ended, not lost, since inactive() has told
    // the clients. The flag is reset for the next link.
    const bool lost = !std::exchange(m_inactive, false);
    waitBeforeRetry();
    // Clients still connecting are refused here if the link was up but not ready. In earlier
    // states they are left to RetryConnect().
    if (state == APP_CONNECTED) refuseConnecting(0, "Disconnect 3");
    for (clsClient *client : m_core.clients.inState(CLIENT_CONNECTED_STATES | CLIENT_HANGINGUP)) {
        m_core.logs.debug.WriteLog("Disconnect event processing for client " + client->SocketId);
        // Both are read before setState() makes the client idle. A client that asked for the
        // hangup gets RSP_OK in either case; the others get a message if the link was lost while
        // they were connected.
        const bool requested = client->RequestedHangup;
        const bool wasConnected = client->Connected();
        client->setState(CLIENT_IDLE);
        if (requested)
            m_core.replies.SocketSend(client->SocketId, RSP_OK, {}, SendImmediate, "Disconnect 2");
        else if (lost && wasConnected)
            m_core.replies.SocketSend(client->SocketId, MSG_SERVER_DISCONNECTED, {}, SendImmediate,
                                      "Disconnect 1");
    }
    emit m_core.status.showable(false);
    emit m_core.status.closed();
}

void SiteConnection::closing() {
    waitBeforeRetry();
    // Puts the clients back to the start, so that inited() and dialing() find them again on a
    // further try. Nobody is told here; RetryConnect() decides whether to refuse them.
    m_core.clients.MarkClients(CLIENT_INITED | CLIENT_DIALING, CLIENT_OPEN);
    m_state = APP_RETRY;
    emit m_core.status.showable(false);
    emit m_core.status.closed();
}

void SiteConnection::modemError(int number, const QString &text) {
    m_core.logs.error.WriteError(number, "frmmain.frmMyPort_ModemError", text);
    m_state = APP_RETRY;
    waitBeforeRetry();
    emit m_core.status.closed();
}

void SiteConnection::commError(int number, const QString &text) {
    m_core.logs.error.WriteError(number, "frmMain.frmMyPort_CommError", text);
    // While the link is being made, the clients go back to CLIENT_OPEN and RetryConnect() decides.
    // Once it is up but not ready, they are refused with this error.
    if (m_state == APP_INITED || m_state == APP_DIALING) {
        m_state = APP_RETRY;
        waitBeforeRetry();
        m_core.clients.MarkClients(CLIENT_INITED | CLIENT_DIALING, CLIENT_OPEN);
    } else if (m_state == APP_CONNECTED) {
        m_state = APP_RETRY;
        waitBeforeRetry();
        refuseConnecting(number, "frmMYPort_CommError");
    } else if (m_state == APP_READY) {
        // APP_RETRY would be wrong here: disconnected() ignores events in that state, and the
        // clients would not hear of the loss.
        m_state = APP_HANGINGUP;  // disconnected() tells the clients
    } else {
        m_core.logs.error.WriteLog(QStringLiteral("Got this CommError in the wrong state: %1").arg(m_state));
    }
    emit m_core.status.closed();
}

/// A link is not idle while a device works: we send nothing while a long list or answer comes in.
void SiteConnection::inactive() {
    if (m_core.work.Busy()) return;
    // The message goes to all clients, but those connected are the ones marked for hanging up. The
    // port is not hung up here.
    for (clsClient *client : m_core.clients.all()) {
        m_core.replies.SocketSend(client->SocketId, MSG_INACTIVE_TIMEOUT, {}, SendImmediate,
                                  "frmMyPort_InactivityTimeout");
        if (client->Connected()) client->setState(CLIENT_HANGINGUP);
    }
    // Tells disconnected() not to report the coming end as a loss.
    m_inactive = true;
}

}  // namespace commserver
