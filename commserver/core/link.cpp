#include "modemlink.h"
#include "networklink.h"
#include "seriallink.h"

namespace commserver {

void Link::Output(const QByteArray &text) {
    if (text.isEmpty()) {
        m_logs.debug.WriteLog("Empty string sent to Output");
    } else {
        m_detailLog.WriteSEND(text);
        write(text);
    }
    emit sent(text);
}

void Link::takeIn(const QByteArray &bytes) {
    m_detailLog.WriteRECV(bytes);
    emit received(bytes);
}

std::unique_ptr<Link> createLink(const LinkSettings &settings, Logs &logs, clsCommDetailLog &detailLog) {
    switch (settings.ConnectionType) {
        case CONNECT_MODEM:
            return std::make_unique<ModemLink>(settings, logs, detailLog);
        case CONNECT_NETWORK:
            return std::make_unique<NetworkLink>(settings, logs, detailLog);
        default:
            return std::make_unique<DirectLink>(settings, logs, detailLog);
    }
}

}  // namespace commserver
