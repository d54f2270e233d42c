#include "linksharing.h"

#include "domain/protocol.h"

namespace commserver {

namespace {
constexpr size_t MostPending = 1000;

/// How the device is reached. Where several share a line, the strings choose among them.
QString wayTo(const ConnectRequest &request) {
    return request.connectionKey() + request.PreDialStr + request.PostDialStr + request.SwitchStr;
}
}  // namespace

void LinkSharing::admit(const QString &client, const ConnectRequest &request) {
    if (m_pending.size() >= MostPending)
        return m_core.replies.SocketSend(client, RSP_BUSY, {}, SendImmediate, "CommandConnectSite");
    m_core.logs.debug.WriteLog("Adding this client to the pending clients: " + client);
    m_pending.push_back({client, request});
    m_core.logs.debug.WriteLog(QStringLiteral("We now have this many clients: %1").arg(m_pending.size()));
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
    m_core.logs.debug.WriteLog("I am removing a client for the colPendingClients");
    m_core.logs.debug.WriteLog("The client is: " + pending.client);
    clsClient *const client = m_core.clients.Item(pending.client);
    if (!client) return;
    try {
        ProcessPendingClient(*client, pending.request);
    } catch (const Error &error) {
        m_core.logs.error.WriteError(error.number(), "frmMain.ProcessPendingClient", error.text());
        client->setState(CLIENT_IDLE);
        refuse(*client, error.number(), "ProcessPendingClient, exception");
    }
}

void LinkSharing::ProcessPendingClient(clsClient &client, const ConnectRequest &request) {
    const eAppState state = m_connection.State();
    m_core.logs.debug.WriteLog("ProcessPendingClient for " + client.SocketId);
    m_core.logs.debug.WriteLog(QStringLiteral("ProcessPendingClient app state is %1").arg(state));
    const ConnectRequest &current = m_devices.request();

    // Between two calls the link is idle, but somebody may be waiting for the next one.
    const bool othersConnect = m_core.clients.ConnectingCount() > int(client.Connecting());
    if (state == APP_IDLE && !othersConnect) return m_connection.begin(client, request);
    m_core.logs.debug.WriteLog(
        "ProcessPendingClient application is already connected to or connecting to a site");
    if (state == APP_HANGINGUP) return refuse(client, ERR_LINK_LOST);
    const bool toSameDevice = request.ConnectWho == current.ConnectWho;
    // After a renumbering, the link may lead to the site that had this ID before.
    if (request.SiteID != current.SiteID || (toSameDevice && wayTo(request) != wayTo(current))) {
        m_core.logs.socket.WriteSTAT("ProcessPendingClients, cannot connect to a different site");
        return refuse(client, ERR_OTHER_SITE);
    }

    m_core.logs.debug.WriteLog("ProcessPendingClient connecting to same site");
    const bool usesLink = client.Connecting() || client.Connected();
    if (toSameDevice) {
        if (usesLink) return answer(client, RSP_BUSY);
        return AddConnection(client);
    }
    if (request.connectionKey() != current.connectionKey()) return refuse(client, ERR_OTHER_LINE);
    const bool alone = m_core.clients.ConnectingCount() + m_core.clients.ConnectedCount() == 1;
    if (!usesLink || !alone || m_connection.isFinishing()) return answer(client, RSP_BUSY);
    Reconnect(client, request);
}

/// Lets a client join the link in its present state, and sends it the replies that it has missed.
void LinkSharing::AddConnection(clsClient &client) {
    const eAppState state = m_connection.State();
    const bool dialled = state >= APP_DIALING && m_core.port.ConnectionType() != CONNECT_DIRECT;
    client.setState(state == APP_READY    ? CLIENT_CONNECTED
                    : dialled             ? CLIENT_DIALING
                    : state >= APP_INITED ? CLIENT_INITED
                                          : CLIENT_OPEN);
    client.InitedSent = state >= APP_INITED;
    client.DialingSent = dialled;
    if (state >= APP_INITED) answer(client, RSP_PORT_INITED, "AddConnection");
    if (dialled) answer(client, RSP_DIALING, "AddConnection");
    if (state == APP_READY) answer(client, RSP_CONNECTED, "AddConnection");
}

/// The link stays up; only the device at its end changes.
void LinkSharing::Reconnect(clsClient &client, const ConnectRequest &request) {
    if (m_connection.State() != APP_READY) return m_devices.adopt(request);  // the link isn't prepared yet
    m_devices.switchTo(request, client.SocketId, [this, name = client.SocketId](const auto &error) {
        clsClient *const client = m_core.clients.Item(name);
        if (error) m_core.logs.error.WriteError(error->number(), "frmMain.Reconnect", error->text());
        if (!client || m_connection.State() != APP_READY) return;
        if (error) {
            client->setState(CLIENT_IDLE);
            return refuse(*client, error->number(), "ProcessPendingClient, exception");
        }
        m_core.clients.MarkClients(CLIENT_LOGGEDIN, CLIENT_CONNECTED);  // they must log on anew
        answer(*client, RSP_CONNECTED, "AddConnection");
    });
}

void LinkSharing::answer(const clsClient &client, int code, const char *source) {
    m_core.replies.SocketSend(client.SocketId, code, {}, SendImmediate, source);
}

void LinkSharing::refuse(const clsClient &client, int error, const char *source) {
    m_core.replies.refuse(client.SocketId, error, SendImmediate, source);
}

}  // namespace commserver
