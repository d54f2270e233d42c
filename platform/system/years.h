#pragma once

#include <ctime>
#include <QDate>
#include <utility>

/// Looks at the calendar once a second at most: an import asks for each record, and time zones are slow.
inline int thisYear() {
    thread_local std::time_t asked = 0;
    thread_local int year = 0;
    const std::time_t now = std::time(nullptr);
    if (std::exchange(asked, now) != now) year = QDate::currentDate().year();
    return year;
}

/// The year that two digits stand for: the latest with them that is at most three years ahead.
inline int fullYear(int twoDigits, int presentYear = thisYear()) {
    const int latest = presentYear + 3;
    return latest - (latest - twoDigits) % 100;
}
