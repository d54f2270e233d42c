#include "processedfiles.h"

#include "platform/system/error.h"
#include "platform/system/files.h"

#include <QDir>

namespace converter {

void RenameTransFiles(const QString &path, int keep) {
    const QString processed = actualPath(path);
    if (!QFileInfo(processed).isFile() || keep < 0 || keep > 999)
        throw Error(-1, "RenameTransFiles() - Bad function parameters.");
    const auto must = [](QFile &file, bool done) {
        if (!done) throw Error(ErrorNumber::PermissionDenied, file.errorString() + ": " + file.fileName());
    };

    QFile file(processed);
    if (keep == 0) return must(file, file.remove());
    const QFileInfo info(processed);
    const auto generation = [&](int number) {
        return actualPath(info.dir().filePath(
            QString("%1.%2").arg(info.completeBaseName()).arg(number, 3, 10, QChar('0'))));
    };
    QFile oldest(generation(keep));
    if (oldest.exists()) must(oldest, oldest.remove());
    for (int number = keep - 1; number > 0; --number)
        QFile::rename(generation(number), generation(number + 1));
    must(file, file.rename(generation(1)));
}

QStringList GetCardAccountFileList(const QString &folder) {
    const QDir files(folder);
    return files.entryList({"Account[0-9].dat"}, QDir::Files) +
           files.entryList({"Card[0-9].dat"}, QDir::Files);
}

}  // namespace converter
