#include "detaillog.h"

#include "domain/protocol.h"
#include "platform/system/error.h"
#include "platform/system/files.h"

namespace commserver {

void clsCommDetailLog::OpenLog(const QString &name) {
    const std::lock_guard lock(m_mutex);
    m_held.clear();
    try {
        m_log.OpenLog(name);
    } catch (const Error &error) {
        throw Error(ERR_FILE_OPEN, error.text());
    }
    write("STAT: ", "=== START COMMDETAIL LOG ===");
}

void clsCommDetailLog::CloseLog() {
    const std::lock_guard lock(m_mutex);
    if (!LogOpen()) return;
    writeHeld("REC6: ", "REC6: ");
    write("STAT: ", "=== STOP COMMDETAIL LOG ===");
    m_log.CloseLog();
}

void clsCommDetailLog::WriteRECV(const QByteArray &bytes) {
    const std::lock_guard lock(m_mutex);
    if (!LogOpen()) return;
    m_held += bytes;
    writeHeld("REC1: ", nullptr);
}

void clsCommDetailLog::WriteSEND(const QByteArray &bytes) {
    const std::lock_guard lock(m_mutex);
    if (!LogOpen()) return;
    writeHeld("REC2: ", "REC3: ");
    write("SEND: ", shown(bytes));
}

void clsCommDetailLog::WriteSTAT(const QString &text) {
    const std::lock_guard lock(m_mutex);
    if (!LogOpen()) return;
    writeHeld("REC4: ", "REC5: ");
    write("STAT: ", toAnsi(text));
}

void clsCommDetailLog::setWithheld(bool withheld) {
    const std::lock_guard lock(m_mutex);
    if (withheld != m_withheld) writeHeld("REC4: ", "REC5: ");
    m_withheld = withheld;
}

QByteArray clsCommDetailLog::forOtherLogs(const QByteArray &traffic) {
    const std::lock_guard lock(m_mutex);
    return m_secrets.mask(shown(traffic));
}

QByteArray clsCommDetailLog::shown(const QByteArray &traffic) const {
    return m_withheld ? '[' + QByteArray::number(traffic.size()) + " characters withheld]" : traffic;
}

/// Writes the complete lines, and the rest too when it has a kind or is too long to wait for its end.
void clsCommDetailLog::writeHeld(const char *lineKind, const char *restKind) {
    qsizetype start = 0, end;
    while ((end = m_held.indexOf("\r\n", start)) >= 0) {
        write(lineKind, shown(m_held.mid(start, end + 2 - start)));
        start = end + 2;
    }
    m_held.remove(0, start);
    if (m_held.isEmpty() || (!restKind && m_held.size() < clsLogFile::LongestText)) return;
    write(restKind ? restKind : lineKind, shown(m_held));
    m_held.clear();
}

void clsCommDetailLog::write(const char *kind, const QByteArray &text) {
    m_log.WriteLog(QLatin1String(kind) + fromAnsi(m_secrets.mask(text)));
}

}  // namespace commserver
