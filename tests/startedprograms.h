#pragma once

#include "platform/system/settings.h"

#include <csignal>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QThread>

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
        for (signal(SIGKILL); !processes().isEmpty(); signal(SIGKILL)) QThread::msleep(10);
    }

private:
    const QString m_name;
};
