#pragma once

#include "modules.h"

/// Opens the main database and shows the main window. False: the console can't run; the operator knows why.
bool StartUpApplication();
/// Closes the main window and the database. False: the operator wants the console to stay open.
bool CloseApplication();
/// Does both, on the main database that is the default now.
void RestartApplication();
