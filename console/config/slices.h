#pragma once

#include "platform/database/database.h"

namespace console {

/// The rows of a table that are dated within some days, cut into slices that each take a moment to work on.
/// A day ends at 23:59:00.
class Slices {
public:
    /// Without a first day: all rows up to the last one.
    Slices(const Database &db, const QString &table, const QString &dateField, QDate firstDay, QDate lastDay);

    qint64 count() const { return m_count; }

    QString condition() const;                      // for the rows of one slice, with four parameters
    std::vector<Value> values(qint64 slice) const;  // of those parameters

private:
    static constexpr qint64 Size = 20'000;  // rowids

    const QString m_dateField;
    const Value m_from, m_through;
    qint64 m_firstRow = 0;
    qint64 m_count = 0;
};

/// A list of texts or numbers as the value of a parameter, for "… IN (SELECT value FROM json_each(?))".
Value listValue(const QVariantList &list);

}  // namespace console
