#include "port.h"

#include "domain/protocol.h"
#include "platform/system/error.h"
#include "trafficcopy.h"

namespace commserver {

Port::Port(Logs &logs)
    : m_logs(logs), m_detailLog(logs.secrets), m_deviceLink(logs, [this](const QByteArray &text) {
          // Dialogues send from a thread of their own.
          QMetaObject::invokeMethod(this, [this, text] { Output(text); });
      }) {
    m_inactivity.setInterval(30000);
    connect(&m_inactivity, &QTimer::timeout, this, [this] {
        if (m_deviceLink.idleTime() <= m_inactivityTimeout * 60000LL) return;
        m_deviceLink.touch();
        emit inactive();
    });
}

Port::~Port() {
    if (m_link) m_link->disconnect(this);
    m_detailLog.CloseLog();
}

void Port::OpenComm(const LinkSettings &settings) {
    m_logs.debug.WriteLog("setting port number to " + settings.PortNumber);
    m_logs.debug.WriteLog(QStringLiteral("setting connection type to: %1").arg(settings.ConnectionType));
    m_logs.debug.WriteLog(QStringLiteral("OpenComm and eConnectType is %1").arg(settings.ConnectionType));
    if (CommState() != COMM_CLOSED) {
        Hangup();
        m_logs.raise(ERR_PORT, "frmPort.OpenComm", "Port Already Open");
    }
    m_type = settings.ConnectionType;
    // A site may still be sending PINs that a killed server asked for. Logging resumes at its first prompt.
    m_detailLog.setWithheld(true);
    m_link = createLink(settings, m_logs, m_detailLog);
    follow(*m_link);
    m_link->OpenComm();
}

/// Passes on what happens on the link. When it closes, everything that used it ends first.
void Port::follow(Link &link) {
    connect(&link, &Link::received, this, &Port::takeIn);
    connect(&link, &Link::sent, this, [this](const QByteArray &text) {
        m_deviceLink.touch();
        capture(text);
    });
    connect(&link, &Link::inited, this, [this] {
        if (m_type != CONNECT_NETWORK) m_deviceLink.setOpen(true);
        emit inited();
    });
    connect(&link, &Link::dialing, this, &Port::dialing);
    connect(&link, &Link::established, this, [this] {
        if (m_type == CONNECT_NETWORK) m_deviceLink.setOpen(true);
        m_detailLog.setWithheld(true);  // again: it was lifted for the modem's own answers
        watchActivity();
        emit established();
    });

    connect(&link, &Link::disconnected, this, &Port::linkClosed);
    connect(&link, &Link::closing, this, &Port::linkClosed);
    connect(&link, &Link::modemError, this, &Port::linkClosed);
    connect(&link, &Link::commError, this, &Port::linkClosed);
    connect(&link, &Link::disconnected, this, &Port::disconnected);
    connect(&link, &Link::closing, this, &Port::closing);
    connect(&link, &Link::modemError, this, &Port::modemError);
    connect(&link, &Link::commError, this, &Port::commError);
}

void Port::Connect() {
    if (CommState() != COMM_OPEN)
        m_logs.raise(ERR_PORT, "frmPort.Connect", "Comm Port Not Open or Already Connected");
    m_deviceLink.takeAll();
    m_link->Connect();
}

void Port::Hangup() {
    m_logs.debug.WriteLog(QStringLiteral("Hangup() and state is: %1").arg(CommState()));
    if (m_link) m_link->Hangup();
}

void Port::Output(const QByteArray &text) {
    if (CommState() == COMM_CLOSED) return;
    if (m_link->waiting() <= MostWaiting) return m_link->Output(text);
    m_logs.error.WriteError(ERR_PORT, "frmPort.Output", "The site does not take what is sent to it");
    Hangup();
}

eConnectType Port::ConnectionType() const {
    m_logs.debug.WriteLog(QStringLiteral("returning a connection type of: %1").arg(m_type));
    return m_type;
}

void Port::setTimeout(int milliseconds) {
    if (milliseconds < 0 || milliseconds > 60000)
        m_logs.raise(ERR_OUT_OF_RANGE, "frmPort.Timeout", "Timeout value is Out of Range");
    m_deviceLink.setTimeout(milliseconds);
}

void Port::setInactivityTimeout(int minutes) {
    if (minutes < 0 || minutes > 1340)
        m_logs.raise(ERR_OUT_OF_RANGE, "frmPort.InactivityTimeout",
                     QStringLiteral("InactivityTimeout value is Out of Range: %1").arg(minutes));
    m_inactivityTimeout = minutes;
    m_deviceLink.touch();
}

void Port::takeIn(const QByteArray &bytes) {
    m_deviceLink.Put(bytes);
    capture(bytes);
    if (m_terminalOpen) emit terminalReceived(bytes);
}

void Port::linkClosed() {
    CloseTerminalWindow();
    CloseCaptureLog();
    stopWatchingActivity();
    m_deviceLink.setOpen(false);
}

/// Only a dialled link costs money while nobody uses it.
void Port::watchActivity() {
    if (m_type != CONNECT_MODEM) return m_logs.debug.WriteLog("Cannot start IA timer, direct connect!");
    m_deviceLink.touch();
    m_inactivity.start();
    m_logs.debug.WriteLog("IA Timer is started");
}

void Port::stopWatchingActivity() {
    m_inactivity.stop();
    m_logs.debug.WriteLog("IA Timer is stopped");
}

void Port::OpenTerminalWindow() {
    if (m_terminalOpen) return;
    stopWatchingActivity();
    m_terminalOpen = true;
    m_deviceLink.setTerminalOpen(true);
    m_detailLog.WriteSTAT("Terminal Window Open");
    // Passwords are typed here key by key, which no mask would find. Logging resumes at the next dialogue.
    m_detailLog.setWithheld(true);
    emit terminalOpened(m_deviceLink.takeAll());
}

void Port::CloseTerminalWindow() {
    if (!m_terminalOpen) return;
    CloseCaptureLog();
    if (IsConnected()) watchActivity();
    m_terminalOpen = false;
    m_deviceLink.setTerminalOpen(false);
    m_detailLog.WriteSTAT("RaiseEvent TerminalClosed");
    emit terminalClosed();
}

void Port::OpenCaptureLog(const QString &name) {
    if (CommState() != COMM_OPEN && !IsConnected())
        m_logs.raise(ERR_PORT, "frmPort.OpenCaptureLog", "Comm Port Not Open or Already Connected");
    if (CaptureOn()) m_logs.raise(ERR_FILE_OPEN, "frmPort.OpenCaptureLog", "Capture File Already Open");
    try {
        m_capture.setFileName(trafficCopyPath(name));
    } catch (const Error &error) {
        m_logs.raise(ERR_FILE_OPEN, "frmPort.OpenCapFile", error.text());
    }
    if (!m_capture.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        m_logs.raise(ERR_FILE_OPEN, "frmPort.OpenCapFile", m_capture.errorString());
    m_capture.setPermissions(QFile::ReadOwner | QFile::WriteOwner);  // also for an existing file
    m_detailLog.WriteSTAT("Open Capture Log: " + name);
    emit captureChanged(name);
}

void Port::CloseCaptureLog() {
    if (!CaptureOn()) return;
    m_capture.close();
    m_detailLog.WriteSTAT("Closing Capture Log");
    emit captureChanged({});
}

/// A capture file holds the traffic of the serial port.
void Port::capture(const QByteArray &bytes) {
    if (!CaptureOn() || m_type == CONNECT_NETWORK || m_capture.write(bytes) == bytes.size()) return;
    const QString reason = m_capture.errorString() + ": " + m_capture.fileName();
    m_logs.error.WriteError(ERR_FILE_WRITE, "frmPort.Capture", reason);
    CloseCaptureLog();
    emit captureFailed(reason);
}

}  // namespace commserver
