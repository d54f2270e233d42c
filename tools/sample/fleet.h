#pragma once

#include "roster.h"
#include "tools/simsite/site.h"

#include <deque>
#include <QRandomGenerator>

namespace sample {

/// A depot's simulated site, which takes calls from the start.
struct Station {
    Station(const Depot &depot, const simsite::Setup &setup);

    const Depot &depot;
    const QString id;  // "001"
    const simsite::Setup setup;
    simsite::Site site;
    const QString phone, gaugePhone;  // none of the gauge behind the R7300
};

/// The sample fleet at work: its vehicles drive, and fuel at its sites.
class Fleet {
public:
    explicit Fleet(quint32 seed = 1);

    std::deque<Station> stations;

    /// What happens after one moment, up to another: deliveries before dawn, fuellings by day.
    void work(const QDateTime &from, const QDateTime &to);
    void fuelOneNow();

    /// The vehicle has been driven since it was last filled up. No site has dispensed this yet.
    simsite::Fuelling fillUp(const Vehicle &vehicle, const QDateTime &moment);
    Station &stationOf(const Vehicle &vehicle) { return stations[vehicle.depot - 1]; }
    int between(int least, int most) { return m_random.bounded(least, most + 1); }

private:
    void takeDeliveries(const QDateTime &moment);
    void changePrices();

    QRandomGenerator m_random;
    std::map<const Vehicle *, int> m_driven;
};

QString padded(int number, int places);
QString pinOf(const QString &card);

}  // namespace sample
