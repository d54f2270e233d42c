#include "logs.h"

#include "domain/connectrequest.h"
#include "domain/protocol.h"
#include "platform/system/error.h"
#include "platform/system/files.h"
#include "platform/system/generations.h"

#include <chrono>
#include <ctime>
#include <QDateTime>
#include <QFile>
#include <QFileInfo>

namespace commserver {

namespace {
QString shortened(const QString &text, int length) {
    return text.size() <= length ? text
                                 : text.left(length) + QStringLiteral("... (%1 characters)").arg(text.size());
}

QByteArray printable(const QString &text) {
    QByteArray line;
    for (const char character : toAnsi(text)) {
        const int code = uchar(character);
        if (code < 32 || code >= 127)
            line += '(' + QByteArray::number(code) + ')';
        else
            line += character;
    }
    return line;
}

void rotate(const QString &name) {
    RotateLogFile(name, QDateTime::currentDateTime().addDays(-5), 10);
}

void openOnce(clsLogFile &log, const QString &name, const QString &kind, const QString &firstLine) {
    if (log.LogOpen()) {
        const QString complaint = "Somebody tried to open an already open " + kind + ": " + name;
        log.WriteLog(complaint);
        throw Error(ERR_FILE_OPEN, complaint);
    }
    try {
        log.OpenLog(name);
    } catch (const Error &error) {
        throw Error(ERR_FILE_OPEN, error.text());
    }
    log.WriteLog(firstLine);
}
}  // namespace

void clsLogFile::OpenLog(const QString &name) {
    const std::lock_guard lock(m_mutex);
    if (LogOpen()) throw Error(55, "File already open: " + name);
    if (QFileInfo(name).size() >= RotateAtStart) rotate(name);
    QFile file(name);
    if (!file.open(QIODevice::Append))
        throw Error(ErrorNumber::PathNotFound, name + ": " + file.errorString());
    m_name = name;
}

void clsLogFile::CloseLog() {
    const std::lock_guard lock(m_mutex);
    m_name.clear();
    m_file.close();
}

void clsLogFile::openFile() {
    m_file = std::ofstream(QFile::encodeName(m_name), std::ios::app | std::ios::binary);
    m_opened.start();
}

void clsLogFile::WriteLog(const QString &text) {
    const std::lock_guard lock(m_mutex);
    if (!LogOpen()) return;
    if (!m_file.is_open() || m_opened.hasExpired(1000)) openFile();
    const QByteArray line = TimeStampMS() + ' ' + printable(shortened(text, LongestText)) + "\r\n";
    m_file.write(line, line.size());
    m_file.flush();
    if (m_file.tellp() < RotateRunning) return;
    m_file.close();
    try {
        rotate(m_name);
    } catch (const Error &) {  // a log that can't be rotated goes on in the same file
    }
}

QByteArray clsLogFile::TimeStampMS() {
    // Not QDateTime, which looks at the time zone's file every time.
    using namespace std::chrono;
    const auto now = system_clock::now();
    const std::time_t seconds = system_clock::to_time_t(now);
    std::tm local;
    localtime_r(&seconds, &local);
    char stamp[32];
    const size_t length = std::strftime(stamp, sizeof stamp, "%m/%d/%Y %H:%M:%S.", &local);
    const auto milliseconds = duration_cast<std::chrono::milliseconds>(now.time_since_epoch()).count() % 1000;
    return QByteArray(stamp, qsizetype(length)) +
           QByteArray::number(qint64(milliseconds)).rightJustified(3, '0');
}

qint64 ownErrorNumber(qint64 number) {
    const qint64 own = number - RaisedErrorBase;
    return own >= 901 && own <= 999 ? own : number;
}

void clsErrorLog::OpenLog(const QString &name) {
    openOnce(m_log, name, "log file", "=== START ERROR LOG ===");
}

void clsErrorLog::CloseLog() {
    m_log.WriteLog("=== STOP ERROR LOG ===");
    m_log.CloseLog();
}

void clsErrorLog::WriteError(int number, const QString &source, const QString &description) {
    QString text = description;
    qint64 written = ownErrorNumber(number);
    if (number == RaisedErrorBase) {
        written = ERR_INTERNAL;
        text += ";Original error number was zero.";
    }
    if (text.isEmpty()) text = "No description";
    m_log.WriteLog(QStringLiteral("Error: %1 [%2] at: %3").arg(text, QString::number(written), source));
}

void clsSocketLog::OpenLog(const QString &name) {
    openOnce(m_log, name, "socket log", "STAT: === START SOCKET LOG ===");
}

void clsSocketLog::CloseLog() {
    WriteSTAT("=== STOP SOCKET LOG ===");
    m_log.CloseLog();
}

void clsSocketLog::record(Kind kind, const QString &socket, int flags, const QString &message,
                          const QString &place) {
    static const char *const kinds[] = {"RECV: ", "SEND: ", "RDBL: ", "SDBL: "};
    const QString queued = flags == SendImmediate ? QStringLiteral("NON QUEUED")
                           : flags == SendQueued  ? QStringLiteral("    QUEUED")
                                                  : QString::number(flags, 16).toUpper().rightJustified(10);
    const QString text = shortened(withoutCredentials(message), clsLogFile::LongestText / 2);
    m_log.WriteLog(kinds[kind] + socket.rightJustified(12) + " : " + queued + " : " + text +
                   (place.isEmpty() ? QString() : " : " + place));
}

void Logs::raise(int number, const QString &source, const QString &description) {
    error.WriteError(number, source, description);
    throw Error(number, description);
}

}  // namespace commserver
