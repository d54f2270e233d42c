#include "desktop.h"

#include "platform/system/settings.h"

#include <fcntl.h>
#include <unistd.h>
#include <csignal>
#include <QCryptographicHash>
#include <QFileInfo>
#include <QGuiApplication>
#include <QSocketNotifier>

/// The name differs from folder to folder: a copy that is made while the program runs has its lock file too.
static QString lockFile(const QString &program) {
    const QByteArray folder = QFileInfo(Settings::folder()).canonicalFilePath().toUtf8();
    const QByteArray place = QCryptographicHash::hash(folder, QCryptographicHash::Sha1).toHex().left(8);
    return Settings::folder() + QFileInfo(Settings::file()).fileName() + '.' + program + '.' + place;
}

InstanceLock::InstanceLock(const QString &program) : m_file(lockFile(program)) {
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
