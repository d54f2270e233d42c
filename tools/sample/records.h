#pragma once

#include "fleet.h"
#include "platform/database/database.h"

/// The sample fleet in a data folder. It has only what the console's windows can set, and takes the defaults
/// from the console's own code; the R7300 site is the exception. Failures are Errors.
namespace sample {

/// The sites with their equipment, people and the phone numbers that they answer on.
void writeSites(Database db, const Fleet &fleet);
void writeCards(Database db);  // with their accounts

/// Lets the fleet work on these days, and keeps what a poll on each of their nights would have brought,
/// with the odd ones: fuellings away from home, of strangers' bank cards and of a card that isn't on file.
void writeHistory(Database db, Fleet &fleet, QDate first, QDate last);

/// A new data folder with all of it and three months of history; gives the path of its main database. Today
/// and the two days before it wait for a poll.
QString makeSampleFolder(const QString &folder, Fleet &fleet);

}  // namespace sample
