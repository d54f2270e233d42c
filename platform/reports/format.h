#pragma once

#include <QByteArray>
#include <QString>

class Row;

/// How a field shows. A layout names it "text" (or nothing), "code" (a text that is condensed before it is
/// broken), "right", "yes", "date", "time", "moment", "day", "month", or by its decimals: "0", "0.00".
struct Format {
    enum Kind { Text, Code, Right, Yes, Date, Time, Moment, Day, Month, Number } kind = Text;
    int decimals = 0;

    static Format named(const QString &name);

    /// A number as a count of its last decimal. Sums of these are exact, and are those of what shows.
    qint64 units(double number) const;
    /// The text stands in the buffer or in the row, and lasts until that one changes. Null shows nothing.
    QByteArrayView show(const Row &row, int field, QByteArray &buffer) const;
    QByteArrayView showUnits(qint64 units, QByteArray &buffer) const;
};
