#pragma once

#include "commserver/core/logs.h"

#include <functional>
#include <QByteArrayList>
#include <QString>

namespace commserver {

/// The files that dialogues read and write: lines that end with CR LF. Each changes in one step and is on
/// the disk when the routine returns. Failures are ERR_FILE_OPEN, ERR_FILE_READ and ERR_FILE_WRITE.

/// Checks that a file can and may be written there, before telephone time is spent on its content.
void checkWritable(const QString &path);

/// Adds polled records to their file, and to its copy in the backup folder, whose failure only stands in the
/// log. Holds the file's lock, which an import also takes while it renames the file that it has read.
void appendLines(const QString &path, const QByteArrayList &lines, Logs &logs);

void writeBackup(const QString &path, const QByteArrayList &lines);
/// ERR_FILE_EMPTY without a line, ERR_FILE_INVALID where it ends in mid-line or holds what isn't text.
QByteArrayList readBackup(const QString &path);

QByteArrayList linesOf(const QByteArray &content);  // without the empty ones
QByteArray contentOf(const QByteArrayList &lines);
/// Gives the failures of work on a file the number that clients know.
void failingAs(int number, const std::function<void()> &work);

}  // namespace commserver
