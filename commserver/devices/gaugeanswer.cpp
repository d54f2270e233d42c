/*
 * Checks the answer of a gauge and rewrites it as entries of fixed columns. reportEntries strips
 * the frame with checkedData and then reads the rest through a single Fields object. The helpers
 * all move its position on, so the order of their calls is the layout of the answer. Anything that
 * doesn't fit throws, and then no entry is returned at all.
 */
#include "gaugeanswer.h"

#include "domain/protocol.h"
#include "platform/system/error.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <QDate>
#include <QTime>

namespace commserver {

namespace {
constexpr int numberWidth = 8;

Error nonsense(const char *what) {
    return Error(ERR_UNKNOWN_RESPONSE, QStringLiteral("The gauge's answer has %1").arg(what));
}

// Hexadecimal digits may be in either case. An empty text passes, so the length has to be checked
// elsewhere.
bool isNumber(const QByteArray &digits, int base) {
    const auto isDigit = [=](char c) {
        return (c >= '0' && c <= '9') || (base == 16 && c >= 'A' && c <= 'F');
    };
    const QByteArray upper = digits.toUpper();
    return std::all_of(upper.begin(), upper.end(), isDigit);
}

/// With as many decimals as there is room for.
QByteArray decimalText(float number) {
    // 1234.5 gives "1234.500", while 12345.678 has room for two decimals only and gives
    // "12345.68". Infinity, NaN and what needs more than eight characters even without decimals
    // end in the error.
    for (int decimals = 3; decimals >= 0 && std::isfinite(number); --decimals)
        if (const QByteArray text = QByteArray::number(number, 'f', decimals); text.size() <= numberWidth)
            return text.rightJustified(numberWidth);
    throw nonsense("a number that no tank has");
}

/// Reads the data of an answer from the front.
class Fields {
public:
    explicit Fields(const QByteArray &data) : m_data(data) {}
    bool atEnd() const { return m_at == m_data.size(); }

    QByteArray text(int length) {
        // Checked before the position moves, so that it never passes the end and atEnd can compare
        // for equality.
        if (m_at + length > m_data.size()) throw nonsense("too few characters");
        m_at += length;
        return m_data.mid(m_at - length, length);
    }
    QByteArray digits(int length, int base = 10) {
        const QByteArray digits = text(length);
        return isNumber(digits, base) ? digits : throw nonsense("something else in place of a number");
    }
    QByteArray time() {
        const QByteArray time = digits(10);
        const auto part = [&](int index) { return time.mid(2 * index, 2).toInt(); };
        // Year, month, day, hour and minute with two digits each: 2402291530 is 29 February 2024,
        // 15:30, and 2302291530 is refused.
        if (!QDate::isValid(2000 + part(0), part(1), part(2)) || !QTime::isValid(part(3), part(4), 0))
            throw nonsense("an impossible time");
        return time;
    }
    /// The first `wanted` numbers of a list, in the report's form; the rest is skipped.
    QByteArray list(int wanted) {
        QByteArray numbers;
        // The count is hexadecimal: "0A" announces ten numbers.
        const int count = digits(2, 16).toInt(nullptr, 16);
        for (int i = 0; i < count; ++i) {
            // Unwanted numbers must be read too, or the next field would begin inside the list.
            // They aren't checked for digits.
            const QByteArray bits = i < wanted ? digits(8, 16) : text(8);
            // The eight digits are the bits of a float: 42C80000 is 100 and gives " 100.000".
            if (i < wanted) numbers += decimalText(std::bit_cast<float>(bits.toUInt(nullptr, 16)));
        }
        return numbers;
    }

private:
    const QByteArray m_data;
    qsizetype m_at = 0;
};

/// What stands between SOH and "&&".
QByteArray checkedData(const QByteArray &answer) {
    // This refusal has no "&&" and would otherwise be reported as a bad checksum.
    if (answer.mid(1) == QByteArray("9999FF1B") + endOfText)
        throw Error(ERR_UNKNOWN_RESPONSE, "The gauge does not know the request");
    // The last five characters are four checksum digits and the end character. The sum takes in
    // everything before them, SOH and "&&" included.
    const QByteArray summed = answer.left(answer.size() - 5), checksum = answer.right(5).left(4);
    quint16 sum = checksum.toUShort(nullptr, 16);
    // The sum wraps at 65536, and the checksum fills it up to that: characters that add up to 0300
    // need FD00.
    for (const char character : summed) sum += character;
    if (!summed.endsWith("&&") || !isNumber(checksum, 16) || sum != 0)
        throw Error(ERR_GAUGE_CHECKSUM, "Bad checksum in the gauge's answer");
    return summed.chopped(2).mid(1);
}

/// A gauge that measures less than the report has room for leaves zeros there.
QByteArrayList inventoryOfATank(Fields &fields) {
    constexpr int count = 7;
    fields.text(1 + 4);  // product code and status
    QByteArray numbers = fields.list(count);
    // A tank without numbers gets no entry, rather than one full of zeros.
    if (numbers.isEmpty()) return {};
    while (numbers.size() < count * numberWidth) numbers += decimalText(0);
    return {numbers};
}

QByteArrayList deliveriesOfATank(Fields &fields, bool adjusted) {
    // An unadjusted delivery may have seven to ten numbers, so its entries differ in length; an
    // adjusted one has exactly four.
    const int needed = adjusted ? 4 : 7, wanted = adjusted ? 4 : 10;
    if (!adjusted) fields.text(1);  // product code
    QByteArrayList deliveries;
    // This count is decimal, unlike that of a list.
    for (int count = fields.digits(2).toInt(); count > 0; --count) {
        const QByteArray start = fields.time(), end = fields.time(), numbers = fields.list(wanted);
        if (numbers.size() < needed * numberWidth) throw nonsense("a delivery without its volumes");
        deliveries += start + end + numbers;
    }
    return deliveries;
}
}  // namespace

QByteArrayList reportEntries(const QByteArray &request, const QByteArray &answer) {
    Fields fields(checkedData(answer));
    if (fields.text(6) != request) throw nonsense("another request in front");
    // An inventory entry has 72 characters: 4 of the request, 10 of the time, 2 of the tank and 7
    // times 8 of numbers.
    const QByteArray front = request.left(4) + fields.time();
    QByteArrayList entries;
    while (!fields.atEnd()) {
        const QByteArray tank = fields.digits(2);
        for (const QByteArray &rest : request == inventoryRequest
                                          ? inventoryOfATank(fields)
                                          : deliveriesOfATank(fields, request == adjustedDeliveriesRequest))
            entries += front + tank + rest;
    }
    return entries;
}

}  // namespace commserver
