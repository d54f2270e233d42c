#pragma once

#include "domain/archive.h"
#include "platform/database/maintenance.h"
#include "platform/system/files.h"

/// Makes an empty archive beside a main database.
inline Database newArchive(const Database &main) {
    compactDatabase(programFolder() + "archTmpl.dat", archivePath(main.path()));
    return Workspace().open(archivePath(main.path()));
}
