#include "platform/forms/desktop.h"
#include "platform/forms/steps.h"
#include "shared/windows/dialoghelp.h"
#include "shell/globals.h"
#include "shell/mainwindow.h"
#include "shell/startup.h"

using namespace console;

/// A failure that nobody has caught ends neither the console nor what the operator is typing.
class Console : public DesktopProgram {
public:
    using DesktopProgram::DesktopProgram;
    bool notify(QObject *receiver, QEvent *event) override {
        bool handled = false;
        showErrors("HFWMain/notify", [&] { handled = QApplication::notify(receiver, event); });
        return handled;
    }
};

int main(int argc, char **argv) {
    Console console(argc, argv);
    QApplication::setApplicationName("Halcyon");
    if (console.showRefusal()) return 1;

    const InstanceLock lock("HFW");
    if (lock.isHeldByAnother()) return 0;

    const DialogHelp help;
    console.onTermination([] {
        gClosing = true;
        QApplication::exit();  // also ends every open dialog, so that the windows unload with nothing on them
    });
    if (StartUpApplication(consoleModules()) && !isEnding()) QApplication::exec();
    if (gMainForm) gMainForm->unload();
    CloseApplication();
    return 0;
}
