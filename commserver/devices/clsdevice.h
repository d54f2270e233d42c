#pragma once

#include "commserver/core/detaillog.h"
#include "commserver/core/devicelink.h"
#include "commserver/core/killfiles.h"
#include "domain/connectrequest.h"
#include "platform/system/error.h"

namespace commserver {

/// What a dialogue can use of the server. Its members may be called from the dialogue's thread.
class DeviceHost {
public:
    virtual ~DeviceHost() = default;

    virtual DeviceLink &link() = 0;
    virtual clsCommDetailLog &detailLog() = 0;
    virtual clsKillFiles &killFiles() = 0;
    /// Tells the client how its command gets on: RSP_STARTED, RSP_IN_PROGRESS, RSP_COMPLETED.
    virtual void SocketSend(const QString &client, int code, const QString &text = {}) = 0;
    /// Tells the operator, in the status window and the tray icon.
    virtual void showProgress(const QString &text) = 0;
};

/// A command that a client gives to a device.
struct DeviceCommand {
    int code = 0;
    QString message;         // whole, with its fields
    QString client;          // empty: the server itself asks
    ConnectRequest request;  // of the link in use, with the credentials
};

/// The answer to a command; with RSP_ERR, an error number.
struct DeviceReply {
    int code;
    int error = 0;
    QString detail = {};  // that the error's text at the client needs
};

/// An error whose number doesn't tell the client enough.
struct DetailedError : Error {
    DetailedError(int number, const QString &text, const QString &detail)
        : Error(number, text), detail(detail) {}
    const QString detail;
};

/// A dialogue with a site controller or tank gauge. DispatchCommand() runs on a thread of its own,
/// waits on the link, and ends with an Error when something fails or the client cancels.
///
/// This base class stands for a device that the server doesn't know: it refuses every command.
class clsDevice {
public:
    explicit clsDevice(DeviceHost &host) : m_host(host) {}
    virtual ~clsDevice() = default;

    virtual DeviceReply DispatchCommand(const DeviceCommand &command);

    // Settings outside their range are refused with ERR_OUT_OF_RANGE. Times are milliseconds.
    int Retries() const { return m_retries; }  // 0 to 3
    int Timeout() const { return m_timeout; }  // for the device's answers; 0 to 60000
    int Delay() const { return m_delay; }      // between transmissions; 0 to 60000
    void setRetries(int retries);
    void setTimeout(int milliseconds);
    void setDelay(int milliseconds);

protected:
    DeviceHost &m_host;

private:
    std::atomic_int m_retries = 0, m_timeout = 0, m_delay = 0;
};

}  // namespace commserver
