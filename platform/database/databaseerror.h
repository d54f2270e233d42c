#pragma once

#include "platform/system/error.h"

struct sqlite3;
struct Prepared;

/// Throws the Error for a failed SQLite call: its number, and a text that an operator understands.
/// The statement that failed tells some failures apart.
[[noreturn]] void throwDatabaseError(sqlite3 *db, int result, const Prepared *statement = nullptr);

/// The same for a file that could not be opened.
[[noreturn]] void throwOpenError(sqlite3 *db, int result, const QString &path, bool exclusive = false);
