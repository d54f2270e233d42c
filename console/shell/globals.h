#pragma once

#include "platform/database/database.h"

#include <memory>

class Transmute;

namespace console {

class frmMain;

/// What every window of the console shares while it runs. The main window sets it when it loads.

extern std::unique_ptr<Workspace> gWorkspace;  // "MainWS", on which gDBPath is opened for each window
extern frmMain *gMainForm;
extern std::unique_ptr<Transmute> gConverter;  // while a conversion runs; there is one at a time

extern QString gDBFolder;   // of the main database, ending in the separator
extern QString gDBName;     // its file name
extern QString gDBPath;     // both together
extern QString gErrDBPath;  // the console's logging database

extern bool gCurrentView;       // the record editor is in use
extern bool gViewStatusBar;     // and shows its status bar
extern bool gDefaultDBChanged;  // the operator chose another main database in the options
extern bool gRestarting;        // the console starts again on it
extern bool gClosing;           // the console closes while a conversion runs

}  // namespace console
