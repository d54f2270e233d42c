#pragma once

#include "platform/forms/messages.h"

#include <deque>
#include <QDateTime>

class QAction;

/// Waits as long as a very slow machine may need, and then ends the test.
void await(const QString &what, const std::function<bool()> &condition);

/// A window under an operator's hands, which have only keys and mouse. A control that is hidden or disabled,
/// or doesn't take what it is given, ends the test.
class Window {
public:
    /// A window that has to come, and what is done there.
    struct Step {
        QString window;
        std::function<void(Window)> work;
    };
    using Steps = std::deque<Step>;

    explicit Window(QWidget &widget) : m_widget(widget) {}

    void type(const QString &field, const QString &text) const;  // over what it holds
    void type(const QString &field, QDate date) const;
    void type(const QString &field, QTime time) const;
    void pick(const QString &list, const QString &entry) const;  // the first that begins so
    void tick(const QString &box, bool on = true) const;         // or an option
    void turnTo(const QString &tab) const;
    void clickRow(const QString &list, const QString &text) const;
    void tickRow(const QString &list, const QString &text) const;

    // These go through the windows that follow, and return when the last of them has closed.
    void press(const QString &button, const Steps &steps = {}) const;
    void hit(Qt::Key key, const Steps &steps = {}) const;
    void choose(const QString &item, const Steps &steps) const;
    void choose(const QString &menu, const QString &caption, const Steps &steps) const;

private:
    template <class Control>
    Control &reach(const QString &name) const;
    QWidget &focus(const QString &name) const;

    QWidget &m_widget;
};

/// Says yes to every question while it lives. A message of a failure fails the test.
MessageAnswers agreeing();

/// The real console, which runs in this process from its start to its end.
class Console {
public:
    Console();
    ~Console();

    Window menus() const;
    Window editor() const;

private:
    const MessageAnswers m_answers = agreeing();
};
