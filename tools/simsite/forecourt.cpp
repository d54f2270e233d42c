/*
 * Makes up fuellings, books them, and keeps tank volumes, deliveries and the counts of confirmed
 * and erased fuellings in step. invent() appends nothing, though it moves the random numbers and
 * odometers on; dispense() completes a fuelling from the setup, cards and accounts, refills a low
 * tank through deliver() and appends it. Of the members here only withFaults() takes the lock, so
 * callers of the others hold it.
 */
#include "forecourt.h"

#include <algorithm>
#include <stdexcept>

namespace simsite {

namespace {
constexpr double lowLevel = 0.2, filledLevel = 0.9;  // of a tank's capacity
constexpr int deliverySeconds = 25 * 60;

// Returns a pointer into the container, which lasts only until that reallocates: null without a
// match, the first of duplicates.
template <class Items, class Number>
auto numbered(Items &items, const Number &number) -> decltype(items.data()) {
    const auto found =
        std::find_if(items.begin(), items.end(), [&](auto &item) { return item.number == number; });
    return found == items.end() ? nullptr : &*found;
}

// 12:34:56.789 loses 56'789 ms and becomes 12:34:00.000.
QDateTime wholeMinute(const QDateTime &moment) {
    return moment.addMSecs(-(moment.time().msecsSinceStartOfDay() % 60'000));
}
}  // namespace

QByteArray padded(qint64 number, int places) {
    return QByteArray::number(number).rightJustified(places, '0').right(places);
}

/// Each vehicle keeps to one product and about the same miles per gallon.
std::vector<Fuelling> Forecourt::invent(int count, const QDateTime &from, const QDateTime &to,
                                        const std::vector<Card> &cards) {
    std::vector<const Card *> drivers, vehicles;
    for (const Card &card : cards)
        if (card.valid && card.type == Card::Driver) drivers.push_back(&card);
    // A vehicle card goes with a driver's, so it counts only if there is one; anyOf(drivers) thus
    // never meets an empty list.
    for (const Card &card : cards)
        if (card.valid && (card.type == Card::Single || (card.type == Card::Vehicle && !drivers.empty())))
            vehicles.push_back(&card);
    // With an empty list, anyOf() would take a remainder by zero.
    if (vehicles.empty() || setup.pumps.empty()) return {};
    const auto anyOf = [this](const auto &items) { return items[between(0, int(items.size()) - 1)]; };

    std::vector<Fuelling> invented(count);
    for (int i = 0; i < count; ++i) {
        Fuelling &fuelling = invented[i];
        const Card &vehicle = *anyOf(vehicles);
        // The checksum of a number is the same on each run, so a card keeps its product and
        // mileage without either being stored.
        const int nature = qChecksum(vehicle.number.toLatin1());
        const int product = tank(setup.pumps[nature % setup.pumps.size()].tank).product;
        Pump pump;
        // This ends because the pump that gave the product is itself among the choices.
        do pump = anyOf(setup.pumps);
        while (tank(pump.tank).product != product);

        // Each fuelling falls within its own equal share of the time, which keeps them in order.
        // For the second of 4 in a day, a draw of 50 gives 86'400 * 150 / 400 = 32'400 seconds, or
        // 9 hours.
        fuelling.moment = from.addSecs(from.secsTo(to) * (100LL * i + between(0, 99)) / (100LL * count));
        fuelling.card1 = vehicle.type == Card::Single ? vehicle.number : anyOf(drivers)->number;
        if (vehicle.type == Card::Vehicle) fuelling.card2 = vehicle.number;
        fuelling.pump = pump.number;
        fuelling.quantity = between(8'000, 32'000);
        int &odometer = m_odometers[vehicle.number];
        odometer = std::max(odometer, vehicle.odometer > 0 ? vehicle.odometer : 10'000 + nature);
        // 9 to 22 miles per gallon, give or take 6 percent. The divisor undoes thousandths and
        // percent: 20'000 * 15 * 100 / 100'000 = 300 miles.
        odometer += fuelling.quantity * (9 + nature / 7 % 14) * between(94, 106) / 100'000;
        fuelling.odometer = odometer % 1'000'000;
    }
    return invented;
}

Fuelling Forecourt::dispense(Fuelling fuelling, const std::vector<Card> &cards,
                             const std::vector<Account> &accounts) {
    // Pump and tank are looked up first, so an unknown one throws before anything has changed.
    const Pump *pump = numbered(setup.pumps, fuelling.pump);
    if (!pump) throw std::invalid_argument("The site has no such pump.");
    Tank &source = tank(pump->tank);
    fuelling.moment = wholeMinute(fuelling.moment.isValid() ? fuelling.moment : QDateTime::currentDateTime());
    fuelling.number = int(fuellings.size()) + 1;
    fuelling.siteId = setup.siteId;
    fuelling.product = source.product;
    fuelling.price = setup.prices[source.product];
    // The second card comes last, so its account wins if both have one; an account of 0 replaces
    // nothing.
    for (const auto &[number, name] : {std::pair(fuelling.card1, &fuelling.driverName),
                                       std::pair(fuelling.card2, &fuelling.vehicleName)}) {
        const Card *card = numbered(cards, number);
        if (card) *name = card->name;
        if (card && card->account) fuelling.account = card->account;
    }
    if (const Account *account = numbered(accounts, fuelling.account)) fuelling.accountName = account->name;

    // A tank of 10'000 with 1'950 left gets 7'000: the 7'050 missing to nine tenths, cut to whole
    // hundreds. The delivery ends in the minute of the fuelling.
    if (source.volume < lowLevel * source.capacity)
        deliver(source.number, 100 * int((filledLevel * source.capacity - source.volume) / 100),
                fuelling.moment.addSecs(-deliverySeconds));
    source.volume -= fuelling.quantity / 1000.0;
    // With room for 500, fuelling 600 pushes out the first 100. What is erased can't be listed
    // either, so confirmed never lags behind.
    if (setup.capacity > 0) erased = std::max<qsizetype>(erased, fuelling.number - setup.capacity);
    confirmed = std::max(confirmed, erased);
    return fuellings.emplace_back(fuelling);
}

void Forecourt::deliver(int number, double volume, const QDateTime &start) {
    Tank &filled = tank(number);
    deliveries.push_back({number, wholeMinute(start), wholeMinute(start).addSecs(deliverySeconds),
                          filled.volume, filled.volume + volume});
    filled.volume += volume;
}

Tank &Forecourt::tank(int number) {
    Tank *found = numbered(setup.tanks, number);
    return found ? *found : throw std::invalid_argument("The site has no such tank.");
}

QByteArray Forecourt::withFaults(Line &line, int number, QByteArray record, bool outgoing) {
    // The lock is held for one look at a time, so a fault can be changed while a stall waits. Only
    // a matching record uses up one of garbleTimes.
    const auto strikes = [&](int Faults::*fault) {
        const auto held = lock();
        return faults.*fault == number && (fault != &Faults::garble || faults.garbleTimes-- > 0);
    };
    const qsizetype middle = record.size() / 2;
    // The replacement always differs from the character that was there.
    if (strikes(&Faults::garble)) record[middle] = record[middle] == '7' ? '1' : '7';
    if (!strikes(&Faults::stall) && !strikes(&Faults::hangUp)) return record;

    if (outgoing) line.write(record.left(middle));
    // A hang-up wins over a stall at the same record. Once a stall is lifted, the caller gets what
    // is still to be sent.
    if (strikes(&Faults::hangUp)) throw Line::Ended();
    while (strikes(&Faults::stall)) line.idle();
    return outgoing ? record.mid(middle) : record;
}

}  // namespace simsite
