/*
 * Turns a field's value into the plain type that a caller asks for. What isn't picked out here is
 * left to QVariant. Writing and reading share the two formats, so a date or time from toString()
 * can be read back to the second. Comparison rests on toString() too.
 */
#include "value.h"

namespace {
const QString dateFormat = QStringLiteral("yyyy-MM-dd");
const QString timeFormat = QStringLiteral("HH:mm:ss");
}

QString Value::toString() const {
    switch (m_variant.typeId()) {
        case QMetaType::Bool: return m_variant.toBool() ? QStringLiteral("-1") : QStringLiteral("0");
        case QMetaType::QDate: return m_variant.toDate().toString(dateFormat);
        case QMetaType::QTime: return m_variant.toTime().toString(timeFormat);
        case QMetaType::QDateTime: {
            const QDateTime moment = m_variant.toDateTime();
            // Midnight is left out, and toTime() reads a date alone as midnight again.
            if (moment.time() == QTime(0, 0)) return moment.date().toString(dateFormat);
            return moment.toString(dateFormat + ' ' + timeFormat);
        }
        default: return m_variant.toString();
    }
}

int Value::toInt() const { return int(toLongLong()); }

qint64 Value::toLongLong() const {
    if (m_variant.typeId() == QMetaType::Bool) return m_variant.toBool() ? -1 : 0;
    // By way of a double, as the direct conversion refuses a text with decimals; "12.7" gives 12.
    if (m_variant.typeId() == QMetaType::QString) return qint64(m_variant.toDouble());
    return m_variant.toLongLong();
}

double Value::toDouble() const {
    // QVariant would turn True into 1 instead of -1.
    return m_variant.typeId() == QMetaType::Bool ? double(toLongLong()) : m_variant.toDouble();
}

bool Value::toBool() const {
    // QVariant would take "0.0" for True; here the number in the text decides.
    if (m_variant.typeId() == QMetaType::QString) return m_variant.toDouble() != 0;
    return m_variant.toBool();
}

QDate Value::toDate() const {
    if (m_variant.typeId() != QMetaType::QString) return m_variant.toDate();
    // Of "2024-05-06 07:08:09" this leaves "2024-05-06".
    return QDate::fromString(m_variant.toString().left(10), dateFormat);
}

QTime Value::toTime() const {
    if (m_variant.typeId() == QMetaType::QDate) return QTime(0, 0);
    if (m_variant.typeId() != QMetaType::QString) return m_variant.toTime();
    const QString text = m_variant.toString();
    // Ten characters are a date alone; in a longer text the time is the last eight.
    if (text.size() == 10) return QTime(0, 0);
    return QTime::fromString(text.right(8), timeFormat);
}

QDateTime Value::toDateTime() const {
    if (m_variant.typeId() == QMetaType::QDateTime) return m_variant.toDateTime();
    return isNull() ? QDateTime() : QDateTime(toDate(), toTime());
}

bool operator==(const Value &a, const Value &b) {
    // Types don't matter: 1 equals "1", and True equals -1. Null equals only Null, not an empty
    // text.
    return a.isNull() == b.isNull() && (a.isNull() || a.toString() == b.toString());
}
