/*
 * Filters the whole application's events while an InputHold lives, and swallows those that could
 * open something from its window. The kind of event is checked first, then the receiver's parents
 * are climbed to see whether it belongs to the window.
 */
#include "inputhold.h"

#include <QCoreApplication>
#include <QKeyEvent>

namespace scheduler {

static bool mayOpenSomething(const QObject &receiver, const QEvent &event) {
    switch (event.type()) {
        case QEvent::KeyPress: {
            const int key = static_cast<const QKeyEvent &>(event).key();
            const bool takesText = receiver.inherits("QLineEdit") || receiver.inherits("QPlainTextEdit");
            // Enter counts even in a text field, where it can press a dialog's default button.
            return !takesText || key == Qt::Key_Return || key == Qt::Key_Enter;
        }
        case QEvent::Shortcut:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::ContextMenu:
            return true;
        default:
            return false;
    }
}

InputHold::InputHold(const QObject &window) : m_window(window) {
    QCoreApplication::instance()->installEventFilter(this);
}

bool InputHold::eventFilter(QObject *receiver, QEvent *event) {
    if (!mayOpenSomething(*receiver, *event)) return false;
    while (receiver && receiver != &m_window) receiver = receiver->parent();
    // Null means that the climb passed the topmost parent without meeting the window, so the event
    // goes on to its receiver.
    return receiver != nullptr;
}

}  // namespace scheduler
