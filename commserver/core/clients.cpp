#include "clients.h"

#include "platform/system/error.h"

#include <algorithm>

namespace commserver {

void clsClient::setState(eClientState state) {
    m_state = state;
    if (state == CLIENT_IDLE) InitedSent = DialingSent = RequestedHangup = false;
}

void clsClient::setSocketOk(bool ok) {
    if (ok)
        m_silent.invalidate();
    else
        m_silent.start();
    if (!ok && Connecting()) setState(CLIENT_IDLE);  // or it would keep the link from the others
}

clsClient &clsClients::Add(const QString &socketId) {
    if (Item(socketId)) throw Error(457, "This client is registered already: " + socketId);
    return *m_clients.emplace_back(std::make_unique<clsClient>(socketId));
}

clsClient *clsClients::Item(const QString &socketId) const {
    for (const auto &client : m_clients)
        if (client->SocketId == socketId) return client.get();
    return nullptr;
}

void clsClients::Remove(QString socketId) {
    std::erase_if(m_clients, [&](const auto &client) { return client->SocketId == socketId; });
}

std::vector<clsClient *> clsClients::inState(int states) const {
    std::vector<clsClient *> found;
    for (const auto &client : m_clients)
        if (client->State() & states) found.push_back(client.get());
    return found;
}

clsClient *clsClients::CommDetailClient() const {
    for (const auto &client : m_clients)
        if (client->DetailLog) return client.get();
    return nullptr;
}

void clsClients::MarkClients(int oldStates, eClientState newState) {
    for (clsClient *client : inState(oldStates)) client->setState(newState);
}

void clsClients::RemoveBadSocketClients() {
    std::erase_if(m_clients, [](const auto &client) { return client->SocketTimeout(); });
}

}  // namespace commserver
