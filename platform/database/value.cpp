/*
 * Turns field values from one form into another. Incoming data settles into one alternative of
 * Value's variant, and each getter tests which alternative is held and converts it, falling back
 * to 0, an empty text or an invalid date. Moment carries dates and times: fromText() tries the
 * strict fromIso() before its looser pattern, and toIso() writes the form that fromIso() reads.
 * Comparison rests on toString(), so a change to the text form also changes which values count as
 * equal.
 */
#include "value.h"

#include "platform/system/years.h"

#include <cmath>
#include <QRegularExpression>

namespace {
// Fills from the right, so 7 with a count of 2 gives "07", and higher digits than fit are dropped.
// It writes no terminator; the result points behind the last digit, where the caller goes on.
char *writeDigits(char *to, int number, int count) {
    for (int i = count - 1; i >= 0; --i, number /= 10) to[i] = char('0' + number % 10);
    return to + count;
}

/// The number that `count` digits make; a large negative one where there is another character.
int digits(const char *from, int count) {
    int number = 0;
    for (int i = 0; i < count; ++i) {
        if (from[i] < '0' || from[i] > '9') return -1000000;
        number = number * 10 + from[i] - '0';
    }
    return number;
}

double numberOf(const QString &text) {
    return text.toDouble();
}

// The next double is 2^63, one more than a qint64 holds. The maximum of qint64 is no double itself
// and would be rounded up to that.
constexpr double largest = 9223372036854774784.0;  // the largest double that fits a qint64
}  // namespace

std::optional<Moment> Moment::fromIso(QByteArrayView text) {
    Moment moment;
    // The length alone tells the form: 10 is a date, 8 a time, 19 both with a space between. It is
    // checked first because the fixed offsets below rely on it.
    const bool hasDate = text.size() == 10 || text.size() == 19;
    if (!hasDate && text.size() != 8) return {};
    const char *at = text.data();
    if (hasDate) {
        if (at[4] != '-' || at[7] != '-') return {};
        moment.date = QDate(digits(at, 4), digits(at + 5, 2), digits(at + 8, 2));
        if (!moment.date.isValid()) return {};
        if (text.size() == 10) return moment;
        if (at[10] != ' ') return {};
        at += 11;
    }
    if (at[2] != ':' || at[5] != ':') return {};
    // A character that is no digit has become a large negative hour, minute or second here, which
    // QTime refuses just as it does 24:00:00.
    moment.time = QTime(digits(at, 2), digits(at + 3, 2), digits(at + 6, 2));
    if (!moment.time.isValid()) return {};
    return moment;
}

