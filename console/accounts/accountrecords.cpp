#include "accountrecords.h"

#include "console/shell/renumberarchived.h"
#include "domain/archive.h"
#include "domain/systemsettings.h"
#include "platform/database/schema.h"
#include "texts/console/accounts.h"

#include <cmath>
#include <QUuid>

namespace console {

static bool differs(const QString &a, const QString &b) {
    return a.compare(b, Qt::CaseInsensitive) != 0;
}

static std::optional<AccountFault> IsItExisted(const Database &db, AccountFault::Kind kind,
                                               const QString &number) {
    constexpr int cardsKept = 2;  // as `DelType`
    const bool isOwn = kind == AccountFault::NumberTaken;
    const QString field = isOwn ? "AcctNum" : "Qul2Acct";
    for (const Row &row : db.read("SELECT Deleted, DelType FROM Account WHERE " + field + " = ?", number)) {
        if (row[0].toBool())
            return AccountFault{kind, text(Text::AccountWasDeleted), row[1].toInt() == cardsKept};
        return AccountFault{kind, text(isOwn ? Text::AccountNumberInUse : Text::SystemAccountInUse)};
    }
    return {};
}

std::optional<AccountFault> faultOfAccount(const Database &db, const AccountEntry &entry,
                                           const AccountEntry &stored, bool needsSystemNumber) {
    using enum AccountFault::Kind;
    if (entry.number.isEmpty()) return AccountFault{NoNumber, text(Text::AccountNumberRequired)};
    if (differs(entry.number, stored.number)) {
        if (const auto fault = IsItExisted(db, NumberTaken, entry.number)) return fault;
        const qint64 others = stored.number.isEmpty() ? 0 : transactionsOf(db, entry.number, stored.number);
        const QString message = text(Text::TransactionsOfOtherAccount).arg(entry.number).arg(others);
        if (others > 0) return AccountFault{NumberTaken, message};
    }
    if (entry.name.isEmpty()) return AccountFault{NoName, text(Text::AccountNameRequired)};

    if (!needsSystemNumber) return {};
    if (entry.systemNumber.isEmpty()) return AccountFault{NoSystemNumber, text(Text::SystemAccountRequired)};
    if (!differs(entry.systemNumber, stored.systemNumber)) return {};  // once stored, it can't be changed
    const int number = entry.systemNumber.toInt();
    if (number <= 0) return AccountFault{SystemNumberRefused, text(Text::SystemAccountReserved)};
    if (number > 250) return AccountFault{SystemNumberRefused, text(Text::SystemAccountTooHigh)};
    return IsItExisted(db, SystemNumberTaken, entry.systemNumber);
}

/// The last renumbering of an account. The archive commits first: where only that tells of it, the main
/// database has failed to follow.
static constexpr char LastRenumbering[] = "AccountRenumbering";

static QString renumbering(const QString &before, const QString &number) {
    return before + '\n' + number + '\n';
}

static bool isHalfRenumbered(const Database &db, const Database &archive, const QString &before,
                             const QString &number) {
    const Value last = Schema(archive).findProperty(LastRenumbering).value_or(Value());
    return last.toString().startsWith(renumbering(before, number), Qt::CaseInsensitive) &&
           last != Schema(db).findProperty(LastRenumbering).value_or(Value());
}

qint64 transactionsOf(const Database &db, const QString &account, const QString &before) {
    const auto countIn = [&](const Database &file, const QString &table) {
        return file
            .value("SELECT count(*) FROM " + table +
                       " WHERE AcctNum = ?1 OR (BasicAcctNum = ?1 AND ifnull(AcctNum, '') = '')",
                   account)
            .toLongLong();
    };
    Workspace reading;
    const std::optional<Database> archive = openArchive(reading, db, Workspace::ReadOnly);
    const bool countsArchived = archive && !isHalfRenumbered(db, *archive, before, account);
    const bool countsWaiting = !account.startsWith('?');  // what waits for its account gets it anyway
    return countIn(db, "Transactions") + (countsWaiting ? countIn(db, "TransIncomplete") : 0) +
           (countsArchived ? countIn(*archive, "Transactions") : 0);
}

QString paddedSystemNumber(const QString &entry) {
    bool isNumber;
    const double number = entry.toDouble(&isNumber);
    return isNumber && number >= 0 ? QString::number(std::round(number), 'f', 0).rightJustified(4, '0')
                                   : entry;
}

namespace {
/// The fields of `CardDefaults` that `AccountCard` has too, and what an empty one stands for.
struct CardDefault {
    const char *field;
    Value empty = "";
    bool isPrompt = true;  // which only some controllers have
};
const CardDefault cardDefaults[] = {
    {"DailyAlloc", "", false},
    {"MonthAlloc", "", false},
    {"Update", {}, false},
    {"ProdRestrictCode", "00", false},
    {"QtyRestrictCode", "00", false},
    {"StatCode", "00", false},
    {"ExpDate", {}, false},
    {"PromptSeq"},
    {"Verify1Data"},
    {"Verify2Data"},
    {"Verify3Data"},
    {"Verify1LetterCode"},
    {"Verify2LetterCode"},
    {"Verify3LetterCode"},
    {"ScriptSetId"},
    {"ScriptIdVerify1"},
    {"ScriptIdVerify2"},
    {"ScriptIdVerify3"},
    {"Verify1Retries", "0"},
    {"Verify2Retries", "0"},
    {"Verify3Retries", "0"},
    {"V1InvalidateBadData", false},
    {"V2InvalidateBadData", false},
    {"V3InvalidateBadData", false},
};
}  // namespace

void addAccountCard(Database db, const QString &account, const SystemSettings &settings) {
    db.execute("DELETE FROM AccountCard WHERE AcctNum = ?", account);  // left by an earlier account
    Recordset card = db.edit("SELECT * FROM AccountCard WHERE AcctNum = ?", account);
    card.add();
    card["AcctNum"] = account;
    const bool hasPrompts = settings.AnyMulti || settings.Any6100s;
    for (const Row &row : db.read("SELECT * FROM CardDefaults WHERE CardType = 'A'"))
        for (const auto &[field, empty, isPrompt] : cardDefaults)
            if (hasPrompts || !isPrompt) card[field] = row[field].isNull() ? empty : row[field];
    card["New"] = settings.UseAcctsOnSys;
    card.update();
}

void markAccountModified(Database db, const QString &account) {
    db.execute("UPDATE AccountCard SET Modified = TRUE WHERE AcctNum = ?", account);
}

void billTransactions(Workspace &workspace, Database db, const QString &account, const QString &before) {
    const QString change = "SET AcctNum = ? WHERE AcctNum = ?";
    db.execute("UPDATE Transactions " + change, account, before);
    renumberArchived(workspace, db, {"Transactions"}, change, {account, before});
}

void UpdateAllWithModifiedAccount(Workspace &workspace, Database db, const QString &number,
                                  const QString &before) {
    if (differs(number, before)) db.execute("DELETE FROM AccountCard WHERE AcctNum = ?", number);
    for (const QString table : {"AccountCard", "Card", "CardDeleted", "TransIncomplete"})
        db.execute("UPDATE " + table + " SET AcctNum = ? WHERE AcctNum = ?", number, before);
    billTransactions(workspace, db, number, before);

    // Reports bill a fuelling without an account of its own to the number that the controller recorded.
    const QString recorded = "SET BasicAcctNum = ? WHERE BasicAcctNum = ? AND ifnull(AcctNum, '') = ''";
    db.execute("UPDATE Transactions " + recorded, number, before);
    renumberArchived(workspace, db, {"Transactions"}, recorded, {number, before});

    const QString done = renumbering(before, number) + QUuid::createUuid().toString();
    Schema(db).setProperty(LastRenumbering, done);
    if (const auto archive = openArchive(workspace, db)) Schema(*archive).setProperty(LastRenumbering, done);
}

void AcctUpdateAssociatedCards(Database db, const QString &account) {
    db.execute("UPDATE Card SET Modified = TRUE WHERE AcctNum = ?", account);
}

bool NoAssociatedCards(const Database &db, const QString &account) {
    return db.value("SELECT 1 FROM Card WHERE AcctNum = ? LIMIT 1", account).isNull();
}

void DelAllAssociatedCards(Database db, const QString &account) {
    db.execute("DELETE FROM Card WHERE AcctNum = ?", account);
    db.execute("DELETE FROM AccountCard WHERE AcctNum = ?", account);
}

bool transUpdateLastUseDate(Database db, const QString &account, QDate day) {
    return db.execute(
               "UPDATE Account SET LastDate = ?1 WHERE AcctNum = ?2 AND (LastDate IS NULL OR LastDate < ?1)",
               day, account) > 0;
}

void AcctUpdateNumberOfCards(Database db, const QString &account) {
    db.execute(
        "UPDATE Account SET NumberOfCards = (SELECT count(*) FROM Card WHERE AcctNum = ?1)"
        " WHERE AcctNum = ?1",
        account);
}

}  // namespace console
