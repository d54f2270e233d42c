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
    bool awaitsRemoval = false;  // the account that has the number
};
/// The first thing that keeps an account from being saved over the stored one, which is empty for a new one.
std::optional<AccountFault> faultOfAccount(const Database &db, const AccountEntry &entry,
                                           const AccountEntry &stored, bool needsSystemNumber);
QString paddedSystemNumber(const QString &entry);

/// Gives a new account its record for the site controllers, from the defaults.
void addAccountCard(Database db, const QString &account, const SystemSettings &settings);
void markAccountModified(Database db, const QString &account);
/// Keeps its record for the controllers, its cards and its transactions, also the archived ones, with an
/// account that is renumbered.
void UpdateAllWithModifiedAccount(Workspace &workspace, Database db, const QString &number,
                                  const QString &before);
void AcctUpdateAssociatedCards(Database db, const QString &account);  // marks them as modified

bool NoAssociatedCards(const Database &db, const QString &account);
/// Its cards and its record for the controllers; its transactions outlive it.
void DelAllAssociatedCards(Database db, const QString &account);

/// An account is last used on the day of its newest transaction. False: it knew that day, or a later one.
bool transUpdateLastUseDate(Database db, const QString &account, QDate day);
void AcctUpdateNumberOfCards(Database db, const QString &account);

}  // namespace console
