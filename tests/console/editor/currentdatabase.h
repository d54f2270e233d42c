#pragma once

#include "platform/database/maintenance.h"
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "schema/dbupdater.h"
#include "tests/schema/impatience.h"

/// Makes a main database as a new customer has it once the console has started.
inline void makeCurrentDatabase(const QString &folder, const QString &name) {
    compactDatabase(programFolder() + "hfwtmplt.dat", withSeparator(folder) + name);
    const Impatience impatience;
    const auto updater = createComponent<DBUpdater>();
    updater->HFWDBPath = folder;
    updater->HFWDBName = name;
    updater->HFWVersion = 4;
    if (updater->Go()) qFatal("%s", qPrintable(updater->ErrorText));
}
