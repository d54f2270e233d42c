#pragma once

#include "clients.h"
#include "domain/protocol.h"
#include "logs.h"

#include <QObject>

class MessageSocket;

namespace commserver {

/// Answers the clients. A client that can't be reached stays registered for a while, but silent.
class Replies : public QObject {
    Q_OBJECT
public:
    Replies(MessageSocket &socket, clsClients &clients, Logs &logs)
        : m_socket(socket), m_clients(clients), m_logs(logs) {}

    /// Sends a code, with a text where there is one; `source` is for the log only. With RSP_ERR the
    /// text begins with an error number.
    void SocketSend(const QString &client, int code, const QString &text, int flags, const char *source);
    void refuse(const QString &client, int error, int flags, const char *source,
                const QString &detail = {});            // 0: an unknown error
    void SendApplicationEnding(const QString &sender);  // also to somebody who isn't registered

    void setUnreachable(const QString &client);

signals:
    void unreachable(const QString &client);

private:
    bool deliver(const QString &client, const QString &message, int flags, const char *source);

    MessageSocket &m_socket;
    clsClients &m_clients;
    Logs &m_logs;
};

}  // namespace commserver
