#pragma once

#include "fuellings.h"
#include "platform/system/progress.h"

namespace converter {

/// Gives each fuelling that is due its distance and fuel economy, in one pass. It goes by the database as it
/// was at the start, and writes through a connection of its own. A cancel ends it before the next fuelling.
void calculateEconomy(const QString &database, Fuellings &fuellings, Progress &progress);

}  // namespace converter
