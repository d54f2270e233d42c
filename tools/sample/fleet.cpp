/*
 * Plays the life of a fleet on simulated sites, one for each depot of the roster. Each station
 * gets its accounts, cards, tanks and prices from the roster and is then called by phone. work()
 * goes through a span of time day by day, first deliveries and price changes, then the fuellings
 * in order of time. The random numbers come from one seeded generator, so an added or moved draw
 * changes what follows it, and the miles driven add up from one fill-up to the next.
 */
#include "fleet.h"

namespace sample {

namespace {
constexpr double reorderLevel = 0.4, filledLevel = 0.9;  // of a tank's capacity

simsite::Setup setupOf(const Depot &depot) {
    const bool isR410 = depot.isR410();
    simsite::Setup setup{.model = isR410 ? simsite::Setup::R410 : simsite::Setup::R7300,
                         .siteId = depot.id,
                         .passwords = {"sample"},
                         .tanks = {{1, Unleaded, 1000, 760}, {2, Diesel, 2500, 1840}},
                         .prices = {{Unleaded, 3299}, {Diesel, 3859}}};
    for (const Department &department : departments)
        setup.accounts.push_back(
            {department.number, isR410 ? department.name : department.shortName, department.address});
    // A card is valid only with status 00, the same test by which fillUp() picks the drivers of
    // paired vehicles.
    for (const Driver &driver : drivers)
        setup.cards.push_back({.number = driver.card,
                               .type = simsite::Card::Driver,
                               .name = driver.shortName,
                               .account = driver.account,
                               .pin = pinOf(driver.card),
                               .valid = driver.status == QLatin1String("00")});
    // Only a Single card has a PIN of its own here. A Paired vehicle is fuelled together with a
    // driver's card, which brings one.
    for (const Vehicle &vehicle : vehicles)
        setup.cards.push_back({.number = vehicle.card,
                               .type = vehicle.type,
                               .name = vehicle.shortName,
                               .account = vehicle.account,
                               .pin = vehicle.type == Single ? pinOf(vehicle.card) : QString(),
                               .odometer = vehicle.odometer});
    return setup;
}
}  // namespace

QString padded(int number, int places) {
    return QString::number(number).rightJustified(places, '0');
}

// The same card always gives the same PIN, so none need be stored. The range is 1000 to 9999: a
// checksum of 12345 leaves 3345 and gives 4345.
QString pinOf(const QString &card) {
    return QString::number(1000 + qChecksum(card.toLatin1()) % 9000);
}

// Members are initialised in the order of their declaration, so site must stay declared before the
// phones that it listens on. The depot is kept by reference and must outlive the station.
Station::Station(const Depot &depot, const simsite::Setup &setup)
    : depot(depot),
      id(padded(depot.id, 3)),
      setup(setup),
      site(setup),
      phone(site.listen()),
      gaugePhone(depot.isR410() ? site.listen(simsite::Site::Gauge) : QString()) {}

// stationOf() takes depot 1 from index 0, so the depots must be listed by number from 1 without
// gaps.
Fleet::Fleet(quint32 seed) : m_random(seed) {
    for (const Depot &depot : depots) stations.emplace_back(depot, setupOf(depot));
}

void Fleet::work(const QDateTime &from, const QDateTime &to) {
    // The start is excluded and the end included, so a moment on the border of two adjoining spans
    // falls in just one.
    const auto isDue = [&](const QDateTime &moment) { return from < moment && moment <= to; };
    for (QDate day = from.date(); day <= to.date(); day = day.addDays(1)) {
        // Both 4:30 and 5:30 must lie in the span. The tanks are filled before the first visit,
        // which is at 6:00 or later.
        if (const QDateTime dawn(day, QTime(4, 30)); isDue(dawn) && isDue(dawn.addSecs(3600))) {
            takeDeliveries(dawn);
            if (day.dayOfWeek() == Qt::Monday) changePrices();
        }
        // Sorts the visits by time, and keeps both when two vehicles come in the same minute.
        std::multimap<QDateTime, const Vehicle *> visits;
        for (const Vehicle &vehicle : vehicles) {
            const QDateTime moment(day, QTime(between(6, 17), between(0, 59)));
            // Each vehicle comes every vehicle.days days, which can't be 0, and its index staggers
            // the fleet: with 3 days, index 0 comes on day 2460000 and index 1 on day 2460002.
            const bool isEmpty = (day.toJulianDay() + (&vehicle - vehicles)) % vehicle.days == 0;
            if (isEmpty && isDue(moment)) visits.emplace(moment, &vehicle);
        }
        for (const auto &[moment, vehicle] : visits)
            stationOf(*vehicle).site.dispense(fillUp(*vehicle, moment));
    }
}

void Fleet::fuelOneNow() {
    const Vehicle &vehicle = vehicles[between(0, int(std::size(vehicles)) - 1)];
    stationOf(vehicle).site.dispense(fillUp(vehicle, QDateTime::currentDateTime()));
}

simsite::Fuelling Fleet::fillUp(const Vehicle &vehicle, const QDateTime &moment) {
    // Diesel comes from pump 3 or 4, anything else from 1 or 2. The quantity is in thousandths of
    // a gallon, 70 to 110 percent of vehicle.gallons.
    simsite::Fuelling fuelling{.moment = moment,
                               .card1 = vehicle.card,
                               .pump = (vehicle.product == Diesel ? 2 : 0) + between(1, 2),
                               .quantity = between(700 * vehicle.gallons, 1100 * vehicle.gallons)};
    if (vehicle.type == Paired) {
        QStringList crew;
        for (const Driver &driver : drivers)
            if (driver.account == vehicle.account && driver.status == QLatin1String("00"))
                crew << driver.card;
        // The driver's card moves to first place and the vehicle's card to second. The account
        // needs at least one driver with status 00, or there is no card to pick.
        fuelling.card2 = std::exchange(fuelling.card1, crew[between(0, int(crew.size()) - 1)]);
    }
    if (!vehicle.odometer) return fuelling;

    // 15,000 thousandths at 20 mpg and a factor of 100 make 300 miles. The true distance is added
    // even when the reading below is made up, so the next one is right again.
    m_driven[&vehicle] += fuelling.quantity * vehicle.mpg * between(93, 107) / 100'000;
    constexpr int madeUp[] = {1, 111111, 123456};  // by a driver who hasn't looked
    fuelling.odometer = between(1, 45) == 1 ? madeUp[between(0, 2)] : vehicle.odometer + m_driven[&vehicle];
    return fuelling;
}

// Fills in steps of 50 without passing the filled level: a tank of 1000 that holds 380 is under
// 400, lacks 520 to 900 and gets 500.
void Fleet::takeDeliveries(const QDateTime &moment) {
    for (Station &station : stations)
        for (const simsite::Tank &tank : station.site.tanks())
            if (tank.volume < reorderLevel * tank.capacity)
                station.site.deliver(tank.number, 50 * int((filledLevel * tank.capacity - tank.volume) / 50),
                                     moment);
}

void Fleet::changePrices() {
    for (const auto &[product, price] : stations.front().site.prices()) {
        // Drawn once for each product, so that all sites keep the same price: 3299 becomes
        // anything from 3239 to 3359 in steps of 10, or stays.
        const int changed = price + 10 * between(-6, 6);
        for (Station &station : stations) station.site.setPrice(product, changed);
    }
}

}  // namespace sample
