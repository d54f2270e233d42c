#pragma once

#include <QString>

class Database;

/// Every program keeps a logging database beside the main one; it is made when the first entry comes.
/// Logging never fails for its caller: an entry that can't be written is dropped. Only failures wait while
/// the disk is full, and go into the log with the next entry that does.

/// A failure. Type "R": caught by a handler, "U": found by the program itself.
void LogError(int number, const QString &description, const QString &type, const QString &logDatabase,
              const QString &source = {});

/// An error of a message socket: who met it, with which message, for which site.
void LogAppError(const QString &origin, const QString &code, int number, const QString &description,
                 const QString &siteId, const QString &logDatabase);

/// A message that was sent or received, or a trace.
void LogDebug(const QString &origin, const QString &code, const QString &text, const QString &logDatabase);

/// Where a log is damaged, it is set aside and begun anew. That happens by itself when an entry meets damage.
/// Gives the log's first entry, which tells of it; an Error where another program has a
/// damaged one open.
QString renewDamagedLog(const QString &logDatabase);

void writeWaitingErrors();  // for a program that may have nothing else to log for a long time

/// How an operation on a site ended ("P" passed, "F" failed), in the day's row of the main database's
/// poll log. `code` is the operation's command code. Unlike the others it throws when it fails.
void LogPollStatus(const QString &siteId, const QString &code, const QString &folder, const QString &database,
                   const QString &comment, const QString &result, const QString &commandFile = {});

/// Empty a table of a logging database, and the poll log of a main database. Both throw when they fail.
void clearLog(Database logDatabase, const QString &table);
void clearPollLog(Database db);
