#pragma once

#include "platform/database/database.h"

namespace schema {

/// Reports belong to no version: a current database gets those of the shipped one that it lacks, and their
/// card filters. What the operator has taken out of the menu stays out, and his criteria stay his.
void addShippedReports(Database db);

}  // namespace schema
