#include "economymarks.h"

namespace console {

namespace {
constexpr int Calculated = 0, UnfitEconomy = 5, RunsBackwards = 6, NoFuel = -1;  // of the table ODReason

Value stored(const Recordset &transaction, const char *field) {
    return transaction.valueAt(transaction.position(), transaction.fieldIndex(field));
}

bool isChanged(Recordset &transaction, const char *field) {
    return transaction[field].toString() != stored(transaction, field).toString();
}
}  // namespace

void markForEconomy(Database db, Recordset &transaction) {
    const bool isNew = transaction.editMode() == Recordset::Adding;
    const auto counted = {"Date", "Card1", "Card2", "ProdId", "Qty", "Odometer"};
    const auto changed = [&](const char *field) { return isChanged(transaction, field); };
    if (!isNew && std::none_of(counted.begin(), counted.end(), changed)) return;
    if (!isNew) markNeighboursForEconomy(db, transaction);

    const Value reason = transaction["ODReason"];
    const bool isDoubted =
        !reason.isNull() && !QList{Calculated, UnfitEconomy, RunsBackwards, NoFuel}.contains(reason.toInt());
    const bool isFuel =
        db.value("SELECT 1 FROM Products WHERE ProdId = ? AND NOT AffectsMPG", transaction["ProdId"])
            .isNull();
    if (isFuel && isDoubted) return;  // that is mended among the bad odometers
    transaction["BadOd"] = false;
    transaction["ODReason"] = isFuel ? Value() : Value(NoFuel);
    transaction["MPG"] = nullptr;
    transaction["MilesTraveled"] = nullptr;
}

void markNeighboursForEconomy(Database db, const Recordset &transaction) {
    const char *card = stored(transaction, "Card2").isEmpty() ? "Card1" : "Card2";
    const QString makeDue = QString(
        "UPDATE Transactions SET BadOd = BadOd AND ODReason = 0, ODReason = NULL"
        " WHERE ODReason NOT NULL AND rowid = (SELECT rowid FROM Transactions"
        " WHERE %1 = ?1 AND Date %2 ?2 AND ifnull(ODReason, 0) IN (0, 5, 6) ORDER BY Date %3 LIMIT 1)");
    const Value number = stored(transaction, card), date = stored(transaction, "Date");
    db.execute(makeDue.arg(card, ">", "ASC"), number, date);
    // One at the same reading has handed its distance to this one.
    db.execute(makeDue.arg(card, "<", "DESC") + " AND Odometer = ?3", number, date,
               stored(transaction, "Odometer"));
}

}  // namespace console
