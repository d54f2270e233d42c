#include "waits.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QThread>
#include <QTimer>
#include <QWidget>
#include <QWindow>

BusyPointer::BusyPointer() {
    QApplication::setOverrideCursor(Qt::WaitCursor);
}

BusyPointer::~BusyPointer() {
    QApplication::restoreOverrideCursor();
}

void showNow(QWidget *window) {
    window->show();
    const QDeadlineTimer end(1000);  // nobody may be able to see it
    while (true) {
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        if (window->windowHandle()->isExposed() || end.hasExpired()) return;
        QThread::msleep(5);
    }
}

void waitFor(int milliseconds) {
    waitUntil([] { return false; }, milliseconds);
}

bool waitUntil(const std::function<bool()> &condition, int milliseconds) {
    const QDeadlineTimer end(std::max(milliseconds, 0));
    QTimer clock;  // for conditions that no event announces
    clock.start(std::clamp(milliseconds, 1, 20));
    while (!condition()) {
        if (end.hasExpired()) return false;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    return true;
}
