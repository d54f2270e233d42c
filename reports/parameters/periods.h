#pragma once

#include <QDateTime>
#include <span>

/// A period that is named relative to the day on which the report runs, so that a remembered or scheduled
/// report always covers the latest one. It travels as its name. Weeks begin on Sunday.
struct RelativePeriod {
    enum Unit { Day, Week, Month, Quarter, Year };

    const char *name;
    Unit unit;
    int back;  // so many whole units before the current one; 0: the current one, as far as it has come

    QDateTime start(const QDateTime &now) const;
    QDateTime end(const QDateTime &now) const;

    /// One month or one year, which a report can have in the place of a numbered one.
    bool isOne(Unit of) const { return unit == of && back <= 1; }
};

std::span<const RelativePeriod> relativePeriods();          // in the order in which they are offered
const RelativePeriod *relativePeriod(const QString &name);  // none unless it is spelled exactly so
