#pragma once

#include <QString>

namespace converter {

/// The converter's text log: a line with the date and time for each event, in the database folder.
QString textLogPath(const QString &folder);

/// Appends a line. The log is closed again, so that others can read it; a log that can't be opened
/// loses the line.
void WriteTextLog(const QString &path, const QString &text);

/// Turns a folder's log into numbered generations once it has grown beyond 200,000 bytes, where it can.
void CheckTextLogSize(const QString &folder);

}  // namespace converter
