#pragma once

#include "platform/database/recordset.h"

namespace converter {

/// Gives a card or account card that is being added the defaults of its type. Fields that it lacks or
/// that refuse their default are passed over. False: the type has no defaults.
bool ApplyCardDefaults(Recordset &target, const Database &db, const QString &cardType);

/// Counts the cards of every account anew.
void UpdateAccountCardCounts(Database &db);

}  // namespace converter
