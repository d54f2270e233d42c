#pragma once

#include "operation.h"

namespace commserver {

/// The dialogue with a tank gauge, by the serial interface of the TLS-350.
class clsTGGeneral : public clsDevice {
public:
    using clsDevice::clsDevice;
    DeviceReply DispatchCommand(const DeviceCommand &command) override;

private:
    void logOn(const ConnectRequest &site);
    void poll(Operation &operation);
    QByteArrayList entriesFor(const QByteArray &request, const ConnectRequest &site);
    QByteArray ask(const QByteArray &request, const ConnectRequest &site);  // empty: it stays silent
    QByteArray receiveAnswer();

    QDeadlineTimer m_commandEnd;
};

// All that is known of the other gauges is that they fill the same report, so they share this dialogue.
using clsTG1500 = clsTGGeneral;
using clsTGLG1 = clsTGGeneral;
using clsTGLG3 = clsTGGeneral;
using clsTGVR350 = clsTGGeneral;

}  // namespace commserver
