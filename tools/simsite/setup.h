#pragma once

#include <map>
#include <QDateTime>
#include <QStringList>
#include <vector>

namespace simsite {

struct Card {
    enum Type { Single, Driver, Vehicle };  // a driver fuels together with a vehicle

    QString number{};  // an R410 has the cards 0001 to 9999
    Type type = Single;
    QString name{};  // nine characters; an R410 keeps none
    int account = 0;
    QString pin{};
    int odometer = 0;  // an R410 keeps none
    bool valid = true;
    int productRestriction = 0, quantityRestriction = 0;
};

struct Account {
    int number = 0;  // an R410 has the accounts up to 250
    QString name{};
    QString address1{}, address2{};  // only an R410 keeps them
    bool valid = true;
};

struct Tank {
    int number = 1, product = 1;
    double capacity = 12000, volume = 9000;
};

struct Pump {
    int number = 1, tank = 1;
};

/// How a site is when it opens.
struct Setup {
    enum Model { R410, R7300 };

    Model model = R7300;
    int siteId = 1;  // an R410 has two digits for it
    /// In the order of a site's Password1 to Password3; an R410 has only the first. What is missing or
    /// empty isn't asked for.
    QStringList passwords{};
    QString securityCode{};  // of the gauge
    bool reconciles = true;  // the gauge knows adjusted deliveries

    std::vector<Card> cards{};
    std::vector<Account> accounts{};
    QByteArray cardFields = "abcdghijklmnqrstuvwxyz";  // those that an R7300 keeps, in its order
    std::vector<Tank> tanks = {{1, 1}, {2, 2}};
    std::vector<Pump> pumps = {{1, 1}, {2, 1}, {3, 2}, {4, 2}};
    std::map<int, int> prices = {{1, 3859}, {2, 3299}};  // of each product, in thousandths

    int capacity = 0;  // for fuellings; a full controller drops its oldest. 0: no limit
    int baud = 0;      // how fast it sends; 0: as fast as it can
    unsigned seed = 1;
};

struct Fuelling {
    QDateTime moment{};
    QString card1{}, card2{};
    int pump = 1;
    int quantity = 0;  // thousandths
    int odometer = 0;  // 0: none was entered

    // The site fills these in.
    int number = 0;  // counts from 1; the controller shows its last four digits
    int siteId = 0;  // as the controller called itself then
    int product = 0, price = 0, account = 0;
    QString accountName{}, driverName{}, vehicleName{};
};

struct Delivery {
    int tank = 1;
    QDateTime start{}, end{};
    double before = 0, after = 0;
};

/// How a site misbehaves. Records count from 1 in each list that a controller sends (an R7300's header is
/// the first), in each restore and card update that it takes; a gauge's answers count from 1 in each call.
struct Faults {
    int garble = 0;       // this record is damaged on the line,
    int garbleTimes = 1;  // so many times
    int stall = 0;        // at this record it falls silent, in mid-line, until the faults are set anew
    int hangUp = 0;       // at this record it ends the call, in mid-line
    QStringList refusedCards{};
    bool networkPending = false;  // nothing can be cleared: some have yet to reach their card network
};

}  // namespace simsite
