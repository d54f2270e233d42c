/*
 * Drives the console's windows with synthesized keys and clicks, and throws when a control can't
 * be reached or doesn't take its input. Most methods of Window look up a control by its object
 * name, give it the focus, send the input and then check what the control shows. Whatever may open
 * further windows passes through goThrough, which watches for them from a timer while the action
 * is still held up inside them. Console starts the application in its constructor and closes it in
 * its destructor, so one has to live as long as the windows taken from it.
 */
#include "operator.h"

#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/recordeditor.h"
#include "console/shell/startup.h"
#include "platform/forms/controls.h"
#include "platform/forms/waits.h"

#include <gtest/gtest.h>
#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QMenu>
#include <QPointer>
#include <QTabBar>
#include <QTest>
#include <QTimer>
#include <QTreeWidget>

namespace {
// Milliseconds, as the deadline timer in goThrough takes them: ten minutes.
constexpr int patience = 600'000;

void require(bool condition, const QString &failure) {
    if (!condition) throw std::runtime_error(failure.toStdString());
}

// A window that is hidden is passed over even if its name fits, so one that was closed but not
// deleted doesn't count as come.
QWidget *shownWindow(const QString &name) {
    for (QWidget *window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->objectName() == name) return window;
    return nullptr;
}

/// Neither the action nor a step may return before the next window has closed, so each step runs from the
/// event loop. After a failure the dialogs are closed, which lets them all return.
void goThrough(const std::function<void()> &action, Window::Steps steps) {
    // QPointer turns null when its window is deleted, so the last wait can still ask about windows
    // that are gone.
    QList<QPointer<QWidget>> seen;
    QString failure;
    const QDeadlineTimer deadline(patience);
    QTimer eyes;
    // A modal dialog runs an event loop of its own, in which this timer goes on ticking although
    // action() hasn't returned.
    eyes.callOnTimeout([&] {
        if (deadline.hasExpired() && failure.isEmpty())
            failure = steps.empty() ? "A window stays open." : "Waited in vain for " + steps.front().window;
        // Each tick rejects one modal dialog. The one below it becomes the active one and goes
        // with a later tick, until action() gets back.
        if (!failure.isEmpty()) {
            if (auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget())) dialog->reject();
            return;
        }
        QWidget *window = steps.empty() ? nullptr : shownWindow(steps.front().window);
        if (!window) return;
        seen += window;
        // A timer doesn't fire again while its own slot runs. Work done right here would stop the
        // watch as soon as it opened another window, so it gets a shot of its own. The step is
        // copied because pop_front destroys the original, and the shot is dropped if the window
        // dies first.
        QTimer::singleShot(0, window, [&failure, window, step = steps.front()] {
            try {
                step.work(Window(*window));
            } catch (const std::exception &error) {
                // An exception must not pass through Qt's event loop. It is kept as text and
                // thrown again after the wait.
                failure = step.window + ": " + error.what();
            }
        });
        // Taken off before its work has run, so the next tick already looks for the window that
        // this work may open.
        steps.pop_front();
    });
    eyes.start(20);

    action();
    // The action may return while windows are still open, as with one that isn't modal, so its
    // return alone doesn't end the wait.
    await("the last window", [&] {
        const auto isOpen = [](QWidget *window) { return window && window->isVisible(); };
        return !failure.isEmpty() || (steps.empty() && std::ranges::none_of(seen, isOpen));
    });
    require(failure.isEmpty(), failure);
}

void trigger(QAction *item, const Window::Steps &steps) {
    // An item may become available only after earlier work has finished, hence the wait before it
    // is triggered.
    await(item->text() + " to be offered", [&] { return item->isEnabled() && item->isVisible(); });
    goThrough([&] { item->trigger(); }, steps);
}
}  // namespace

void await(const QString &what, const std::function<bool()> &condition) {
    require(condition() || waitUntil(condition, patience), "Waited in vain for " + what);
}

// ---- Keys and mouse ----

template <class Control>
Control &Window::reach(const QString &name) const {
    for (Control *control : m_widget.findChildren<Control *>(name))
        if (control->isVisible() && control->isEnabled()) return *control;
    throw std::runtime_error(name.toStdString() + " is out of reach.");
}

QWidget &Window::focus(const QString &name) const {
    QWidget &control = reach<QWidget>(name);
    // Activation may be granted late, so the request is repeated with each check instead of being
    // made once.
    await("the focus in " + name, [&] {
        control.activateWindow();
        control.setFocus(Qt::TabFocusReason);
        return control.hasFocus();
    });
    return control;
}

