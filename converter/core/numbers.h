#pragma once

#include <QString>

/// Numbers as exchange files hold them.

/// The number that a text of digits makes; -1 for any other text.
qint64 digits(QStringView text);

/// The number of a text of digits with an optional fraction; TypeMismatch for any other.
double numberOf(const QString &text);

/// With leading zeros.
QString padded(qint64 number, int places);
