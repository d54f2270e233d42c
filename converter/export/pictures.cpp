/*
 * Formats numbers and texts for fields of fixed width. A regular expression splits a number into
 * sign, whole part and decimals, and rounding then works on these strings, so that long numbers
 * keep all their digits.
 */
#include "pictures.h"

#include "platform/system/error.h"

#include <charconv>
#include <QRegularExpression>

namespace converter {

namespace {
/// Its sign, its whole part and its decimals.
QRegularExpressionMatch partsOf(const QString &value) {
    static const QRegularExpression number(R"(\A *([-+]?)(?=\.?[0-9])([0-9]*)\.?([0-9]*) *\z)");
    return number.match(value);
}

// 199 becomes 200, and 99 becomes 00 and then 100. Empty digits become 1, which is how .5 rounds
// to a whole number.
void addOne(QString &digits) {
    qsizetype i = digits.size() - 1;
    for (; i >= 0 && digits[i] == '9'; --i) digits[i] = '0';
    if (i < 0)
        digits.prepend('1');
    else
        digits[i] = QChar(digits[i].unicode() + 1);
}

/// Works on the digits themselves: card numbers have more of them than a double holds.
QString rounded(const QRegularExpressionMatch &parts, int width, int decimals) {
    // Padded so that the digit that decides the rounding exists. With width 8 and two decimals,
    // 12.345 gives the units 1234, rounded to 1235, and in the end 00012.35.
    const QString fraction = parts.captured(3).leftJustified(decimals + 1, '0');
    QString units = parts.captured(2) + fraction.left(decimals);
    if (fraction[decimals] >= '5') addOne(units);
    while (units.startsWith('0')) units.remove(0, 1);

    // What rounds to zero loses its minus.
    const QString sign = parts.captured(1) == "-" && !units.isEmpty() ? "-" : "";
    const bool hasPoint = decimals > 0;
    units = units.rightJustified(width - hasPoint - sign.size(), '0');
    if (hasPoint) units.insert(units.size() - decimals, '.');
    return sign + units;
}
}  // namespace

QString textField(const QString &text, int width) {
    return (text.size() > width ? QString() : text).rightJustified(width);
}

QString numberField(const QString &value, int width) {
    const QRegularExpressionMatch parts = partsOf(value);
    return textField(parts.hasMatch() ? rounded(parts, width, 0) : value, width);
}

QString amountField(double amount, int width, int decimals) {
    constexpr int trusted = 8;  // so that 12.345 rounds as it was written, not as it is stored
    const QString text = rounded(partsOf(QString::number(amount, 'f', trusted)), width, decimals);
    // rounded() grows beyond the width instead of cutting, so the size shows the overflow.
    if (text.size() > width) throw Error(ErrorNumber::Overflow, "Number is too large: " + text);
    return text;
}

bool readsAsNumber(const QString &value) {
    return partsOf(value).hasMatch();
}

double leadingNumber(QByteArrayView text) {
    text = text.trimmed();
    double number = 0;
    // Reads as far as the number goes: "12.5 gal" gives 12.5. It also accepts "inf" and "nan",
    // which the next check turns into 0.
    std::from_chars(text.begin(), text.end(), number, std::chars_format::fixed);
    return std::isfinite(number) ? number : 0;
}

}  // namespace converter
