#include "immediatecommands.h"

#include "domain/protocol.h"

namespace commserver {

void ImmediateCommands::carryOut(const Message &message) {
    const int code = protocolCode(message.text);
    if (code == CMD_OPEN_SERVER) return open(message.sender);
    if (message.sender == m_core.socket.name()) return cancelAll();  // Cancel in our own window
    clsClient *const client = m_core.clients.Item(message.sender);
    if (!client) return;
    client->setSocketOk(true);

    switch (code) {
        case CMD_CANCEL:
            return cancelWork(*client);
        case CMD_CONNECT:
            // All that follows is the record: a ";" in one of its texts doesn't end it.
            return m_sharing.admit(client->SocketId, ConnectRequest::fromRecord(message.text.mid(4)));
        case CMD_HANGUP:
            return leaveSite(*client);
        case CMD_CLOSE:
            return close(*client);
        case CMD_DETLOG_ON:
            return openDetailLog(*client);
        case CMD_DETLOG_OFF:
            return closeDetailLog(*client);
        case CMD_QUERY_ACTIVE:
            return reply(*client, RSP_OK, "CommandThere");
        case CMD_QUERY_BUSY:
            return reply(*client, m_queue.InProcess() ? RSP_BUSY : RSP_OK, "CommandBusy");
        case CMD_BATCH_MODE:
            client->BatchMode = true;
            return reply(*client, RSP_OK, "CommandBatchMode", SendQueued);
        default:
            m_core.replies.refuse(client->SocketId, ERR_UNKNOWN_COMMAND, SendImmediate, "UnknownCommand");
    }
}

void ImmediateCommands::reply(const clsClient &client, int code, const char *source, int flags) {
    m_core.replies.SocketSend(client.SocketId, code, {}, flags, source);
}

/// A client that is registered already keeps its state.
void ImmediateCommands::open(const QString &sender) {
    clsClient *const known = m_core.clients.Item(sender);
    clsClient &client = known ? *known : m_core.clients.Add(sender);
    client.setSocketOk(true);
    m_core.socket.forget(sender);  // what it asked for before it was restarted or gave up waiting
    reply(client, RSP_PORT_OPENED, "CommandOpenComm");
}

void ImmediateCommands::cancelAll() {
    if (m_core.clients.ConnectingCount() > 0)
        m_connection.CancelConnect();
    else
        m_core.work.Cancel();
}

/// It is being connected, or would be at the next opportunity.
bool ImmediateCommands::wantsConnection(const clsClient &client) {
    return client.Connecting() || (!client.Connected() && m_sharing.withdraw(client.SocketId));
}

void ImmediateCommands::cancelWork(clsClient &client) {
    if (client.TerminalOpen)
        m_core.port.CloseTerminalWindow();
    else if (wantsConnection(client))
        client.setState(CLIENT_DISCONNECTING);
    else
        m_core.work.Cancel(client.SocketId);
    reply(client, RSP_OK, "CommandCancel");
    if (m_core.socket.forget(client.SocketId))
        m_core.replies.refuse(client.SocketId, ERR_ABORTED, SendQueued, "CommandCancel");
}

void ImmediateCommands::leaveSite(clsClient &client) {
    m_core.logs.debug.WriteLog("CommandHangup 1");
    m_core.work.Cancel(client.SocketId);
    if (wantsConnection(client)) {
        m_core.logs.debug.WriteLog("CommandHangup 2");
        client.setState(CLIENT_DISCONNECTING);
        return reply(client, RSP_OK, "CommandHangup - CLIENT_CONNECTING");
    }
    if (!client.Connected()) {
        m_core.logs.debug.WriteLog("CommandHangup 5");
        client.setState(CLIENT_IDLE);
        return reply(client, RSP_OK, "CommandHangup - client not connected/ing");
    }
    m_core.logs.debug.WriteLog("CommandHangup 3");
    if (m_core.clients.ConnectedCount() > 1) return leaveToOthers(client);

    // The last client gets its answer when the link has ended.
    m_core.logs.debug.WriteLog("CommandHangup 4");
    client.RequestedHangup = true;
    m_devices.prepareHangup(client.SocketId, [this, name = client.SocketId] {
        clsClient *const client = m_core.clients.Item(name);
        if (!client || !client->Connected()) return;
        if (m_core.clients.ConnectedCount() > 1) return leaveToOthers(*client);  // others joined meanwhile
        m_core.logs.debug.WriteLog("CommandHangup, this is the last client.");
        client->setState(CLIENT_HANGINGUP);
    });
}

/// Disconnects this client only; the link stays up for the others.
void ImmediateCommands::leaveToOthers(clsClient &client) {
    m_core.logs.debug.WriteLog("CommandHangup and multiple clients");
    client.setState(CLIENT_IDLE);
    reply(client, RSP_OK, "CommandHangup - multiple clients");
}

void ImmediateCommands::close(clsClient &client) {
    reply(client, RSP_PORT_CLOSED, "CommandClose");
    client.setSocketOk(false);  // the heartbeat removes it
    m_sharing.withdraw(client.SocketId);
    m_core.work.Cancel(client.SocketId);
    if (!client.Connected() || m_core.clients.ConnectedCount() > 1) return;
    m_core.logs.debug.WriteLog("CommandClose calling ProcessPreHangup");
    m_devices.prepareHangup(client.SocketId, [] {});
}

void ImmediateCommands::openDetailLog(clsClient &client) {
    clsCommDetailLog &log = m_core.port.detailLog();
    try {
        if (!log.LogOpen()) {
            log.OpenLog(m_folder + "commdet.log");
            client.DetailLog = true;
        }
        reply(client, RSP_OK, "CommandDetLogOn", SendQueued);
    } catch (const Error &error) {
        m_core.logs.error.WriteError(error.number(), "frmMain.CommandDetLogOn", error.text());
        m_core.replies.refuse(client.SocketId, error.number(), SendQueued, "CommandDetLogOn");
    }
}

/// Only the client that opened the log can close it.
void ImmediateCommands::closeDetailLog(clsClient &client) {
    if (std::exchange(client.DetailLog, false)) m_core.port.detailLog().CloseLog();
    reply(client, RSP_OK, "CommandDetLogOff", SendQueued);
}

}  // namespace commserver
