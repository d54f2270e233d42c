/*
 * Renames and removes numbered files beside the one they come from. The disk is the only record:
 * each call looks there again for what exists. RotateLogFile() first thins out the generations,
 * then closes the gaps and adds the log last, so a failure before that leaves the log under its
 * own name.
 */
#include "generations.h"

#include "error.h"
#include "files.h"

#include <QDir>

namespace {
QString ending(int number) {
    return QString::asprintf(".%03d", number);
}

void rename(const QString &from, const QString &to) {
    QFile file(from);
    // QFile::rename() refuses a name that is taken, which keeps a generation from being
    // overwritten.
    if (!file.rename(to)) throw Error(ErrorNumber::PermissionDenied, file.errorString() + ": " + from);
}
}  // namespace

Generations Generations::inPlaceOfEnding(const QString &file) {
    const QFileInfo named(file);
    return Generations(named.dir().filePath(named.completeBaseName()));
}

QString Generations::path(int number) const {
    return actualPath(m_stem + ending(number));
}

void Generations::add(const QString &file) const {
    int vacant = 1;
    while (QFileInfo(path(vacant)).isFile()) ++vacant;
    // From the top down, so that each target is vacant: with 001 and 002 there, 002 becomes 003,
    // then 001 becomes 002.
    for (; vacant > 1; --vacant) rename(path(vacant - 1), m_stem + ending(vacant));
    rename(file, m_stem + ending(1));
}

void Generations::remove(int number) const {
    QFile file(path(number));
    if (file.exists() && !file.remove())
        throw Error(ErrorNumber::PermissionDenied, file.errorString() + ": " + file.fileName());
}

void Generations::closeGaps(int highest) const {
    int place = 0;
    // Only files that exist advance the place: of 001 and 004, the latter becomes 002.
    for (int number = 1; number <= highest; ++number)
        if (QFile::exists(path(number)) && number != ++place) rename(path(number), m_stem + ending(place));
}

void RotateLogFile(const QString &path, const QDateTime &cutoff, int keep) {
    constexpr int mostGenerations = 20;
    const QString log = actualPath(path);
    if (!QFile::exists(log)) return;

    const Generations generations = Generations::inPlaceOfEnding(log);
    int kept = 1;  // the log itself
    for (int number = 1; number <= mostGenerations; ++number) {
        const QFileInfo file(generations.path(number));
        if (file.exists() && file.lastModified() > cutoff && kept < keep)
            ++kept;
        else
            generations.remove(number);
    }
    // Where `keep` lets all 20 stay, add() pushes the last to 021; removing that one here stops
    // the row from growing.
    generations.remove(mostGenerations + 1);
    generations.closeGaps(mostGenerations);
    generations.add(log);
}
