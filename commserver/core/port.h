#pragma once

#include "devicelink.h"
#include "link.h"

#include <QFile>
#include <QTimer>

namespace commserver {

/// The server's one port to the sites. It makes a link as it is told, gives what arrives to the device
/// dialogues, to the terminal window, to the detail log and to a capture file, and watches for
/// links that nobody uses.
class Port : public QObject {
    Q_OBJECT
public:
    explicit Port(Logs &logs);
    ~Port() override;

    void OpenComm(const LinkSettings &settings);
    void Connect();
    void Hangup();
    /// Ends a link on which more than `MostWaiting` bytes have yet to go out.
    void Output(const QByteArray &text);
    static constexpr qint64 MostWaiting = 1 << 20;

    eCommState CommState() const { return m_link ? m_link->CommState() : COMM_CLOSED; }
    bool IsConnected() const { return CommState() == COMM_CONNECTED; }
    eConnectType ConnectionType() const;
    QString modemPort() const { return m_link ? m_link->modemPort() : QString(); }
    int socketState() const { return m_link ? m_link->socketState() : 0; }
    int LastError() const { return m_link ? m_link->LastError() : 0; }
    QString Settings() const { return m_link ? m_link->Settings() : QStringLiteral("Not Connected"); }

    void setTimeout(int milliseconds);
    void setInactivityTimeout(int minutes);

    void OpenTerminalWindow();
    void CloseTerminalWindow();
    bool TerminalOpen() const { return m_terminalOpen; }

    void OpenCaptureLog(const QString &name);  // empties it; see trafficCopyPath()
    void CloseCaptureLog();
    bool CaptureOn() const { return m_capture.isOpen(); }

    DeviceLink &deviceLink() { return m_deviceLink; }
    clsCommDetailLog &detailLog() { return m_detailLog; }

signals:
    // The link's signals, passed on.
    void inited();
    void dialing();
    void established();
    void disconnected();
    void closing();
    void modemError(int number, const QString &text);
    void commError(int number, const QString &text);
    void inactive();  // a dialled link that nobody has used for a while

    // For the terminal window.
    void terminalOpened(const QByteArray &held);  // with what had arrived before
    void terminalReceived(const QByteArray &bytes);
    void terminalClosed();
    void captureChanged(const QString &name);   // empty: none
    void captureFailed(const QString &reason);  // it could not be written, and is closed

private:
    void follow(Link &link);
    void takeIn(const QByteArray &bytes);
    void capture(const QByteArray &bytes);
    void linkClosed();
    void watchActivity();
    void stopWatchingActivity();

    Logs &m_logs;
    clsCommDetailLog m_detailLog;
    DeviceLink m_deviceLink;
    std::unique_ptr<Link> m_link;
    eConnectType m_type = CONNECT_DIRECT;
    QFile m_capture;
    bool m_terminalOpen = false;
    int m_inactivityTimeout = 45;  // minutes
    QTimer m_inactivity;
};

}  // namespace commserver
