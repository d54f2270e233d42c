#pragma once

#include "database.h"

struct sqlite3;

/// Saves everything that can still be read in a damaged database into an empty one, with its tables,
/// indexes, relations and queries. NotADatabase where there is nothing. Gives a line for each table that has
/// lost rows, or may have.
QStringList salvage(sqlite3 *damaged, Database &saved);
