/*
 * Turns a name into the path that a write would really reach and throws when that path is a
 * database or the settings file. The checks see the resolved path, so a link can't disguise its
 * target.
 */
#include "targetfile.h"

#include "platform/system/error.h"
#include "platform/system/settings.h"
#include "platform/system/wholefile.h"

#include <QDir>
#include <QRegularExpression>

namespace {
/// Past all links, also where the file itself is yet to come.
QString resolved(const QString &path) {
    // A link is followed by hand because canonicalFilePath() is empty while the target doesn't
    // exist yet.
    const QFileInfo named(path), file(named.isSymLink() ? named.symLinkTarget() : path);
    if (file.exists()) return file.canonicalFilePath();
    return file.dir().exists() ? QDir(file.dir().canonicalPath()).filePath(file.fileName()) : file.filePath();
}

bool isDatabase(const QString &path) {
    static const QRegularExpression name("(\\.mdb|-wal|-shm|-journal)$",
                                         QRegularExpression::CaseInsensitiveOption);
    QFile file(path);
    return path.contains(name) || (file.open(QFile::ReadOnly) && file.read(15) == "SQLite format 3");
}
}  // namespace

QString targetPath(const QString &name) {
    const QString target = resolved(regularPath(name));
    if (isDatabase(target) || target == resolved(Settings::file()))
        throw Error(ErrorNumber::PermissionDenied,
                    "A database or the settings can't be overwritten: " + name);
    return target;
}
