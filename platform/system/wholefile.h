#pragma once

#include <QByteArray>
#include <QString>

/// Files that are read and written in one piece. An Error tells what went wrong; a name that leads to
/// anything but a regular file is one.

/// The path as it is spelled on the disk, where a regular file is or can come.
QString regularPath(const QString &path);

QByteArray readWholeFile(const QString &path);

/// When this returns, the content is on the disk. Until then, and after a failure or a kill, the file is
/// as it was.
void replaceWholeFile(const QString &path, const QByteArray &content);
/// The same for a file with secrets, which nobody but its owner can read.
void replaceOwnersFile(const QString &path, const QByteArray &content);
