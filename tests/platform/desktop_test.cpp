#include "platform/forms/desktop.h"

#include <QEventLoopLocker>
#include <QTimer>

/// Fails if a program has to end when a QEventLoopLocker goes. It has a main() of its own, as a process can
/// have only one application.
int main(int argc, char **argv) {
    DesktopProgram program(argc, argv);
    program.onTermination([] { QCoreApplication::exit(1); });
    QTimer::singleShot(0, [] {
        { const QEventLoopLocker locker; }
        QTimer::singleShot(100, [] { QCoreApplication::exit(0); });
    });
    return program.exec();
}
