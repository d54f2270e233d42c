/*
 * Lists the places where files can be kept, finds the one that holds a folder, and words a hint
 * when a folder can't be reached. The hint builds on the other two: the folder's drive tells
 * whether the network is involved, and the list tells whether a removable disk is mounted.
 */
#include "drives.h"

#include "common.h"
#include "texts/console/shell.h"

#include <QRegularExpression>
#include <QStorageInfo>

namespace console {

static bool isOnNetwork(const QStorageInfo &drive) {
    // Only the start is compared, so "nfs" covers "nfs4" too.
    static const QRegularExpression types("^(nfs|cifs|smb|fuse\\.sshfs|davfs|afs|ncp)");
    return QString(drive.fileSystemType()).contains(types);
}

QStringList drives() {
    QStringList roots("/");
    for (const QStorageInfo &drive : QStorageInfo::mountedVolumes()) {
        const bool isDisk = drive.device().startsWith("/dev/") && !drive.device().startsWith("/dev/loop");
        const bool isForFiles = isDisk && !drive.isReadOnly() && !drive.rootPath().startsWith("/boot");
        // Network drives are listed even when they are read-only.
        if (isForFiles || isOnNetwork(drive)) roots += drive.rootPath();
    }
    // "/" was put in first and may turn up again among the mounted volumes.
    roots.removeDuplicates();
    return roots;
}

static bool liesOn(const QString &folder, const QString &drive) {
    // The added separator keeps "/media/usb2" from lying on "/media/usb".
    return drive == "/" || folder == drive || folder.startsWith(drive + '/');
}

// The longest match wins: "/media/usb/a" lies on both "/" and "/media/usb", and gets the latter.
QString driveOf(const QString &folder, const QStringList &drives) {
    QString nearest;
    for (const QString &drive : drives)
        if (liesOn(folder, drive) && drive.size() > nearest.size()) nearest = drive;
    return nearest;
}

QString driveHint(const QString &folder) {
    static const QRegularExpression removable("^(/run)?/media/[^/]+/[^/]+");  // user and label
    const QStringList all = drives();
    if (isOnNetwork(QStorageInfo(driveOf(folder, all)))) return text(Text::NetworkDriveFailed);
    // "/media/ann/STICK/backup" gives "/media/ann/STICK"; the hint names that disk unless it is
    // mounted.
    const QString disk = removable.match(folder).captured();
    return disk.isEmpty() || all.contains(disk) ? QString() : text(Text::InsertDisk) + disk;
}

}  // namespace console
