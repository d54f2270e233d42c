#pragma once

#include <QDate>
#include <QString>

namespace converter {

/// The codes of the fixed-width export.
QString DayOfYear(QDate date);                         // "001" to "366"
QString ExportTransTypeCode(const QString &termCode);  // "T0" to "T8"
QString DigitSumCode(const QString &text);             // the sum of the digits, its last three places

}  // namespace converter
