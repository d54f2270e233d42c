#pragma once

#include "platform/system/settings.h"

/// Settings and events store a path inside their own folder as "./name", so that a folder that is copied or
/// moved works on its own files. Programs work with full paths.
class OwnPaths {
public:
    explicit OwnPaths(const QString &folder = Settings::folder());

    QString full(const QString &stored) const;
    QString stored(const QString &path) const;

private:
    QString m_folder;
    QString m_formerFolder;  // where it was when full paths were still stored
};

/// The folder of the default main database; empty where the settings name none.
QString databaseFolder();
void setDatabaseFolder(const QString &folder);
QString backupFolder();  // empty where the operator has set none
/// False where touching a folder hangs, as on a network drive whose server is gone: it counts as missing. A
/// process of its own tries that.
bool folderAnswers(const QString &folder, int seconds = 5);

/// Folders in the backup folder that hold backups for good have names that begin so.
inline constexpr char SetAside[] = "Set aside ";
/// Whether a folder is the one for the backups, or one that was set aside in there.
bool holdsBackups(const QString &folder, const QString &backupFolder);

/// Why the programs can't work with a database at this path, for the operator; empty where they can.
QString faultOfPath(const QString &path);
QString faultOfDatabase(const QString &path);
