#pragma once

#include "commserver/devices/factory.h"
#include "servercore.h"

namespace commserver {

/// The site's controller and its tank gauge, as the current connect request describes them, and the exchange
/// that prepares the link for one or the other. Whatever waits for the site runs on the device thread, and
/// its result goes to the callback.
class SiteDevices : private DeviceHost {
public:
    using Done = DeviceWork::Done;
    using Replied = std::function<void(const DeviceReply &)>;

    SiteDevices(ServerCore &core, const DeviceFactory &factory) : m_core(core), m_factory(factory) {}

    /// The request of the link in use, or of the last one.
    const ConnectRequest &request() const { return m_request; }
    const QByteArray &preDialText() const { return m_preDialText; }
    void adopt(const ConnectRequest &request);  // ERR_PARSE where its strings are wrong

    /// Makes the dialogues for a new link and prepares it for the device that is meant.
    void setUp(const QString &client, const Done &done);
    /// Switches the link to the site's other device.
    void switchTo(const ConnectRequest &request, const QString &client, const Done &done);
    /// What a site needs before a link to it ends.
    void prepareHangup(const QString &client, const std::function<void()> &done);
    void linkEnded();

    bool inUse() const { return m_device != nullptr; }
    /// Gives a command to the device in use.
    void dispatch(const QString &client, int code, const QString &message, const Replied &replied);
    /// Logs off, after a passthrough port has been closed.
    void logOff(const QString &client, const QString &message, const Replied &replied);

    int retryCount() const { return m_retries; }
    // For the present devices and later ones. ERR_OUT_OF_RANGE where they refuse the value.
    void setRetries(int retries);
    void setTimeout(int milliseconds);
    void setDelay(int milliseconds);  // new devices start with the usual delay again

private:
    using Device = std::shared_ptr<clsDevice>;

    DeviceLink &link() override { return m_core.port.deviceLink(); }
    clsCommDetailLog &detailLog() override { return m_core.port.detailLog(); }
    clsKillFiles &killFiles() override { return m_core.killFiles; }
    void SocketSend(const QString &client, int code, const QString &text) override;
    void showProgress(const QString &text) override { emit m_core.status.progress(text); }

    void noteReply(const clsDevice &device, int code, const DeviceReply &reply);
    bool mustLogOffAtHangup();
    void createDevices();
    DeviceCommand command(const QString &client, int code, const QString &message = {}) const;
    void run(const Device &device, const DeviceCommand &command, bool closePassthrough,
             const Replied &replied);

    // These run on the device thread.
    void sendLinkString(const QByteArray &text);
    void openPassthrough(clsDevice &controller, const DeviceCommand &command);
    void closePassthrough(clsDevice &controller, DeviceCommand command);

    ServerCore &m_core;
    const DeviceFactory m_factory;
    ConnectRequest m_request;
    QByteArray m_preDialText, m_postConnectText, m_switchText;
    Device m_controller, m_gauge;
    Device m_device;          // one of them: the one that commands go to
    bool m_loggedOn = false;  // to the controller
    int m_retries = 1, m_timeout = 45000;
};

}  // namespace commserver
