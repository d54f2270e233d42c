#pragma once

#include "linksharing.h"
#include "queuedcommands.h"

namespace commserver {

/// Answers the messages that don't wait for a site, also in the middle of a queued command.
class ImmediateCommands {
public:
    /// `folder` is where the detail log goes.
    ImmediateCommands(ServerCore &core, SiteDevices &devices, SiteConnection &connection,
                      LinkSharing &sharing, const QueuedCommands &queue, const QString &folder)
        : m_core(core),
          m_devices(devices),
          m_connection(connection),
          m_sharing(sharing),
          m_queue(queue),
          m_folder(folder) {}

    void carryOut(const Message &message);

private:
    void open(const QString &sender);
    void cancelAll();
    bool wantsConnection(const clsClient &client);
    void cancelWork(clsClient &client);
    void leaveSite(clsClient &client);
    void leaveToOthers(clsClient &client);
    void close(clsClient &client);
    void openDetailLog(clsClient &client);
    void closeDetailLog(clsClient &client);
    void reply(const clsClient &client, int code, const char *source, int flags = SendImmediate);

    ServerCore &m_core;
    SiteDevices &m_devices;
    SiteConnection &m_connection;
    LinkSharing &m_sharing;
    const QueuedCommands &m_queue;
    const QString m_folder;
};

}  // namespace commserver
