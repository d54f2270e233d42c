#include "core/server.h"
#include "platform/system/error.h"
#include "platform/system/settings.h"
#include "windows/statuswindow.h"
#include "windows/terminalwindow.h"
#include "windows/trayicon.h"

#include <unistd.h>
#include <csignal>
#include <QApplication>
#include <QSocketNotifier>

using namespace commserver;

namespace {
int wake[2];

/// Calls `stop` when the system asks the program to end.
void onTermination(const std::function<void()> &stop) {
    if (pipe(wake) != 0) return;
    auto *notifier = new QSocketNotifier(wake[0], QSocketNotifier::Read, qApp);
    QObject::connect(notifier, &QSocketNotifier::activated, qApp, [=] {
        notifier->setEnabled(false);
        stop();
    });
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        std::signal(signal, [](int) { [[maybe_unused]] const ssize_t written = write(wake[1], "", 1); });
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, qApp, stop);
}
}  // namespace

int main(int argc, char **argv) {
    QApplication application(argc, argv);
    application.setApplicationVersion(HALCYON_VERSION);
    application.setWindowIcon(QIcon(":/icons/halcyon.svg"));
    application.setQuitOnLastWindowClosed(false);

    Server server({Settings::folder(), {}, {}});
    QObject::connect(&server, &Server::ended, &application, &QApplication::quit, Qt::QueuedConnection);
    try {
        if (!server.start()) return 0;  // another one is running
    } catch (const Error &error) {
        server.logs().error.WriteError(error.number(), "Main", error.text());
        qCritical("%s", error.what());
        return 1;
    }

    StatusWindow status(server.status());
    TerminalWindow terminal(server.port());
    TrayIcon tray(server.status());
    QObject::connect(&status, &StatusWindow::cancelled, &server, &Server::cancelWork);
    QObject::connect(&tray, &TrayIcon::clicked, &status, &StatusWindow::ForceShow);
    onTermination([&server] { server.shutDown(); });
    return application.exec();
}
