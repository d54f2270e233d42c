#pragma once

#include "setup.h"

#include <memory>

namespace simsite {

/// A fuelling site that isn't there: a controller, its pumps, and a gauge on the tanks that they draw from.
/// It answers on threads of its own and needs no event loop; any thread may call it, and a program may
/// have many. The gauge has its own line, and is also behind an R7300's passthrough port.
class Site {
public:
    enum Device { Controller, Gauge };

    explicit Site(const Setup &setup = {});
    ~Site();

    // Its lines. Where the system refuses one, they throw std::system_error.
    /// Takes calls on a loopback port (0: a free one) and gives its phone number, as "127.0.0.1/4001".
    QString listen(Device device = Controller, int port = 0);
    /// Hangs on a pseudo-terminal and gives the path of the serial device.
    QString plugIn(Device device = Controller);

    /// Believable fuellings of the valid cards that it holds, spread over a time; none without such cards.
    /// A tank that runs low gets a delivery.
    std::vector<Fuelling> dispense(int count, const QDateTime &from, const QDateTime &to);
    std::vector<Fuelling> dispense(int count);    // from the last one until now, over a day at most
    Fuelling dispense(const Fuelling &fuelling);  // just this one, whatever its cards
    void deliver(int tank, double volume, const QDateTime &start);
    std::vector<Fuelling> collect();  // what a poll would bring, and confirm

    void setId(int siteId);  // for later fuellings
    void setPrice(int product, int thousandths);
    void setFaults(const Faults &faults);

    std::vector<Fuelling> dispensed() const;    // all there ever were
    std::vector<Fuelling> held() const;         // those in the controller's memory
    std::vector<Fuelling> unconfirmed() const;  // those of them that the next poll brings
    std::vector<Delivery> deliveries() const;
    std::vector<Card> cards() const;
    std::vector<Account> accounts() const;
    std::vector<Tank> tanks() const;
    std::map<int, int> prices() const;

private:
    struct Parts;
    std::unique_ptr<Parts> m_parts;
};

}  // namespace simsite
