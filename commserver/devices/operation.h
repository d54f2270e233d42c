#pragma once

#include "clsdevice.h"
#include "domain/protocol.h"

namespace commserver {

/// A command that works through records: it tells its client and the operator how it gets on.
class Operation {
public:
    Operation(DeviceHost &host, const DeviceCommand &command, const QString &title)
        : m_host(host), m_command(command), m_title(title) {
        host.SocketSend(command.client, RSP_STARTED, protocolName(command.code));
        host.showProgress(title);
    }

    const ConnectRequest &request() const { return m_command.request; }
    QString field(int number) const { return GetField(m_command.message, number); }
    QString path() const { return field(1); }

    void countRecord() {
        m_host.SocketSend(m_command.client, RSP_IN_PROGRESS);
        m_host.showProgress(QStringLiteral("%1: record %2").arg(m_title).arg(++m_records));
    }

private:
    DeviceHost &m_host;
    const DeviceCommand &m_command;
    const QString m_title;
    int m_records = 0;
};

}  // namespace commserver
