#include "slices.h"

#include <QJsonArray>
#include <QJsonDocument>

namespace console {

Slices::Slices(const Database &db, const QString &table, const QString &dateField, QDate firstDay,
               QDate lastDay)
    : m_dateField(dateField),
      m_from(firstDay.isValid() ? Value(firstDay) : Value("")),
      m_through(Moment{lastDay, QTime(23, 59)}) {
    const QString ends =
        QString("SELECT min(rowid), max(rowid) FROM %1 WHERE %2 BETWEEN ? AND ?").arg(table, dateField);
    for (const Row &row : db.read(ends, m_from, m_through)) {
        if (row.isNull(0)) continue;
        m_firstRow = row[0].toLongLong();
        m_count = (row[1].toLongLong() - m_firstRow) / Size + 1;
    }
}

QString Slices::condition() const {
    // The plus keeps SQLite from going through the index of dates for every slice.
    return QString("rowid BETWEEN ? AND ? AND +%1 BETWEEN ? AND ?").arg(m_dateField);
}

std::vector<Value> Slices::values(qint64 slice) const {
    const qint64 first = m_firstRow + slice * Size;
    return {first, first + Size - 1, m_from, m_through};
}

Value listValue(const QVariantList &list) {
    return QString::fromUtf8(QJsonDocument(QJsonArray::fromVariantList(list)).toJson(QJsonDocument::Compact));
}

}  // namespace console
