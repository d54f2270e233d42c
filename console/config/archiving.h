#pragma once

#include "domain/archive.h"
#include "platform/system/progress.h"

namespace console {

struct ArchiveResult {
    qint64 moved = 0;
    qint64 stayed = 0;  // the archive has another row with the same key
    bool cancelled = false;
};

/// Moves the rows up to and including a day, also one that was archived before. It works in short
/// transactions, between which other programs can write. A row leaves only when the very same row stands in
/// the archive, so a run that was cancelled, has failed or was killed is finished by the next one.
ArchiveResult ExecuteArchive(const QString &mainPath, QDate through, Progress &progress);

}  // namespace console
