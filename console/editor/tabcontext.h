#pragma once

#include "platform/database/database.h"
#include "recordnews.h"

namespace console {

class Configuration;
class Equipment;
class SiteCommands;

/// All that a tab of the record editor knows of the console around it.
struct TabContext {
    Workspace &workspace;  // for transactions on the database
    Database db;
    RecordNews &news;
    SiteCommands &siteCommands;
    Equipment &equipment;
    Configuration &configuration;
};

}  // namespace console
