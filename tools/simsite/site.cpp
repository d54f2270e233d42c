/*
 * Runs a simulated site by keeping one shared forecourt state that both the caller's methods and
 * the line-answering sockets work on. Each public method takes the forecourt's lock before it
 * reads or changes that state, and the getters return copies, so a result stays as it was while
 * the site goes on. Several methods call others that lock again on the same thread, so the lock
 * has to be recursive.
 */
#include "site.h"

#include "controller.h"
#include "gauge.h"

#include <list>

namespace simsite {

// Members are built in this order: the controller is made from the forecourt, so the forecourt
// must come before it.
struct Site::Parts {
    Forecourt forecourt;
    std::unique_ptr<simsite::Controller> controller;
    // A list keeps its elements in place, so a reference from addSocket stays good when more are
    // added.
    std::list<Socket> sockets;  // last, so that their threads end first

    explicit Parts(const Setup &setup)
        : forecourt(setup),
          controller(setup.model == Setup::R410 ? makeR410(forecourt) : makeR7300(forecourt)) {}

    Socket &addSocket(Device device) {
        // The callback keeps a pointer to these Parts, so they must not move; Site holds them
        // through a unique_ptr.
        return sockets.emplace_back(forecourt.setup.baud, [this, device](Line &line) {
            if (device == Gauge)
                answerAsGauge(forecourt, line);
            else
                controller->answer(line);
        });
    }
};

Site::Site(const Setup &setup) : m_parts(std::make_unique<Parts>(setup)) {}
// Defined here because the header only declares Parts, and unique_ptr needs the whole type to
// delete it.
Site::~Site() = default;

QString Site::listen(Device device, int port) {
    const auto lock = m_parts->forecourt.lock();
    return QStringLiteral("127.0.0.1/%1").arg(m_parts->addSocket(device).listen(port));
}

QString Site::plugIn(Device device) {
    const auto lock = m_parts->forecourt.lock();
    return m_parts->addSocket(device).plugIn();
}

std::vector<Fuelling> Site::dispense(int count, const QDateTime &from, const QDateTime &to) {
    const auto lock = m_parts->forecourt.lock();
    const std::vector<Card> cards = this->cards();
    const std::vector<Account> accounts = this->accounts();
    std::vector<Fuelling> fuellings = m_parts->forecourt.invent(count, from, to, cards);
    // Each invented fuelling is replaced by what the forecourt returns for it.
    for (Fuelling &fuelling : fuellings) fuelling = m_parts->forecourt.dispense(fuelling, cards, accounts);
    return fuellings;
}

std::vector<Fuelling> Site::dispense(int count) {
    Forecourt &forecourt = m_parts->forecourt;
    const auto lock = forecourt.lock();
    const QDateTime to = QDateTime::currentDateTime();
    QDateTime from = to.addDays(-1);
    // With a last fuelling two hours ago, the span starts there; with one three days ago, it
    // starts a day ago; with one later than now, it is empty.
    if (!forecourt.fuellings.empty()) from = std::clamp(forecourt.fuellings.back().moment, from, to);
    return dispense(count, from, to);
}

Fuelling Site::dispense(const Fuelling &fuelling) {
    const auto lock = m_parts->forecourt.lock();
    return m_parts->forecourt.dispense(fuelling, cards(), accounts());
}

void Site::deliver(int tank, double volume, const QDateTime &start) {
    const auto lock = m_parts->forecourt.lock();
    m_parts->forecourt.deliver(tank, volume, start);
}

std::vector<Fuelling> Site::collect() {
    const auto lock = m_parts->forecourt.lock();
    // Reading and confirming share one lock, so no fuelling can slip in between and be confirmed
    // without being returned. With 10 fuellings and 7 confirmed, this returns 3 and leaves 10
    // confirmed.
    const std::vector<Fuelling> fuellings = unconfirmed();
    m_parts->forecourt.confirmed += std::ssize(fuellings);
    return fuellings;
}

void Site::setId(int siteId) {
    const auto lock = m_parts->forecourt.lock();
    m_parts->forecourt.setup.siteId = siteId;
}

void Site::setPrice(int product, int thousandths) {
    const auto lock = m_parts->forecourt.lock();
    // A product without a price yet is added.
    m_parts->forecourt.setup.prices[product] = thousandths;
}

void Site::setFaults(const Faults &faults) {
    const auto lock = m_parts->forecourt.lock();
    // Replaces the whole set, so a default Faults ends them all.
    m_parts->forecourt.faults = faults;
}

std::vector<Fuelling> Site::dispensed() const {
    const auto lock = m_parts->forecourt.lock();
    return m_parts->forecourt.fuellings;
}

std::vector<Fuelling> Site::held() const {
    const Forecourt &forecourt = m_parts->forecourt;
    const auto lock = forecourt.lock();
    // The count of erased ones is an offset from the oldest: with 10 fuellings and 4 erased, the
    // last 6 are returned. It must not exceed the size.
    return {forecourt.fuellings.begin() + forecourt.erased, forecourt.fuellings.end()};
}

std::vector<Fuelling> Site::unconfirmed() const {
    const Forecourt &forecourt = m_parts->forecourt;
    const auto lock = forecourt.lock();
    return {forecourt.fuellings.begin() + forecourt.confirmed, forecourt.fuellings.end()};
}

std::vector<Delivery> Site::deliveries() const {
    const auto lock = m_parts->forecourt.lock();
    return m_parts->forecourt.deliveries;
}

std::vector<Card> Site::cards() const {
    const auto lock = m_parts->forecourt.lock();
    // Asks the controller, not the setup's list.
    return m_parts->controller->cards();
}

std::vector<Account> Site::accounts() const {
    const auto lock = m_parts->forecourt.lock();
    return m_parts->controller->accounts();
}

std::vector<Tank> Site::tanks() const {
    const auto lock = m_parts->forecourt.lock();
    return m_parts->forecourt.setup.tanks;
}

std::map<int, int> Site::prices() const {
    const auto lock = m_parts->forecourt.lock();
    return m_parts->forecourt.setup.prices;
}

}  // namespace simsite
