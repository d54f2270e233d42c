#pragma once

#include <QDate>
#include <QString>

namespace converter {

/// Numbers as exchange files hold them.

/// The number that a text of digits makes; -1 for any other text.
qint64 digits(QStringView text);

/// The number of a text of digits with an optional fraction; TypeMismatch for any other.
double numberOf(const QString &text);

/// The day of a two-digit year. A month or day out of range rolls over.
QDate dayOf(int year, int month, int day);

/// With leading zeros.
QString padded(qint64 number, int places);

}  // namespace converter
