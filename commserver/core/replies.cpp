#include "replies.h"

#include "domain/protocol.h"
#include "platform/messages/messagesocket.h"

namespace commserver {

namespace {
QString errorToSend(const QString &text) {
    const QString detail = text.mid(text.section(';', 0, 0).size());
    bool isNumber;
    const qint64 number = text.chopped(detail.size()).toLongLong(&isNumber);
    const qint64 raised = number - RaisedErrorBase;
    const bool unknown = !isNumber || raised == 0 || raised > std::numeric_limits<int>::max();
    return QString::number(unknown ? qint64(ERR_INTERNAL) : ownErrorNumber(number)) + detail;
}
}  // namespace

void Replies::SocketSend(const QString &client, int code, const QString &text, int flags,
                         const char *source) {
    if (code == RSP_ERR && text.isEmpty()) m_logs.debug.WriteLog("Got an error but no error number");
    const QString field = code == RSP_ERR ? errorToSend(text) : text;
    const QString message = field.isEmpty() ? protocolMessage(code) : protocolMessage(code, field);

    clsClient *const registered = m_clients.Item(client);
    if (!registered || !registered->SocketOk())
        return m_logs.socket.record(clsSocketLog::SDBL, client, flags, message, source);
    if (!deliver(client, message, flags, source)) setUnreachable(client);
}

void Replies::setUnreachable(const QString &client) {
    if (clsClient *const registered = m_clients.Item(client)) registered->setSocketOk(false);
    emit unreachable(client);
}

void Replies::refuse(const QString &client, int error, int flags, const char *source, const QString &detail) {
    const QString text = error ? QString::number(error) : QString();
    SocketSend(client, RSP_ERR, detail.isEmpty() ? text : text + ';' + detail, flags, source);
}

void Replies::SendApplicationEnding(const QString &sender) {
    deliver(sender, protocolMessage(RSP_ERR, QString::number(ERR_SERVER_ENDING)), SendImmediate,
            "SendApplicationEnding");
}

bool Replies::deliver(const QString &client, const QString &message, int flags, const char *source) {
    const bool sent = m_socket.post(client, message, flags);
    if (!sent) m_logs.error.WriteError(m_socket.lastError(), "SocketSend", m_socket.lastErrorText());
    m_logs.socket.record(sent ? clsSocketLog::SEND : clsSocketLog::SDBL, client, flags, message, source);
    return sent;
}

}  // namespace commserver