void Window::type(const QString &field, const QString &text) const {
    QWidget &control = focus(field);
    // Selects the old content, so the first character typed replaces it.
    QTest::keyClick(&control, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(&control, text);
    // Read as a property, so one check serves different kinds of control. A field that drops or
    // changes a character, by a mask for instance, ends the test here.
    const QString shown = control.property("text").toString();
    require(shown == text, field + " shows " + shown + " for " + text);
}

void Window::type(const QString &field, QDate date) const {
    type(field, date.toString("M/d/yyyy"));
    // The value is compared after Tab has left the field. January 5, 2026 is typed as "1/5/2026"
    // and has to come back as that date.
    hit(Qt::Key_Tab);
    const DateField &left = reach<DateField>(field);
    require(!left.hasFocus() && left.date() == date, field + " doesn't take " + date.toString());
}

void Window::type(const QString &field, QTime time) const {
    // The format has no seconds: 14:30:15 is typed as "2:30 PM" and couldn't come back equal, so
    // pass whole minutes.
    type(field, time.toString("h:mm AP"));
    hit(Qt::Key_Tab);
    const DateField &left = reach<DateField>(field);
    require(!left.hasFocus() && left.time() == time, field + " doesn't take " + time.toString());
}

void Window::pick(const QString &list, const QString &entry) const {
    auto &box = dynamic_cast<QComboBox &>(focus(list));
    const int wanted = box.findText(entry, Qt::MatchStartsWith);
    // One key moves one entry, so count() keys reach every place: from entry 1 to entry 4 takes
    // three times Down. The limit also ends the loop if the entry is missing (wanted is -1) or the
    // list doesn't move.
    for (int keys = box.count(); keys > 0 && box.currentIndex() != wanted; --keys)
        QTest::keyClick(&box, box.currentIndex() < wanted ? Qt::Key_Down : Qt::Key_Up);
    require(box.currentText().startsWith(entry), list + " doesn't offer " + entry);
}

void Window::tick(const QString &box, bool on) const {
    auto &button = dynamic_cast<QAbstractButton &>(focus(box));
    // Space toggles, so it is sent only if the state differs. An option that is on stays on under
    // Space, and asking for it to be off ends the test.
    if (button.isChecked() != on) QTest::keyClick(&button, Qt::Key_Space);
    require(button.isChecked() == on, box + " doesn't change.");
}

void Window::turnTo(const QString &tab) const {
    // The null name matches every child, so this takes the first tab bar that is visible and
    // enabled.
    QTabBar &bar = reach<QTabBar>({});
    for (int index = 0; index < bar.count(); ++index)
        if (bar.tabText(index).remove('&').trimmed() == tab)
            return QTest::mouseClick(&bar, Qt::LeftButton, {}, bar.tabRect(index).center());
    require(false, "There is no tab " + tab);
}

void Window::clickRow(const QString &list, const QString &text) const {
    auto &rows = dynamic_cast<QTreeWidget &>(focus(list));
    for (int column = 0; column < rows.columnCount(); ++column)
        for (const QTreeWidgetItem *row : rows.findItems(text, Qt::MatchExactly, column)) {
            // A row outside the viewport can't be clicked, so it is scrolled in before its place
            // is computed. The click goes 4 pixels inside the right edge of the column: at 176 for
            // one that starts at 100 and is 80 wide.
            rows.scrollToItem(row);
            const QPoint place(rows.columnViewportPosition(column) + rows.columnWidth(column) - 4,
                               rows.visualItemRect(row).center().y());
            return QTest::mouseClick(rows.viewport(), Qt::LeftButton, {}, place);
        }
    require(false, list + " has no row " + text);
}

void Window::tickRow(const QString &list, const QString &text) const {
    // The click makes the row current, and Space then goes to the list, which has the focus.
    clickRow(list, text);
    hit(Qt::Key_Space);
}

void Window::press(const QString &button, const Steps &steps) const {
    goThrough([&] { QTest::mouseClick(&reach<QAbstractButton>(button), Qt::LeftButton); }, steps);
}

void Window::hit(Qt::Key key, const Steps &steps) const {
    // Without a focused child the window itself gets the key.
    goThrough([&] { QTest::keyClick(m_widget.focusWidget() ? m_widget.focusWidget() : &m_widget, key); },
              steps);
}

void Window::choose(const QString &item, const Steps &steps) const {
    trigger(m_widget.findChild<QAction *>(item), steps);
}

void Window::choose(const QString &menu, const QString &caption, const Steps &steps) const {
    // The caption is compared with its '&', which turnTo removes for tabs.
    for (QAction *item : m_widget.findChild<QMenu *>(menu)->actions())
        if (item->text().trimmed() == caption) return trigger(item, steps);
    require(false, menu + " has no item " + caption);
}

// ---- The console ----

MessageAnswers agreeing() {
    // A critical message is recorded as a failure but still answered, since an open message would
    // block the test.
    return MessageAnswers([](const ShownMessage &message) {
        EXPECT_TRUE(message.icon != QMessageBox::Critical) << qPrintable(message.text);
        return message.buttons & QMessageBox::Yes ? QMessageBox::Yes : QMessageBox::Ok;
    });
}

// The member m_answers exists before this body runs and outlives the destructor's, so questions at
// the start and at the close are both answered.
Console::Console() {
    QApplication::setQuitOnLastWindowClosed(false);
    require(console::StartUpApplication(console::consoleModules()), "The console doesn't start.");
}

Console::~Console() {
    EXPECT_TRUE(console::gMainForm->close());
    console::CloseApplication();
}

Window Console::menus() const {
    return Window(*console::gMainForm);
}

Window Console::editor() const {
    return Window(*console::gMainForm->recordEditor()->window());
}
