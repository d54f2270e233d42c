#pragma once

#include <functional>

class QObject;
class QWidget;

/// Marks, for the length of a scope, work that must find the windows as it left them, whatever arrives while
/// it asks or waits. The press of a form's button and a menu's command are operations by themselves.
class Operation {
public:
    Operation();
    ~Operation();
    Operation(const Operation &) = delete;
    Operation &operator=(const Operation &) = delete;
};

/// No operation is under way, no modal window is open and no event loop runs within another.
bool isIdle();

/// For what would disturb an operation, such as reading a window's rows again or asking a question: does it
/// at once, or from the event loop as soon as the program is idle.
/// Work waits in the order of its arrival, and is dropped when its owner goes.
void whenIdle(QObject *owner, std::function<void()> work);

/// A window that deletes itself, by WA_DeleteOnClose or deleteLater(), is kept until the program is idle: a
/// box on the stack may be its child, or its own code may wait for an answer. Every window gets this.
void deleteWhenIdle(QWidget *window);
/// Deletes those windows now. For a command that has closed them itself and needs what they hold.
void deleteClosedWindows();
