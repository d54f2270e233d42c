#pragma once

#include <QDate>

/// The year that two digits stand for: the latest with them that is at most three years ahead.
inline int fullYear(int twoDigits, int presentYear = QDate::currentDate().year()) {
    const int latest = presentYear + 3;
    return latest - (latest - twoDigits) % 100;
}
