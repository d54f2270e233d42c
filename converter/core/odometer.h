#pragma once

#include "domain/systemsettings.h"

namespace converter {

/// Why an odometer reading is doubtful (a code of the table ODReason), or 0. The reading becomes its
/// plain number; one that is no number gives TypeMismatch or Overflow.
int GetBadOdometerReason(QString &reading, const SystemSettings &settings);

}  // namespace converter
