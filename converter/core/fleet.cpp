/*
 * Tells to whom a fuelling belongs and gathers what fuellings change in cards and accounts.
 * Lookups go through find() and account(), which keep each row that they found under its number in
 * lower case. The Update methods change these kept entries and mark them, and save() writes the
 * marked ones. Before an odometer reading is judged, learnReadingsSince() has to bring in the
 * stored fuellings from its date on, as readings arrive in no fixed order.
 */
#include "fleet.h"

#include "domain/archive.h"
#include "domain/odometercard.h"
#include "numbers.h"

#include <cmath>

namespace converter {

namespace {
Moment momentOf(const Value &value) {
    return {value.toDate(), value.toTime()};
}

/// Whether a last use, if any, lies before the moment.
bool isBefore(const Moment &lastUse, const Moment &moment) {
    // Fractions of a second are dropped, and a moment without a time counts as midnight.
    const auto second = [](const Moment &m) {
        return m.time.isValid() ? m.time.msecsSinceStartOfDay() / 1000 : 0;
    };
    // Without a last use, every moment is later. The dates decide unless they are equal; then the
    // seconds do, so 08:15:00 isn't before 08:15:00.500.
    if (!lastUse.date.isValid() || lastUse.date != moment.date)
        return !lastUse.date.isValid() || lastUse.date < moment.date;
    return second(lastUse) < second(moment);
}
}  // namespace

// A number that isn't on file is not remembered and is asked for again. The pointers stay valid
// while other cards are added, since std::unordered_map doesn't move its elements and nothing here
// erases them.
Fleet::Card *Fleet::find(const QString &number) {
    if (number.isEmpty()) return nullptr;
    const QString key = number.toLower();
    if (const auto known = m_cards.find(key); known != m_cards.end()) return &known->second;
    Rows rows = m_db.read(
        "SELECT CardType, AcctNum, ShortName, Odometer, LastDate, EstMPG, MPGRange"
        " FROM Card WHERE CardNumber = ? LIMIT 1",
        number);
    if (!rows.next()) return nullptr;
    const Row &row = rows.row();
    Card &card = m_cards[key];
    card.cardType = row[0].toString();
    card.acctNum = row[1].toString();
    card.shortName = row[2].toString().left(9);
    card.odometer = row[3].toString();
    card.lastDate = momentOf(row[4]);
    card.lastReading = momentOf(odometerTypedAt(m_db, number));
    // NAN stands for Null. It fails every range test in MPGWithinCardRange(), which then treats
    // the estimate as absent.
    card.estMPG = row.isNull(5) ? NAN : row[5].toDouble();
    card.mpgRange = row.isNull(6) ? NAN : row[6].toDouble();
    return &card;
}

Fleet::Account *Fleet::account(const QString &number) {
    if (number.isEmpty()) return nullptr;
    const QString key = number.toLower();
    if (const auto known = m_accounts.find(key); known != m_accounts.end()) return &known->second;
    Rows rows = m_db.read("SELECT LastDate FROM Account WHERE AcctNum = ? LIMIT 1", number);
    if (!rows.next()) return nullptr;
    Account &account = m_accounts[key];
    account.lastDate = momentOf(rows.row()[0]);
    return &account;
}

/// The card that the odometer entry belongs to, among those on file.
Fleet::Card *Fleet::usedCard(const QString &card1, const QString &card2) {
    // The result is nullptr where the chosen card isn't on file, even if the other one is, so
    // callers have to check it.
    Card *first = find(card1), *second = find(card2);
    const auto kind = [](const Card *card) {
        if (!card) return FuellingCard::None;
        return card->cardType == "V" ? FuellingCard::Vehicles : FuellingCard::Others;
    };
    return isOdometerOfFirstCard(kind(first), kind(second)) ? first : second;
}

QString Fleet::GetAcctNumByQul2Acct(const QString &qul2Acct) {
    const auto known = m_qul2Accounts.find(qul2Acct);
    if (known != m_qul2Accounts.end()) return known->second;
    Rows rows = m_db.read("SELECT AcctNum FROM Account WHERE Qul2Acct = ? LIMIT 1", qul2Acct);
    // The "?" isn't kept, so only accounts that were found are answered from memory.
    if (!rows.next()) return "?";
    return m_qul2Accounts[qul2Acct] = rows.row()[0].toString();
}

QString Fleet::GetTransAcctNum(const QString &card1, const QString &card2, bool useAcctsOnSys,
                               const QString &qul2Acct) {
    // An account given with the fuelling goes before those of the cards; blanks and "0000" count
    // as none given.
    if (useAcctsOnSys && !qul2Acct.trimmed().isEmpty() && qul2Acct != "0000")
        return GetAcctNumByQul2Acct(qul2Acct);
    const Card *second = find(card2);
    if (!second && !card2.isEmpty()) return "?";  // it may be entered with an account of its own
    // A second card without an account leaves the decision to the first card.
    if (second && !second->acctNum.isEmpty()) return second->acctNum;
    const Card *first = find(card1);
    return first ? first->acctNum : "?";
}

bool Fleet::IsNetworkCardTrans(const QString &driverName, const QString &card1) {
    // The name is tested first, so that the card is looked up only where the second character is a
    // colon.
    return driverName.mid(1, 1) == ":" && !find(card1);
}

void Fleet::noteUse(const Use &use) {
    UpdateCardOdometer(use.odometer, use.card1, use.card2, use.date);
    UpdateCardLastDate(use.card1, use.date);
    UpdateCardLastDate(use.card2, use.date);
    UpdateAccountLastDate(use.account, use.date);
}

void Fleet::UpdateCardOdometer(const QString &odometer, const QString &card1, const QString &card2,
                               const Moment &date) {
    if (digits(odometer) <= 0 && odometer.toDouble() == 0) return;  // the first is much faster
    // Without the stored readings from this date on, a fuelling that is imported late would
    // replace the odometer of a later one.
    learnReadingsSince(date);
    Card *card = usedCard(card1, card2);
    // A reading of the same second isn't before the last one, so it replaces it.
    if (!card || isBefore(date, card->lastReading)) return;
    card->odometer = odometer;
    card->odometerChanged = true;
    // The odometer of a future fuelling is taken too, but its date isn't, so the next reading can
    // still replace it.
    if (date.date <= m_today) card->lastReading = date;
}

/// Sites are polled in any order. A fuelling dated in the future, by a clock that is wrong, counts as no
/// later one, or its card would take no other reading until then.
void Fleet::learnReadingsSince(const Moment &date) {
    // Only the gap is read: with readings known since 10 March, a fuelling of 5 March reads those
    // from the 5th up to the 10th. A date that is already covered costs no query.
    if (m_readingsKnownSince && !isBefore(date, *m_readingsKnownSince)) return;
    // At first there is no upper limit but tomorrow, which min() in the query then picks.
    const Value until = m_readingsKnownSince ? Value(*m_readingsKnownSince) : Value("9999");
    m_readingsKnownSince = date;

    const auto learnFrom = [&](const Database &db) {
        // Zero, bad and specially marked readings don't count, or they would keep a good one out.
        for (const Row &row : db.read("SELECT Card1, Card2, Date FROM Transactions"
                                      " WHERE Date >= ? AND Date < min(?, ?) AND Odometer + 0 <> 0"
                                      " AND NOT BadOd AND ODReason IS NOT -1 ORDER BY Date",
                                      date, until, m_today.addDays(1)))
            if (Card *card = usedCard(row[0].toString(), row[1].toString());
                card && isBefore(card->lastReading, momentOf(row[2])))
                card->lastReading = momentOf(row[2]);
    };
    learnFrom(m_db);
    // The archive is opened only where it can reach up to this date.
    if (date.date > lastArchiveDate(m_db)) return;
    Workspace workspace;
    if (const auto archive = openArchive(workspace, m_db, Workspace::ReadOnly)) learnFrom(*archive);
}

void Fleet::UpdateCardLastDate(const QString &number, const Moment &date) {
    Card *card = find(number);
    // Only the day counts here, so a second use on the same day changes nothing.
    if (!card || !isBefore(card->lastDate, {date.date, {}})) return;
    card->lastDate = {date.date, {}};
    card->lastDateChanged = true;
}

void Fleet::UpdateAccountLastDate(const QString &number, const Moment &date) {
    Account *known = account(number);
    if (!known || !isBefore(known->lastDate, {date.date, {}})) return;
    known->lastDate = {date.date, {}};
    known->lastDateChanged = true;
}

bool Fleet::IsMPGReasonable(double mpg, const QString &card1, const QString &card2, bool checkEstimate) {
    // Written as a negation so that NAN fails too.
    if (!(mpg > 0)) return false;
    if (!checkEstimate) return true;
    const Card *card = usedCard(card1, card2);
    // A card has to be on file for the estimate to be checked; without one the answer is false.
    return card && MPGWithinCardRange(mpg, card == find(card1) ? card1 : card2);
}

bool Fleet::MPGWithinCardRange(double mpg, const QString &number) {
    const Card *card = find(number);
    // An estimate and a range of 0 together mean that there is nothing to check against.
    if (!card || card->estMPG + card->mpgRange == 0) return true;
    const double estimate = std::nearbyint(card->estMPG), range = std::nearbyint(card->mpgRange);
    const bool usable =
        estimate >= 0 && estimate <= 255 && range >= 0 && range <= 255;  // not where one is Null
    // With an estimate of 20 and a range of 5, 15 to 25 pass and 26 fails. An estimate of 300
    // isn't usable, so anything passes.
    return !usable || std::abs(estimate - mpg) <= range;
}

void Fleet::save() {
    const auto saveLastDate = [&](const char *table, const char *key, const QString &number, auto &used) {
        if (!used.lastDateChanged) return;
        // The condition keeps a later date that the table already holds.
        m_db.execute(
            QString("UPDATE %1 SET LastDate = ?1 WHERE %2 = ?2 AND (LastDate IS NULL OR LastDate < ?1)")
                .arg(table, key),
            used.lastDate, number);
        // Cleared once written, so that another save() writes only what has changed since.
        used.lastDateChanged = false;
    };
    for (auto &[number, card] : m_cards) {
        if (card.odometerChanged)
            m_db.execute("UPDATE Card SET Odometer = ? WHERE CardNumber = ?", card.odometer, number);
        card.odometerChanged = false;
        saveLastDate("Card", "CardNumber", number, card);
    }
    for (auto &[number, account] : m_accounts) saveLastDate("Account", "AcctNum", number, account);
}

}  // namespace converter
