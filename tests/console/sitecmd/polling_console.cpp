#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/sitecommands.h"
#include "console/shell/systemsettings.h"
#include "platform/forms/messages.h"

#include <unistd.h>
#include <cstdio>
#include <QApplication>
#include <QSocketNotifier>
#include <QTimer>

using namespace console;

/// polling_console FOLDER SITE: the real console with an operator who presses Poll for each character of
/// the input. For each poll it tells one line: "imported" at the summary, or the message that came instead.
int main(int argc, char **argv) {
    QApplication application(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    const auto tell = [](QString news) {
        std::puts(qPrintable(news.replace('\n', ' ')));
        std::fflush(stdout);
    };
    gDBFolder = argv[1];
    gDBName = "HFW.mdb";
    gDBPath = gDBFolder + gDBName;
    gErrDBPath = gDBFolder + "HFWErr.mdb";
    gWorkspace = std::make_unique<Workspace>("MainWS");
    InitSystemSettings();
    {
        frmMain main(consoleModules(), RegistryInfo());
        const MessageAnswers answers([&](const ShownMessage &message) {
            tell(message.text);
            return QMessageBox::Ok;
        });
        QTimer reader;
        reader.callOnTimeout([&] {
            QWidget *window = QApplication::activeModalWidget();
            if (window && window->objectName() == "frmSummary" && window->close()) tell("imported");
        });
        reader.start(20);

        QSocketNotifier input(STDIN_FILENO, QSocketNotifier::Read);
        QObject::connect(&input, &QSocketNotifier::activated, [&] {
            char key;
            if (read(STDIN_FILENO, &key, 1) != 1) return QApplication::exit();
            main.siteCommands().RequestToGetTransFromTab(argv[2]);
        });
        QApplication::exec();
    }
    gWorkspace.reset();
}
