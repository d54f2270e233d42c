#pragma once

#include "platform/database/maintenance.h"

namespace schema {

/// repairDatabase() for a main database. It gets all that a new one of its version has.
Repair repairMainDatabase(const QString &path);

}  // namespace schema
