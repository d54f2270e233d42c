#pragma once

#include <functional>
#include <QByteArrayList>
#include <QString>

namespace commserver {

/// The files that dialogues read and write: lines that end with CR LF. Each changes in one step and is on
/// the disk when the routine returns. Failures are ERR_FILE_OPEN, ERR_FILE_READ and ERR_FILE_WRITE.

/// Before the telephone time is spent: a file can and may be written there.
void checkWritable(const QString &path);

/// Under the file's lock, which an import takes to put away what it has read.
void appendLines(const QString &path, const QByteArrayList &lines);

void writeBackup(const QString &path, const QByteArrayList &lines);
/// ERR_FILE_EMPTY without a line, ERR_FILE_INVALID where it ends in mid-line or holds what isn't text.
QByteArrayList readBackup(const QString &path);

QByteArrayList linesOf(const QByteArray &content);  // without the empty ones
QByteArray contentOf(const QByteArrayList &lines);
/// Gives the failures of work on a file the number that clients know.
void failingAs(int number, const std::function<void()> &work);

}  // namespace commserver
