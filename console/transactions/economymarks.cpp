/*
 * Decides which fuellings must have their economy calculated again when a transaction is added,
 * changed or removed; setting ODReason to Null is the signal. For an existing row,
 * markForEconomy() compares the open edit with the stored values and marks the old neighbours by
 * those before it sets the row's own marks. Neighbours are found through the card that the
 * odometer belongs to.
 */
#include "economymarks.h"

#include "domain/economyreason.h"
#include "domain/odometercard.h"

namespace console {

namespace {
using namespace EconomyReason;

Value stored(const Recordset &transaction, const char *field) {
    return transaction.valueAt(transaction.position(), transaction.fieldIndex(field));
}

bool isChanged(Recordset &transaction, const char *field) {
    return transaction[field].toString() != stored(transaction, field).toString();
}

Value odometerCard(const Database &db, const Value &first, const Value &second) {
    const auto kind = [&](const Value &card) {
        if (card.isEmpty()) return FuellingCard::None;
        const Value isVehicles = db.value("SELECT CardType = 'V' FROM Card WHERE CardNumber = ?", card);
        // A card that isn't on file yields Null and so counts among the others.
        return isVehicles.toBool() ? FuellingCard::Vehicles : FuellingCard::Others;
    };
    return isOdometerOfFirstCard(kind(first), kind(second)) ? first : second;
}

enum Side { Earlier, Later };

/// The statement for the fuelling of card ?1 that is nearest to fuelling ?4 of site ?3 at date ?2, on one
/// side of it or at the same date.
QString makeDue(Side side) {
    // SQLite computes both assignments from the old row, so BadOd survives only where ODReason was
    // 0. The subquery also accepts rows that are Null already: if the nearest is one, the outer
    // condition fails and nothing changes, instead of a farther row being marked.
    return QString(
               "UPDATE Transactions SET BadOd = BadOd AND ODReason = 0, ODReason = NULL"
               " WHERE ODReason NOT NULL AND rowid = (SELECT rowid FROM Transactions"
               " WHERE (Card1 = ?1 OR Card2 = ?1) AND ifnull(ODReason, 0) IN (0, 5, 6)"
               " AND NOT (Date = ?2 AND SiteID = ?3 AND TransNum = ?4) AND %1 LIMIT 1)")
        .arg(side == Later ? "Date >= ?2 ORDER BY Date" : "Date <= ?2 AND Odometer <> '' ORDER BY Date DESC");
}
}  // namespace

void markForEconomy(Database db, Recordset &transaction) {
    const bool isNew = transaction.editMode() == Recordset::Adding;
    const auto counted = {"Date", "Card1", "Card2", "ProdId", "Qty", "Odometer"};
    const auto changed = [&](const char *field) { return isChanged(transaction, field); };
    if (!isNew && std::none_of(counted.begin(), counted.end(), changed)) return;
    if (!isNew) markNeighboursForEconomy(db, transaction);

    const Value reason = transaction["ODReason"];
    const bool isDoubted = !reason.isNull() &&
                           !QList{Calculated, UnfitEconomy, RunsBackwards, NoFuel}.contains(reason.toInt()) &&
                           !changed("Odometer");
    // Only a row found with AffectsMPG off rules a product out, so one that is missing from
    // Products counts as fuel.
    const bool isFuel =
        db.value("SELECT 1 FROM Products WHERE ProdId = ? AND NOT AffectsMPG", transaction["ProdId"])
            .isNull();
    // The row keeps its ODReason here and isn't due itself, so the next fuelling has to be marked
    // explicitly, by the new card and date.
    if (isFuel && isDoubted) {  // that is mended among the bad odometers; its fuel counts for the next one
        db.execute(makeDue(Later), odometerCard(db, transaction["Card1"], transaction["Card2"]),
                   transaction["Date"], transaction["SiteID"], transaction["TransNum"]);
        return;
    }
    transaction["BadOd"] = false;
    transaction["ODReason"] = isFuel ? Value() : Value(NoFuel);
    transaction["MPG"] = nullptr;
    transaction["MilesTraveled"] = nullptr;
}

// The odometer condition lands outside the subquery: the nearest earlier fuelling is chosen first
// and then tested, not passed over for an equal one farther back. Adding 0 makes it a comparison
// of numbers.
void markNeighboursForEconomy(Database db, const Recordset &transaction) {
    const Value card = odometerCard(db, stored(transaction, "Card1"), stored(transaction, "Card2"));
    const Value date = stored(transaction, "Date"), site = stored(transaction, "SiteID"),
                number = stored(transaction, "TransNum");
    db.execute(makeDue(Later), card, date, site, number);
    // An earlier fuelling at the same odometer reading has passed its distance on to this one.
    db.execute(makeDue(Earlier) + " AND Odometer + 0 = ?5 + 0", card, date, site, number,
               stored(transaction, "Odometer"));
}

}  // namespace console
