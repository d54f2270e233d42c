#pragma once

#include "siteconnection.h"

namespace commserver {

/// Carries out the queued messages, each to its end before the next is taken: the work that needs the
/// link to a site.
class QueuedCommands : public QObject {
    Q_OBJECT
public:
    QueuedCommands(ServerCore &core, SiteDevices &devices, SiteConnection &connection);

    bool InProcess() const { return !m_client.isEmpty(); }

private:
    struct Handler;
    static const Handler handlers[];

    void ProcessMessage();
    void carryOut(const Message &message);
    void carryOut(clsClient &client, int code, const QString &message);

    void logOn(clsClient &client, const QString &message);
    void logOff(clsClient &client, const QString &message);
    void openTerminal(clsClient &client, const QString &message);
    void send(clsClient &client, const QString &message);
    void pause(clsClient &client, const QString &message);
    void awaitText(clsClient &client, const QString &message);
    void setRetries(clsClient &client, const QString &message);
    void setTimeout(clsClient &client, const QString &message);
    void setInactivityTimeout(clsClient &client, const QString &message);
    void setDelay(clsClient &client, const QString &message);
    void openCapture(clsClient &client, const QString &message);
    void closeCapture(clsClient &client, const QString &message);

    /// Answers the command under way and makes room for the next.
    void reply(int code, int error = 0, const QString &detail = {});
    void refuse(int error, const QString &description);
    void terminalClosed();

    ServerCore &m_core;
    SiteDevices &m_devices;
    SiteConnection &m_connection;
    QString m_client;  // whose command is under way; empty: none
    const char *m_handler = nullptr;
};

}  // namespace commserver
