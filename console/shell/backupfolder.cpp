#include "backupfolder.h"

#include "domain/cardupdatefile.h"
#include "platform/database/lineage.h"
#include "platform/database/maintenance.h"
#include "platform/system/files.h"
#include "platform/system/ondisk.h"
#include "platform/system/wholefile.h"

#include <QDir>

namespace console {

void makeOwnersFolder(const QString &folder) {
    if (!QDir().mkpath(folder))
        throw Error(ErrorNumber::PermissionDenied, "The folder " + folder + " can't be made.");
    QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

/// Named after the time at which the backup was made.
static QString unusedFolder(const QString &backupFolder, const QDateTime &made) {
    const QString first = joinPath(backupFolder, "Set aside " + made.toString("yyyy-MM-dd HH.mm"));
    QString folder = first;
    for (int number = 2; QFileInfo::exists(folder); ++number) folder = first + QString(" (%1)").arg(number);
    return folder;
}

static QFileInfoList copiesIn(const QString &backupFolder, const QStringList &names) {
    QFileInfoList copies;
    for (const QString &name : names)
        if (const QFileInfo copy(actualPath(joinPath(backupFolder, name))); copy.isFile()) copies << copy;
    return copies;
}

bool holdsLostRows(const QString &backupFolder, const QString &databaseFolder, const QStringList &names) {
    for (const QFileInfo &copy : copiesIn(backupFolder, names))
        if (!descendsFrom(joinPath(databaseFolder, copy.fileName()), copy.filePath())) return true;
    return false;
}

QString setBackupAside(const QString &backupFolder, const QString &databaseFolder, const QStringList &names) {
    const QFileInfoList copies = copiesIn(backupFolder, names);
    if (copies.isEmpty()) return {};
    const QString aside = unusedFolder(backupFolder, copies.first().lastModified());
    makeOwnersFolder(aside);
    for (const QFileInfo &copy : copies) keepFileAs(copy.filePath(), joinPath(aside, copy.fileName()));
    flushToDisk(backupFolder);

    // The copy of a database that is gone must not pass for a part of the next backup.
    for (const QFileInfo &copy : copies)
        if (!fileExists(joinPath(databaseFolder, copy.fileName()))) removeDatabase(copy.filePath());
    return aside;
}

void backUpCardUpdates(const QString &databaseFolder, const QString &backupFolder) {
    const QStringList waiting = cardUpdatesIn(databaseFolder);
    for (const QString &name : waiting) {
        const QString path = joinPath(databaseFolder, name);
        const CardUpdateLock lock(path);
        if (fileExists(path)) replaceOwnersFile(joinPath(backupFolder, name), readWholeFile(path));
    }
    for (const QString &name : cardUpdatesIn(backupFolder))
        if (!waiting.contains(name, Qt::CaseInsensitive)) QFile::remove(joinPath(backupFolder, name));
}

}  // namespace console
