/*
 * Checks a name, then reads or replaces the file behind it. Writing goes through StagedFile, which
 * calls regularPath() itself, so reading and writing refuse the same names.
 */
#include "wholefile.h"

#include "error.h"
#include "files.h"
#include "stagedfile.h"

#include <QFileInfo>

namespace {
Error failure(int number, const QFileDevice &file) {
    return Error(number, file.errorString() + ": " + file.fileName());
}
}  // namespace

QString regularPath(const QString &path) {
    // The system ends a name at a null character, and would reach another file than the one named.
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
    // readAll() returns what it got before a failure, so only error() tells a partial content from
    // a whole one.
    if (file.error() != QFile::NoError) throw failure(ErrorNumber::PermissionDenied, file);
    return content;
}

void replaceWholeFile(const QString &path, const QByteArray &content) {
    StagedFile file(path);
    file.write(content);
    file.commit();
}

void replaceOwnersFile(const QString &path, const QByteArray &content) {
    StagedFile file(path);
    file.keepToOwner();
    file.write(content);
    file.commit();
}
