#pragma once

#include "platform/database/database.h"
#include "recordnews.h"

#include <functional>

namespace console {

class Configuration;
class Equipment;
class SiteCommands;

/// All that a tab of the record editor knows of the console around it.
struct TabContext {
    Workspace &workspace;  // for transactions on the database
    Database db;
    RecordNews &news;

    // Null only for a tab that stands alone, without a console.
    SiteCommands *siteCommands = nullptr;
    Equipment *equipment = nullptr;
    Configuration *configuration = nullptr;

    std::function<void(const QString &name)> runCommand = {};  // of the main window: "mnuFileExport"
};

}  // namespace console
