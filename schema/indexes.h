#pragma once

#include "platform/database/database.h"

namespace schema {

/// Indexes that only make the programs fast. They belong to no version: a current database gets those
/// that it lacks.
bool lacksIndexes(const Database &db);
void addIndexes(const Database &db);

}  // namespace schema
