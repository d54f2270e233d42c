#pragma once

#include "platform/system/filelock.h"
#include "platform/system/files.h"

#include <QDir>

/// A site's card update file holds what its controller has yet to confirm. The converter adds lines; the
/// communication server takes out those that were confirmed, which leaves the file empty after a complete
/// update; the communication client removes an empty one.
inline QString cardUpdatePath(const QString &folder, const QString &siteId) {
    return actualPath(joinPath(folder, "CU" + siteId.trimmed()));
}

/// An empty file that stands beside it while the site needs all cards: a Card Restore brings back those that
/// were locked since the backup.
inline QString cardResendMark(const QString &cardUpdate) {
    return actualPath(cardUpdate + ".all");
}

inline QStringList cardResendMarksIn(const QString &folder) {
    return QDir(folder).entryList({"CU[0-9][0-9][0-9].all"}, QDir::Files);
}

/// The files and their marks.
inline QStringList cardUpdatesIn(const QString &folder) {
    return QDir(folder).entryList({"CU[0-9][0-9][0-9]"}, QDir::Files) + cardResendMarksIn(folder);
}

/// Held, briefly, by whoever reads, changes or removes the file. Nobody keeps the file open beyond it.
using CardUpdateLock = FileLock;
/// The lock of a build of all sites' files. One runs at a time, or the older lines of one could come after
/// the newer ones of another.
inline QString cardUpdateBuild(const QString &folder) {
    return joinPath(folder, "CardUpdate");
}

/// Removes the file if all of it was sent. Lines that were added meanwhile keep it. True: it is gone.
inline bool removeSentCardUpdate(const QString &path) {
    const CardUpdateLock lock(path);
    const QFileInfo file(actualPath(path));
    return !file.exists() || (file.size() == 0 && QFile::remove(file.filePath()));
}

/// For a number whose site is gone, so that the next one with it doesn't get these lines.
inline void dropCardUpdate(const QString &path) {
    const CardUpdateLock lock(path);
    QFile::remove(actualPath(path));
    QFile::remove(cardResendMark(path));
}

/// A line is "A" (add), "C" (change) or "D" (delete) and then these fields, each closed by "/". Here they are
/// the letters by which controllers ask for them; "t" asks for 1 and 2. The line of an account has one more.
inline constexpr QByteArrayView CardUpdateFields = "abcdghijklmnqrs12uvwxyz";

/// The card or account that a line is about.
inline QByteArray subjectOf(const QByteArray &line) {
    constexpr int accountFlag = 6;
    const qsizetype numberEnd = line.indexOf('/');
    return line.mid(numberEnd + accountFlag, 1) + line.mid(1, numberEnd - 1).trimmed();
}
