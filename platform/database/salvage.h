#pragma once

#include "maintenance.h"

struct sqlite3;

/// Saves everything that can still be read in a damaged database into an empty one, with its tables,
/// indexes, relations and queries, and adds from the model what it lacks. NotADatabase where there is
/// nothing. Gives a line for each table that has lost rows, or may have.
QStringList salvage(sqlite3 *damaged, Database &saved, const Model &model);

/// Whether an index has more entries than its table, which proves that rows are lost. The file must stand
/// alone, without a journal.
bool hasLostRows(sqlite3 *damaged);
