#pragma once

#include "logs.h"

namespace commserver {

/// The trace of a link's traffic: complete received lines, sent texts and what happened, in order.
/// While it is closed every write does nothing. Any thread may write.
class clsCommDetailLog {
public:
    explicit clsCommDetailLog(const Secrets &secrets) : m_secrets(secrets) {}

    bool LogOpen() const { return m_log.LogOpen(); }  // for the thread that opens and closes it
    void OpenLog(const QString &name);
    void CloseLog();
    void WriteRECV(const QByteArray &bytes);
    void WriteSEND(const QByteArray &bytes);
    void WriteSTAT(const QString &text);
    /// Meanwhile the log tells only how many characters pass: they hold PINs or passwords.
    void setWithheld(bool withheld);
    QByteArray forOtherLogs(const QByteArray &traffic);  // as this one would show it

private:
    void writeHeld(const char *lineKind, const char *restKind);
    void write(const char *kind, const QByteArray &text);
    QByteArray shown(const QByteArray &traffic) const;

    const Secrets &m_secrets;
    std::mutex m_mutex;
    clsLogFile m_log;
    bool m_withheld = false;
    QByteArray m_held;  // received, but without a line end yet
};

}  // namespace commserver
