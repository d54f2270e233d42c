#pragma once

#include <QString>

/// What a fuelling sold, in the fixed texts that transactions keep: three decimals, two of the total.
struct Sale {
    QString qty;
    QString ppg;
    QString transTotal;
};

/// From quantity and price in thousandths. Decimals that don't fit the texts are cut off; an amount
/// that doesn't fit in front of the point gives Overflow.
Sale saleOf(qint64 qty, qint64 ppg);

/// The total alone, in cents or with up to five other decimals. It is exact, and half a unit rounds up.
qint64 totalOf(qint64 qty, qint64 ppg, int decimals = 2);
