#pragma once

#include "link.h"

#include <functional>
#include <optional>
#include <QSerialPort>
#include <QTimer>

namespace commserver {

/// What a serial port tells beside its data. The counts only grow.
struct LineStatus {
    bool carrier = false, clearToSend = false, dataSetReady = false, ring = false;
    int breaks = 0, framingErrors = 0, overruns = 0, parityErrors = 0;
};

/// A link over a serial port.
class SerialLink : public Link {
    Q_OBJECT
public:
    SerialLink(const LinkSettings &settings, Logs &logs, clsCommDetailLog &detailLog);

    void Hangup() override;
    qint64 waiting() const override { return m_port.bytesToWrite(); }

protected:
    void write(const QByteArray &text) override { m_port.write(text); }

    /// Opens the port, sends the text that comes before everything else and goes on with `next`.
    void openPort(eCommState state, const std::function<void()> &next);
    virtual void close();
    /// Runs `next` after the pause that a modem needs, unless the link has gone on by then.
    void afterPause(const std::function<void()> &next);

    virtual std::optional<LineStatus> lineStatus();  // none where the port has no such lines
    bool hasLines() const { return m_status.has_value(); }
    virtual void carrierChanged(bool up) = 0;

private:
    void logRefusedSettings(const QString &given);
    void watchLines();
    void failed(int number, const QString &text);

    QSerialPort m_port;
    QTimer m_watch;
    std::optional<LineStatus> m_status;
    int m_parityErrors = 0;  // since the port was opened
};

/// A serial cable to the site.
class DirectLink : public SerialLink {
    Q_OBJECT
public:
    using SerialLink::SerialLink;

    void OpenComm() override;
    void Connect() override;
    QString Settings() const override;

protected:
    void carrierChanged(bool up) override;
};

}  // namespace commserver
