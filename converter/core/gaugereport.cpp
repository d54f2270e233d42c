/*
 * Turns the fixed-position lines of a gauge report into tank readings and deliveries. Each parser
 * first builds a Fields over its line, which refuses a line that is too short or has odd text
 * behind the known part, and then picks out its values by position. A value that can't be read
 * throws an Error, so the caller gets a filled record or none. Fields keeps only a reference to
 * the line, which therefore has to outlive it.
 */
#include "gaugereport.h"

#include "numbers.h"
#include "platform/system/error.h"

#include <cmath>
#include <QRegularExpression>

namespace converter {

namespace {
/// Reads a line by positions counted from 1.
class Fields {
public:
    /// Behind the `length` characters that are read only whole numbers may follow: anything else is an
    /// entry that was cut short, maybe with the next site's line behind it.
    Fields(const QString &line, int length) : m_line(line) {
        // The numbers come in blocks of 8 characters, with blanks allowed at the end: "12345"
        // alone fails, "12345   " passes.
        static const QRegularExpression numbers("^(?:[-+. 0-9]{8})* *$");
        if (line.size() < length || !numbers.match(line.mid(length)).hasMatch())
            throw Error(ErrorNumber::TypeMismatch, "The entry is cut short");
    }

    // Padding is trimmed, so " 7" gives 7; an empty field or one with a sign, such as "-1",
    // throws.
    int whole(int position, int length) const {
        bool ok;
        const uint number = m_line.mid(position - 1, length).trimmed().toUInt(&ok);
        return ok ? int(number) : throw unreadable(position, length);
    }
    double number(int position, int decimals) const {
        bool ok;
        const double number = m_line.mid(position - 1, 8).trimmed().toDouble(&ok);
        if (!ok || !std::isfinite(number)) throw unreadable(position, 8);
        return rounded(number, decimals);
    }
    /// End less start of two numbers.
    double difference(int end, int start) const { return rounded(number(end, 6) - number(start, 6), 3); }

    /// YYMMDDHHmm; a day, hour or minute out of range rolls over into the next.
    Moment moment(int position) const {
        const QDate day = dayOf(whole(position, 2), whole(position + 2, 2), whole(position + 4, 2));
        // 23 hours and 75 minutes make 1455 minutes: one day more, and QTime wraps round to 00:15.
        const int minutes = whole(position + 6, 2) * 60 + whole(position + 8, 2);
        return {day.addDays(minutes / (24 * 60)), QTime(0, 0).addSecs(minutes * 60)};
    }
    // Stricter than moment(): hour 24 or minute 60 throws here instead of rolling over.
    QTime time(int position) const {
        const QTime time(whole(position, 2), whole(position + 2, 2));
        return time.isValid() ? time : throw unreadable(position, 4);
    }

private:
    static double rounded(double number, int decimals) {
        const double unit = std::pow(10, decimals);
        return std::round(number * unit) / unit;
    }
    Error unreadable(int position, int length) const {
        return Error(
            ErrorNumber::TypeMismatch,
            QString("Unreadable field at %1: \"%2\"").arg(position).arg(m_line.mid(position - 1, length)));
    }

    const QString &m_line;
};
}  // namespace

TankReading ParseInventory(const QString &line) {
    // The last field starts at 65 and is 8 long, so it ends at 72.
    const Fields fields(line, 72);
    TankReading reading;
    reading.moment = fields.moment(5);
    reading.time = fields.time(11);
    reading.tank = fields.whole(15, 2);
    reading.gross = fields.number(17, 3);
    reading.net = fields.number(25, 3);
    reading.ullage = fields.number(33, 3);
    reading.productHeight = fields.number(41, 2);
    reading.waterHeight = fields.number(49, 2);
    reading.temperature = fields.number(57, 1);
    reading.waterVolume = fields.number(65, 3);
    return reading;
}

TankDelivery ParseDelivery(const QString &line) {
    const Fields fields(line, 92);
    TankDelivery delivery;
    delivery.start = fields.moment(17);
    delivery.end = fields.moment(27);
    delivery.endTime = fields.time(33);
    delivery.tank = fields.whole(15, 2);
    // The start value stands before the end value in the line. Both are subtracted before the
    // rounding to 3 decimals: 10.0004 less 5.0006 gives 5.000, where rounding first would give
    // 4.999.
    delivery.delivered = fields.difference(69, 37);
    delivery.deliveredNet = fields.difference(77, 45);
    delivery.deliveredWater = fields.difference(85, 53);
    return delivery;
}

ReconciledDelivery ParseReconDelivery(const QString &line) {
    const Fields fields(line, 68);
    ReconciledDelivery delivery;
    delivery.start = fields.moment(17);
    delivery.startTime = fields.time(23);
    const QTime endTime = fields.time(33);
    // The end's date is derived, not read: a delivery from 23:50 to 00:20 ends on the day after
    // its start.
    delivery.end = {delivery.start.date.addDays(endTime < delivery.startTime ? 1 : 0), endTime};
    delivery.tank = fields.whole(15, 2);
    delivery.delivered = fields.number(53, 3);
    delivery.deliveredNet = fields.number(61, 3);
    return delivery;
}

}  // namespace converter
