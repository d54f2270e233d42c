#pragma once

#include "converter/core/importjob.h"
#include "converter/transmute.h"

namespace converter {

/// The component's export and fuel economy: they ask what its settings leave open, and then have the work
/// run.
ImportResult ExportTransactions(Transmute &settings, const RunWork &run);
ImportResult CalculateMPG(const Transmute &settings, const RunWork &run);

}  // namespace converter
