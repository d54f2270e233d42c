#include "networklink.h"

#include <QNetworkProxy>

namespace commserver {

NetworkLink::NetworkLink(const LinkSettings &settings, Logs &logs, clsCommDetailLog &detailLog)
    : Link(settings, logs, detailLog) {
    m_socket.setProxy(QNetworkProxy::NoProxy);  // the desktop's is for the web
    m_socket.setReadBufferSize(16 << 10);       // so that a flood leaves time for everything else
    connect(&m_socket, &QTcpSocket::connected, this, [this] {
        m_state = COMM_CONNECTED;
        m_logs.debug.WriteLog("winsock connected");
        emit established();
    });
    connect(&m_socket, &QTcpSocket::readyRead, this, [this] { takeIn(m_socket.readAll()); });
    connect(&m_socket, &QTcpSocket::errorOccurred, this, &NetworkLink::failed);
}

void NetworkLink::OpenComm() {
    m_state = COMM_OPEN;
    emit inited();
}

void NetworkLink::Connect() {
    m_state = COMM_CONNECTING;
    m_socket.connectToHost(m_settings.NetworkAddress, m_settings.NetworkPort);
    if (m_state == COMM_CONNECTING) emit dialing();
}

void NetworkLink::Hangup() {
    close();
}

QString NetworkLink::Settings() const {
    return m_settings.NetworkAddress + ':' + QString::number(m_settings.NetworkPort);
}

void NetworkLink::failed() {
    if (m_socket.error() == QTcpSocket::RemoteHostClosedError) {
        m_logs.debug.WriteLog("winsock closed");
    } else {
        m_logs.error.WriteLog(QStringLiteral("Winsock error (Number): %1").arg(m_socket.error()));
        m_logs.error.WriteLog("Winsock error (Description): " + m_socket.errorString());
    }
    close();
}

void NetworkLink::close() {
    if (m_state == COMM_CLOSED) return;
    m_state = COMM_CLOSED;
    m_socket.flush();
    m_socket.abort();
    emit disconnected();
}

}  // namespace commserver
