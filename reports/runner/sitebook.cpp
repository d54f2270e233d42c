#include "sitebook.h"

#include <algorithm>
#include <cmath>
#include <QHash>
#include <span>

namespace runner {

namespace {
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
}  // namespace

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

std::optional<Thousandths> volumeOf(const Row &row, int field) {
    if (row.isNull(field)) return {};
    return std::llround(row.number(field) * 1000);
}

void throwMissing(const QString &what) {
    throw Error(ErrorNumber::ValueRequired, what + " is missing.");
}

SiteBook::SiteBook(const Reconciliation &run, const QString &site) {
    for (const Row &row : run.source.read("SELECT TankID, ProdID, Ttype, PrimaryTankId, SecondaryTankId,"
                                          " PrimBlendPercentage FROM SiteTanks WHERE SiteID = ? ORDER BY 1",
                                          site))
        m_tanks.push_back({row[0].toString(), row[1].toString(), row[2].toInt(), row[3].toString(),
                           row[4].toString(), row.isNull(5) ? std::nullopt : std::optional(row.number(5))});

    for (const Row &row : run.source.read(
             "SELECT TankID, DeliveryDate, StartTime, iif(?, DeliveredNet, Delivered), ChangedOrRecGauge"
             " FROM SiteTankDeliveries WHERE SiteID = ? AND DeliveryDate BETWEEN ? AND ? ORDER BY 1, 2",
             run.UseNet, site, run.FromDate, run.ToDate))
        m_deliveries[row[0].toString()].push_back(
            {instantOf(row, 1), instantOf(row, 2), volumeOf(row, 3), row.isNull(4) || row[4].toBool()});

    readSales(run, site);
}

/// The tank behind each text that a transaction can have for its pump: "023" for hose 3 of pump 02. The
/// import stores a pump without hose as "102"; that is its first hose, unless pump 10 has a hose 2.
std::map<QByteArray, QString> SiteBook::readHoses(const Database &db, const QString &site) {
    std::map<QByteArray, QString> hoses;
    for (const Row &row : db.read("SELECT Pump, Hose1, Hose2, Hose3, Hose4, Hose5, Hose6, Hose7, Hose8"
                                  " FROM SitePumps WHERE SiteID = ?",
                                  site)) {
        const QByteArray pump = row[0].toString().toUtf8();
        for (int hose = 1; hose <= 8; ++hose)
            if (!row[hose].isEmpty())
                hoses[pump.rightJustified(2) + QByteArray::number(hose)] = row[hose].toString();
        if (!row[1].isEmpty()) hoses.try_emplace('1' + pump, row[1].toString());
    }
    return hoses;
}

void SiteBook::readSales(const Reconciliation &run, const QString &site) {
    const std::map<QByteArray, QString> hoses = readHoses(run.source, site);
    QHash<QByteArrayView, std::vector<Sale> *> salesOfHose;
    for (const auto &[hose, tank] : hoses) salesOfHose[hose] = &m_sales[tank];

    for (const Row &row : run.source.read("SELECT Pump, Date, Qty FROM Transactions WHERE SiteID = ?"
                                          " AND Date BETWEEN ? AND ? AND NOT DontIncludeInRec ORDER BY Date",
                                          site, run.FromDate, run.ToDate)) {
        const QUtf8StringView hose = row.text(0);
        if (auto *sales = salesOfHose.value(QByteArrayView(hose.data(), hose.size())))
            sales->push_back({instantOf(row, 1), volumeOf(row, 2)});
    }
}

Thousandths SiteBook::MeteredSalesForTank(const QString &tank, Span span) const {
    Thousandths sold = 0;
    for (const Sale &sale : within(m_sales, tank, span)) {
        if (!sale.volume) throwMissing("The quantity of a transaction from tank " + tank);
        sold += *sale.volume;
    }
    return sold;
}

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
        if (std::none_of(deliveries.begin(), deliveries.end(), wasMeasuring)) continue;
        delivered.volume += sale.volume.value_or(0);
        delivered.withSales = true;
    }
    return delivered;
}

}  // namespace runner
