#pragma once

#include "domain/connectrequest.h"
#include "domain/protocol.h"
#include "platform/forms/waits.h"
#include "platform/messages/messagesocket.h"

#include <functional>
#include <memory>
#include <QSocketNotifier>
#include <QTcpServer>
#include <QTcpSocket>

/// Whether something comes true while events run.
inline bool happens(const std::function<bool()> &condition, int milliseconds = 60000) {
    return waitUntil(condition, milliseconds);
}

/// A program that uses the server.
class Client {
public:
    explicit Client(const QString &name);

    void send(const QString &text, int flags = SendImmediate);
    /// Sends a message and gives the next answer; "nothing" when none comes.
    QString ask(const QString &text, int flags = SendImmediate);
    QString next();
    /// The next answers, joined by blanks, up to the one that begins with the code.
    QString until(int code);

private:
    MessageSocket m_socket;
    QStringList m_received;
};

/// The other end of a link: collects what comes and answers it.
class Site {
public:
    using Script = std::function<QByteArray(const QByteArray &line)>;  // each with its CR
    virtual ~Site() = default;
    virtual void send(const QByteArray &text) = 0;

    QByteArray received() const { return m_received; }
    void forget() { m_received.clear(); }  // what has come until now
    Script script = [](const QByteArray &) { return QByteArray(); };

protected:
    void take(const QByteArray &bytes);

private:
    QByteArray m_received;
    QByteArray m_line;  // without its end yet
};

/// A site on the network.
class NetworkSite : public Site {
public:
    NetworkSite();
    QString phone() const { return QStringLiteral("127.0.0.1/%1").arg(m_server.serverPort()); }
    void send(const QByteArray &text) override;
    void hangUp() { m_peer->close(); }
    bool isConnected() const { return m_peer && m_peer->state() == QTcpSocket::ConnectedState; }

private:
    QTcpServer m_server;
    QTcpSocket *m_peer = nullptr;
};

/// Something at the other end of a serial line: a pseudo-terminal, known to the server as a COM port.
class SerialSite : public Site {
public:
    explicit SerialSite(int port);
    ~SerialSite() override;
    void send(const QByteArray &text) override;
    void unplug();

private:
    int m_line = -1, m_cable = -1;
    std::unique_ptr<QSocketNotifier> m_notifier;
};

/// Answers like a modem; `dialled` is what it says to ATDT.
Site::Script modem(const QByteArray &dialled);

ConnectRequest networkRequest(const NetworkSite &site);
ConnectRequest serialRequest(int port);
ConnectRequest modemRequest(int port);
QString connectMessage(const ConnectRequest &request);
