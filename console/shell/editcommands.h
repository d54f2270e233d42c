#pragma once

namespace console {

class frmMain;

/// The Edit and Records menus. They work on the record editor's current tab.
void provideEditCommands(frmMain &main);

}  // namespace console
