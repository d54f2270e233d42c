/*
 * Defines the console's shared variables with the values that they hold until the main window
 * loads.
 */
#include "globals.h"

#include "converter/transmute.h"

namespace console {

std::unique_ptr<Workspace> gWorkspace;
frmMain *gMainForm = nullptr;
// A unique_ptr needs the complete type to delete it, hence transmute.h above.
std::unique_ptr<Transmute> gConverter;

QString gDBFolder;
QString gDBName;
QString gDBPath;
QString gErrDBPath;

bool gCurrentView = false;
bool gViewStatusBar = true;
bool gDefaultDBChanged = false;
bool gRestarting = false;
bool gClosing = false;

}  // namespace console
