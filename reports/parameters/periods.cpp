/*
 * Works out when a period such as "previous month" begins and ends. relativePeriod() finds the
 * entry by its name, and the entry's start() and end() both measure from firstDay(). They take the
 * date and time of `now` as they stand and label them UTC, without converting.
 */
#include "periods.h"

#include <QTimeZone>

namespace {
using enum RelativePeriod::Unit;

constexpr RelativePeriod periods[] = {
    {"today", Day, 0},
    {"yesterday", Day, 1},
    {"previous 2 days", Day, 2},
    {"previous 3 days", Day, 3},
    {"previous 4 days", Day, 4},
    {"previous 5 days", Day, 5},
    {"previous 6 days", Day, 6},
    {"current week", Week, 0},
    {"previous week", Week, 1},
    {"previous 2 weeks", Week, 2},
    {"previous 3 weeks", Week, 3},
    {"current month", Month, 0},
    {"previous month", Month, 1},
    {"previous 2 months", Month, 2},
    {"previous 3 months", Month, 3},
    {"previous quarter", Quarter, 1},
    {"current year", Year, 0},
    {"previous year", Year, 1},
};

/// The first day of the unit that lies `back` units before the one that holds today.
QDate firstDay(RelativePeriod::Unit unit, int back, QDate today) {
    if (unit == Day) return today.addDays(-back);
    // Qt counts Monday as 1 and Sunday as 7, so % 7 makes Sunday 0. On a Wednesday, `back` 1 goes
    // 3 + 7 = 10 days back, to a Sunday.
    if (unit == Week) return today.addDays(-(today.dayOfWeek() % 7) - 7 * back);
    const int months = unit == Month ? 1 : unit == Quarter ? 3 : 12;
    // In May the quarter begins in month (5 - 1) / 3 * 3 + 1 = 4; `back` 1 then leads to January
    // 1.
    return QDate(today.year(), (today.month() - 1) / months * months + 1, 1).addMonths(-months * back);
}
}  // namespace

QDateTime RelativePeriod::start(const QDateTime &now) const {
    return firstDay(unit, back, now.date()).startOfDay(QTimeZone::utc());
}

QDateTime RelativePeriod::end(const QDateTime &now) const {
    // Today and the current week end at this moment, the current month and year with today's last
    // second. This relies on Day and Week coming first in Unit.
    if (back == 0 && unit <= Week) return QDateTime(now.date(), now.time(), QTimeZone::utc());
    return QDateTime(back == 0 ? now.date() : firstDay(unit, 0, now.date()).addDays(-1), QTime(23, 59, 59),
                     QTimeZone::utc());
}

std::span<const RelativePeriod> relativePeriods() {
    return periods;
}

const RelativePeriod *relativePeriod(const QString &name) {
    for (const RelativePeriod &period : periods)
        if (name == period.name) return &period;
    return nullptr;
}
