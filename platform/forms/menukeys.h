#pragma once

class QKeyEvent;
class QMenuBar;

/// Lets another window's menus have a key that this window has no use for: opens the menu with that
/// access key, or runs the command with that shortcut. False: they have no use for it either.
bool offerKey(QMenuBar &menus, const QKeyEvent &key);
