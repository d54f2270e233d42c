#pragma once

#include <QByteArray>
#include <QDate>
#include <QDateTime>
#include <QString>
#include <QTime>
#include <QVariant>

#include <concepts>  // below Qt's headers, or moc can't read it
#include <optional>
#include <variant>

/// A date, a time of day or both, as a date field holds them: midnight is a date alone.
struct Moment {
    QDate date;
    QTime time;

    /// "2026-02-28", "23:59:01" or both, as databases hold them.
    static std::optional<Moment> fromIso(QByteArrayView text);
    /// Also "2/28/2026" and "11:59 PM", as people and old files write them: the month comes first.
    static std::optional<Moment> fromText(const QString &text);
    /// Writes the ISO text, at most 19 characters, and gives its length.
    int toIso(char *text) const;
};

/// What a database field holds: Null, a number, a text, Yes/No or a date and time. Null turns into
/// an empty text, 0 or False where a plain value is asked for; Yes is 1 as a number or text, as in SQL.
class Value {
public:
    using Data = std::variant<std::monostate, bool, qint64, double, Moment, QString, QByteArray>;

    Value() = default;  // Null
    Value(std::nullptr_t) {}
    template <std::integral T>
    Value(T number) {
        if constexpr (std::same_as<T, bool>)
            m_data = number;
        else
            m_data = qint64(number);
    }
    Value(char) = delete;
    template <std::floating_point T>
    Value(T number) : m_data(double(number)) {}
    Value(const QString &text) : m_data(text) {}
    Value(const char *text) : m_data(QString::fromUtf8(text)) {}
    Value(const QByteArray &bytes) : m_data(bytes) {}
    Value(QDate date) : Value(Moment{date, {}}) {}
    Value(QTime time) : Value(Moment{{}, time}) {}
    Value(const QDateTime &moment) : Value(Moment{moment.date(), moment.time()}) {}
    Value(const Moment &moment);  // Null where it is neither a date nor a time
    explicit Value(const QVariant &variant);

    bool isNull() const { return m_data.index() == 0; }
    bool isEmpty() const { return isNull() || toString().isEmpty(); }  // Null or an empty text

    QString toString() const;
    int toInt() const;
    qint64 toLongLong() const;
    double toDouble() const;
    bool toBool() const;
    QDate toDate() const;
    QTime toTime() const;
    QDateTime toDateTime() const;
    QVariant variant() const;
    const Data &data() const { return m_data; }

    friend bool operator==(const Value &a, const Value &b);  // texts: case counts

private:
    Data m_data;
};
