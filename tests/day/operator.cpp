#include "operator.h"

#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/startup.h"
#include "platform/forms/waits.h"

#include <gtest/gtest.h>
#include <QAbstractButton>
#include <QApplication>
#include <QMenu>

using namespace console;

void await(const char *what, const std::function<bool()> &condition) {
    if (!waitUntil(condition, 400'000)) throw std::runtime_error(std::string("Waited in vain for ") + what);
}

Operator::Operator()
    : m_answers([this](const ShownMessage &message) {
          told += message.text;
          EXPECT_TRUE(message.icon != QMessageBox::Critical) << qPrintable(message.text);
          return message.buttons & QMessageBox::Yes ? QMessageBox::Yes : QMessageBox::Ok;
      }) {
    QApplication::setQuitOnLastWindowClosed(false);
    if (!StartUpApplication(consoleModules())) throw std::runtime_error("The console doesn't start.");
    m_eyes.callOnTimeout([this] { look(); });
    m_eyes.start(20);
}

Operator::~Operator() {
    EXPECT_TRUE(gMainForm->close());
    CloseApplication();
}

void Operator::choose(const QString &item, const std::deque<Step> &steps) {
    goThrough(gMainForm->findChild<QAction *>(item), steps);
}

void Operator::chooseReport(const QString &menu, const QString &name, const Step &criteria) {
    for (QAction *item : gMainForm->findChild<QMenu *>(menu)->actions())
        if (item->text().trimmed() == name) return goThrough(item, {criteria});
    FAIL() << "There is no report " << qPrintable(name);
}

void Operator::goThrough(QAction *item, const std::deque<Step> &steps) {
    await(qPrintable(item->text() + " to be enabled"), [&] { return item->isEnabled(); });
    m_steps = steps;
    m_seen.clear();
    item->trigger();
    await(qPrintable("the windows of " + item->text()), [this] {
        return m_steps.empty() &&
               std::ranges::none_of(m_seen, [](QWidget *w) { return w && w->isVisible(); });
    });
}

/// The buttons are pressed from the event loop, since one of them may not return before the next window.
void Operator::look() {
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (m_steps.empty() || !window->isVisible() || window->objectName() != m_steps.front().window)
            continue;
        m_steps.front().fillIn(*window);
        for (const QString &button : m_steps.front().buttons)
            QMetaObject::invokeMethod(&control<QAbstractButton>(*window, button), "click",
                                      Qt::QueuedConnection);
        m_steps.pop_front();
        m_seen += window;
    }
}
