/*
 * Puts work off until nothing is under way. whenIdle() queues it, and catchUp() runs the queue
 * from its front for as long as isIdle() holds. What remains is tried again when the outermost
 * Operation ends, or every 50 ms while something else, such as a modal window, is in the way.
 */
#include "operation.h"

#include "steps.h"

#include <deque>
#include <QApplication>
#include <QPointer>
#include <QThread>
#include <QTimer>
#include <QWidget>

namespace {
struct Waiting {
    QPointer<QObject> owner;
    std::function<void()> work;
};
std::deque<Waiting> waiting;
QList<QPointer<QWidget>> closedWindows;
int operations = 0;

void catchUp() {
    while (!waiting.empty() && isIdle()) {
        const Waiting next = std::move(waiting.front());
        waiting.pop_front();
        // Counts the work as an operation, so that what it queues in turn waits until it is done.
        const Operation operation;
        if (next.owner) showErrors(next.owner->objectName() + "/whenIdle", next.work);
    }
    // No event tells that the last modal window has closed.
    if (!waiting.empty() && operations == 0) QTimer::singleShot(50, qApp, catchUp);
}
}  // namespace

Operation::Operation() {
    ++operations;
}

Operation::~Operation() {
    if (--operations == 0 && !waiting.empty()) QTimer::singleShot(0, qApp, catchUp);
}

bool isIdle() {
    return operations == 0 && !QApplication::activeModalWidget() && qApp->thread()->loopLevel() <= 1;
}

void whenIdle(QObject *owner, std::function<void()> work) {
    waiting.push_back({owner, std::move(work)});
    catchUp();
}

void deleteWhenIdle(QWidget *window) {
    closedWindows.removeAll(nullptr);
    closedWindows.append(window);
    // As the window is also the owner, catchUp() drops this work if deleteClosedWindows() has been
    // quicker.
    whenIdle(window, [window] { delete window; });
}

void deleteClosedWindows() {
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    for (const QPointer<QWidget> &window : std::exchange(closedWindows, {})) delete window;
}
