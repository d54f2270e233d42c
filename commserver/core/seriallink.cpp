#include "seriallink.h"

#include "domain/protocol.h"
#include "domain/settingskeys.h"
#include "platform/system/files.h"
#include "platform/system/settings.h"

#include <linux/serial.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <QFileInfo>
#include <QHash>

namespace commserver {

namespace {
const QHash<QString, QSerialPort::Parity> parities = {{"N", QSerialPort::NoParity},
                                                      {"E", QSerialPort::EvenParity},
                                                      {"O", QSerialPort::OddParity},
                                                      {"M", QSerialPort::MarkParity},
                                                      {"S", QSerialPort::SpaceParity}};
const QHash<QString, QSerialPort::StopBits> stops = {
    {"1", QSerialPort::OneStop}, {"1.5", QSerialPort::OneAndHalfStop}, {"2", QSerialPort::TwoStop}};

/// The system's device for a port number; a setting can name another one than the usual.
QString deviceOf(const QString &portNumber) {
    const Settings ports(SettingsKey::ServerPorts);
    return ports.text("COM" + portNumber, QStringLiteral("/dev/ttyS%1").arg(portNumber.toInt() - 1));
}

/// Qt's error text is the same for a port that is in use and one that we have no right to open.
QString whyNotOpen(const QSerialPort &port, const QString &device) {
    const QFileInfo file(device);
    if (!file.exists() || (file.isReadable() && file.isWritable())) return port.errorString();
    return "No permission. The user has to belong to the group dialout.";
}

bool configure(QSerialPort &port, const LinkSettings &settings) {
    const int dataBits = settings.length.toInt();
    return parities.contains(settings.Parity) && stops.contains(settings.stopbits) && dataBits >= 5 &&
           dataBits <= 8 && port.setBaudRate(settings.BaudRate.toInt()) &&
           port.setParity(parities[settings.Parity]) && port.setDataBits(QSerialPort::DataBits(dataBits)) &&
           port.setStopBits(stops[settings.stopbits]) && port.setFlowControl(QSerialPort::NoFlowControl);
}
}  // namespace

SerialLink::SerialLink(const LinkSettings &settings, Logs &logs, clsCommDetailLog &detailLog)
    : Link(settings, logs, detailLog) {
    m_port.setReadBufferSize(16 << 10);
    m_watch.setInterval(100);
    connect(&m_watch, &QTimer::timeout, this, &SerialLink::watchLines);
    connect(&m_port, &QSerialPort::readyRead, this, [this] { takeIn(m_port.readAll()); });
    connect(&m_port, &QSerialPort::errorOccurred, this, [this](QSerialPort::SerialPortError error) {
        if (error == QSerialPort::ResourceError || error == QSerialPort::WriteError ||
            error == QSerialPort::ReadError)
            failed(ERR_PORT, m_port.errorString());
    });
}

void SerialLink::openPort(eCommState state, const std::function<void()> &next) {
    const QString settings =
        QStringList{m_settings.BaudRate, m_settings.Parity, m_settings.length, m_settings.stopbits}.join(',');
    m_logs.debug.WriteLog("opening port " + m_settings.PortNumber + " with settings " + settings);
    if (const int number = m_settings.PortNumber.toInt(); number < 1 || number > 255)
        m_logs.error.WriteError(ERR_OUT_OF_RANGE, "frmPort.PortNumber",
                                "Port number out of range: " + m_settings.PortNumber);
    const QString device = deviceOf(m_settings.PortNumber);
    m_port.setPortName(device);
    if (!configure(m_port, m_settings) || !m_port.open(QIODevice::ReadWrite)) {
        logRefusedSettings(settings);
        m_logs.raise(ERR_PORT, "frmPort.OpenPort",
                     "Cannot open COMM port " + m_port.portName() + ": " + whyNotOpen(m_port, device));
    }
    m_state = state;
    const QString opened = "Port settings: " + m_settings.PortNumber + " Settings: " + settings;
    m_logs.debug.WriteLog("The PortOpen is True");
    m_logs.debug.WriteLog(opened);
    m_detailLog.WriteSTAT(opened);
    m_status = lineStatus();
    m_watch.start();

    if (m_settings.PreDialString.isEmpty()) {
        m_logs.debug.WriteLog("OpenDirect: No pre dial string, nothing sent");
        return next();
    }
    m_logs.debug.WriteLog("OpenDirect: Transmit the predial: " +
                          fromAnsi(m_logs.secrets.mask(m_settings.PreDialString)));
    Output(m_settings.PreDialString);
    afterPause(next);
}

/// Logs the settings that the port really has, beside those that it was given.
void SerialLink::logRefusedSettings(const QString &given) {
    const QString taken = QStringLiteral("%1,%2,%3,%4")
                              .arg(m_port.baudRate())
                              .arg(parities.key(m_port.parity()))
                              .arg(m_port.dataBits())
                              .arg(stops.key(m_port.stopBits()));
    m_logs.debug.WriteLog("The Settings:          " + taken);
    m_logs.debug.WriteLog("The PortOpen is:       False");
    m_logs.debug.WriteLog("The port number is:    " + m_port.portName());
    m_logs.debug.WriteLog("The given settings:    " + given);
    m_logs.debug.WriteLog("The given port number: " + m_settings.PortNumber);
}

void SerialLink::close() {
    m_state = COMM_CLOSED;
    m_watch.stop();
    m_port.clear();  // closing would wait until the rest has gone out
    m_port.close();
    m_detailLog.WriteSTAT("Port is closed!");
    m_detailLog.WriteSTAT(QStringLiteral("Parity Error Count: %1").arg(m_parityErrors));
}

void SerialLink::afterPause(const std::function<void()> &next) {
    QTimer::singleShot(m_settings.Pause, this, [this, next, state = m_state] {
        if (m_state == state) next();
    });
}

void SerialLink::Hangup() {
    if (m_state == COMM_CLOSED) return;
    const bool wasConnected = m_state == COMM_CONNECTED;
    close();
    if (wasConnected) return emit disconnected();
    m_lastError = ERR_PORT;
    emit closing();
}

void SerialLink::failed(int number, const QString &text) {
    const eCommState state = m_state;
    if (state == COMM_CLOSED) return;
    m_logs.debug.WriteLog(QStringLiteral("CommError: %1").arg(number));
    m_detailLog.WriteSTAT(QStringLiteral("Comm Error: %1 : %2 STATE: %3").arg(number).arg(text).arg(state));
    close();
    m_lastError = ERR_PORT;
    if (state == COMM_OPEN || state == COMM_CONNECTING || state == COMM_CONNECTED)
        emit commError(number, text);
    else
        emit modemError(number, text);
    if (state == COMM_CONNECTED) emit disconnected();
}

std::optional<LineStatus> SerialLink::lineStatus() {
    int lines = 0;
    if (ioctl(m_port.handle(), TIOCMGET, &lines) < 0) return {};
    serial_icounter_struct counts = {};
    ioctl(m_port.handle(), TIOCGICOUNT, &counts);  // stays at 0 where the driver doesn't count
    return LineStatus{bool(lines & TIOCM_CAR),
                      bool(lines & TIOCM_CTS),
                      bool(lines & TIOCM_DSR),
                      bool(lines & TIOCM_RNG),
                      counts.brk,
                      counts.frame,
                      counts.overrun,
                      counts.parity};
}

void SerialLink::watchLines() {
    pollfd port{m_port.handle(), 0, 0};
    if (poll(&port, 1, 0) > 0) return failed(ERR_PORT, "The line was hung up, or its device is gone");
    if (!m_status) return;

    const LineStatus before = *m_status;
    const LineStatus now = lineStatus().value_or(before);
    m_status = now;
    m_parityErrors += now.parityErrors - before.parityErrors;

    const auto tell = [this](const QString &text) { m_logs.debug.WriteLog("Comm Event: " + text); };
    if (now.clearToSend != before.clearToSend) tell(now.clearToSend ? "CTS is high" : "CTS is low");
    if (now.dataSetReady != before.dataSetReady) tell(now.dataSetReady ? "DSR is high" : "DSR is low");
    if (now.ring != before.ring) tell("Change in Ring Indicator");

    if (now.framingErrors != before.framingErrors) return failed(1004, "Framing Error");
    if (now.overruns != before.overruns) return failed(1006, "Data Lost, Overrun");
    if (now.breaks != before.breaks) return failed(1001, "Break character received");
    if (now.carrier != before.carrier) carrierChanged(now.carrier);
}

void DirectLink::OpenComm() {
    openPort(COMM_OPENING, [this] {
        m_state = COMM_OPEN;
        emit inited();
    });
}

void DirectLink::Connect() {
    m_logs.debug.WriteLog("Connecting direct");
    m_state = COMM_CONNECTED;
    emit established();
}

QString DirectLink::Settings() const {
    return "COM" + m_settings.PortNumber + ':' +
           QStringList{m_settings.BaudRate, m_settings.length, m_settings.Parity, m_settings.stopbits}.join(
               ',');
}

void DirectLink::carrierChanged(bool) {
    m_logs.error.WriteLog("Ignore a CD event, connected Direct.");
}

}  // namespace commserver
