#include "devicelink.h"

#include "domain/protocol.h"
#include "platform/system/error.h"
#include "platform/system/files.h"

namespace commserver {

namespace {
qint64 now() {
    return QDeadlineTimer::current().deadline();
}
}  // namespace

void DeviceLink::Transmit(const QByteArray &text) {
    checkTerminal("Transmit");
    if (!isOpen()) m_logs.raise(ERR_LINK_LOST, "frmPort.Transmit", "Modem has disconnected");
    m_output(text);
}

QByteArray DeviceLink::Receive(int count, int timeout) {
    checkTerminal("Receive");
    const QDeadlineTimer end = deadline(timeout);
    Lock lock(m_mutex);
    while (m_buffer.size() < count) {
        if (!m_open || end.hasExpired()) return {};
        pause(lock, end);
    }
    return take(count == 0 ? m_buffer.size() : count);
}

QByteArray DeviceLink::ReceiveSome(int timeout) {
    checkTerminal("Receive");
    const QDeadlineTimer end = deadline(timeout);
    Lock lock(m_mutex);
    while (m_buffer.isEmpty() && m_open && !end.hasExpired()) {
        CheckCancelled("Receive");
        pause(lock, end);
    }
    return take(m_buffer.size());
}

QByteArray DeviceLink::ReceiveLine(int timeout) {
    checkTerminal("ReceiveLine");
    const QDeadlineTimer end = deadline(timeout);
    Lock lock(m_mutex);
    qint64 searched = 0;  // characters, counted from the opening of the link
    while (true) {
        CheckCancelled("ReceiveLine");
        const qint64 first = m_arrived - m_buffer.size();
        const qsizetype cr = m_buffer.indexOf('\r', qsizetype(std::max<qint64>(0, searched - first)));
        if (cr >= 0) return take(m_buffer.size() > cr + 1 && m_buffer[cr + 1] == '\n' ? cr + 2 : cr + 1);
        searched = m_arrived;
        if (end.hasExpired()) return {};
        pause(lock, end);
    }
}

bool DeviceLink::WaitFor(const QByteArray &text, int timeout, bool fixed) {
    checkTerminal("WaitFor");
    QDeadlineTimer end = deadline(timeout);
    m_logs.debug.WriteLog(QStringLiteral("Starting to WaitFor for %1 ms: %2")
                              .arg(end.remainingTime())
                              .arg(fromAnsi(m_logs.secrets.mask(text))));
    Lock lock(m_mutex);
    qint64 searched = 0, arrived = m_arrived;
    while (true) {
        CheckCancelled("WaitFor");
        const qint64 first = m_arrived - m_buffer.size();
        const qsizetype from = qsizetype(std::max<qint64>(0, searched - first));
        if (!text.isEmpty() && m_buffer.indexOf(text, from) >= 0) {
            m_logs.debug.WriteLog("WaitFor is found!");
            return true;
        }
        searched = m_arrived - text.size() + 1;
        touch();
        if (!fixed && m_arrived > arrived) end = deadline(timeout);
        arrived = m_arrived;
        if (end.hasExpired()) break;
        pause(lock, end);
    }
    m_logs.debug.WriteLog("WaitFor is expired! 0");
    return false;
}

bool DeviceLink::TransmitAndResponse(const QByteArray &text, const QByteArray &answer, int timeout) {
    m_logs.debug.WriteLog(QStringLiteral("TransmitAndResponse: %1 and wait for: %2 for %3 milliseconds.")
                              .arg(fromAnsi(m_logs.secrets.mask(text)), fromAnsi(answer))
                              .arg(timeout));
    Flush();
    Transmit(text);
    return WaitFor(answer, timeout, true);
}

void DeviceLink::Flush() {
    checkTerminal("Flush");
    takeAll();
}

int DeviceLink::BufferCount() {
    checkTerminal("BufferCount");
    const Lock lock(m_mutex);
    return int(m_buffer.size());
}

void DeviceLink::Delay(int milliseconds) {
    const QDeadlineTimer end(milliseconds);
    Lock lock(m_mutex);
    while (!end.hasExpired()) {
        CheckCancelled("Delay");
        pause(lock, end);
    }
}

void DeviceLink::Put(const QByteArray &bytes) {
    const Lock lock(m_mutex);
    if (m_buffer.size() + bytes.size() > Capacity) {
        m_logs.error.WriteLog("Nobody reads what the site sends; the older half is forgotten.");
        take(std::min(m_buffer.size(), Capacity / 2));
    }
    m_buffer += bytes;
    m_arrived += bytes.size();
    m_arrival.notify_all();
}

QByteArray DeviceLink::takeAll() {
    const Lock lock(m_mutex);
    return take(m_buffer.size());
}

void DeviceLink::setOpen(bool open) {
    const Lock lock(m_mutex);
    m_open = open;
    if (open) m_buffer.clear();
    m_arrival.notify_all();
}

bool DeviceLink::isOpen() {
    const Lock lock(m_mutex);
    return m_open;
}

void DeviceLink::touch() {
    m_lastUse = now();
}

qint64 DeviceLink::idleTime() const {
    return now() - m_lastUse;
}

void DeviceLink::checkTerminal(const char *operation) {
    if (m_terminalOpen)
        m_logs.raise(ERR_TERMINAL_OPEN, QString("frmPort.") + operation, "Terminal Window Open");
}

void DeviceLink::CheckCancelled(const char *operation) {
    if (m_cancelled) m_logs.raise(ERR_ABORTED, QString("frmPort.") + operation, "User Abort");
}

/// Waits until something arrives, but never so long that a cancel would go unnoticed.
void DeviceLink::pause(Lock &lock, const QDeadlineTimer &end) {
    m_arrival.wait_for(lock, std::chrono::milliseconds(std::min<qint64>(100, end.remainingTime())));
}

QByteArray DeviceLink::take(qsizetype count) {
    const QByteArray taken = m_buffer.left(count);
    m_buffer.remove(0, count);
    return taken;
}

}  // namespace commserver
