#include "waits.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QTimer>

BusyPointer::BusyPointer() {
    QApplication::setOverrideCursor(Qt::WaitCursor);
}

BusyPointer::~BusyPointer() {
    QApplication::restoreOverrideCursor();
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
