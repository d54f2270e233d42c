#include "pictures.h"

#include <charconv>
#include <QRegularExpression>

namespace converter {

namespace {
/// Its sign, its whole part and its decimals.
QRegularExpressionMatch partsOf(const QString &value) {
    static const QRegularExpression number(R"(\A *([-+]?)(?=\.?[0-9])([0-9]*)\.?([0-9]*) *\z)");
    return number.match(value);
}

void addOne(QString &digits) {
    qsizetype i = digits.size() - 1;
    for (; i >= 0 && digits[i] == '9'; --i) digits[i] = '0';
    if (i < 0)
        digits.prepend('1');
    else
        digits[i] = QChar(digits[i].unicode() + 1);
}
}  // namespace

// Works on the digits themselves: card numbers have more of them than a double holds.
QString digitPicture(const QString &value, int digits, int decimals) {
    const QRegularExpressionMatch parts = partsOf(value);
    if (!parts.hasMatch()) return value;
    const QString fraction = parts.captured(3).leftJustified(decimals + 1, '0');
    QString units = parts.captured(2) + fraction.left(decimals);
    if (fraction[decimals] >= '5') addOne(units);
    while (units.startsWith('0')) units.remove(0, 1);

    const bool negative = parts.captured(1) == "-" && !units.isEmpty();
    units = units.rightJustified(digits + decimals, '0');
    if (decimals) units.insert(units.size() - decimals, '.');
    return negative ? '-' + units : units;
}

QString digitPicture(double value, int digits, int decimals) {
    constexpr int trusted = 8;  // so that 12.345 rounds as it was written, not as it is stored
    return digitPicture(QString::number(value, 'f', trusted), digits, decimals);
}

bool readsAsNumber(const QString &value) {
    return partsOf(value).hasMatch();
}

double leadingNumber(QByteArrayView text) {
    text = text.trimmed();
    double number = 0;
    std::from_chars(text.begin(), text.end(), number, std::chars_format::fixed);
    return std::isfinite(number) ? number : 0;
}

}  // namespace converter
