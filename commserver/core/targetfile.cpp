/*
 * Decides whether a file that a client names may be written. Both functions judge the file that
 * resolved() finds, so what counts is where a link leads and not what it is called.
 */
#include "targetfile.h"

#include "platform/system/error.h"
#include "platform/system/settings.h"
#include "platform/system/wholefile.h"

#include <QDir>
#include <QRegularExpression>

namespace commserver {

namespace {
/// Past all links, also where the file itself is yet to come.
QString resolved(const QString &path) {
    const QFileInfo named(path), file(named.isSymLink() ? named.symLinkTarget() : path);
    // canonicalFilePath() is empty for a missing file, so its directory is resolved and the name
    // added.
    return file.exists() ? file.canonicalFilePath() : file.dir().canonicalPath() + '/' + file.fileName();
}

bool isDatabase(const QString &path) {
    static const QRegularExpression name("(\\.mdb|-wal|-shm|-journal)$",
                                         QRegularExpression::CaseInsensitiveOption);
    QFile file(path);
    // A database under another name shows itself by its first 15 bytes.
    return path.contains(name) || (file.open(QFile::ReadOnly) && file.read(15) == "SQLite format 3");
}
}  // namespace

QString targetPath(const QString &name) {
    const QString path = regularPath(name), target = resolved(path);
    if (isDatabase(target) || target == resolved(Settings::file()))
        throw Error(ErrorNumber::PermissionDenied,
                    "A database or the settings can't be overwritten: " + name);
    return path;
}

QString trafficCopyPath(const QString &name) {
    const QString path = targetPath(name);
    const QFileInfo target(resolved(path));
    // A missing file has size 0 and passes under whatever suffix.
    if (target.size() > 0 && !QStringList{"cap", "txt", "log"}.contains(target.suffix().toLower()))
        throw Error(ErrorNumber::PermissionDenied, "This file exists and is no capture file: " + name);
    return path;
}

}  // namespace commserver
