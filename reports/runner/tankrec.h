#pragma once

#include "platform/database/database.h"
#include "platform/system/progress.h"

namespace runner {

struct Reconciliation {
    Database source;  // linked to the main database, or to its archive
    QString DBPath;   // the main database
    Value FromDate, ToDate;
    bool UseNet;
    QString errorLog;
};

/// Rebuilds the table SiteReconciliation: a row for each reading of a tank and its next. The table is
/// replaced only when all rows are known. NotReconciled, with a text for the operator, where it fails.
/// Gives a sentence for each thing that the rows leave out: sales of no tank, readings of deleted tanks.
QStringList ReconcileTanks(const Reconciliation &run, const Progress &progress = {});

}  // namespace runner
