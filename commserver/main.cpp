/*
 * Opens the server, connects it to its windows and tray icon, and runs the event loop until the
 * server ends.
 */
#include "core/server.h"
#include "platform/forms/desktop.h"
#include "platform/system/error.h"
#include "platform/system/settings.h"
#include "shared/windows/dialoghelp.h"
#include "windows/statuswindow.h"
#include "windows/terminalwindow.h"
#include "windows/trayicon.h"

#include <sys/stat.h>

using namespace commserver;

int main(int argc, char **argv) {
    umask(S_IRWXG | S_IRWXO);  // backups, card updates and captured traffic hold PINs and passwords
    DesktopProgram application(argc, argv);

    Server server({Settings::folder(), {}, {}});
    // Connected before open() and queued, because exit() has no effect until the event loop runs;
    // an end signalled earlier is kept for it.
    QObject::connect(
        &server, &Server::ended, &application, [] { QApplication::exit(); }, Qt::QueuedConnection);
    try {
        if (!server.open()) return 0;  // another one is running
    } catch (const Error &error) {
        server.logs().error.WriteError(error.number(), "Main", error.text());
        qCritical("%s", error.what());
        return 1;
    }

    const DialogHelp help;
    // The windows refer to parts of the server. Declared after it, they are destroyed before it.
    StatusWindow status(server.status(), server.logs().error);
    TerminalWindow terminal(server.port());
    TrayIcon tray(server.status());
    QObject::connect(&status, &StatusWindow::cancelled, &server, &Server::cancelWork);
    QObject::connect(&tray, &TrayIcon::clicked, &status, &StatusWindow::ForceShow);
    application.onTermination([&server] { server.shutDown(); });
    return application.exec();
}
