#pragma once

#include <QApplication>
#include <QScreen>
#include <QWidget>
#include <QWindow>

/// Shows a component's window in front of the one that the operator works in, which doesn't own it.
inline void showInFront(QWidget *window) {
    if (const QWidget *caller = QApplication::activeWindow()) {
        window->winId();  // makes the native window
        window->windowHandle()->setTransientParent(caller->windowHandle());
    }
    window->adjustSize();  // in the middle of the screen, as the caller may be a bar at its edge
    window->move(window->screen()->availableGeometry().center() - window->rect().center());
    window->show();
}
