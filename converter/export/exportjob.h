#pragma once

#include "exportparameters.h"
#include "platform/system/progress.h"

namespace converter {

/// One export. It knows no window and may run on a thread of its own; failures are Errors.
struct ExportJob {
    QString database;
    bool UseIncomplete = false;  // the rows of TransIncomplete, which are never flagged
    Selection selection;
    int type = 1;
    QString file;
    bool markExported = false;

    bool hasRows() const;

    /// Writes the file, puts it in the place of the old one, and only then flags the rows that stand in it.
    /// Tells how many those are; without any there is no new file.
    qint64 run(Progress &progress) const;
};

}  // namespace converter
