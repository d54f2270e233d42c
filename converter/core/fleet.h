#pragma once

#include "platform/database/database.h"

#include <unordered_map>

namespace converter {

/// The cards and accounts on file, as an import sees them: each is read once, and the uses that the
/// import finds stay here until save().
class Fleet {
public:
    struct Card {
        QString cardType;
        QString acctNum;
        QString shortName;
        QString odometer;
        Moment lastDate;
        Moment lastReading;  // of an operator or a stored fuelling, as far as needed
        double estMPG = 0;
        double mpgRange = 0;
        bool odometerChanged = false;
        bool lastDateChanged = false;
    };

    /// What a stored fuelling changes in its cards and its account.
    struct Use {
        QString card1, card2, account;
        Moment date;
        QString odometer;  // empty where the reading doesn't count
    };

    explicit Fleet(const Database &db) : m_db(db) {}

    const Card *card(const QString &number) { return find(number); }  // nullptr where there is none
    bool CardExists(const QString &number) { return find(number); }
    bool AccountExists(const QString &number) { return account(number); }

    /// The account that a fuelling belongs to; "?" where none is known.
    QString GetTransAcctNum(const QString &card1, const QString &card2, bool useAcctsOnSys,
                            const QString &qul2Acct);
    QString GetAcctNumByQul2Acct(const QString &qul2Acct);
    /// A driver's name such as "N:VISA" with a card that isn't on file.
    bool IsNetworkCardTrans(const QString &driverName, const QString &card1);

    void noteUse(const Use &use);
    void UpdateCardOdometer(const QString &odometer, const QString &card1, const QString &card2,
                            const Moment &date);
    void UpdateCardLastDate(const QString &number, const Moment &date);
    void UpdateAccountLastDate(const QString &number, const Moment &date);

    bool IsMPGReasonable(double mpg, const QString &card1, const QString &card2, bool checkEstimate);
    bool MPGWithinCardRange(double mpg, const QString &number);

    void save();  // writes the uses of cards and accounts

private:
    struct Account {
        Moment lastDate;
        bool lastDateChanged = false;
    };

    Card *find(const QString &number);
    Card *usedCard(const QString &card1, const QString &card2);
    Account *account(const QString &number);
    void learnReadingsSince(const Moment &date);

    Database m_db;
    const QDate m_today = QDate::currentDate();
    std::unordered_map<QString, Card> m_cards;
    std::unordered_map<QString, Account> m_accounts;
    std::unordered_map<QString, QString> m_qul2Accounts;
    std::optional<Moment> m_readingsKnownSince;
};

}  // namespace converter