std::optional<Moment> Moment::fromText(const QString &text) {
    if (const auto moment = fromIso(text.toLatin1())) return moment;

    static const QRegularExpression form(
        R"(^\s*(?:(?<y>\d{4})-(?<m>\d\d?)-(?<d>\d\d?)|(?<mm>\d\d?)/(?<dd>\d\d?)/(?<yy>\d{4}|\d\d))?)"
        R"(\s*(?:(?<h>\d\d?):(?<n>\d\d)(?::(?<s>\d\d))?\s*(?<half>[AP])?M?)?\s*$)",
        QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = form.match(text);
    const auto part = [&](const char *name) { return match.captured(QLatin1String(name)).toInt(); };
    // A group that took no part in the match captures an empty text, as does every group when the
    // pattern doesn't match at all.
    const auto has = [&](const char *name) { return !match.captured(QLatin1String(name)).isEmpty(); };

    Moment moment;
    if (has("y")) moment.date = QDate(part("y"), part("m"), part("d"));
    if (has("mm")) {
        int year = part("yy");
        if (match.captured("yy").size() == 2) year = fullYear(year);
        moment.date = QDate(year, part("mm"), part("dd"));
    }
    if (has("h")) {
        int hour = part("h");
        // The remainder makes 12 AM hour 0 and 12 PM hour 12; 11 PM becomes 11 + 12 = 23.
        if (has("half")) hour = hour % 12 + (match.captured("half").toUpper() == "P" ? 12 : 0);
        moment.time = QTime(hour, part("n"), part("s"));
    }
    const bool hasDate = has("y") || has("mm");
    // Both halves of the pattern are optional, so an empty or blank text matches and has to be
    // turned away here.
    if (!hasDate && !has("h")) return {};
    // One impossible part refuses the whole: "2/30/2026 10:00" gives nothing, not the time alone.
    if ((hasDate && !moment.date.isValid()) || (has("h") && !moment.time.isValid())) return {};
    return moment;
}

int Moment::toIso(char *text) const {
    char *end = text;
    if (date.isValid()) {
        int year, month, day;
        date.getDate(&year, &month, &day);
        end = writeDigits(end, year, 4);
        *end++ = '-';
        end = writeDigits(end, month, 2);
        *end++ = '-';
        end = writeDigits(end, day, 2);
        // Milliseconds aren't written, so anything before 00:00:01 counts as midnight and leaves
        // the date alone. Without a date, midnight is written as "00:00:00".
        if (!time.isValid() || time < QTime(0, 0, 1)) return int(end - text);
        *end++ = ' ';
    }
    // 23:59:01 is second 86341: 86341 / 3600 = 23, 86341 / 60 % 60 = 59 and 86341 % 60 = 1.
    const int second = time.msecsSinceStartOfDay() / 1000;
    end = writeDigits(end, second / 3600, 2);
    *end++ = ':';
    end = writeDigits(end, second / 60 % 60, 2);
    *end++ = ':';
    end = writeDigits(end, second % 60, 2);
    return int(end - text);
}

Value::Value(const Moment &moment) {
    // The ISO text has four digits for the year. A date outside 1 to 9999 makes the value Null
    // even if a valid time came with it.
    const bool hasDate = moment.date.isValid() && moment.date.year() > 0 && moment.date.year() < 10000;
    if (hasDate || (moment.date.isNull() && moment.time.isValid())) m_data = moment;
}

Value::Value(const QVariant &variant) {
    switch (variant.typeId()) {
        case QMetaType::UnknownType:
        case QMetaType::Nullptr:
            break;
        case QMetaType::Bool:
            m_data = variant.toBool();
            break;
        case QMetaType::Double:
        case QMetaType::Float:
            m_data = variant.toDouble();
            break;
        case QMetaType::QDate:
            *this = variant.toDate();
            break;
        case QMetaType::QTime:
            *this = variant.toTime();
            break;
        case QMetaType::QDateTime:
            *this = variant.toDateTime();
            break;
        case QMetaType::QByteArray:
            m_data = variant.toByteArray();
            break;
        case QMetaType::QString:
            m_data = variant.toString();
            break;
        default:
            // Integer types of other widths end up here and become qint64; what can't be converted
            // to a number is kept as its text.
            if (variant.canConvert<qint64>())
                m_data = variant.toLongLong();
            else
                m_data = variant.toString();
    }
}

QString Value::toString() const {
    if (const auto *text = std::get_if<QString>(&m_data)) return *text;
    if (const auto *number = std::get_if<qint64>(&m_data)) return QString::number(*number);
    // Fifteen digits hide the rounding of binary fractions: 0.1 + 0.2 reads "0.3".
    if (const auto *number = std::get_if<double>(&m_data)) return QString::number(*number, 'g', 15);
    if (const auto *yes = std::get_if<bool>(&m_data)) return *yes ? QStringLiteral("1") : QStringLiteral("0");
    if (const auto *bytes = std::get_if<QByteArray>(&m_data)) return QString::fromUtf8(*bytes);
    if (const auto *moment = std::get_if<Moment>(&m_data)) {
        char text[20];
        return QString::fromLatin1(text, moment->toIso(text));
    }
    return {};
}

// Clamps instead of wrapping: 3000000000 gives 2147483647.
int Value::toInt() const {
    return int(
        std::clamp<qint64>(toLongLong(), std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

qint64 Value::toLongLong() const {
    // Taken directly, because a double would round whole numbers beyond 2^53.
    if (const auto *number = std::get_if<qint64>(&m_data)) return *number;
    // Halves go to the even neighbour in the default rounding mode: 2.5 gives 2 and 3.5 gives 4.
    return std::llrint(std::clamp(toDouble(), -largest, largest));
}

double Value::toDouble() const {
    if (const auto *number = std::get_if<double>(&m_data)) return std::isnan(*number) ? 0 : *number;
    if (const auto *number = std::get_if<qint64>(&m_data)) return double(*number);
    if (const auto *yes = std::get_if<bool>(&m_data)) return *yes;
    if (const auto *text = std::get_if<QString>(&m_data)) return numberOf(*text);
    return 0;
}

// A text other than "True" counts by its number, so "-1" is true and "yes" false. Fractions count
// too: 0.5 is true although toInt() makes it 0.
bool Value::toBool() const {
    const auto *text = std::get_if<QString>(&m_data);
    if (text && text->compare(u"True", Qt::CaseInsensitive) == 0) return true;
    return toDouble() != 0;
}

namespace {
// A number, a Yes/No or bytes are not read as a date; they give an empty Moment, as does a text
// that can't be parsed.
Moment momentOf(const Value::Data &data) {
    if (const auto *moment = std::get_if<Moment>(&data)) return *moment;
    if (const auto *text = std::get_if<QString>(&data)) return Moment::fromText(*text).value_or(Moment());
    return {};
}
}  // namespace

QDate Value::toDate() const {
    return momentOf(m_data).date;
}

QTime Value::toTime() const {
    const Moment moment = momentOf(m_data);
    // A date alone stands for its midnight; without a date a missing time stays invalid.
    return moment.date.isValid() && !moment.time.isValid() ? QTime(0, 0) : moment.time;
}

QDateTime Value::toDateTime() const {
    const Moment moment = momentOf(m_data);
    if (!moment.date.isValid()) return {};
    return QDateTime(moment.date, moment.time.isValid() ? moment.time : QTime(0, 0));
}

QVariant Value::variant() const {
    if (const auto *text = std::get_if<QString>(&m_data)) return *text;
    if (const auto *number = std::get_if<qint64>(&m_data)) return *number;
    if (const auto *number = std::get_if<double>(&m_data)) return *number;
    if (const auto *yes = std::get_if<bool>(&m_data)) return *yes;
    if (const auto *bytes = std::get_if<QByteArray>(&m_data)) return *bytes;
    if (const auto *moment = std::get_if<Moment>(&m_data)) {
        if (!moment->date.isValid()) return moment->time;
        if (!moment->time.isValid()) return moment->date;
        return toDateTime();
    }
    return {};
}

// Null equals Null but not an empty text. Unless both are texts, the text forms decide: 1, "1" and
// Yes are equal, while a date equals a text only in its ISO form, "2026-02-28" and not
// "2/28/2026".
bool operator==(const Value &a, const Value &b) {
    if (a.isNull() || b.isNull()) return a.isNull() == b.isNull();
    const auto *text = std::get_if<QString>(&a.m_data);
    const auto *other = std::get_if<QString>(&b.m_data);
    return text && other ? *text == *other : a.toString() == b.toString();
}
