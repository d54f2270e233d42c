#pragma once

#include "tankrec.h"

#include <map>
#include <optional>

namespace runner {

using Instant = qint64;      // the digits of date and time: 20260228235901
using Thousandths = qint64;  // of a volume, so that sums are exact

Instant instantOf(const Row &row, int field);

/// From one reading to the next. What happens exactly at a reading belongs to the span that it closes.
struct Span {
    Instant opening, closing;
};

/// What the books of one site say for the period of a reconciliation.
class SiteBook {
public:
    enum TankType { Standard, Primary, Secondary, Master, Slave, MasterPrimary, MasterSecondary, Blended };
    struct Tank {
        QString id, product;
        int type;
        QString primary, secondary;
        std::optional<double> primaryShare;
    };
    struct Delivered {
        Thousandths volume = 0;
        bool withSales = false;
    };
    struct Sales {
        int count = 0;
        Thousandths volume = 0;
    };

    /// By site. One pass through the transactions serves all sites.
    static std::map<QString, SiteBook> readAll(const Reconciliation &run);

    const std::vector<Tank> &tanks() const { return m_tanks; }
    const Tank *tank(const QString &id) const;  // none where the site has no such tank
    bool hasPumps(const QString &tank) const { return m_sales.contains(tank); }
    Thousandths MeteredSalesForTank(const QString &tank, Span span) const;
    Sales salesOfNoTank(Span span) const;
    Sales incompleteSales(Span span) const;
    /// Into all tanks of its manifold, with what was sold while the gauge measured a delivery, as the gauge
    /// saw that much less arrive.
    Delivered DeliveriesForTank(const QString &tank, Span span) const;

private:
    struct Sale {
        Instant at;
        std::optional<Thousandths> volume;
    };
    struct Delivery {
        Instant at, start;
        std::optional<Thousandths> volume;
        bool isFinal;  // corrected by the operator, or reconciled by the gauge
    };

    static void readSales(const Reconciliation &run, std::map<QString, SiteBook> &books);
    Sales sum(const QString &sales, Span span) const;

    std::vector<Tank> m_tanks;
    std::map<QString, std::vector<Sale>> m_sales;           // by tank, in the order of time
    std::map<QString, std::vector<Delivery>> m_deliveries;  // by tank, a slave's with its master's
};

std::optional<Thousandths> volumeOf(const Row &row, int field);
[[noreturn]] void throwMissing(const QString &what);

}  // namespace runner
