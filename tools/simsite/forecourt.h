#pragma once

#include "line.h"
#include "setup.h"

#include <mutex>
#include <random>

namespace simsite {

/// What happens at a site, for its controller and its gauge to tell. Whoever touches it, or the
/// controller's memory, holds lock().
class Forecourt {
public:
    explicit Forecourt(const Setup &setup) : setup(setup), m_random(setup.seed) {}
    [[nodiscard]] std::unique_lock<std::recursive_mutex> lock() const { return std::unique_lock(m_mutex); }

    Setup setup;  // with the levels and prices of the moment
    Faults faults;
    std::vector<Fuelling> fuellings;
    qsizetype confirmed = 0;  // so many of them are listed no more,
    qsizetype erased = 0;     // and so many of those have left the controller's memory
    std::vector<Delivery> deliveries;

    std::vector<Fuelling> invent(int count, const QDateTime &from, const QDateTime &to,
                                 const std::vector<Card> &cards);
    Fuelling dispense(Fuelling fuelling, const std::vector<Card> &cards,
                      const std::vector<Account> &accounts);
    void deliver(int tank, double volume, const QDateTime &start);

    /// What the faults do to the record with this number on its way in or out; called without the lock.
    /// Before a stall or a hang-up the first half of an outgoing record is sent.
    QByteArray withFaults(Line &line, int number, QByteArray record, bool outgoing);

private:
    int between(int least, int most) { return least + int(m_random() % unsigned(most - least + 1)); }
    Tank &tank(int number);

    mutable std::recursive_mutex m_mutex;
    std::mt19937 m_random;
    std::map<QString, int> m_odometers;
};

QByteArray padded(qint64 number, int places);  // with zeros in front; of a longer one the last digits

}  // namespace simsite
