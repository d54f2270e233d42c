#pragma once

#include <functional>
#include <memory>

namespace console {

class Configuration;
class Equipment;
class frmMain;
class RecordEditor;
class Reports;
class SiteCommands;

/// The parts of the console that live in folders of their own. The main window makes each when it
/// loads, through the function that stands here. The console's own list is in console/modules.cpp.
struct Modules {
    std::function<std::unique_ptr<RecordEditor>(frmMain &)> recordEditor;
    std::function<std::unique_ptr<SiteCommands>(frmMain &)> siteCommands;
    std::function<std::unique_ptr<Reports>(frmMain &)> reports;
    std::function<std::unique_ptr<Equipment>(frmMain &)> equipment;
    std::function<std::unique_ptr<Configuration>()> configuration;
};
Modules consoleModules();

}  // namespace console
