#pragma once

#include <QStringList>

namespace console {

/// The backup folder has one copy of each database, which the next backup replaces.

void makeOwnersFolder(const QString &folder);  // with those above it; the copies hold PINs and passwords

/// Where a copy may hold rows that its database has lost, the whole backup is kept in a folder of its own,
/// which nothing replaces. Gives that folder; empty where there was no need.
QString setBackupAside(const QString &backupFolder, const QString &databaseFolder, const QStringList &names);

}  // namespace console
