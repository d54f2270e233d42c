#pragma once

#include "secrets.h"

#include <fstream>
#include <mutex>
#include <QElapsedTimer>
#include <QString>

namespace commserver {

/// A text log of one time-stamped line for each entry, written at once. Any thread may write. Other
/// programs can read, copy or remove the file at any time; a removed one is made anew within a second.
/// A failure to write loses the line and nothing else.
class clsLogFile {
public:
    static constexpr int RotateAtStart = 400000;  // bytes
    static constexpr int RotateRunning = 10 * RotateAtStart;
    static constexpr int LongestText = 8000;  // of a longer one the rest is left out

    bool LogOpen() const { return !m_name.isEmpty(); }
    void OpenLog(const QString &name);  // goes on at the end of the file, unless it has grown too large
    void CloseLog();
    void WriteLog(const QString &text);  // characters that can't be printed turn into "(13)"

    static QByteArray TimeStampMS();

private:
    void openFile();

    QString m_name;  // empty while closed
    std::ofstream m_file;
    QElapsedTimer m_opened;
    std::mutex m_mutex;
};

/// An error that the server raises carries its number; other programs' components add this to it.
constexpr int RaisedErrorBase = -2147221504 + 10000;

/// The server's own number from 901 to 999 behind a raised one; any other number as it is.
qint64 ownErrorNumber(qint64 number);

class clsErrorLog {
public:
    void OpenLog(const QString &name);
    void CloseLog();
    bool LogOpen() const { return m_log.LogOpen(); }
    void WriteError(int number, const QString &source, const QString &description);
    void WriteLog(const QString &text) { m_log.WriteLog(text); }

private:
    clsLogFile m_log;
};

/// The messages that came and went.
class clsSocketLog {
public:
    enum Kind {
        RECV,  // received
        SEND,  // sent
        RDBL,  // received from a client that doesn't listen any more, and dropped
        SDBL,  // not delivered
    };

    void OpenLog(const QString &name);
    void CloseLog();
    void record(Kind kind, const QString &socket, int flags, const QString &message,
                const QString &place = {});
    void WriteSTAT(const QString &text) { m_log.WriteLog("STAT: " + text); }

private:
    clsLogFile m_log;
};

/// What every part of the server writes to.
struct Logs {
    clsErrorLog error;
    clsLogFile debug;
    clsSocketLog socket;
    Secrets secrets;

    /// Writes an error down and throws it.
    [[noreturn]] void raise(int number, const QString &source, const QString &description);
};

}  // namespace commserver
