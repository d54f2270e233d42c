#pragma once

#include "command.h"
#include "platform/system/texts.h"

#include <optional>

namespace console {

/// The main window's menus and toolbar as they stand on the screen.

struct MenuItem {
    enum Flag { Checkable = 1, Hidden = 2, Disabled = 4, Submenu = 8 };

    int level;  // 0: a menu of the menu bar; its items follow with one more
    Command name;
    TextEntry text = {};  // none: a separator
    int flags = 0;
    const char *shortcut = "";
};
std::span<const MenuItem> menuItems();

struct ToolButton {
    enum Flag { Checkable = 1, Disabled = 2, Hidden = 4, Switch = 8 };  // a second click switches it off

    std::optional<Command> key = {};  // none: a separator
    TextEntry text = {};
    std::optional<Command> item = {};  // the menu item that it runs
    const char *icon = "";             // data/icons/<icon>.svg
    int flags = 0;
};
std::span<const ToolButton> toolButtons();

}  // namespace console
