#pragma once

#include <functional>

class QObject;

/// Marks, for the length of a scope, work that must find the windows as it left them, whatever arrives while
/// it asks or waits. The press of a form's button and a menu's command are operations by themselves.
class Operation {
public:
    Operation();
    ~Operation();
    Operation(const Operation &) = delete;
    Operation &operator=(const Operation &) = delete;
};

/// For what would disturb an operation, such as reading a window's rows again or asking a question: does it
/// at once, or from the event loop as soon as no operation is under way and no modal window is open.
/// Work waits in the order of its arrival, and is dropped when its owner goes.
void whenIdle(QObject *owner, std::function<void()> work);
