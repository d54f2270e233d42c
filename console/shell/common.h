#pragma once

#include "platform/system/error.h"
#include "platform/system/settings.h"
#include "texts/console/common.h"

namespace console {

/// What nearly every window of the console uses.

/// Where the console's windows keep their places and their own settings.
extern const Settings consoleSettings;

/// Writes into the record editor's status bar, ", please wait..." behind it while work goes on. An
/// empty text shows "Ready".
void ShowStatusText(const QString &status, bool wait = false);

/// The console's error box. showErrors() shows failures with it and logs them with writeToErrorLog().
/// Where the database is damaged, it offers to repair it.
void ShowErrorAndLog(const Error &error, bool mentionLog = true);
/// With a description of the caller's own it offers to open the text log.
void ShowErrorAndLog(const QString &number, const QString &description, bool mentionLog);
/// Writes an error to the console's logging database; the source is "window/procedure".
void writeToErrorLog(const Error &error, const QString &source);

/// Whether the file is a database that has the table.
bool CanOpenDatabase(const QString &path, const QString &table);

}  // namespace console
