#pragma once

#include "converter/core/importjob.h"

namespace converter {

/// An installation of Halcyon for DOS, and what of it is to be migrated. Its dBASE files are not.
struct OldHalcyonDB {
    enum Variant { R410, Basic, Plus };

    Variant variant = R410;
    QString folder{};
    QStringList files{};
    QString networkNumber{};  // stands in front of R410 card numbers, unless in an `R410SystemVersion`,
    bool tenDigits = true;    // and "00" behind it

    QStringList availableFiles() const;  // those of the folder that can be migrated, in their order

    /// In one transaction, which a cancel rolls back. A file that fails stays out and makes the result a
    /// failure, while the others come in; the banks of an R410 count as one.
    ImportResult ImportOldDB(ImportJob job, Progress &progress) const;
};

}  // namespace converter
