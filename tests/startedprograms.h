#pragma once

#include "platform/system/settings.h"

#include <csignal>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QThread>

/// No other user could remove the lock of a killed server, nor open the next pseudo-terminal of its name.
inline void removePortLocks(int process) {
    for (const QFileInfo &lock : QDir("/var/lock").entryInfoList({"LCK..pts_*"}, QDir::Files)) {
        QFile file(lock.filePath());
        if (file.open(QFile::ReadOnly) && file.readLine().trimmed().toInt() == process) file.remove();
    }
}

/// The processes of a program that run with this test's settings, whoever started them. They end with it.
class StartedProgram {
public:
    explicit StartedProgram(const QString &name) : m_name(name) {}
    ~StartedProgram() { kill(); }

    QList<int> processes() const {
        QList<int> found;
        for (const QString &process : QDir("/proc").entryList({"[0-9]*"}, QDir::Dirs)) {
            if (!QFileInfo("/proc/" + process + "/exe").symLinkTarget().endsWith('/' + m_name)) continue;
            QFile environment("/proc/" + process + "/environ");
            if (environment.open(QFile::ReadOnly) &&
                environment.readAll().contains(Settings::file().toUtf8()))
                found << process.toInt();
        }
        return found;
    }

    void signal(int number) const {
        for (const int process : processes()) ::kill(process, number);
    }

    void kill() const {
        for (QList<int> found; !(found = processes()).isEmpty();)
            for (const int process : found) {
                ::kill(process, SIGKILL);
                while (holdsFiles(process)) QThread::msleep(10);
                removePortLocks(process);
            }
    }

private:
    /// A process that dies loses its program first, and its sockets and locks only with its last thread.
    static bool holdsFiles(int process) {
        QFile status(QStringLiteral("/proc/%1/status").arg(process));
        if (!status.open(QFile::ReadOnly)) return false;
        const QByteArray lines = status.readAll();
        return !lines.contains("State:\tZ") || !lines.contains("Threads:\t1\n");
    }

    const QString m_name;
};
