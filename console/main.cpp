#include "platform/forms/desktop.h"
#include "platform/forms/steps.h"
#include "shared/windows/dialoghelp.h"
#include "shell/startup.h"

#include <QApplication>
#include <QIcon>

using namespace console;

/// A failure that nobody has caught ends neither the console nor what the operator is typing.
class Console : public QApplication {
public:
    using QApplication::QApplication;
    bool notify(QObject *receiver, QEvent *event) override {
        bool handled = false;
        showErrors("HFWMain/notify", [&] { handled = QApplication::notify(receiver, event); });
        return handled;
    }
};

int main(int argc, char **argv) {
    Console console(argc, argv);
    QApplication::setApplicationName("Halcyon");
    QApplication::setApplicationVersion(HALCYON_VERSION);
    QApplication::setWindowIcon(QIcon(":/icons/halcyon.svg"));
    QApplication::setQuitOnLastWindowClosed(false);  // the main window may be all there is, and minimised

    const InstanceLock lock("HFW");
    if (lock.isHeldByAnother()) return 0;

    const DialogHelp help;
    const int result = StartUpApplication(consoleModules()) ? QApplication::exec() : 0;
    CloseApplication();
    return result;
}
