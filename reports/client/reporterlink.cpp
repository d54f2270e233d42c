/*
 * Sends requests to the report runner and turns what comes back into a ReporterReply. Messages
 * reach take() directly or from the socket's queue; it logs them, updates m_talking and emits
 * replied(). When the socket reports a loss while m_talking is set, a closing message is made up,
 * so that listeners learn of the end by the same signal.
 */
#include "reporterlink.h"

#include "domain/protocol.h"
#include "platform/system/error.h"
#include "shared/logging.h"

#include <utility>

ReporterReply ReporterReply::from(const Message &message) {
    ReporterReply reply;
    reply.sender = message.sender;
    reply.text = message.text;

    const int code = protocolCode(message.text);
    // In "502;149;943;path" the closing command comes before the error number, so the number is
    // 943 from field 2 and the detail "path". In "502;942;cFuel.vsr" field 1 already holds the
    // number.
    const bool givesUp = code == RSP_ERR && GetField(message.text, 1).toInt() == CMD_CLOSE;
    const int numberField = givesUp ? 2 : 1;
    const int number = GetField(message.text, numberField).toInt();
    reply.detail = message.text.section(';', numberField + 1);

    if (code == RSP_OK) {
        reply.kind = Done;
        reply.code = number;
    } else if (code == RSP_ERR || code == CMD_CLOSE) {
        reply.kind = code == CMD_CLOSE || givesUp ? Closed : Failed;
        reply.error = number;
    }
    return reply;
}

ReporterLink::ReporterLink(QObject *parent) : QObject(parent) {
    const auto takeWaiting = [this] {
        while (const auto message = m_socket.next()) take(*message);
    };
    connect(&m_socket, &MessageSocket::received, this, &ReporterLink::take);
    connect(&m_socket, &MessageSocket::notified, this, takeWaiting);
    connect(&m_socket, &MessageSocket::lost, this, [this, takeWaiting](const QString &name) {
        // What still waits comes first: it may hold the runner's own closing, which clears
        // m_talking and spares a second one.
        takeWaiting();
        if (std::exchange(m_talking, false))
            emit replied(ReporterReply::from({name, protocolMessage(CMD_CLOSE)}));
    });
}

void ReporterLink::open(const QString &ownName) {
    if (!m_socket.open(ownName)) throw Error(m_socket.lastError(), m_socket.lastErrorText());
}

void ReporterLink::send(const QString &request, int flags, const QString &note) {
    if (!logDatabase.isEmpty())
        LogDebug(m_socket.name(), request.left(3), note.isEmpty() ? request : request + " [" + note + "]",
                 logDatabase);
    if (!m_socket.send(SocketName::Reporter, request, flags))
        throw Error(m_socket.lastError(), m_socket.lastErrorText());
    // A request that failed has thrown before this, so it leaves no reply to wait for.
    m_talking = true;
}

void ReporterLink::take(const Message &message) {
    if (!logDatabase.isEmpty()) LogDebug(message.sender, message.text.left(3), message.text, logDatabase);
    const ReporterReply reply = ReporterReply::from(message);
    // Set before the signal, as a receiver may call send(), which sets it again. "501;149" ends
    // the talk too, though its kind is Done.
    m_talking = reply.kind != ReporterReply::Closed && reply.code != CMD_CLOSE;
    emit replied(reply);
}

QString layoutFileOf(const QString &rptName, const QString &menuItem) {
    return (menuItem == "Z" ? "s" : "c") + rptName + ".vsr";
}
