#pragma once

#include "command.h"
#include "failures.h"
#include "platform/messages/messagesocket.h"

#include <QTimer>

namespace commclient {

/// The messages to and from one other program. All of them go into the caller's logging database.
class Channel : public QObject {
    Q_OBJECT
public:
    explicit Channel(const QString &peer);

    void use(const Command &command);  // its logging database, and its socket name while none is open
    /// Waits so many milliseconds for the next message; with 0, as long as the peer runs.
    void await(int milliseconds);
    bool send(const QString &message, int flags);
    Failure lastFailure() const;  // of send()
    void log(int code, const Failure &failure, const QString &siteId = {}) const;
    void close();

signals:
    void received(int code, const QString &field, const QString &detail);
    void silent();
    void lost();

private:
    void take(const Message &message);
    void trace(const QString &origin, const QString &message) const;

    const QString m_peer;
    QString m_name;
    QString m_logDatabase;
    MessageSocket m_socket;
    QTimer m_patience;
};

}  // namespace commclient
