#pragma once

#include "platform/forms/messages.h"

#include <deque>
#include <QPointer>
#include <QTimer>

/// Waits as long as a very slow machine may need, and then ends the test.
void await(const char *what, const std::function<bool()> &condition);

/// Somebody at the real console, which runs in this process from its start to its end. Every question gets a
/// yes.
class Operator {
public:
    /// A window that has to come, and what is done there before its buttons are pressed.
    struct Step {
        QString window;
        QStringList buttons;
        std::function<void(QWidget &)> fillIn = [](QWidget &) {};
    };

    Operator();
    ~Operator();

    /// Chooses a menu item and goes through the windows, until the last of them has closed.
    void choose(const QString &item, const std::deque<Step> &steps);
    void chooseReport(const QString &menu, const QString &name, const Step &criteria);

    QStringList told;

private:
    void goThrough(QAction *item, const std::deque<Step> &steps);
    void look();

    std::deque<Step> m_steps;
    QList<QPointer<QWidget>> m_seen;
    QTimer m_eyes;
    const MessageAnswers m_answers;
};

template <class Control>
Control &control(QWidget &window, const QString &name) {
    Control *found = window.findChild<Control *>(name);
    return found ? *found : throw std::runtime_error("There is no " + name.toStdString());
}
