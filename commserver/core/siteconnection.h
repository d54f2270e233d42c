#pragma once

#include "eztimer.h"
#include "sitedevices.h"

namespace commserver {

enum eAppState {
    APP_IDLE = 1,   // no link and no attempt under way
    APP_RETRY = 2,  // the link failed or ended
    APP_OPEN = 4,   // the port is being opened
    APP_INITED = 8,
    APP_DIALING = 16,
    APP_CONNECTED = 32,  // but not prepared for a device yet
    APP_READY = 64,
    APP_HANGINGUP = 128,
};

/// What a test wants shorter. Milliseconds, but for ConnectTimeout.
struct Timing {
    int retryWait = 15000;  // after a link has failed or ended
    int endWait = 10000;    // after the last client has gone
    LinkSettings link;
};

/// Makes the one link to a site for the clients that are connecting, and ends it when none is left.
/// The heartbeat takes it forward, one step at a time.
class SiteConnection : public QObject {
    Q_OBJECT
public:
    SiteConnection(ServerCore &core, SiteDevices &devices, const Timing &timing);

    eAppState State() const { return m_state; }
    bool isReadyForPort() const { return m_state & (APP_INITED | APP_READY); }
    bool isFinishing() const { return m_finishing; }

    /// A client wants a site, and there is no link.
    void begin(clsClient &client, const ConnectRequest &request);
    void ConnectionStep();
    void HangupClients();  // that were told to stop while they were connecting
    void CancelConnect();
    void showConnected();  // to the operator

private:
    void OpenCommPort();
    void StartConnectCommPort();
    void FinishConnectCommPort();
    void RetryConnect();
    void HangupCommPort();
    LinkSettings linkSettings() const;
    void applyInactivityTimeout();
    void giveUp(const Error &error, const char *source);
    void refuseConnecting(int error, const char *source);
    void waitBeforeRetry();
    void setIdle(const char *place);

    // What happens on the port
    void inited();
    void dialing();
    void established();
    void disconnected();
    void closing();
    void modemError(int number, const QString &text);
    void commError(int number, const QString &text);
    void inactive();

    ServerCore &m_core;
    SiteDevices &m_devices;
    const Timing m_timing;

    eAppState m_state = APP_IDLE;
    clsEZTimer m_retryTimer;
    int m_tries = 0, m_triesLeft = 0;
    int m_connectTimeout;      // seconds; grows while a modem doesn't answer
    bool m_finishing = false;  // the devices are being prepared
    bool m_inactive = false;   // the link is hung up because nobody used it
    QString m_client;          // whose request opened the link
};

}  // namespace commserver
