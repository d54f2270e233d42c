/*
 * Turns a layout's format name into a Format, and fields of a row into the text that a report
 * shows. Numbers go through units(), which rounds them to whole counts of the last decimal, and
 * showUnits(), which writes such a count. Dates are rearranged from their ISO text.
 */
#include "format.h"

#include "platform/database/database.h"

#include <cmath>
#include <QLocale>

namespace {
constexpr double powersOfTen[] = {1, 10, 100, 1000, 10000};

/// From the ISO text of a date field, month first.
QByteArrayView showMoment(QByteArrayView iso, Format::Kind kind, QByteArray &buffer) {
    const bool hasDate = iso.size() >= 10 && iso[4] == '-';
    if (!hasDate) return iso;
    if (kind == Format::Day || kind == Format::Month) {
        const QDate date = QDate::fromString(QString::fromLatin1(iso.first(10)), Qt::ISODate);
        buffer =
            QLocale::c().toString(date, kind == Format::Day ? u"dddd, MMMM d, yyyy" : u"MMMM yyyy").toUtf8();
        return buffer;
    }
    const char *date = iso.data(), *time = iso.size() >= 19 ? date + 11 : "00:00:00";
    if (kind == Format::Time) return {time, 8};
    // A moment takes all 17 characters, a date only the first 10.
    const char shown[] = {date[5], date[6], '/', date[8], date[9], '/',     date[0], date[1], date[2],
                          date[3], ' ',     ' ', time[0], time[1], time[2], time[3], time[4]};
    buffer.resize(0);
    return buffer.append(shown, kind == Format::Date ? 10 : sizeof shown);
}
}  // namespace

Format Format::named(const QString &name) {
    // The order must be that of Kind, as the index becomes its value: "yes" is at 3, like Yes.
    static const QStringList kinds = {"text", "code",   "right", "yes",  "date",
                                      "time", "moment", "day",   "month"};
    static const QStringList numbers = {"0", "0.0", "0.00", "0.000", "0.0000"};
    if (name.isEmpty()) return {};
    if (kinds.contains(name)) return {Kind(kinds.indexOf(name))};
    if (numbers.contains(name)) return {Number, int(numbers.indexOf(name))};
    throw Error(ErrorNumber::TypeMismatch, QString("There is no format \"%1\".").arg(name));
}

qint64 Format::units(double number) const {
    const double units = number * powersOfTen[decimals];
    // Written as a negation so that NaN, which fails every comparison, is refused too.
    if (!(std::abs(units) < 1e15))
        throw Error(ErrorNumber::Overflow, QString("The number %1 is too large for a report.").arg(number));
    return std::llround(units);
}

QByteArrayView Format::showUnits(qint64 units, QByteArray &buffer) const {
    buffer.resize(32);
    char *const end = buffer.data() + buffer.size(), *at = end;
    qint64 rest = std::abs(units);
    // Writes digits from the right. With 2 decimals, 123456 becomes "1,234.56", and 5 becomes
    // "0.05", because the loop goes on through place 0 after the digits run out.
    for (int place = -decimals; rest > 0 || place <= 0; ++place, rest /= 10) {
        if (place == 0 && decimals) *--at = '.';
        if (place > 0 && place % 3 == 0) *--at = ',';
        *--at = char('0' + rest % 10);
    }
    if (units < 0) *--at = '-';
    return {at, end};
}

QByteArrayView Format::show(const Row &row, int field, QByteArray &buffer) const {
    if (kind == Yes) return row.number(field) ? "Yes" : "";
    if (kind == Number) return row.isNull(field) ? "" : showUnits(units(row.number(field)), buffer);
    const QUtf8StringView stored = row.text(field);
    const QByteArrayView text(stored.data(), stored.size());
    // Relies on the order of Kind: those before Date show their text unchanged.
    return kind < Date ? text : showMoment(text, kind, buffer);
}
