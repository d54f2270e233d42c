#pragma once

#include <QDate>
#include <QDateTime>
#include <QString>
#include <QTime>
#include <QVariant>

/// What a database field holds: Null, a number, a text, Yes/No or a date and time. Null turns into
/// an empty text, 0 or False where a plain value is asked for; Yes becomes -1 as a number or text.
class Value {
public:
    Value() = default;  // Null
    Value(std::nullptr_t) {}
    Value(bool yes) : m_variant(yes) {}
    Value(int number) : m_variant(qlonglong(number)) {}
    Value(qint64 number) : m_variant(qlonglong(number)) {}
    Value(double number) : m_variant(number) {}
    Value(const QString &text) : m_variant(text) {}
    Value(const char *text) : m_variant(QString::fromUtf8(text)) {}
    Value(QDate date) : m_variant(date) {}
    Value(QTime time) : m_variant(time) {}
    Value(const QDateTime &moment) : m_variant(moment) {}
    explicit Value(const QVariant &variant) : m_variant(variant) {}

    bool isNull() const { return m_variant.isNull(); }
    bool isEmpty() const { return isNull() || toString().isEmpty(); }  // Null or an empty text

    QString toString() const;
    int toInt() const;
    qint64 toLongLong() const;
    double toDouble() const;
    bool toBool() const;
    QDate toDate() const;
    QTime toTime() const;
    QDateTime toDateTime() const;
    const QVariant &variant() const { return m_variant; }

    friend bool operator==(const Value &a, const Value &b);  // texts: case counts

private:
    QVariant m_variant;
};
