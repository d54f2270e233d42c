/*
 * Reads the tanks, deliveries and sales of all sites once and then sums them for the span between
 * two readings. readAll() loads the tanks first, because their types decide under which tank a
 * delivery or a sale is filed. Sales that match no tank, and incomplete ones, are kept under keys
 * of their own so that they can be reported. The sums find their events through within(), a binary
 * search, so the lists must stay in the order of time.
 */
#include "sitebook.h"

#include <algorithm>
#include <cmath>
#include <QHash>
#include <span>

namespace runner {

namespace {
// Both ends are the first event later than the reading. With events at 10, 20 and 30, the span 10
// to 20 holds only 20, and the span 20 to 30 only 30, so adjoining spans neither share nor lose an
// event.
template <class Event>
std::span<const Event> within(const std::map<QString, std::vector<Event>> &byTank, const QString &tank,
                              Span span) {
    const auto events = byTank.find(tank);
    if (events == byTank.end()) return {};
    const auto after = [&](Instant instant) {
        return std::partition_point(events->second.begin(), events->second.end(),
                                    [&](const Event &event) { return event.at <= instant; });
    };
    return {after(span.opening), after(span.closing)};
}

// A view without a copy, for the lookup that is made for every transaction. It holds only as long
// as the text of the row does.
QByteArrayView bytesOf(const Row &row, int field) {
    const QUtf8StringView text = row.text(field);
    return {text.data(), text.size()};
}

using SiteHose = std::pair<QByteArray, QByteArray>;

/// The tank behind each text that a transaction can have for its pump: "023" for hose 3 of pump 02, and
/// "02" or "2" for its first hose. The import stores "02" as "102"; that is the first hose too, unless
/// pump 10 has a hose 2. A pump and a product, "02 04", stand for the first hose whose tank has that product.
std::map<SiteHose, QString> readHoses(const Database &db) {
    // Full keys are assigned and short ones only tried, so a full key wins whatever the order of
    // the rows: "102" is hose 2 of pump 10 if there is one, otherwise the first hose of pump 02.
    std::map<SiteHose, QString> hoses;
    for (const Row &row :
         db.read("SELECT Pump, Hose1, Hose2, Hose3, Hose4, Hose5, Hose6, Hose7, Hose8, SiteID"
                 " FROM SitePumps")) {
        const QByteArray pump = row[0].toString().toUtf8(), site = row[9].toString().toUtf8();
        for (int hose = 1; hose <= 8; ++hose)
            if (!row[hose].isEmpty())
                hoses[{site, pump.rightJustified(2) + QByteArray::number(hose)}] = row[hose].toString();
        if (row[1].isEmpty()) continue;
        const QByteArray twoDigits = pump.rightJustified(2, '0'), imported = '1' + twoDigits;
        for (const QByteArray &alone : {twoDigits, QByteArray::number(pump.toInt()), imported})
            hoses.try_emplace({site, alone}, row[1].toString());
    }
    // The order by hose matters: try_emplace() keeps the first match, so the lowest hose with that
    // product gives the tank.
    for (const Row &row : db.read("SELECT SiteID, printf('%02d %s', Pump, ProdId), TankID"
                                  " FROM Hoses JOIN SiteTanks USING (SiteID, TankID) ORDER BY Hose"))
        hoses.try_emplace({row[0].toString().toUtf8(), row[1].toString().toUtf8()}, row[2].toString());
    return hoses;
}

/// The keys of the sales that no tank has.
const QString noTank, incomplete = "incomplete";
}  // namespace

// Punctuation is skipped and the number is filled up to 14 digits: "2026-02-28" becomes
// 20260228000000. Digits after the fourteenth, such as fractions of a second, are dropped. A text
// without digits gives 0, which DeliveriesForTank() takes for a missing start.
Instant instantOf(const Row &row, int field) {
    Instant instant = 0;
    int missing = 14;
    for (const char c : row.text(field)) {
        if (c < '0' || c > '9' || missing == 0) continue;
        instant = instant * 10 + (c - '0');
        --missing;
    }
    while (missing-- > 0) instant *= 10;  // midnight is a date alone
    return instant;
}

// 12.3456 becomes 12346. A null stays without a value, so that the callers can tell an unknown
// volume from zero.
std::optional<Thousandths> volumeOf(const Row &row, int field) {
    if (row.isNull(field)) return {};
    return std::llround(row.number(field) * 1000);
}

// It does not return, so the callers may use the value right after their check.
void throwMissing(const QString &what) {
    throw Error(ErrorNumber::ValueRequired, what + " is missing.");
}

std::map<QString, SiteBook> SiteBook::readAll(const Reconciliation &run) {
    std::map<QString, SiteBook> books;
    for (const Row &row : run.source.read(
             "SELECT SiteID, TankID, ProdID, Ttype, PrimaryTankId, SecondaryTankId, PrimBlendPercentage"
             " FROM SiteTanks ORDER BY 1, 2"))
        books[row[0].toString()].m_tanks.push_back(
            {row[1].toString(), row[2].toString(), row[3].toInt(), row[4].toString(), row[5].toString(),
             row.isNull(6) ? std::nullopt : std::optional(row.number(6))});

    // Deliveries are sorted by their end, which is also the instant that puts them into a span.
    for (const Row &row : run.source.read(
             "SELECT SiteID, TankID, Ended, Started, iif(?, DeliveredNet, Delivered), ChangedOrRecGauge"
             " FROM Deliveries WHERE Ended BETWEEN ? AND ? ORDER BY Ended",
             run.UseNet, run.FromDate, run.ToDate)) {
        SiteBook &book = books[row[0].toString()];
        const QString id = row[1].toString();
        // What goes into a slave is filed under its master, whose row covers the whole manifold. A
        // delivery into an unknown tank keeps its own number. A null in the last column counts as
        // final.
        const Tank *tank = book.tank(id);
        book.m_deliveries[tank && tank->type == Slave ? tank->primary : id].push_back(
            {instantOf(row, 2), instantOf(row, 3), volumeOf(row, 4), row.isNull(5) || row[5].toBool()});
    }

    readSales(run, books);
    return books;
}

void SiteBook::readSales(const Reconciliation &run, std::map<QString, SiteBook> &books) {
    const std::map<SiteHose, QString> hoses = readHoses(run.source);
    // The keys are views into the map of hoses, which must stay unchanged while this table is in
    // use. The pointers to the lists survive later insertions, as the nodes of a std::map don't
    // move.
    QHash<std::pair<QByteArrayView, QByteArrayView>, std::vector<Sale> *> salesOfHose;
    // Taking the address creates the list even if nothing was sold. hasPumps() relies on that to
    // tell a tank without sales from one without hoses.
    for (const auto &[hose, id] : hoses) {
        SiteBook &book = books[QString::fromUtf8(hose.first)];
        // A manifold sells through the hoses of its master only.
        if (const Tank *tank = book.tank(id); tank && tank->type != Slave)
            salesOfHose[hose] = &book.m_sales[id];
    }

    enum { SiteID, Pump, Date, Qty, ProdId, R410Trans };
    for (const Row &row : run.source.read("SELECT SiteID, Pump, Date, Qty, ProdId, R410Trans"
                                          " FROM Transactions"
                                          " WHERE Date BETWEEN ? AND ? AND NOT DontIncludeInRec"
                                          " ORDER BY Date",
                                          run.FromDate, run.ToDate)) {
        const QByteArrayView site = bytesOf(row, SiteID);
        QByteArrayView pump = bytesOf(row, Pump);
        std::vector<Sale> *sales = nullptr;
        // An R410 names no hoses: its "101" is pump 01, also at a site with a pump 10.
        if (pump.size() == 3 && pump.front() == '1' && row.number(R410Trans) != 0) {
            pump = pump.sliced(1);
            // "101" with product "04" is looked up as "01 04". If no tank has that product, the
            // next line falls back to "01", the first hose of the pump.
            sales = salesOfHose.value({site, pump.toByteArray() + ' ' + bytesOf(row, ProdId).toByteArray()});
        }
        if (!sales) sales = salesOfHose.value({site, pump});
        if (!sales) sales = &books[row[SiteID].toString()].m_sales[noTank];
        // One pass in the order of dates keeps each list sorted, whichever pump the sales come
        // from.
        sales->push_back({instantOf(row, Date), volumeOf(row, Qty)});
    }
    for (const Row &row : run.source.read("SELECT SiteID, Date, Qty FROM TransIncomplete"
                                          " WHERE Date BETWEEN ? AND ? AND NOT DontIncludeInRec"
                                          " ORDER BY Date",
                                          run.FromDate, run.ToDate))
        books[row[0].toString()].m_sales[incomplete].push_back({instantOf(row, 1), volumeOf(row, 2)});
}

// The pointer leads into m_tanks and holds until a tank is added, which happens only in readAll().
const SiteBook::Tank *SiteBook::tank(const QString &id) const {
    const auto found = std::ranges::find(m_tanks, id, &Tank::id);
    return found == m_tanks.end() ? nullptr : &*found;
}

SiteBook::Sales SiteBook::salesOfNoTank(Span span) const {
    return sum(noTank, span);
}

SiteBook::Sales SiteBook::incompleteSales(Span span) const {
    return sum(incomplete, span);
}

// A sale without a quantity is counted but adds no volume. These sums only feed remarks, so it
// need not stop the report as in MeteredSalesForTank().
SiteBook::Sales SiteBook::sum(const QString &sales, Span span) const {
    Sales sum;
    for (const Sale &sale : within(m_sales, sales, span)) {
        ++sum.count;
        sum.volume += sale.volume.value_or(0);
    }
    return sum;
}

Thousandths SiteBook::MeteredSalesForTank(const QString &tank, Span span) const {
    Thousandths sold = 0;
    for (const Sale &sale : within(m_sales, tank, span)) {
        if (!sale.volume) throwMissing("The quantity of a transaction from tank " + tank);
        sold += *sale.volume;
    }
    return sold;
}

// If the gauge saw 5000 arrive while 40 were sold, 5040 were delivered. A delivery belongs to the
// span in which it ends. Of the sales made meanwhile only those in the same span are added, also
// when the delivery began before the opening reading.
SiteBook::Delivered SiteBook::DeliveriesForTank(const QString &tank, Span span) const {
    Delivered delivered;
    const auto deliveries = within(m_deliveries, tank, span);
    for (const Delivery &delivery : deliveries) {
        if (!delivery.volume) throwMissing("The volume of a delivery into tank " + tank);
        if (!delivery.isFinal && !delivery.start) throwMissing("The start of a delivery into tank " + tank);
        delivered.volume += *delivery.volume;
    }
    for (const Sale &sale : within(m_sales, tank, span)) {
        const auto wasMeasuring = [&](const Delivery &delivery) {
            return !delivery.isFinal && delivery.start <= sale.at && sale.at <= delivery.at;
        };
        // A sale is added once, even if several deliveries were being measured at its time.
        if (std::none_of(deliveries.begin(), deliveries.end(), wasMeasuring)) continue;
        delivered.volume += sale.volume.value_or(0);
        delivered.withSales = true;
    }
    return delivered;
}

}  // namespace runner
