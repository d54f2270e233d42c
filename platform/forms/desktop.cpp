#include "desktop.h"

#include "platform/system/settings.h"

#include <fcntl.h>
#include <unistd.h>
#include <csignal>
#include <QFileInfo>
#include <QGuiApplication>
#include <QSocketNotifier>

InstanceLock::InstanceLock(const QString &program)
    : m_file(Settings::folder() + QFileInfo(Settings::file()).fileName() + '.' + program) {
    m_file.setStaleLockTime(0);  // valid for as long as its program runs
    m_file.tryLock(0);
}

void onTermination(const std::function<void()> &stop) {
    static int wake[2];
    if (pipe2(wake, O_CLOEXEC) != 0) return;
    auto *notifier = new QSocketNotifier(wake[0], QSocketNotifier::Read, qApp);
    QObject::connect(notifier, &QSocketNotifier::activated, qApp, [=] {
        notifier->setEnabled(false);
        stop();
    });
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        std::signal(signal, [](int) { [[maybe_unused]] const ssize_t written = write(wake[1], "", 1); });
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, qApp, stop);
}
