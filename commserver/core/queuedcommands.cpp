#include "queuedcommands.h"

#include "commandstring.h"
#include "domain/protocol.h"

#include <algorithm>

namespace commserver {

struct QueuedCommands::Handler {
    int code;
    const char *name;  // for the logs
    void (QueuedCommands::*carryOut)(clsClient &client, const QString &message);
    int failure = 0;  // what the client hears when it fails; 0: the failure's own number
};

const QueuedCommands::Handler QueuedCommands::handlers[] = {
    {CMD_LOGON, "CommandLogOn", &QueuedCommands::logOn},
    {CMD_LOGOFF, "CommandLogOff", &QueuedCommands::logOff},
    {CMD_OPEN_TERMINAL, "CommandOpenTerminal", &QueuedCommands::openTerminal},
    {CMD_SEND, "CommandSend", &QueuedCommands::send},
    {CMD_PAUSE, "CommandPause", &QueuedCommands::pause},
    {CMD_WAITFOR, "CommandWaitFor", &QueuedCommands::awaitText},
    {CMD_SET_RETRIES, "CommandSetRetrys", &QueuedCommands::setRetries, ERR_SET_RETRIES},
    {CMD_SET_TIMEOUT, "CommandSetTimeout", &QueuedCommands::setTimeout, ERR_SET_TIMEOUT},
    {CMD_SET_IATIMEOUT, "CommandSetIATimeout", &QueuedCommands::setInactivityTimeout, ERR_SET_TIMEOUT},
    {CMD_SET_DELAY, "CommandSetDelay", &QueuedCommands::setDelay, ERR_SET_DELAY},
    {CMD_CAPFILE_ON, "CommandCapOn", &QueuedCommands::openCapture},
    {CMD_CAPFILE_OFF, "CommandCapOff", &QueuedCommands::closeCapture},
};

namespace {
/// The number in a message's first field, times a factor.
int numberIn(const QString &message, int factor = 1) {
    const QString field = GetField(message, 1).trimmed();
    bool isNumber;
    const double number = field.toDouble(&isNumber) * factor;
    if (!isNumber || !(number >= 0)) throw Error(ErrorNumber::TypeMismatch, "Not a number: " + field);
    if (number > std::numeric_limits<int>::max()) throw Error(ErrorNumber::Overflow, "Too large: " + field);
    return qRound(number);
}
}  // namespace

QueuedCommands::QueuedCommands(ServerCore &core, SiteDevices &devices, SiteConnection &connection)
    : m_core(core), m_devices(devices), m_connection(connection) {
    connect(&core.socket, &MessageSocket::notified, this, [this] {
        m_core.logs.socket.WriteSTAT("NotifyMessage has fired");
        if (InProcess())
            m_core.logs.socket.WriteSTAT("InProcess flag is set, already processing queued commands");
        ProcessMessage();
    });
    connect(&core.work, &DeviceWork::idle, this, &QueuedCommands::ProcessMessage);
    connect(&core.port, &Port::terminalClosed, this, &QueuedCommands::terminalClosed);
    connect(&core.port, &Port::captureChanged, this, [this](const QString &name) {
        if (!name.isEmpty()) return;
        for (clsClient *client : m_core.clients.all()) client->CaptureFile = false;
    });
}

/// Takes one message at a time, so that immediate ones get their turn in between.
void QueuedCommands::ProcessMessage() {
    if (InProcess() || m_core.work.Busy()) return;
    const std::optional<Message> message = m_core.socket.next();
    if (!message) return;
    carryOut(*message);
    QMetaObject::invokeMethod(this, &QueuedCommands::ProcessMessage, Qt::QueuedConnection);
}

void QueuedCommands::carryOut(const Message &message) {
    clsClient *const client = m_core.clients.Item(message.sender);
    if (m_core.ending) return m_core.replies.SendApplicationEnding(message.sender);
    const auto log = [&](clsSocketLog::Kind kind, const char *place) {
        m_core.logs.socket.record(kind, message.sender, message.flags, message.text, place);
    };
    if (!client) return log(clsSocketLog::RECV, "ProcessMessage, No client!");
    if (!client->SocketOk()) return log(clsSocketLog::RDBL, "ProcessMessage, Disabled socket");
    log(clsSocketLog::RECV, "ProcessMessage");

    m_client = message.sender;
    m_handler = "ProcessMessage";
    const QString code = message.text.left(3);
    if (m_core.port.TerminalOpen()) return reply(RSP_ERR, ERR_TERMINAL_OPEN);
    if (m_connection.State() == APP_IDLE)
        return refuse(ERR_NOT_CONNECTED, "Not connected and tried to process message " + code);
    if (!m_devices.inUse()) return refuse(ERR_NOT_CONNECTED, "No device and command is " + code);
    carryOut(*client, protocolCode(code), message.text);
}

void QueuedCommands::carryOut(clsClient &client, int code, const QString &message) {
    m_core.logs.debug.WriteLog(
        QStringLiteral("Dispatching queued command %1 for client %2").arg(message.left(3), client.SocketId));
    emit m_core.status.batchMode(client.BatchMode);
    const auto handler = std::find_if(std::begin(handlers), std::end(handlers),
                                      [=](const Handler &h) { return h.code == code; });
    m_handler = handler == std::end(handlers) ? "SendCommandToDevice" : handler->name;
    if (handler == std::end(handlers))
        return m_devices.dispatch(client.SocketId, code, message, [this](const DeviceReply &answer) {
            reply(answer.code, answer.error, answer.detail);
        });
    try {
        (this->*handler->carryOut)(client, message);
    } catch (const Error &error) {
        m_core.logs.error.WriteError(error.number(), QString("frmMain.") + m_handler, error.text());
        reply(RSP_ERR, handler->failure ? handler->failure : error.number());
    }
}

void QueuedCommands::reply(int code, int error, const QString &detail) {
    const QString client = std::exchange(m_client, {});
    if (code == RSP_ERR)
        m_core.replies.refuse(client, error, SendQueued, m_handler, detail);
    else
        m_core.replies.SocketSend(client, code, {}, SendQueued, m_handler);
}

void QueuedCommands::refuse(int error, const QString &description) {
    m_core.logs.error.WriteError(error, "frmMain.ProcessMessage", description);
    reply(RSP_ERR, error);
}

void QueuedCommands::logOn(clsClient &client, const QString &message) {
    m_devices.dispatch(client.SocketId, CMD_LOGON, message, [this](const DeviceReply &answer) {
        clsClient *const client = m_core.clients.Item(m_client);
        if (client && client->Connected() && answer.code == RSP_LOGGED_ON) client->setState(CLIENT_LOGGEDIN);
        reply(answer.code, answer.error);
    });
}

void QueuedCommands::logOff(clsClient &client, const QString &message) {
    // The others could not open the passthrough port again; the last one to leave closes it.
    if (m_devices.request().usesPassthrough() && m_core.clients.ConnectedCount() > 1) return reply(RSP_OK);
    m_devices.logOff(client.SocketId, message, [this](const DeviceReply &answer) {
        clsClient *const client = m_core.clients.Item(m_client);
        if (client && client->Connected() && answer.code == RSP_OK) client->setState(CLIENT_CONNECTED);
        reply(answer.code, answer.error);
    });
}

void QueuedCommands::openTerminal(clsClient &client, const QString &) {
    if (!m_connection.isReadyForPort()) return reply(RSP_ERR, ERR_NOT_CONNECTED);
    if (m_devices.request().ConnectWho == ConnectRequest::Gauge) return reply(RSP_ERR, ERR_NOT_SUPPORTED);
    emit m_core.status.showable(false);
    m_core.port.OpenTerminalWindow();
    client.TerminalOpen = true;
    reply(RSP_OK);
}

void QueuedCommands::terminalClosed() {
    for (clsClient *client : m_core.clients.all())
        if (std::exchange(client->TerminalOpen, false))
            m_core.replies.SocketSend(client->SocketId, MSG_TERMINAL_CLOSED, {}, SendImmediate,
                                      "frmMyPort_TerminalClosed");
    emit m_core.status.showable(true);
    if (m_core.port.IsConnected()) m_connection.showConnected();
}

void QueuedCommands::send(clsClient &, const QString &message) {
    const QString field = GetField(message, 1).trimmed();
    const QByteArray text = ParseText(field, m_core.logs) + (field.endsWith('!') ? "" : "\r\n");
    if (!m_connection.isReadyForPort()) return reply(RSP_ERR, ERR_NOT_CONNECTED);
    m_core.port.deviceLink().Flush();
    m_core.port.deviceLink().Transmit(text);
    if (!m_core.port.deviceLink().isOpen()) return reply(RSP_ERR, ERR_LINK_LOST);
    reply(RSP_OK);
}

void QueuedCommands::pause(clsClient &client, const QString &message) {
    const int milliseconds = numberIn(message, 1000);
    m_core.work.run(
        client.SocketId, [=, this] { m_core.port.deviceLink().Delay(milliseconds); },
        [this](const auto &error) {
            if (error) return reply(RSP_ERR, error->number());
            reply(RSP_OK);
        });
}

void QueuedCommands::awaitText(clsClient &client, const QString &message) {
    const QByteArray text = ParseText(GetField(message, 1), m_core.logs);
    if (!m_connection.isReadyForPort()) return reply(RSP_ERR, ERR_NOT_CONNECTED);
    const auto found = std::make_shared<bool>();
    m_core.work.run(
        client.SocketId, [=, this] { *found = m_core.port.deviceLink().WaitFor(text, -1, true); },
        [=, this](const auto &error) {
            if (*found) return reply(RSP_OK);
            reply(RSP_ERR, error ? error->number() : ERR_WAITFOR);
        });
}

void QueuedCommands::setRetries(clsClient &, const QString &message) {
    m_devices.setRetries(numberIn(message));
    reply(RSP_OK);
}

void QueuedCommands::setTimeout(clsClient &, const QString &message) {
    m_devices.setTimeout(numberIn(message, 1000));
    reply(RSP_OK);
}

void QueuedCommands::setInactivityTimeout(clsClient &, const QString &message) {
    m_core.port.setInactivityTimeout(numberIn(message));
    reply(RSP_OK);
}

void QueuedCommands::setDelay(clsClient &, const QString &message) {
    m_devices.setDelay(numberIn(message, 100));
    reply(RSP_OK);
}

void QueuedCommands::openCapture(clsClient &client, const QString &message) {
    if (client.CaptureFile) return reply(RSP_OK);
    if (m_core.port.CaptureOn()) throw Error(ERR_FILE_OPEN, "Same client has already opened the capture log");
    m_core.port.OpenCaptureLog(GetField(message, 1));
    client.CaptureFile = true;
    reply(RSP_OK);
}

void QueuedCommands::closeCapture(clsClient &client, const QString &) {
    if (!client.CaptureFile)
        throw Error(ERR_FILE_OPEN, "Client does not have permission to close the capture log.");
    m_core.port.CloseCaptureLog();
    reply(RSP_OK);
}

}  // namespace commserver
