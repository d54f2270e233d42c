/*
 * Checks and normalises what is typed for a transaction, takes names and account from its cards,
 * and handles its number and marks for storing. Typed amounts pass through numberIn(), which
 * throws an Error with the message, and come back as text with fixed decimals. refusal() instead
 * returns the first field at fault with its message. Card lookups write straight into
 * TransactionCards, so their order decides whose account remains.
 */
#include "transactionentry.h"

#include "console/sites/siterecords.h"
#include "domain/archive.h"
#include "texts/console/cards.h"
#include "texts/console/transactions.h"

#include <algorithm>
#include <cmath>
#include <QRegularExpression>

namespace console {

// ---- Numbers ----

namespace {
[[noreturn]] void refuse(TextEntry message) {
    throw Error(message.number, text(message));
}

double numberIn(const QString &typed, TextEntry whenEmpty) {
    // Digits with at most one point are admitted, so signs, exponents and thousands separators are
    // refused: 12, 12. and .5 pass, -1 and 1e3 don't.
    static const QRegularExpression decimal(R"(^\s*([0-9]+\.?[0-9]*|\.[0-9]+)\s*$)");
    if (typed.isEmpty()) refuse(whenEmpty);
    if (!typed.contains(decimal)) refuse(Text::InvalidFieldFormat);
    return typed.toDouble();
}

/// A half goes away from zero.
qint64 divided(qint64 number, qint64 by) {
    // Integer division truncates towards zero, so half the divisor is added with the number's
    // sign: 15 by 10 gives 20 / 10 = 2, and -15 gives -2.
    return (number + (number < 0 ? -by : by) / 2) / by;
}

/// Rounded as the decimals were typed, not as the nearest double has them.
QString amountIn(const QString &typed, double most, TextEntry whenEmpty, TextEntry whenTooLarge) {
    const double amount = numberIn(typed, whenEmpty);
    if (amount > most) refuse(whenTooLarge);
    // As a double, 1.0005 lies slightly too low. Rounding it to 1000500000 billionths restores the
    // typed half, and dividing by a million then gives 1001, hence 1.001.
    return QString::number(double(divided(std::llround(amount * 1e9), 1'000'000)) / 1000, 'f', 3);
}
}  // namespace

QString enteredPrice(const QString &typed) {
    return amountIn(typed, 9999.999, Text::UnitPriceRequired, Text::UnitPriceTooHigh);
}

QString enteredQuantity(const QString &typed) {
    return amountIn(typed, 999999.999, Text::QuantityRequired, Text::QuantityTooHigh);
}

QString enteredProduct(const QString &typed) {
    const double product = numberIn(typed, Text::ProductIdRequired);
    // The number is rounded for this test, so 0.4 counts as no product while 0.5 becomes 01.
    if (std::lround(product) == 0) refuse(Text::ProductIdRequired);
    if (product > 32) refuse(Text::ProductTooHigh);
    return QString::number(std::lround(product)).rightJustified(2, '0');
}

/// Both factors and their product keep four decimals before the total is rounded to two.
QString totalOf(const QString &quantity, const QString &price) {
    bool isQuantity = false, isPrice = false;
    const double one = quantity.toDouble(&isQuantity), other = price.toDouble(&isPrice);
    // With each factor scaled by 10'000, the integer product is 1e8 times the real one; the limit
    // of 5e10 keeps it below 5e18, within 64 bits. NaN fails these comparisons too and is refused.
    const bool fits = std::abs(one) < 1e10 && std::abs(other) < 1e10 && std::abs(one * other) < 5e10;
    if (!isQuantity || !isPrice || !fits) refuse(Text::InvalidFieldFormat);
    // For 1.005 times 1 this is 10050 * 10000 / 10000 = 10050, which the next line rounds to 101
    // hundredths, or 1.01.
    const qint64 product = divided(std::llround(one * 10'000) * std::llround(other * 10'000), 10'000);
    return QString::number(double(divided(product, 100)) / 100, 'f', 2);
}

// ---- What must be there ----

bool needsPump(const QString &siteId) {
    return siteId != ReservedSite;
}

// The checks run in order and the first failure is the one reported. Incomplete stops after the
// number, and BadOdometers lets the first card be absent.
std::optional<TransactionEntry::Refusal> TransactionEntry::refusal(TransactionMode mode) const {
    using Entry = TransactionEntry;
    if (number.isEmpty()) return {{&Entry::number, Text::EnterTransactionNumber}};
    if (mode == TransactionMode::Incomplete) return {};
    if (card1.isEmpty() && mode != TransactionMode::BadOdometers)
        return {{&Entry::card1, Text::CardNumberRequired}};
    if (pump.isEmpty() && needsPump(siteId)) return {{&Entry::pump, Text::PumpRequired}};
    if (product.isEmpty()) return {{&Entry::product, Text::ProductIdRequired}};
    if (price.isEmpty()) return {{&Entry::price, Text::UnitPriceMissing}};
    if (quantity.isEmpty()) return {{&Entry::quantity, Text::QuantityMissing}};
    if (quantity.toDouble() == 0) return {{&Entry::quantity, Text::QuantityZero}};
    return {};
}

// ---- Cards ----

namespace {
struct CardFacts {
    bool isOnFile = false;
    bool isDrivers = false;
    bool hasAccount = false;
};

/// Takes over the card's name and its account. A first card without an account clears the account.
CardFacts transAssignTheAcct(const Database &db, TransactionCards &cards, bool isFirst) {
    CardFacts facts;
    for (const Row &card : db.read("SELECT CardType, Card.ShortName, Card.AcctNum, Account.ShortName"
                                   " FROM Card LEFT JOIN Account USING (AcctNum) WHERE CardNumber = ?",
                                   isFirst ? cards.card1 : cards.card2)) {
        facts = {true, card[0] == "D", !card[2].isEmpty()};
        if (isFirst)
            cards.driverName = card[1].toString();
        else
            cards.vehicleName = card[1].toString();
        if (!facts.hasAccount) continue;
        cards.account = card[2].toString();
        cards.accountName = card[3].toString();
    }
    if (isFirst && !facts.hasAccount) cards.account = cards.accountName = {};
    return facts;
}
}  // namespace

void TransactionCards::firstChosen(const Database &db, TransactionMode mode) {
    const TransactionCards before = *this;
    // The first card is looked up before the second, so an account on the second replaces the
    // first one's. A second card is kept only beside a driver's card.
    takesSecondCard = transAssignTheAcct(db, *this, true).isDrivers;
    if (!takesSecondCard) card2 = vehicleName = {};
    const bool isUnknown = !transAssignTheAcct(db, *this, false).isOnFile && !card2.isEmpty();
    if (!isUnknown || mode != TransactionMode::Incomplete) return;
    account = before.account;  // until the vehicle's card is entered, maybe with an account of its own
    accountName = before.accountName;
}

void TransactionCards::secondChosen(const Database &db) {
    if (card2.isEmpty()) vehicleName.clear();
    // An earlier second card may have replaced the account, so if the new one has none, the first
    // card is looked up again to bring its own back.
    if (!transAssignTheAcct(db, *this, false).hasAccount) transAssignTheAcct(db, *this, true);
}

// ---- Storing ----

/// Only where the day was archived.
static std::optional<Database> archiveOf(Workspace &workspace, const Database &db, QDate day) {
    if (!day.isValid() || day > lastArchiveDate(db)) return {};
    return openArchive(workspace, db, Workspace::ReadOnly);
}

// Takes the highest number of the day from live and archived rows, compared as integers after the
// M: M009 is followed by M010 and M999 by M1000. A day without any starts at M001.
QString nextManualNumber(const Database &db, const QString &siteId, QDate day) {
    const auto lastIn = [&](const Database &file) {
        return file
            .value(
                "SELECT max(CAST(substr(TransNum, 2) AS INTEGER)) FROM Transactions"
                " WHERE SiteID = ? AND Date >= ? AND Date < ? AND TransNum LIKE 'M%'",
                siteId, day, day.addDays(1))
            .toLongLong();
    };
    Workspace reading;
    const std::optional<Database> archive = archiveOf(reading, db, day);
    return 'M' +
           QString::number(std::max(lastIn(db), archive ? lastIn(*archive) : 0) + 1).rightJustified(3, '0');
}

bool isInArchive(const Database &db, Recordset &transaction) {
    const Value date = transaction["Date"];
    Workspace reading;
    const std::optional<Database> archive = archiveOf(reading, db, date.toDate());
    return archive &&
           !archive
                ->value("SELECT 1 FROM Transactions WHERE SiteID = ? AND Date = ? AND TransNum = ?",
                        transaction["SiteID"], date, transaction["TransNum"])
                .isNull();
}

void markAsEntered(Recordset &transaction, TransactionMode mode) {
    if (transaction.editMode() == Recordset::Adding) {
        transaction["ManualEntry"] = true;
    } else if (mode == TransactionMode::BadOdometers) {
        transaction["BadOD"] = false;
        transaction["OdomMod"] = true;
        // Null makes the corrected fuelling due for the economy calculation again.
        transaction["ODReason"] = nullptr;
    } else {
        transaction["ManualFix"] = true;
    }
}

}  // namespace console
