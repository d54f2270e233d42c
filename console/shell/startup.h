#pragma once

#include "modules.h"

namespace console {

/// Opens the main database and shows the main window. False: the console can't run, and the operator
/// has read why.
bool StartUpApplication(const Modules &modules);
/// Lets go of the main window, once it has closed, and of the database.
void CloseApplication();
/// Starts again on the main database that is the default now, unless the operator keeps the console open.
void RestartApplication();

}  // namespace console
