#pragma once

#include <QApplication>
#include <QWidget>
#include <QWindow>

/// Shows a component's window in front of the one that the operator works in, which doesn't own it.
inline void showInFront(QWidget *window) {
    if (const QWidget *caller = QApplication::activeWindow()) {
        window->winId();  // makes the native window
        window->windowHandle()->setTransientParent(caller->windowHandle());
    }
    window->show();
}
