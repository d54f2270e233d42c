#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <QDateTime>
#include <QTimeZone>

namespace scheduler {

/// A date and time as the clock on the wall shows it. It belongs to no zone, so every day has all of its
/// times once, also when the clocks change.
inline QDateTime wallTime(QDate date, QTime time = QTime(0, 0)) {
    return QDateTime(date, time, QTimeZone::utc()).toUTC();  // which Qt 6.4 otherwise writes as "+00:00"
}

/// The engine's only source of time: the machine's own, unless a test overrides it.
class Clock {
public:
    virtual ~Clock() = default;

    virtual QDateTime now() const;  // a wall time, in whole seconds
    virtual QDateTime utc() const;  // goes back only where somebody puts the clock back

    /// Fires once, unless it is destroyed or replaced before.
    using Alarm = std::shared_ptr<std::function<void()>>;
    [[nodiscard]] Alarm after(std::chrono::milliseconds delay, std::function<void()> ring);

protected:
    virtual void callLater(std::chrono::milliseconds delay, std::function<void()> call);
};

}  // namespace scheduler
