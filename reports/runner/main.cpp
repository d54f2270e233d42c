/*
 * Starts the reporter and runs its event loop until the program ends or the system terminates it.
 * The error handlers and the dialog's component are set up before Program is created, so that it
 * can rely on both.
 */
#include "platform/forms/desktop.h"
#include "platform/system/component.h"
#include "reports/criteria/cantallixinfo.h"
#include "shared/windows/dialoghelp.h"
#include "texts/runner/windows.h"
#include "windows/notices.h"
#include "windows/program.h"

using namespace runner;

int main(int argc, char **argv) {
    DesktopProgram application(argc, argv, ":/icons/reporter.svg");
    application.setApplicationName(text(Text::ProgramName));
    const DialogHelp help;
    setErrorHandlers(
        [](const Error &error, const QString &) {
            tell(nullptr, text(Text::ErrorWithNumber).arg(error.number()).arg(error.text()));
        },
        [](const Error &error, const QString &) {
            // No client is known here, so the log beside the default database is used.
            DataFolder::ofSettings().log(error.number(), error.text());
        });

    loadComponent(CanTallixInfo::Component);
    // Stays 1 unless the event loop ends normally.
    int result = 1;
    logErrors("subMain/Main", [&] {
        Program program(application.arguments());
        QObject::connect(&program, &Program::ended, [] { QCoreApplication::exit(); });  // whatever is open
        application.onTermination([&] { program.shutDown(); });
        result = application.exec();
    });
    return result;
}
