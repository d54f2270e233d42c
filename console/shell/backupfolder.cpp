/*
 * Keeps the backup folder from losing rows that exist nowhere else. Two checks compare the copies
 * there with the databases, and setBackupAside() keeps the copies in a dated folder before a new
 * backup replaces them. No record is kept of what was set aside: a file of the same name, size and
 * modification time in such a folder is the proof. The card updates are mirrored separately, file
 * by file.
 */
#include "backupfolder.h"

#include "domain/archive.h"
#include "domain/cardupdatefile.h"
#include "domain/datafolder.h"
#include "platform/database/lineage.h"
#include "platform/database/maintenance.h"
#include "platform/system/files.h"
#include "platform/system/ondisk.h"
#include "platform/system/wholefile.h"

#include <algorithm>
#include <QDir>

namespace console {

void makeOwnersFolder(const QString &folder) {
    if (!QDir().mkpath(folder))
        throw Error(ErrorNumber::PermissionDenied, "The folder " + folder + " can't be made.");
    // Set on each call, so a folder that was already there is narrowed to its owner too.
    QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

/// Named after the time at which the backup was made.
static QString unusedFolder(const QString &backupFolder, const QDateTime &made) {
    const QString first = joinPath(backupFolder, SetAside + made.toString("yyyy-MM-dd HH.mm"));
    QString folder = first;
    // A second folder for the same minute gets " (2)" behind its name, the next " (3)".
    for (int number = 2; QFileInfo::exists(folder); ++number) folder = first + QString(" (%1)").arg(number);
    return folder;
}

static bool isSetAside(const QFileInfo &copy) {
    for (const QFileInfo &folder : copy.dir().entryInfoList({QString(SetAside) + '*'}, QDir::Dirs)) {
        const QFileInfo kept(joinPath(folder.filePath(), copy.fileName()));
        // The kept file must carry the modification time of the copy, or the same backup would be
        // set aside again.
        if (kept.size() == copy.size() && kept.lastModified() == copy.lastModified()) return true;
    }
    return false;
}

static bool awaitsSettingAside(const QString &copy) {
    const QFileInfo file(actualPath(copy));
    return file.isFile() && !isSetAside(file);
}

bool holdsLostRows(const QList<BackedUpFile> &files) {
    return std::ranges::any_of(files, [](const BackedUpFile &file) {
        // A copy that is missing or already kept is passed over before its lineage is looked at.
        return awaitsSettingAside(file.copy) && !descendsFrom(file.original, file.copy);
    });
}

bool holdsArchivedRows(const BackedUpFile &main) {
    if (!awaitsSettingAside(main.copy)) return false;
    try {
        Workspace workspace;
        const Database now = workspace.open(main.original, Workspace::ReadOnly);
        const Database then = workspace.open(main.copy, Workspace::ReadOnly);
        // Only rows dated up to the end of the last archived day can have moved to the archive.
        const Value archived = Moment{lastArchiveDate(now), QTime(23, 59)};
        for (const ArchivedTable &table : ArchivedTables) {
            const QString old = QString("SELECT SiteID, %2, %3 FROM %1 WHERE %2 <= ?")
                                    .arg(table.name, table.dateField, table.keyField);
            // A row in the old copy without a counterpart in today's database has moved out of it;
            // the first one found settles the answer.
            for (const Row &row : then.read(old, archived))
                if (!hasNamesake(now, table, row)) return true;
        }
        return false;
    } catch (const Error &) {
        // When either file can't be read the answer is yes: an unneeded extra folder costs less
        // than lost rows.
        return true;
    }
}

QString setBackupAside(const QString &backupFolder, const QList<BackedUpFile> &files) {
    QList<BackedUpFile> present;
    for (const BackedUpFile &file : files)
        if (fileExists(file.copy)) present << BackedUpFile{file.original, actualPath(file.copy)};
    if (present.isEmpty()) return {};
    const QString aside = unusedFolder(backupFolder, QFileInfo(present.first().copy).lastModified());
    makeOwnersFolder(aside);
    for (const auto &[original, copy] : present)
        keepFileAs(copy, joinPath(aside, QFileInfo(copy).fileName()));
    // The kept files must have reached the disk before the loop below removes copies.
    flushToDisk(backupFolder);

    // The copy of a database that is gone must not pass for a part of the next backup.
    for (const auto &[original, copy] : present)
        if (!fileExists(original)) removeDatabase(copy);
    return aside;
}

void backUpCardUpdates(const QString &databaseFolder, const QString &backupFolder) {
    const QStringList waiting = cardUpdatesIn(databaseFolder);
    for (const QString &name : waiting) {
        const QString path = joinPath(databaseFolder, name);
        const CardUpdateLock lock(path);
        // Asked again under the lock, because the file may have gone since the folder was listed.
        if (fileExists(path)) replaceOwnersFile(joinPath(backupFolder, name), readWholeFile(path));
    }
    for (const QString &name : cardUpdatesIn(backupFolder))
        if (!waiting.contains(name, Qt::CaseInsensitive)) QFile::remove(joinPath(backupFolder, name));
}

}  // namespace console
