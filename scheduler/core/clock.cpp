/*
 * Supplies the time and one-shot alarms that end with their handle.
 */
#include "clock.h"

#include <QTimer>

namespace scheduler {

QDateTime Clock::now() const {
    const QDateTime local = QDateTime::currentDateTime();
    return wallTime(local.date(), local.time().addMSecs(-local.time().msec()));
}

QDateTime Clock::utc() const {
    return QDateTime::currentDateTimeUtc();
}

Clock::Alarm Clock::after(std::chrono::milliseconds delay, std::function<void()> ring) {
    const auto alarm = std::make_shared<std::function<void()>>(std::move(ring));
    // The timer itself isn't cancelled; it finds nothing once the handle is gone. The lock keeps
    // the function alive while it runs, even if it replaces its own alarm.
    callLater(delay, [set = std::weak_ptr(alarm)] {
        if (const Alarm alarm = set.lock()) (*alarm)();
    });
    return alarm;
}

void Clock::callLater(std::chrono::milliseconds delay, std::function<void()> call) {
    QTimer::singleShot(delay, Qt::PreciseTimer, std::move(call));
}

}  // namespace scheduler
