#pragma once

class QWidget;

/// Lets the Tab key reach, of all controls in the containers of a form, only those of the page that
/// shows, and of a group of option buttons only the chosen one. What stands on the form itself is left
/// as it is. Call it when the form loads and when its page changes.
void SetTabStops(QWidget *form);
