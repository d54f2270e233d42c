#pragma once

#include <QStringList>

namespace console {

/// The backup folder has one copy of each database, which the next backup replaces.

void makeOwnersFolder(const QString &folder);  // with those above it; the copies hold PINs and passwords

/// Whether a copy may hold rows that its database has lost.
bool holdsLostRows(const QString &backupFolder, const QString &databaseFolder, const QStringList &names);
/// Keeps the whole backup in a folder of its own, which nothing replaces. Gives that folder; empty where
/// there is no backup.
QString setBackupAside(const QString &backupFolder, const QString &databaseFolder, const QStringList &names);

/// Copies the card updates that wait for their sites. The database that was copied before takes them for
/// sent.
void backUpCardUpdates(const QString &databaseFolder, const QString &backupFolder);

}  // namespace console
