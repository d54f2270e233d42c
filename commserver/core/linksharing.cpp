#include "linksharing.h"

#include "commserver/protocol.h"

namespace {
constexpr size_t MostPending = 1000;
}

void LinkSharing::add(const QString &client, const QString &message) {
    if (m_pending.size() >= MostPending)
        return m_core.replies.SocketSend(client, RSP_BUSY, {}, SendImmediate, "CommandConnectSite");
    m_core.logs.debug.WriteLog("Adding this client to the pending clients: " + client);
    m_pending.push_back({client, message});
}

bool LinkSharing::withdraw(const QString &client) {
    return std::erase_if(m_pending, [&](const Pending &pending) { return pending.client == client; }) > 0;
}

void LinkSharing::NextPendingClient() {
    if (m_pending.empty()) return;
    const bool ended = m_connection.State() == APP_RETRY && m_core.clients.ConnectingCount() == 0;
    if (ended) return;  // the next step makes room for a new link
    const Pending pending = m_pending.front();
    m_pending.pop_front();
    clsClient *const client = m_core.clients.Item(pending.client);
    if (!client) return;
    try {
        ProcessPendingClient(*client, pending);
    } catch (const Error &error) {
        m_core.logs.error.WriteError(error.number(), "frmMain.ProcessPendingClient", error.text());
        client->setState(CLIENT_IDLE);
        answer(*client, RSP_ERR, error.number());
    }
}

void LinkSharing::ProcessPendingClient(clsClient &client, const Pending &pending) {
    const eAppState state = m_connection.State();
    m_core.logs.debug.WriteLog(
        QStringLiteral("ProcessPendingClient for %1, app state is %2").arg(client.SocketId).arg(state));
    const ConnectRequest request = ConnectRequest::fromRecord(GetField(pending.message, 1));
    const ConnectRequest &current = m_devices.request();

    if (state == APP_IDLE) return m_connection.begin(client, request, pending.message);
    if (state == APP_HANGINGUP) return answer(client, RSP_ERR, ERR_LINK_LOST);
    if (request.SiteID != current.SiteID) {
        m_core.logs.socket.WriteSTAT("ProcessPendingClients, cannot connect to a different site");
        return answer(client, RSP_ERR, ERR_OTHER_SITE);
    }

    const bool usesLink = client.Connecting() || client.Connected();
    if (request.ConnectWho == current.ConnectWho)
        return usesLink ? answer(client, RSP_BUSY) : AddConnection(client);
    if (request.connectionKey() != current.connectionKey()) return answer(client, RSP_ERR, ERR_OTHER_LINE);
    const bool alone = m_core.clients.ConnectingCount() + m_core.clients.ConnectedCount() == 1;
    if (!usesLink || !alone || m_connection.isFinishing()) return answer(client, RSP_BUSY);
    Reconnect(client, request, pending.message);
}

/// Brings a client to where the link is, and tells it what it has missed.
void LinkSharing::AddConnection(clsClient &client) {
    const eAppState state = m_connection.State();
    const bool dialled = state >= APP_DIALING && !m_devices.request().isDirect();
    client.setState(state == APP_READY    ? CLIENT_CONNECTED
                    : dialled             ? CLIENT_DIALING
                    : state >= APP_INITED ? CLIENT_INITED
                                          : CLIENT_OPEN);
    client.InitedSent = state >= APP_INITED;
    client.DialingSent = dialled;
    if (state >= APP_INITED) answer(client, RSP_PORT_INITED);
    if (dialled) answer(client, RSP_DIALING);
    if (state == APP_READY) answer(client, RSP_CONNECTED);
}

/// The link stays up; only the device at its end changes.
void LinkSharing::Reconnect(clsClient &client, const ConnectRequest &request, const QString &message) {
    if (m_connection.State() != APP_READY) return m_devices.adopt(request);  // the link isn't prepared yet
    m_devices.switchTo(request, client.SocketId, message, [this, name = client.SocketId](const auto &error) {
        clsClient *const client = m_core.clients.Item(name);
        if (error) m_core.logs.error.WriteError(error->number(), "frmMain.Reconnect", error->text());
        if (!client || m_connection.State() != APP_READY) return;
        if (error) {
            client->setState(CLIENT_IDLE);
            return answer(*client, RSP_ERR, error->number());
        }
        m_core.clients.MarkClients(CLIENT_LOGGEDIN, CLIENT_CONNECTED);  // this device doesn't know them
        answer(*client, RSP_CONNECTED);
    });
}

void LinkSharing::answer(const clsClient &client, int code, int error) {
    const QString text = error ? QString::number(error) : QString();
    m_core.replies.SocketSend(client.SocketId, code, text, SendImmediate, "ProcessPendingClient");
}
