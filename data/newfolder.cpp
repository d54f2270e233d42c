#include "domain/datafolder.h"
#include "domain/settingskeys.h"
#include "platform/database/database.h"
#include "platform/database/maintenance.h"
#include "platform/system/files.h"
#include "platform/system/settings.h"

#include <sys/stat.h>
#include <unistd.h>
#include <cstdio>
#include <QCommandLineParser>
#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

/// Where the main database of such a folder is lost, an empty one would hide that and replace its backup.
static bool hasBeenInUse(const QString &folder) {
    const QString known = databaseFolder();
    return (!known.isEmpty() && QDir(known) == QDir(folder)) ||
           !QDir(folder).entryList({"HFW*.mdb", "HFW.mdb-wal"}).isEmpty();
}

/// The databases hold PINs and passwords. A folder that has other things in it keeps its permissions.
static void makeDatabases(const QString &folder, const QString &name) {
    if (QDir(folder).isEmpty())
        QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    umask(S_IRWXG | S_IRWXO);
    compactDatabase(programFolder() + "hfwtmplt.dat", joinPath(folder, name));
    // An R410 keeps accounts, and without this its cards would be imported onto none.
    Workspace().open(joinPath(folder, name)).execute("UPDATE SystemSettings SET UseAcctsOnSys = TRUE");
    const QString events = joinPath(folder, "KELT.mdb");  // which every backup expects
    if (!fileExists(events)) compactDatabase(programFolder() + "ppstmplt.dat", events);
}

/// What root writes belongs to root, and no program of the owner could save a setting any more.
static void refuseRootOnFolderOfOther() {
    const QFileInfo settings(Settings::file());
    if (geteuid() != 0 || !settings.exists() || settings.ownerId() == 0) return;
    throw Error(ErrorNumber::PermissionDenied,
                QStringLiteral("%1 belongs to %2. Start Halcyon as that user, without sudo.")
                    .arg(settings.filePath(), settings.owner()));
}

/// A folder that root has copied stays root's, or that of a user of another computer, who has no name here.
static void refuseFolderOfOther(const QString &folder) {
    const QFileInfo place(folder);
    if (!place.exists() || place.isWritable() || place.ownerId() == geteuid()) return;
    throw Error(ErrorNumber::PermissionDenied,
                QStringLiteral("%1 belongs to %2. Have it given to you, with all that is in it.")
                    .arg(folder, place.owner().isEmpty() ? "somebody else" : place.owner()));
}

int main(int argc, char *argv[]) {
    QCoreApplication application(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription("Makes a data folder with new databases, unless it has been in use.");
    parser.addHelpOption();
    parser.addPositionalArgument("folder", "Where the programs are to keep their data from now on.");
    parser.process(application);
    if (parser.positionalArguments().size() != 1) parser.showHelp(2);
    const QString folder = QDir(parser.positionalArguments().first()).absolutePath();
    const QString name = QStringLiteral("HFW.mdb");
    try {
        refuseRootOnFolderOfOther();
        refuseFolderOfOther(folder);
        if (const QString fault = faultOfPath(folder);
            !fault.isEmpty() && !fileExists(joinPath(folder, name)))
            throw Error(ErrorNumber::InvalidPath, fault);
        QDir().mkpath(folder);
        if (!hasBeenInUse(folder)) {
            makeDatabases(folder, name);
            std::printf("Made a new main database in %s\n", qPrintable(folder));
        }
        Settings database(SettingsKey::Database);
        const auto stored = database.find(SettingName::DatabaseFolder);
        if (!stored) {
            setDatabaseFolder(withSeparator(folder));
            database.set(SettingName::DatabaseName, name);
        } else if (*stored != OwnPaths().stored(databaseFolder())) {
            setDatabaseFolder(databaseFolder());  // stores an earlier version's full path as a relative one
        }
    } catch (const Error &error) {
        std::fprintf(stderr, "%s\n", qPrintable(error.text()));
        return 1;
    }
    return 0;
}
