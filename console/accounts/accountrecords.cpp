#include "accountrecords.h"

namespace console {

bool transUpdateLastUseDate(Database db, const QString &account, QDate day) {
    return db.execute(
               "UPDATE Account SET LastDate = ?1 WHERE AcctNum = ?2 AND (LastDate IS NULL OR LastDate < ?1)",
               day, account) > 0;
}

void AcctUpdateNumberOfCards(Database db, const QString &account) {
    db.execute(
        "UPDATE Account SET NumberOfCards = (SELECT count(*) FROM Card WHERE AcctNum = ?1) WHERE AcctNum = "
        "?1",
        account);
}

}  // namespace console
