/*
 * Makes a sample in a new folder and keeps its simulated sites alive while the event loop runs.
 * The folder is checked first, then the settings path is put in the environment, and then the data
 * is made. After that a timer adds fuellings, and the console runs as a child process unless it
 * was declined. An exception ends the program with a message and exit code 1.
 */
#include "platform/system/files.h"
#include "records.h"

#include <cstdio>
#include <QApplication>
#include <QCommandLineParser>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>

namespace {
/// Nobody's own data is ever mixed with the sample.
QString newFolder(const QString &wanted) {
    if (wanted.isEmpty()) {
        QTemporaryDir folder(QDir::tempPath() + "/halcyon-sample-XXXXXX");
        // Otherwise the folder would be removed when this object goes out of scope, and the
        // returned path would lead nowhere.
        folder.setAutoRemove(false);
        return folder.isValid() ? folder.path() : throw std::runtime_error("There is no place for a folder.");
    }
    const QDir folder(QDir(wanted).absolutePath());
    const QDir usual(QDir::home().filePath("Halcyon"));
    if (folder == usual)
        throw std::runtime_error("The default data folder is for your own data. Name another.");
    // Hidden entries count as well. A folder that does not exist yet passes as empty.
    if (!folder.isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot))
        throw std::runtime_error("The folder is not empty. The sample needs a new one.");
    return folder.path();
}
}  // namespace

int main(int argc, char **argv) try {
    // Copied before the platform is changed below: the console gets this copy, so its windows
    // still appear on the screen.
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    qputenv("QT_QPA_PLATFORM", "offscreen");  // the updater's window is not for this program to show
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});
    QApplication application(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    QCommandLineParser parser;
    parser.setApplicationDescription(
        "Makes a new data folder with a sample fleet, starts its simulated sites and opens the console.");
    parser.addHelpOption();
    parser.addOption({"no-console", "Only keep the sites running, until this program is ended."});
    parser.addPositionalArgument("folder", "A new or empty folder; a temporary one without it.", "[folder]");
    parser.process(application);
    if (parser.positionalArguments().size() > 1) parser.showHelp(2);

    const QString folder = newFolder(parser.positionalArguments().value(0));
    const QString settings = joinPath(folder, "settings.ini");
    // Set before the data is made, so that this process and the helpers it starts use the new
    // folder's settings. The earlier copy needs its own entry.
    qputenv("HALCYON_SETTINGS", QFile::encodeName(settings));
    environment.insert("HALCYON_SETTINGS", settings);
    sample::Fleet fleet;
    sample::makeSampleFolder(folder, fleet);
    std::printf("The sample fleet is in %s\nOther programs find it with HALCYON_SETTINGS=%s\n",
                qPrintable(folder), qPrintable(settings));
    // The program runs on for long, and a redirected output would hold the text back until its
    // end.
    std::fflush(stdout);

    QTimer customers;
    customers.callOnTimeout([&] { fleet.fuelOneNow(); });
    customers.start(std::chrono::minutes(1));
    if (parser.isSet("no-console")) return application.exec();

    QProcess console;
    console.setProcessEnvironment(environment);
    console.setProcessChannelMode(QProcess::ForwardedChannels);
    // The console's exit code becomes that of this program.
    QObject::connect(&console, &QProcess::finished, &application, &QApplication::exit);
    console.start(programFolder() + "HFW", {});
    // A process that fails to start does not emit finished, so the event loop would wait without
    // end.
    if (!console.waitForStarted()) throw std::runtime_error("The console could not be started.");
    return application.exec();
} catch (const Error &error) {
    std::fprintf(stderr, "sample: %s\n", qPrintable(error.text()));
    return 1;
} catch (const std::exception &failure) {
    std::fprintf(stderr, "sample: %s\n", failure.what());
    return 1;
}
