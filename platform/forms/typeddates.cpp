/*
 * Reads dates and times as people type them, guided by the field's format but not bound to its
 * separators. Pieces splits the text into digit runs and leftover letters, and sectionsOf() tells
 * which run is the year, month or day. Text without separators is cut up by trial for dates and
 * into pairs for times. Whatever is ambiguous or impossible comes out as an invalid QDate or
 * QTime, so callers have to check isValid().
 */
#include "typeddates.h"

#include "platform/system/years.h"

#include <QLocale>
#include <QRegularExpression>
#include <QSet>

namespace {
const QRegularExpression quoted("'[^']*'");

/// A text without its separators, and without the words that the format itself writes, as in "9 h 45".
struct Pieces {
    QStringList numbers;
    QString letters;

    Pieces(const QString &text, const QString &format = {}) {
        static const QRegularExpression piece(R"((\p{Nd}+)|[\p{L}\p{M}]+)");
        static const QRegularExpression placeholder("[yMdHhmsAaPp]");
        QString literals = QString(format).remove(placeholder);
        // The removal above also takes letters out of quoted words, 'de' becoming 'e', so these
        // are added again whole.
        for (const auto &match : quoted.globalMatch(format)) literals += match.captured();
        for (const auto &match : piece.globalMatch(text)) {
            if (match.capturedLength(1) > 0)
                numbers << latinDigits(match.captured());
            else if (!literals.contains(match.captured()))
                letters += match.captured().toCaseFolded();
        }
    }

    static QString latinDigits(const QString &digits) {
        QString latin;
        // Digits of any script become 0 to 9. The text is walked by code points, since some
        // scripts have their digits outside the 16-bit range.
        for (const char32_t digit : digits.toUcs4()) latin += QChar('0' + QChar::digitValue(digit));
        return latin;
    }
};

QDate dateOf(const QStringList &numbers, const QString &order) {
    constexpr int lookAhead = 17;  // unlike a fuelling, a typed date may well lie in the future
    // A section missing from the order has index -1, for which value() gives an empty string. An
    // empty year is refused below, and an empty month or day turns into 0, which QDate holds
    // invalid.
    const auto number = [&](char section) { return numbers.value(order.indexOf(section)); };
    const QString year = number('y'), month = number('M'), day = number('d');
    if ((year.size() != 2 && year.size() != 4) || month.size() > 2 || day.size() > 2) return {};
    return {year.size() == 2 ? fullYear(year.toInt(), thisYear() + lookAhead) : year.toInt(), month.toInt(),
            day.toInt()};
}

/// Tries every way to cut the digits in three: "3152020" is one date, "1112026" could be two.
QDate dateOfDigits(const QString &digits, const QString &order) {
    QSet<QDate> readings;
    // A first part of four digits serves the orders that begin with the year.
    for (const int first : {1, 2, 4}) {
        for (const int second : {1, 2}) {
            const QStringList numbers = {digits.left(first), digits.mid(first, second),
                                         digits.mid(first + second)};
            const QDate date = dateOf(numbers, order);
            const bool hasWholeYear = numbers.value(order.indexOf('y')).size() == 4;
            // A two-digit year is believed only when the text has six digits in all; otherwise too
            // many cuts would pass.
            const bool isLikely =
                hasWholeYear ? date.year() >= 1900 && date.year() < 2100 : digits.size() == 6;
            if (date.isValid() && isLikely) readings << date;
        }
    }
    // With "Mdy", "112027" can be cut into 1, 1, 2027 and into 11, 20, 27. Two readings give no
    // date.
    return readings.size() == 1 ? *readings.begin() : QDate();
}

/// The scheduler's fields put the month first in every locale. Whoever types "3.4.2027" there, as his locale
/// writes dates, hardly means the 4th of March.
bool suggestsOtherOrder(const QString &text, const QString &format) {
    const QString local = QLocale().dateFormat(QLocale::ShortFormat);
    if (sectionsOf(local) == sectionsOf(format)) return false;
    // Only a separator that the local format has and the field's format lacks counts as a hint; a
    // shared one keeps the field's order.
    return std::ranges::any_of(
        text, [&](QChar c) { return c.isPunct() && local.contains(c) && !format.contains(c); });
}

/// "945" is 9:45, and "94500" too.
QStringList pairsFromTheRight(QString digits) {
    QStringList numbers;
    // With an odd count the last pass takes the single digit that is left, and chop() then empties
    // the string.
    for (; !digits.isEmpty(); digits.chop(2)) numbers.prepend(digits.right(2));
    return numbers;
}

/// -1 where there is no such hour.
int hourOfDay(int hour, const QString &half, bool isTwelveHourClock) {
    const bool isOnDial = hour >= 1 && hour <= 12;
    // Without AM or PM, a 12-hour clock still accepts 0 and 13 upwards, which can be read in one
    // way only.
    if (half.isEmpty()) return isOnDial && isTwelveHourClock ? -1 : hour;
    // Pieces drops the dots, so "a.m." is compared as "am". A beginning that fits both texts is
    // refused further down.
    bool isMorning = Pieces(QLocale().amText()).letters.startsWith(half);
    bool isAfternoon = Pieces(QLocale().pmText()).letters.startsWith(half);
    if (!isMorning && !isAfternoon) {
        isMorning = half == "a" || half == "am";
        isAfternoon = half == "p" || half == "pm";
    }
    if (!isOnDial || isMorning == isAfternoon) return -1;
    // 12 AM gives 12 % 12 = 0, 12 PM gives 0 + 12 = 12, and 3 PM gives 15.
    return hour % 12 + (isAfternoon ? 12 : 0);
}
}  // namespace

QDate typedDate(const QString &text, const QString &format) {
    const auto [numbers, letters] = Pieces(text, format);
    if (!letters.isEmpty()) return {};
    const QString order = sectionsOf(format);
    if (numbers.size() == 1) return dateOfDigits(numbers[0], order);
    if (numbers.size() != 3) return {};
    // A leading four-digit number can only be the year, so 2027-04-03 is read as year, month, day
    // even where the format starts otherwise.
    const bool isIso = numbers[0].size() == 4 && !order.startsWith('y');
    if (isIso) return dateOf(numbers, "yMd");
    return suggestsOtherOrder(text, format) ? QDate() : dateOf(numbers, order);
}

QTime typedTime(const QString &text, const QString &format) {
    auto [numbers, half] = Pieces(text, format);
    // A lone "9" stays one number and means 9:00, as missing minutes and seconds read as 0.
    if (numbers.size() == 1) numbers = pairsFromTheRight(numbers[0]);
    const auto isTooLong = [](const QString &number) { return number.size() > 2; };
    if (numbers.isEmpty() || numbers.size() > 3 || std::ranges::any_of(numbers, isTooLong)) return {};

    const int second = numbers.value(2).toInt();
    if (second != 0 && !sectionsOf(format).contains('s')) return {};  // the field could not show it
    const bool isTwelveHourClock = QString(format).remove(quoted).contains('a', Qt::CaseInsensitive);
    // An hour of -1, like one of 25, makes the QTime invalid.
    return {hourOfDay(numbers[0].toInt(), half, isTwelveHourClock), numbers.value(1).toInt(), second};
}

QString sectionsOf(const QString &format) {
    QString sections;
    // Both hour letters count as one section, while M for months and m for minutes stay apart.
    const QString letters = QString(format).remove(quoted).replace('H', 'h');
    for (const QChar letter : letters)
        if (QStringView(u"yMdhms").contains(letter) && !sections.contains(letter)) sections += letter;
    return sections;
}
