#include "backupfolder.h"

#include "platform/database/lineage.h"
#include "platform/database/maintenance.h"
#include "platform/system/files.h"
#include "platform/system/ondisk.h"

#include <algorithm>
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

QString setBackupAside(const QString &backupFolder, const QString &databaseFolder, const QStringList &names) {
    QFileInfoList copies;
    for (const QString &name : names)
        if (const QFileInfo copy(actualPath(joinPath(backupFolder, name))); copy.isFile()) copies << copy;
    const auto database = [&](const QFileInfo &copy) { return joinPath(databaseFolder, copy.fileName()); };
    const auto mayBeReplaced = [&](const QFileInfo &copy) {
        return descendsFrom(database(copy), copy.filePath());
    };
    if (std::all_of(copies.begin(), copies.end(), mayBeReplaced)) return {};

    const QString aside = unusedFolder(backupFolder, copies.first().lastModified());
    makeOwnersFolder(aside);
    for (const QFileInfo &copy : copies) keepFileAs(copy.filePath(), joinPath(aside, copy.fileName()));
    flushToDisk(backupFolder);

    // The copy of a database that is gone doesn't belong to the next backup.
    for (const QFileInfo &copy : copies)
        if (!fileExists(database(copy))) removeDatabase(copy.filePath());
    return aside;
}

}  // namespace console
