#pragma once

#include "immediatecommands.h"

namespace commserver {

/// The communication server: answers on its message socket, keeps the clients, and holds the one link
/// to a site. It knows no window; status() and port() tell what there is to show.
class Server : public QObject {
    Q_OBJECT
public:
    struct Options {
        QString folder;  // of the logs; ends in the separator
        DeviceFactory devices;
        Timing timing;
    };
    explicit Server(const Options &options);
    ~Server() override;

    bool open();            // false: another one is running. Error where it can't work.
    void EndApplication();  // ends what is under way, then ended()
    void shutDown();        // tells the clients first
    void cancelWork();      // as the operator wants it

    Status &status() { return m_core.status; }
    Port &port() { return m_core.port; }
    Logs &logs() { return m_core.logs; }

signals:
    void ended();

private:
    void takeIn(const Message &message);
    void heartbeat();
    void releaseWhatTheGoneHeld();
    void closeUnwantedDetailLog();
    void endWithoutClients();
    void finish();

    ServerCore m_core;
    const Options m_options;
    SiteDevices m_devices{m_core, m_options.devices};
    SiteConnection m_connection{m_core, m_devices, m_options.timing};
    LinkSharing m_sharing{m_core, m_devices, m_connection};
    QueuedCommands m_queue{m_core, m_devices, m_connection};
    ImmediateCommands m_commands{m_core, m_devices, m_connection, m_sharing, m_queue, m_options.folder};

    QTimer m_heartbeat;
    clsEZTimer m_endTimer;
    bool m_endTimerRunning = false;
};

}  // namespace commserver
