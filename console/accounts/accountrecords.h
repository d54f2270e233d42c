#pragma once

#include "platform/database/database.h"

#include <optional>

struct SystemSettings;

namespace console {

/// The rules for accounts, and what goes with one in the database. Callers put the transaction around
/// what belongs together.

struct AccountEntry {
    QString number, name;
    QString systemNumber = {};  // by which the site controllers know it
};

struct AccountFault {
    enum Kind { NoNumber, NumberTaken, NoName, NoSystemNumber, SystemNumberRefused, SystemNumberTaken };
    Kind kind;
    QString message;
    bool awaitsRemoval = false;  // a deleted account has the number, and still has its cards
};
/// The first thing that keeps an account from being saved over the stored one, which is empty for a new one.
std::optional<AccountFault> faultOfAccount(const Database &db, const AccountEntry &entry,
                                           const AccountEntry &stored, bool needsSystemNumber);
/// How many transactions are billed to a number, whether or not it has an account. Archived ones count too,
/// except where they are from the number `before`, whose renumbering has failed halfway.
qint64 transactionsOf(const Database &db, const QString &account, const QString &before = {});
QString paddedSystemNumber(const QString &entry);

/// Gives a new account its record for the site controllers, from the defaults.
void addAccountCard(Database db, const QString &account, const SystemSettings &settings);
void markAccountModified(Database db, const QString &account);
/// Bills to an account what was billed to the number `before`, also the archived transactions.
void billTransactions(Workspace &workspace, Database db, const QString &account, const QString &before);
/// Keeps its record for the controllers, its cards and its transactions, also the archived ones, with an
/// account that is renumbered.
void UpdateAllWithModifiedAccount(Workspace &workspace, Database db, const QString &number,
                                  const QString &before);
void AcctUpdateAssociatedCards(Database db, const QString &account);  // marks them as modified

bool NoAssociatedCards(const Database &db, const QString &account);
/// Deletes an account's cards and its record for the controllers; its transactions stay.
void DelAllAssociatedCards(Database db, const QString &account);

/// Sets an account's day of last use for a new transaction. False: it has that day already, or a later one.
bool transUpdateLastUseDate(Database db, const QString &account, QDate day);
void AcctUpdateNumberOfCards(Database db, const QString &account);

}  // namespace console
