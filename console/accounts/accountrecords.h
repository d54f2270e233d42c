#pragma once

#include "platform/database/database.h"

namespace console {

/// What goes with an account in the database. Callers put the transaction around what belongs together.

/// An account is last used on the day of its newest transaction. False: it knew that day, or a later one.
bool transUpdateLastUseDate(Database db, const QString &account, QDate day);
void AcctUpdateNumberOfCards(Database db, const QString &account);

}  // namespace console
