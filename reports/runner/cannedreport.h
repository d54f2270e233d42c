#pragma once

#include "run.h"

namespace runner {

/// The failure where the system settings or the table of the canned reports can't be used; its text says
/// which.
constexpr int UnfitDatabase = 502;

/// The run of a report that the operator has picked, with the criteria that he chooses in its dialog;
/// none where he cancels. They are remembered as he chose them, where `mayRemember` and the options say so.
std::optional<Run> RunCannedReport(Run run, bool mayRemember);

}  // namespace runner
