#include "domain/settingskeys.h"
#include "platform/database/maintenance.h"
#include "platform/system/files.h"
#include "platform/system/settings.h"

#include <cstdio>
#include <QCoreApplication>
#include <QDir>

/// Where the main database of such a folder is lost, an empty one would hide that and replace its backup.
static bool hasBeenInUse(const QString &folder) {
    const auto known = Settings(SettingsKey::Database).find(SettingName::DatabaseFolder);
    return (known && QDir(*known) == QDir(folder)) ||
           !QDir(folder).entryList({"HFW*.mdb", "HFW.mdb-wal"}).isEmpty();
}

/// newfolder FOLDER: makes a data folder with new databases, unless it has been in use, and lets the
/// programs use it from now on.
int main(int argc, char *argv[]) {
    QCoreApplication application(argc, argv);
    if (argc != 2) {
        std::fprintf(stderr, "usage: %s FOLDER\n", argv[0]);
        return 2;
    }
    const QString folder = QDir(QFile::decodeName(argv[1])).absolutePath();
    const QString name = QStringLiteral("HFW.mdb");
    try {
        QDir().mkpath(folder);
        if (!hasBeenInUse(folder)) {
            compactDatabase(programFolder() + "hfwtmplt.dat", joinPath(folder, name));
            const QString events = joinPath(folder, "KELT.mdb");  // which every backup expects
            if (!fileExists(events)) compactDatabase(programFolder() + "ppstmplt.dat", events);
            std::printf("Made a new main database in %s\n", argv[1]);
        }
        Settings database(SettingsKey::Database);
        if (!database.find(SettingName::DatabaseFolder)) {
            database.set(SettingName::DatabaseFolder, withSeparator(folder));
            database.set(SettingName::DatabaseName, name);
        }
    } catch (const Error &error) {
        std::fprintf(stderr, "%s\n", qPrintable(error.text()));
        return 1;
    }
    return 0;
}
