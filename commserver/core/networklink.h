#pragma once

#include "link.h"

#include <QTcpSocket>

namespace commserver {

/// Reaches the site over TCP.
class NetworkLink : public Link {
    Q_OBJECT
public:
    NetworkLink(const LinkSettings &settings, Logs &logs, clsCommDetailLog &detailLog);

    void OpenComm() override;
    void Connect() override;
    void Hangup() override;
    qint64 waiting() const override { return m_socket.bytesToWrite(); }
    QString Settings() const override;
    int socketState() const override { return m_socket.state(); }

protected:
    void write(const QByteArray &text) override { m_socket.write(text); }

private:
    void failed();
    void close();

    QTcpSocket m_socket;
};

}  // namespace commserver
