#pragma once

#include "fleet.h"
#include "platform/database/database.h"

/// The sample fleet in a data folder, step by step or all at once. Failures are Errors.
namespace sample {

/// Makes a data folder as a first start does, lets the programs of these settings use it, and gives the
/// path of its main database.
QString makeDataFolder(const QString &folder);

/// The options, and the sites with their equipment, people and the phone numbers that they answer on.
void writeSites(Database db, const Fleet &fleet);
void writeCards(Database db);  // with their accounts

/// Lets the fleet work on these days, and keeps what a poll on each of their nights would have brought,
/// with the odd ones: fuellings away from home, of strangers' bank cards and of a card that isn't on file.
void writeHistory(Database db, Fleet &fleet, QDate first, QDate last);

/// All of it, with three months of history. Today and the two days before it wait for a poll.
QString makeSampleFolder(const QString &folder, Fleet &fleet);

}  // namespace sample
