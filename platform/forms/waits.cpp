/*
 * Keeps the program responsive while it waits, by turning the event loop in place until a
 * condition, a deadline or a worker thread is done. Callers therefore have to expect that timers
 * and other handlers run before these functions return. The thread variant with progress adds a
 * timer to the plain one, and both mark long work through one shared flag.
 */
#include "waits.h"

#include "desktop.h"
#include "operation.h"
#include "platform/system/progress.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QEventLoop>
#include <QScopedValueRollback>
#include <QThread>
#include <QTimer>
#include <QWidget>
#include <QWindow>

static bool longWorkRuns = false;

BusyPointer::BusyPointer() {
    // Override cursors form a stack, so nested scopes work as long as each one restores its own.
    QApplication::setOverrideCursor(Qt::WaitCursor);
}

BusyPointer::~BusyPointer() {
    QApplication::restoreOverrideCursor();
}

void showNow(QWidget *window) {
    window->show();
    const QDeadlineTimer end(1000);  // the window may never be exposed
    while (true) {
        // User input stays queued, so no click is handled before the window is painted.
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        if (window->windowHandle()->isExposed() || end.hasExpired()) return;
        QThread::msleep(5);
    }
}

void waitFor(int milliseconds) {
    waitUntil([] { return false; }, milliseconds);
}

bool waitUntil(const std::function<bool()> &condition, int milliseconds) {
    // A negative time counts as zero, since QDeadlineTimer takes -1 as forever. The condition is
    // still tested once.
    const QDeadlineTimer end(std::max(milliseconds, 0));
    QTimer clock;  // for conditions that no event announces
    // These ticks also wake processEvents() below, which could otherwise sleep past the deadline.
    clock.start(std::clamp(milliseconds, 1, 20));
    while (!condition()) {
        if (end.hasExpired()) return false;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    return true;
}

void runOnThread(const std::function<void()> &work) {
    const Operation operation;
    const QScopedValueRollback running(longWorkRuns, true);
    std::exception_ptr failure;
    const std::unique_ptr<QThread> thread(QThread::create([&] {
        try {
            work();
        } catch (...) {
            // An exception must not leave the thread's function, so it is kept and thrown again on
            // the calling thread.
            failure = std::current_exception();
        }
    }));
    bool done = false;
    // The thread object belongs to the calling thread, so this runs there as a queued event, which
    // also ends the wait below. That is why `done` needs no lock.
    QObject::connect(thread.get(), &QThread::finished, thread.get(), [&] { done = true; });
    thread->start();
    // Not a QEventLoop: exit() would end that, and leave the windows dead until the work is done.
    while (!done) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    // finished() is emitted shortly before the thread has really ended, and a running QThread must
    // not be destroyed.
    thread->wait();
    if (failure) std::rethrow_exception(failure);
}

void runOnThread(const std::function<void()> &work, Progress &progress, const std::function<void()> &show) {
    const bool isPartOfEnding = isEnding();  // such as the backup that is due
    QTimer clock;
    // The ticks come from the loop in runOnThread(), so `show` runs on the calling thread and not
    // beside the work.
    clock.callOnTimeout([&] {
        if (isEnding() && !isPartOfEnding) progress.requestCancel();
        show();
    });
    clock.start(100);
    runOnThread(work);
}

bool isLongWorkRunning() {
    return longWorkRuns;
}
