#pragma once

#include "platform/error.h"
#include "platform/forms/texts.h"

#include <QPoint>

class QWidget;

/// What nearly every window of the console uses.

const Texts &texts();
inline QString text(int id) {
    return texts()(id);
}

/// Writes into the record editor's status bar; `wait` adds ", please wait...". An empty text shows
/// "Ready" and ends a waiting mouse pointer.
void ShowStatusText(const QString &status, bool wait = false);

/// The standard error box. With a description of the caller's own it offers to open the text log.
void ShowErrorAndLog(const Error &error, bool mentionLog = true);
void ShowErrorAndLog(const QString &number, const QString &description, bool mentionLog);

/// Writes an error to the console's logging database; `source` is "window/procedure".
void logError(const Error &error, const QString &source);
/// Shows an error and writes it down: what most of the console does with one.
void reportError(const Error &error, const QString &source);

/// Opens a text file with the program that the desktop has for it.
void openTextFile(const QString &path);

/// Whether the file is a database that has the table.
bool CanOpenDatabase(const QString &path, const QString &table);

/// A window keeps its place in the settings as <name>Left and <name>Top, in twips (15 to a pixel).
void restorePlace(QWidget *window, const QString &name, QPoint preset = {});
void savePlace(const QWidget *window, const QString &name);  // unless it is minimised
