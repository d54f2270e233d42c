/*
 * Copies the CardDefaults row of a type into a record, matching fields by name, and recounts the
 * cards of accounts in one statement.
 */
#include "carddefaults.h"

namespace converter {

bool ApplyCardDefaults(Recordset &target, const Database &db, const QString &cardType) {
    static const QStringList kept = {"CardNumber", "CardType", "SecondLanguage"};
    // Only the first letter counts: "Vx" takes the defaults of "V".
    Rows rows = db.read("SELECT * FROM CardDefaults WHERE CardType = ? LIMIT 1", cardType.left(1));
    if (!rows.next()) return false;
    const Row &defaults = rows.row();
    for (int i = 0; i < defaults.size(); ++i) {
        const QString name = defaults.name(i);
        const int field = target.fieldIndex(name == "Reasonability" ? "ReasonCode" : name);
        if (field < 0 || kept.contains(name)) continue;
        try {
            // Caught inside the loop, so that one refused default doesn't cost the fields after
            // it.
            target.setValue(field, defaults[i]);
        } catch (const Error &) {
        }
    }
    return true;
}

void UpdateAccountCardCounts(Database &db) {
    db.execute(
        "UPDATE Account"
        " SET NumberOfCards = (SELECT count(*) FROM Card WHERE Card.AcctNum = Account.AcctNum)");
}

}  // namespace converter
