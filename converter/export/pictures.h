#pragma once

#include <QString>

namespace converter {

// Fields of fixed width: no value moves the columns behind its own.

/// On the right of its field, which stays blank where the text doesn't fit.
QString textField(const QString &text, int width);
/// The same for a value that is usually a number: that gets leading zeros.
QString numberField(const QString &value, int width);
/// With leading zeros and exactly so many decimals. Overflow where it doesn't fit, since a blank or cut
/// amount would be billed wrongly.
QString amountField(double amount, int width, int decimals = 0);

bool readsAsNumber(const QString &value);
double leadingNumber(QByteArrayView text);  // 0 where the text begins with none

}  // namespace converter
