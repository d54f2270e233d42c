#pragma once

#include <QByteArray>
#include <QString>

/// File names match without regard to case, and folders end with the platform's own separator.

QString withSeparator(const QString &folder);  // adds the separator at the end where it is missing
QString joinPath(const QString &folder, const QString &name);
/// The path as its folders and file are spelled on the disk; what doesn't exist stays as it is.
QString actualPath(const QString &path);
bool fileExists(const QString &path);
QString withHomeFolder(const QString &path);  // in place of a "~" at its start
QString programFolder();                      // of the running program, ending in the separator
/// Of the program or component that the given function belongs to, ending in the separator.
QString moduleFolder(const void *function);

/// Exchange files are single-byte text (Windows code page 1252) with CR LF.
QByteArray toAnsi(const QString &text);  // "?" for what the code page lacks
QString fromAnsi(const QByteArray &bytes);
