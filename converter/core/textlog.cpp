/*
 * Appends lines with date and time to a text log, and rotates the log once it is too large. An
 * Error in either is dropped, so that a failing log doesn't stop its caller.
 */
#include "textlog.h"

#include "platform/system/error.h"
#include "platform/system/files.h"
#include "platform/system/generations.h"
#include "textfile.h"

#include <QFileInfo>

namespace converter {

QString textLogPath(const QString &folder) {
    return joinPath(folder, "TextLog.Txt");
}

void WriteTextLog(const QString &path, const QString &text) {
    try {
        // The writer is a temporary, so the file is closed at the end of this statement.
        LineWriter(path).write(QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm:ss ") + text);
    } catch (const Error &) {
    }
}

void CheckTextLogSize(const QString &folder) {
    constexpr qint64 largest = 200'000;
    constexpr int generations = 20;
    const QString log = actualPath(textLogPath(folder));
    try {
        // A missing log has size 0 and is left alone.
        if (QFileInfo(log).size() > largest) RotateLogFile(log, QDate(1900, 1, 1).startOfDay(), generations);
    } catch (const Error &) {  // a log that can't be rotated goes on growing
    }
}

}  // namespace converter
