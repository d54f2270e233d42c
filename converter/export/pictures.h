#pragma once

#include <QString>

namespace converter {

/// The value as a number with at least `digits` places in front of the point and exactly `decimals` behind
/// it. A value that is no number stays as it is, and one that is too long widens its field.
QString digitPicture(const QString &value, int digits, int decimals = 0);
QString digitPicture(double value, int digits, int decimals = 0);

bool readsAsNumber(const QString &value);
double leadingNumber(QByteArrayView text);  // 0 where the text begins with none

}  // namespace converter
