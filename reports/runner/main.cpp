#include "platform/forms/desktop.h"
#include "shared/windows/dialoghelp.h"
#include "texts/runner/windows.h"
#include "windows/notices.h"
#include "windows/program.h"

#include <QApplication>

using namespace runner;

int main(int argc, char **argv) {
    QApplication application(argc, argv);
    application.setApplicationName(text(Text::ProgramName));
    application.setApplicationVersion(HALCYON_VERSION);
    application.setWindowIcon(QIcon(":/icons/reporter.svg"));
    application.setQuitOnLastWindowClosed(false);
    const DialogHelp help;
    setErrorHandlers(
        [](const Error &error, const QString &) {
            tell(nullptr, text(Text::ErrorWithNumber).arg(error.number()).arg(error.text()));
        },
        [](const Error &error, const QString &) {
            DataFolder::ofSettings().log(error.number(), error.text());
        });

    int result = 1;
    logErrors("subMain/Main", [&] {
        Program program(application.arguments());
        QObject::connect(&program, &Program::ended, [] { QCoreApplication::exit(); });  // whatever is open
        onTermination([&] { program.shutDown(); });
        result = application.exec();
    });
    return result;
}
