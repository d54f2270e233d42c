/*
 * Answers inventory and delivery requests from the forecourt's tanks. answerAsGauge() picks
 * requests out of the incoming characters, answerTo() composes the whole reply under the lock, and
 * the reply then passes through withFaults() and goes out in pieces. Volumes are live, while
 * temperature and water are the same for each tank.
 */
#include "gauge.h"

#include <bit>

namespace simsite {

namespace {
constexpr char startOfHeading = 1, endOfText = 3;
constexpr double temperature = 61.5, compensation = 0.9975, waterHeight = 0.5, waterVolume = 3,
                 tankHeight = 96;
constexpr int mostDeliveries = 99;

// Pads but never cuts, unlike padded().
QByteArray hex(quint32 number, int places) {
    return QByteArray::number(number, 16).toUpper().rightJustified(places, '0');
}

QByteArray listOf(const std::vector<double> &numbers) {
    QByteArray list = hex(quint32(numbers.size()), 2);
    for (const double number : numbers) list += hex(std::bit_cast<quint32>(float(number)), 8);
    return list;
}

QByteArray timeOf(const QDateTime &moment) {
    return moment.toString("yyMMddHHmm").toLatin1();
}

// Height is taken as proportional to volume: a half-full tank stands at 48.
double heightOf(const Tank &tank, double volume) {
    return tankHeight * volume / tank.capacity;
}

QByteArray inventory(const Tank &tank) {
    return "0000" + listOf({tank.volume, tank.volume * compensation, tank.capacity - tank.volume,
                            heightOf(tank, tank.volume), waterHeight, temperature, waterVolume});
}

QByteArray deliveries(const Forecourt &forecourt, const Tank &tank, bool adjusted) {
    QByteArray data;
    int count = 0;
    // From the last recorded backwards, so the newest are kept when there are more than the
    // two-digit count can tell.
    for (auto d = forecourt.deliveries.rbegin(); d != forecourt.deliveries.rend() && count < mostDeliveries;
         ++d) {
        if (d->tank != tank.number) continue;
        const double first = heightOf(tank, d->before), last = heightOf(tank, d->after),
                     volume = d->after - d->before;
        std::vector<double> numbers = {d->before,   d->before * compensation,
                                       waterHeight, temperature,
                                       d->after,    d->after * compensation,
                                       waterHeight, temperature,
                                       first,       last};
        if (adjusted) {
            numbers = {d->before, d->after, volume, volume * compensation, first, last};
            // Fills the six numbers up to 21 with the fixed temperature; listOf() then writes "15"
            // as their count.
            numbers.resize(21, temperature);
        }
        data += timeOf(d->start) + timeOf(d->end) + listOf(numbers);
        ++count;
    }
    return padded(count, 2) + data;
}

QByteArray answerTo(const Forecourt &forecourt, const QByteArray &request) {
    // Released on return, before anything is sent, as withFaults() needs it.
    const auto lock = forecourt.lock();
    const QByteArray function = request.left(4);
    const bool adjusted = function == "i20B" && forecourt.setup.reconciles;
    if (function != "i201" && function != "i202" && !adjusted)
        return startOfHeading + QByteArray("9999FF1B") + endOfText;

    QByteArray answer = startOfHeading + request + timeOf(QDateTime::currentDateTime());
    // "i20102" asks for tank 2; 00 asks for all of them.
    const int wanted = request.right(2).toInt();
    for (const Tank &tank : forecourt.setup.tanks) {
        if (wanted != 0 && wanted != tank.number) continue;
        answer += padded(tank.number, 2);
        if (!adjusted) answer += char('0' + tank.product);
        answer += function == "i201" ? inventory(tank) : deliveries(forecourt, tank, adjusted);
    }
    answer += "&&";
    // Subtracting leaves the 16-bit two's complement, so the characters up to and including "&&"
    // plus this value make 0: a sum of 1234 hex gives "EDCC". The end-of-text character isn't
    // counted.
    quint16 sum = 0;
    for (const char character : answer) sum -= character;
    return answer + hex(sum, 4) + endOfText;
}
}  // namespace

void answerAsGauge(Forecourt &forecourt, Line &line, bool passthrough) {
    constexpr int requestLength = 6, piece = 64;
    const QByteArray opening = startOfHeading + forecourt.setup.securityCode.toLatin1();
    QByteArray heard;
    for (int answers = 0;;) {
        const char character = line.read();
        if (passthrough && character == '\r') return;
        // A window over the latest characters. Noise or a broken request slides out of it, and the
        // next complete request is still found.
        heard = (heard + character).right(opening.size() + requestLength);
        if (heard.size() < opening.size() + requestLength || !heard.startsWith(opening)) continue;

        // Answers count from 1 anew in each call, and that is the number the faults are compared
        // with.
        const QByteArray answer =
            forecourt.withFaults(line, ++answers, answerTo(forecourt, heard.right(requestLength)), true);
        // Looking for an ESC before each piece lets the caller break off a long answer; the rest
        // is dropped.
        for (qsizetype at = 0; at < answer.size() && !line.escaped(); at += piece)
            line.write(answer.mid(at, piece));
    }
}

}  // namespace simsite
