#include "waits.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QEventLoop>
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

void runOnThread(const std::function<void()> &work) {
    std::exception_ptr failure;
    const std::unique_ptr<QThread> thread(QThread::create([&] {
        try {
            work();
        } catch (...) {
            failure = std::current_exception();
        }
    }));
    QEventLoop windows;
    QObject::connect(thread.get(), &QThread::finished, &windows, &QEventLoop::quit);
    thread->start();
    // What other programs send waits, so that nothing else works on the database meanwhile.
    windows.exec(QEventLoop::ExcludeSocketNotifiers);
    thread->wait();
    if (failure) std::rethrow_exception(failure);
}
