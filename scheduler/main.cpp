/*
 * Starts the scheduler: main checks that the settings folder can be written and that no other
 * instance holds the lock, then run builds the databases, schedule, engine and window and enters
 * the event loop. A second start only asks the first, through its message socket, to bring back
 * its window, and ends with code 0. Stopping goes through the engine, whose stopped signal hides
 * the window and ends the loop. Errors thrown during the start reach the catch in main, which
 * shows them and returns 1.
 */
#include "commclient/twcomdll.h"
#include "converter/transmute.h"
#include "core/autostart.h"
#include "platform/forms/desktop.h"
#include "platform/forms/form.h"
#include "platform/system/component.h"
#include "platform/system/settings.h"
#include "reports/client/reporterlink.h"
#include "reports/criteria/cantallixinfo.h"
#include "shared/logging.h"
#include "shared/windows/dialoghelp.h"
#include "texts/scheduler/window.h"
#include "windows/databases.h"
#include "windows/mainwindow.h"

#include <QFileInfo>
#include <QTimer>

using namespace scheduler;

namespace {
constexpr char DoorName[] = "Skt_KELT";  // a second start asks here for the window

// The process ID makes this socket's own name differ from the first instance's, as in
// "Skt_KELT4711". If it can't be opened, nothing is sent and the program still ends.
void showFirstInstance() {
    MessageSocket socket;
    if (socket.open(DoorName + QString::number(QCoreApplication::applicationPid())))
        socket.send(DoorName, "show");
}

void tell(const Error &error, const QString &source) {
    // All three values go into one arg call, so a "%1" inside an error's text isn't taken for a
    // place to fill.
    showMessage(nullptr,
                QString("Error %1, %2\n (%3)").arg(QString::number(error.number()), error.text(), source),
                QMessageBox::Critical);
}

std::unique_ptr<TWComDLL> newClient() {
    try {
        auto client = createComponent<TWComDLL>();
        client->CommandProcesserOwnerShip = "KELT";
        return client;
    } catch (const Error &error) {
        // Thrown again with the library's name, so that the message in main shows which component
        // failed.
        throw Error(error.number(), error.text() + " (Conduit.DLL)");
    }
}

/// The desktop's autostart entry outlives a folder that has moved or lies on a disk that is unplugged.
void tellOfMissingFolder(const QString &folder) {
    Autostart entry(QCoreApplication::applicationFilePath(), Settings::file());
    const QString missing = text(Text::DataFolderMissing).arg(folder);
    if (!entry.isOn()) return showMessage(nullptr, missing, QMessageBox::Critical);
    if (confirm(nullptr, missing + text(Text::StopLaunchingQuestion), QMessageBox::Critical))
        entry.turn(false);
}

// The objects are destroyed in reverse order of declaration: the window before the engine, and the
// engine before the schedule, reporter and client it was given. Keep that order when adding one.
int run(DesktopProgram &application) {
    // The first argument is the program itself, so any further one starts it hidden.
    const bool hidden = application.arguments().size() > 1;
    MessageSocket door;
    door.open(DoorName);
    const auto client = newClient();
    loadComponent(Transmute::Component);
    loadComponent(CanTallixInfo::Component);
    const auto files = prepareDatabases();
    if (!files) return 1;
    // This needs the log's path, so it can only follow prepareDatabases. The path is copied into
    // the handler, which therefore doesn't depend on files.
    setErrorHandlers(tell, [log = files->ErrLogPath](const Error &error, const QString &source) {
        LogError(error.number(), error.text(), "R", log, "KELT/" + source + "()");
    });
    ReporterLink reporter;
    reporter.logDatabase = files->ErrLogPath;
    reporter.open("Skt_KELTTallix");

    Clock clock;
    Schedule schedule(files->SchedDBPath, clock);
    Engine engine(schedule, {clock, *client, reporter, createComponent<Transmute>, files->ErrLogPath});
    frmMain window(*files, schedule, engine, clock);

    QObject::connect(&door, &MessageSocket::received, &window, &frmMain::restore);
    QObject::connect(&engine, &Engine::stopped, &window, [&] {
        window.hide();
        QCoreApplication::exit();  // also ends whatever dialog is open
    });
    application.onTermination([&] { engine.stop(); });
    // Runs once the event loop has started, because an exit() called before exec() would have no
    // effect. The window is shown or put away first, and the engine starts only when
    // CheckPastDueEvents has returned its result.
    QTimer::singleShot(0, &window, [&] {
        if (hidden)
            window.putAway();
        else
            window.show();
        engine.start(window.CheckPastDueEvents());
    });
    return QApplication::exec();
}
}  // namespace

int main(int argc, char **argv) {
    DesktopProgram application(argc, argv);
    application.setApplicationName(text(Text::ProgramName));
    if (application.showRefusal()) return 1;
    const DialogHelp help;

    try {
        // Before the lock, which would make the folder.
        if (const QString folder = QFileInfo(Settings::file()).path(); !QFileInfo(folder).isWritable()) {
            tellOfMissingFolder(folder);
            return 1;
        }
        // The lock is a local of this block, so it is held until run returns.
        const InstanceLock lock("Kelt");
        if (lock.isHeldByAnother()) {
            showFirstInstance();
            return 0;
        }
        return run(application);
    } catch (const Error &error) {
        tell(error, "frmMain/FormInitialize");
        return 1;
    }
}
