#pragma once

#include "converter/core/importjob.h"
#include "converter/transmute.h"
#include "platform/system/texts.h"

#include <functional>

namespace converter {

/// How the component runs work on the converter's thread, under a caption, with or without its dialog.
using RunWork = std::function<ImportResult(TextEntry caption, bool showDialog,
                                           const std::function<ImportResult(Progress &)> &work)>;

/// The component's export and fuel economy: they ask what its settings leave open, and then have the work
/// run.
ImportResult ExportTransactions(Transmute &settings, const RunWork &run);
ImportResult CalculateMPG(const Transmute &settings, const RunWork &run);

}  // namespace converter
