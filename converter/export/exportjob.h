#pragma once

#include "domain/exportparameters.h"
#include "platform/system/progress.h"

namespace converter {

/// One export. It knows no window and may run on a thread of its own; failures are Errors.
struct ExportJob {
    QString database;
    bool UseIncomplete = false;  // the rows of TransIncomplete, which are never flagged
    ExportSelection selection;
    int type = 1;
    QString file;
    bool markExported = false;
    bool keepsReplaced = false;  // an existing file becomes a generation: "out.csv.001"

    bool hasRows() const;

    struct Result {
        qint64 rows = 0;      // without any there is no new file
        QString keptAs = {};  // the replaced file, if it was kept
    };
    /// Writes the file and puts it in the place of the old one. The rows that stand in it are flagged only
    /// once it is there.
    Result run(Progress &progress) const;
};

}  // namespace converter
