#pragma once

#include "detaillog.h"
#include "logs.h"

#include <memory>
#include <QObject>

namespace commserver {

enum eConnectType { CONNECT_DIRECT, CONNECT_MODEM, CONNECT_NETWORK };

enum eCommState {
    COMM_CLOSED,
    COMM_OPENING,  // the serial port of a direct link is being opened
    COMM_OPEN,     // ready for Connect()
    COMM_CONNECTING,
    COMM_CONNECTED,
    COMM_INIT,   // the modem has its initialisation string
    COMM_RESET,  // the modem has its first "AT"
};

/// How a site is reached.
struct LinkSettings {
    eConnectType ConnectionType = CONNECT_DIRECT;
    QString PortNumber, BaudRate, Parity, length, stopbits;  // of the serial line
    QString PhoneNumber;
    QByteArray InitString;     // for the modem
    QByteArray PreDialString;  // sent as soon as the serial port is open
    QString NetworkAddress;
    quint16 NetworkPort = 0;

    int ConnectTimeout = 60;  // seconds until a dial must have succeeded
    int InitTimeout = 5000;   // milliseconds for each answer of the modem before that; 0 = any time
    int Pause = 500;          // milliseconds that a modem needs before it takes the next command
};

/// One connection to a site, from OpenComm() to Hangup(): one class for each way to make it. Nothing
/// here waits; signals tell what happens. A link is used once.
class Link : public QObject {
    Q_OBJECT
public:
    Link(const LinkSettings &settings, Logs &logs, clsCommDetailLog &detailLog)
        : m_settings(settings), m_logs(logs), m_detailLog(detailLog) {}

    virtual void OpenComm() = 0;  // then inited(); an Error where there is no such port
    virtual void Connect() = 0;   // of an open link: established() or a failure
    virtual void Hangup() = 0;
    void Output(const QByteArray &text);
    virtual qint64 waiting() const = 0;  // bytes that have yet to go out

    eCommState CommState() const { return m_state; }
    int LastError() const { return m_lastError; }     // 0 where there was none
    virtual QString Settings() const = 0;             // how the site is reached, for the operator
    virtual QString modemPort() const { return {}; }  // "COM1", where a modem is used
    virtual int socketState() const { return 0; }     // for the debug log

signals:
    void inited();
    void dialing();
    void established();
    // One of these ends the link, which is closed by then. commError() stands before disconnected().
    void disconnected();  // was connected
    void closing();       // was hung up before it was connected
    void modemError(int number, const QString &text);
    void commError(int number, const QString &text);

    void received(const QByteArray &bytes);
    void sent(const QByteArray &bytes);

protected:
    virtual void write(const QByteArray &text) = 0;
    void takeIn(const QByteArray &bytes);

    const LinkSettings m_settings;
    Logs &m_logs;
    clsCommDetailLog &m_detailLog;
    eCommState m_state = COMM_CLOSED;
    int m_lastError = 0;
};

std::unique_ptr<Link> createLink(const LinkSettings &settings, Logs &logs, clsCommDetailLog &detailLog);

}  // namespace commserver
