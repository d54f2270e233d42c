/*
 * Puts an imported file away as a numbered generation or deletes it, and removes the polled copy
 * of the file that drops out. It also lists account and card files by name pattern.
 */
#include "processedfiles.h"

#include "domain/polledcopy.h"
#include "platform/system/error.h"
#include "platform/system/files.h"
#include "platform/system/generations.h"

#include <QDir>

namespace converter {

void RenameTransFiles(const QString &path, int keep) {
    const QString processed = actualPath(path);
    if (!QFileInfo(processed).isFile() || keep < 0 || keep > 999)
        throw Error(-1, "RenameTransFiles() - Bad function parameters.");

    if (keep == 0) {
        // The copy goes last: if the file can't be removed, the Error leaves its copy in place.
        const PolledCopy copy(processed);
        QFile file(processed);
        if (!file.remove()) throw Error(ErrorNumber::PermissionDenied, file.errorString() + ": " + processed);
        return copy.remove();
    }
    const Generations generations = Generations::inPlaceOfEnding(processed);
    // Set up before remove() and add() change which file stands at this path.
    const PolledCopy copyOfOldest(generations.path(keep));
    generations.remove(keep);
    generations.add(processed);
    // An old file that was put back and imported again needs it still.
    if (!copyOfOldest.isAlsoOf(generations.path(1))) copyOfOldest.remove();
}

QStringList GetCardAccountFileList(const QString &folder) {
    const QDir files(folder);
    // One digit is matched, so "Card10.dat" is left out.
    return files.entryList({"Account[0-9].dat"}, QDir::Files) +
           files.entryList({"Card[0-9].dat"}, QDir::Files);
}

}  // namespace converter
