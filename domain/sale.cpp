/*
 * Turns quantity and price, as whole thousandths, into the fixed-width texts of a sale and works
 * out the total in integers, so that no binary fraction can shift a cent. Each amount yields its
 * text together with the value that this text still shows. The total is computed from those shown
 * values, so it agrees with the texts beside it even where decimals were cut off.
 */
#include "sale.h"

#include "platform/system/error.h"

#include <cstdlib>

namespace {
struct Amount {
    QString text;
    qint64 units;  // of the last decimal, as the text has them
};

/// The text of `units` of the given decimal in at most `width` characters.
Amount amount(qint64 units, int decimals, int width) {
    // Zeros are filled in so that a digit stands before the point: 5 with three decimals becomes
    // "0005" and then "0.005".
    QString text = QString::number(std::abs(units)).rightJustified(decimals + 1, '0');
    text.insert(text.size() - decimals, '.');
    if (units < 0) text.prepend('-');
    if (text.indexOf('.') > width) throw Error(ErrorNumber::Overflow, "Amount is too large: " + text);
    qint64 cut = 1;
    // Each dropped decimal makes the cut ten times larger, and the point itself doesn't count.
    // With width 10, 1234567895 thousandths read "1234567.895", lose one digit and come back as
    // "1234567.89" with 1234567890 units.
    for (qsizetype i = text.size(); i > width && text[i - 1] != '.'; --i) cut *= 10;
    return {text.left(width), units - units % cut};
}
}  // namespace

Sale saleOf(qint64 qty, qint64 ppg) {
    const Amount quantity = amount(qty, 3, 10), price = amount(ppg, 3, 8);
    return {quantity.text, price.text, amount(totalOf(quantity.units, price.units), 2, 10).text};
}

qint64 totalOf(qint64 qty, qint64 ppg, int decimals) {
    // Thousandths times thousandths are millionths, and half starts as half of a whole unit. Two
    // decimals bring it to 5000, half a cent; five bring it to 5, and a sixth would make it 0, by
    // which the last line divides.
    qint64 millionths, half = 500'000;
    if (__builtin_mul_overflow(qty, ppg, &millionths))
        throw Error(ErrorNumber::Overflow,
                    QString("Total is too large: %1 x %2").arg(double(qty) / 1000).arg(double(ppg) / 1000));
    for (int i = 0; i < decimals; ++i) half /= 10;
    // Counts half units, adds one away from zero and halves, so that exact halves move away from
    // zero on both sides. 10500 x 2345 is 24622500; divided by 5000 that is 4924, and 4925 / 2
    // gives 2462 cents.
    return (millionths / half + (millionths < 0 ? -1 : 1)) / 2;
}
