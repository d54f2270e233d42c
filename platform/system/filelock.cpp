#include "filelock.h"

#include "error.h"
#include "files.h"

#include <QDir>
#include <QFileInfo>

namespace {
constexpr int patience = 30'000;

/// The same for every spelling of the file's name.
QString lockPath(const QString &path) {
    const QFileInfo file(actualPath(path));
    return file.dir().filePath('.' + file.fileName().toLower() + ".lock");
}
}  // namespace

FileLock::FileLock(const QString &path) : m_lock(lockPath(path)) {
    m_lock.setStaleLockTime(patience / 3);  // for a lock that names no owner; a living one keeps it
    if (m_lock.tryLock(patience)) return;
    if (m_lock.error() == QLockFile::LockFailedError)
        throw Error(ErrorNumber::PermissionDenied, "Another program is working on " + path);
    if (!QFileInfo(lockPath(path)).dir().exists()) throw Error(ErrorNumber::PathNotFound, "Path not found");
    throw Error(ErrorNumber::PermissionDenied, "Permission denied");
}
