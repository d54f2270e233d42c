#pragma once

#include "platform/database/value.h"
#include "platform/system/progress.h"

namespace converter {

/// The transactions between two moments, both left out.
struct Period {
    Moment begin, end;
};

// These know no window and may run on a thread of their own. Without a period they mean all transactions.

/// Takes back what the calculation has found, all at once, so that the next one takes those transactions
/// again.
void ClearMPGFields(const QString &database, const std::optional<Period> &period);

/// Gives each transaction that has none yet its distance and fuel economy, and flags the odometer entries
/// that don't fit. It reaches back into the archive, and takes again those that follow a late or mended
/// one. What is done before a cancel stays, and the next run takes up the rest.
void CalculateMPGFields(const QString &database, const std::optional<Period> &period, Progress &progress);

}  // namespace converter
