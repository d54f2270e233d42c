#pragma once

#include <QList>
#include <QString>

namespace console {

/// The backup folder has one copy of each database, which the next backup replaces.
struct BackedUpFile {
    QString original, copy;
};

void makeOwnersFolder(const QString &folder);  // with those above it; the copies hold PINs and passwords

/// Whether a copy that has not been set aside yet may hold rows that its database has lost.
bool holdsLostRows(const QList<BackedUpFile> &files);
/// The same for rows that have moved from the main database into its archive since.
bool holdsArchivedRows(const BackedUpFile &main);
/// Keeps the whole backup in a folder of its own, which nothing replaces. Gives that folder; empty where
/// there is no backup.
QString setBackupAside(const QString &backupFolder, const QList<BackedUpFile> &files);

/// Copies the card updates that wait for their sites. The database that was copied before takes them for
/// sent.
void backUpCardUpdates(const QString &databaseFolder, const QString &backupFolder);

}  // namespace console
