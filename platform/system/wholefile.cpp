#include "wholefile.h"

#include "error.h"
#include "files.h"

#include <fcntl.h>
#include <unistd.h>
#include <QFileInfo>
#include <QSaveFile>

namespace {
Error failure(int number, const QFileDevice &file) {
    return Error(number, file.errorString() + ": " + file.fileName());
}

/// A new name lasts only when its folder is on the disk too.
void flushFolderOf(const QString &path) {
    const int folder = ::open(QFile::encodeName(QFileInfo(path).path()), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return;
    ::fsync(folder);
    ::close(folder);
}
}  // namespace

QString regularPath(const QString &path) {
    if (path.isEmpty() || path.contains(QChar::Null)) throw Error(ErrorNumber::PathNotFound, "Bad file name");
    const QFileInfo file(actualPath(path));
    if (file.exists() && !file.isFile())
        throw Error(ErrorNumber::PermissionDenied, "Not a regular file: " + path);
    return file.filePath();
}

QByteArray readWholeFile(const QString &path) {
    QFile file(regularPath(path));
    if (!file.open(QFile::ReadOnly))
        throw failure(file.exists() ? ErrorNumber::PermissionDenied : ErrorNumber::FileNotFound, file);
    const QByteArray content = file.readAll();
    if (file.error() != QFile::NoError) throw failure(ErrorNumber::PermissionDenied, file);
    return content;
}

void replaceWholeFile(const QString &path, const QByteArray &content) {
    QSaveFile file(regularPath(path));
    if (!file.open(QFile::WriteOnly)) throw failure(ErrorNumber::PermissionDenied, file);
    if (file.write(content) != content.size() || !file.flush() || ::fsync(file.handle()) != 0 ||
        !file.commit())
        throw failure(ErrorNumber::DiskFull, file);
    flushFolderOf(file.fileName());
}
