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

/// Why the programs can't work with a database at this path, for the operator; empty where they can.
QString faultOfPath(const QString &path);
QString faultOfDatabase(const QString &path);
