/*
 * Exchanges text messages with one peer program on behalf of a link. The link calls use() before
 * send(), since the socket is opened on the first send under the name given there. Messages from
 * the peer come out as received(), split into a code and two fields, while a timer that await()
 * sets reports silence.
 */
#include "channel.h"

#include "domain/connectrequest.h"
#include "domain/protocol.h"
#include "shared/logging.h"

#include <QRegularExpression>

namespace commclient {

Channel::Channel(const QString &peer) : m_peer(peer) {
    m_socket.setTimeout(60000);
    m_patience.setSingleShot(true);
    connect(&m_patience, &QTimer::timeout, this, &Channel::silent);
    connect(&m_socket, &MessageSocket::received, this, &Channel::take);
    connect(&m_socket, &MessageSocket::notified, this, [this] {
        while (const std::optional<Message> message = m_socket.next()) take(*message);
    });
    connect(&m_socket, &MessageSocket::lost, this, &Channel::lost);
}

void Channel::use(const Command &command) {
    m_logDatabase = command.logDatabase;
    // The name stays fixed while the socket is open, so that logs and traces match it.
    if (m_socket.name().isEmpty()) m_name = command.socketName;
}

void Channel::await(int milliseconds) {
    // Starting a running timer sets it back to the full time.
    if (milliseconds > 0)
        m_patience.start(milliseconds);
    else
        m_patience.stop();
}

bool Channel::send(const QString &message, int flags) {
    if (m_socket.name().isEmpty() && !m_socket.open(m_name)) return false;
    trace(m_name, message);
    return m_socket.send(m_peer, message, flags);
}

Failure Channel::lastFailure() const {
    return {TWComDLL::NonCritical, m_socket.lastError(), m_socket.lastErrorText()};
}

void Channel::log(int code, const Failure &failure, const QString &siteId) const {
    LogAppError(m_name, protocolMessage(code), failure.number, failure.reason, siteId, m_logDatabase);
}

void Channel::close() {
    m_patience.stop();
    m_socket.close();
}

void Channel::take(const Message &message) {
    // Messages from other senders are dropped untraced.
    if (message.sender != m_peer) return;
    trace(m_peer, message.text);
    emit received(protocolCode(message.text), GetField(message.text, 1), GetField(message.text, 2));
}

void Channel::trace(const QString &origin, const QString &message) const {
    static const QRegularExpression binary("[\\x00-\\x1f]");
    // Credentials are taken out before the text is cut to 255 characters, since a cut could leave
    // a part that is no longer recognised.
    LogDebug(origin, message.left(3), withoutCredentials(message).replace(binary, ".").left(255),
             m_logDatabase);
}

}  // namespace commclient
