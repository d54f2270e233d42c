#pragma once

#include "platform/database/database.h"

namespace console {

/// What the calculation of fuel economy has to learn from a transaction that the operator changes. It takes
/// those whose ODReason is Null, and the ones that follow them.

/// For the edit that is open: marks a product that doesn't count, as the import does, or makes the row due.
void markForEconomy(Database db, Recordset &transaction);

/// For a stored row that is about to go or to change: makes the vehicle's fuellings around it due.
void markNeighboursForEconomy(Database db, const Recordset &transaction);

}  // namespace console
