#pragma once

#include "siteconnection.h"

#include <deque>

namespace commserver {

/// Decides what a client's connect request does to the one link: open it, join it, switch it to the
/// site's other device, or nothing. The heartbeat serves the requests one by one.
class LinkSharing {
public:
    LinkSharing(ServerCore &core, SiteDevices &devices, SiteConnection &connection)
        : m_core(core), m_devices(devices), m_connection(connection) {}

    void admit(const QString &client, const ConnectRequest &request);
    bool withdraw(const QString &client);  // False: it has asked for nothing that isn't served yet
    void NextPendingClient();

private:
    struct Pending {
        QString client;
        ConnectRequest request;
    };
    void ProcessPendingClient(clsClient &client, const ConnectRequest &request);
    void AddConnection(clsClient &client);
    void Reconnect(clsClient &client, const ConnectRequest &request);
    void answer(const clsClient &client, int code, const char *source = "ProcessPendingClient");
    void refuse(const clsClient &client, int error, const char *source = "ProcessPendingClient");

    ServerCore &m_core;
    SiteDevices &m_devices;
    SiteConnection &m_connection;
    std::deque<Pending> m_pending;
};

}  // namespace commserver
