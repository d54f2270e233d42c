/*
 * Turns the digits of exchange files into numbers and days, and numbers back into padded text.
 * numberOf() tries digits() first and parses a fraction only where that gives -1.
 */
#include "numbers.h"

#include "platform/system/error.h"
#include "platform/system/years.h"

namespace converter {

qint64 digits(QStringView text) {
    // Eighteen digits stay below the limit of qint64, about 9.2e18, so the sum can't overflow.
    if (text.isEmpty() || text.size() > 18) return -1;
    qint64 number = 0;
    for (const QChar character : text) {
        if (character < '0' || character > '9') return -1;
        number = number * 10 + character.unicode() - '0';
    }
    return number;
}

double numberOf(const QString &text) {
    if (const qint64 number = digits(text); number >= 0) return double(number);
    const bool plain =
        std::all_of(text.begin(), text.end(), [](QChar c) { return (c >= '0' && c <= '9') || c == '.'; });
    bool ok = false;
    const double number = plain ? text.toDouble(&ok) : 0;
    if (!ok) throw Error(ErrorNumber::TypeMismatch, "Not a number: " + text);
    return number;
}

QDate dayOf(int year, int month, int day) {
    if (const QDate date(fullYear(year), month, day); date.isValid()) return date;
    // 30 February 2023: 1 January plus 1 month plus 29 days is 2 March.
    return QDate(fullYear(year), 1, 1).addMonths(month - 1).addDays(day - 1);
}

QString padded(qint64 number, int places) {
    return QString::number(number).rightJustified(places, '0');
}

}  // namespace converter
