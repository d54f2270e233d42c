/*
 * Reads, checks and changes card records in the database. A CardFilter is turned into an SQL
 * condition by GetCardTabSQL(), which both the listing and the bulk updates use, so a move reaches
 * the cards that its filter would list. Updates of account and type pass through setField(), which
 * also flags the cards. The functions here open no transaction themselves, so several changes that
 * belong together need one from the caller.
 */
#include "cardrecords.h"

#include "console/accounts/accountrecords.h"
#include "domain/systemsettings.h"
#include "texts/console/cards.h"

#include <algorithm>
#include <QRandomGenerator>

namespace console {

namespace {
// Text and arguments grow in step, one placeholder for each value. Starting from TRUE lets every
// part begin with AND: account "1001" and type "S" give "TRUE AND AcctNum IS ? AND CardType IS ?".
struct Condition {
    QString sql = "TRUE";
    std::vector<Value> args = {};

    void add(const QString &field, const Value &value) {
        // IS also matches null with null, where = would find nothing; cards without an account
        // depend on it. The field goes into the SQL as it stands, so pass only names fixed in the
        // code.
        sql += " AND " + field + " IS ?";
        args.push_back(value);
    }
};

Value orNull(const Value &value) {
    return value.isEmpty() ? Value() : value;
}

// No account leaves the condition out, and an empty one looks for null. For the latter, nullif()
// makes a stored "?" count as null too, so imported cards without a known account appear among the
// maintenance cards.
Condition GetCardTabSQL(const CardFilter &filter) {
    Condition condition;
    // An import stores "?" where an account isn't on file.
    if (filter.account)
        condition.add(filter.account->isEmpty() ? "nullif(AcctNum, '?')" : "AcctNum",
                      orNull(*filter.account));
    if (filter.type != "A") condition.add("CardType", filter.type);
    return condition;
}

// True for an empty entry, so callers that need a number test for that themselves.
// QChar::isDigit() would also accept digits of other scripts.
bool isDigits(const QString &entry) {
    return std::all_of(entry.begin(), entry.end(), [](QChar c) { return c >= '0' && c <= '9'; });
}
}  // namespace

Recordset openCards(const Database &db, const CardFilter &filter, const QString &order) {
    const Condition condition = GetCardTabSQL(filter);
    return Recordset(db, {.table = "Card", .where = condition.sql, .order = order}, condition.args);
}

// ---- What a card may hold ----

TextEntry faultOfCardNumber(const Database &db, const QString &number, const SystemSettings &settings) {
    // An entry with anything but digits gets -1, which fails each of the length tests below.
    const qsizetype digits = isDigits(number) ? number.size() : -1;
    if (number.isEmpty()) return Text::CardNumberRequired;
    if (settings.R410CrdUsedInQul2) {
        if (digits != 8 && digits != 10) return Text::CardNumberEightOrTen;
        // The first four digits have to be the network number of a site, but this counts only if
        // AnyR410 is set as well.
        const bool isOfASite =
            !db.value("SELECT 1 FROM Site WHERE R410NetworkNumber = ?", number.left(4)).isNull();
        if (settings.AnyR410 && !isOfASite) return Text::CardNumberOfNoNetwork;
    } else if (settings.AnyR410) {
        if (digits != 4) return Text::CardNumberFourDigits;
    } else if (digits < 0 || digits > 19) {
        return Text::CardNumberTooLong;
    }
    // Compares the exact text, so the number should have been through paddedCardNumber() first.
    return db.value("SELECT 1 FROM Card WHERE CardNumber = ?", number).isNull() ? TextEntry()
                                                                                : Text::CardNumberInUse;
}

// Brings equal numbers to one spelling of at least 4 digits: "7" becomes "0007", "0000123" becomes
// "0123" and "00012345" becomes "12345".
QString paddedCardNumber(const QString &entry) {
    QString number = entry.trimmed();
    // Keeps an empty entry empty instead of turning it into "0000", and leaves other text for
    // faultOfCardNumber() to refuse.
    if (number.isEmpty() || !isDigits(number)) return number;
    while (number.size() > 4 && number.front() == '0') number.remove(0, 1);
    return number.rightJustified(4, '0');
}

bool isFuelEconomyValue(const QString &entry) {
    // An empty entry passes, as its toInt() is 0. The limit of three digits refuses "0255" as well
    // as 256.
    return isDigits(entry) && entry.size() <= 3 && entry.toInt() <= 255;
}

// ---- Defaults ----

namespace {
/// The fields that a new card takes from `CardDefaults`, and what an empty one stands for.
const struct {
    QStringList fields;
    Value empty;
    // Pointers to members of the settings, of which one that is true is enough. An empty list
    // means that the fields are filled under any settings.
    std::vector<bool SystemSettings::*> onlyWith = {};  // one of these controllers
} cardDefaults[] = {
    {{"CardNumber", "Pin", "ExpDate", "User1", "User2", "DailyAlloc", "MonthAlloc"}, {}},
    {{"EstMPG", "MPGRange"}, 0},
    {{"StatCode", "ProdRestrictCode", "QtyRestrictCode", "ReasonCode"}, "00"},
    {{"OdomEntry", "SecondLanguage", "MiscEntry"}, false},
    {{"CKWarningOdom", "CKNoFuelOdom"}, "0", {&SystemSettings::DADIDEV}},
    {{"CKMethod", "CKDailyLimit", "CKLowerOdom", "CKUpperOdom"}, "00", {&SystemSettings::DADIDEV}},
    {{"Verify1Data", "Verify2Data", "Verify3Data"},
     {},
     {&SystemSettings::AnyMulti, &SystemSettings::Any6100s}},
    {{"PromptSeq", "Verify1LetterCode", "Verify2LetterCode", "Verify3LetterCode"},
     {},
     {&SystemSettings::AnyMulti}},
    {{"ScriptSetId", "ScriptIdVerify1", "ScriptIdVerify2", "ScriptIdVerify3"},
     {},
     {&SystemSettings::Any6100s}},
    {{"Verify1Retries", "Verify2Retries", "Verify3Retries"}, "0", {&SystemSettings::Any6100s}},
    {{"V1InvalidateBadData", "V2InvalidateBadData", "V3InvalidateBadData"},
     false,
     {&SystemSettings::Any6100s}},
};
}  // namespace

// Only sets fields of the record that is being added; storing it is left to the caller.
void cardTabLoadCardDefault(const Database &db, Recordset &card, const CardFilter &filter,
                            const SystemSettings &settings) {
    card["AcctNum"] = orNull(filter.account.value_or(""));
    card["CardType"] = filter.type;
    card["New"] = true;
    // The alias gives the column the name it has in the card table, so that the loop can use one
    // name for both sides.
    Rows defaults =
        db.read("SELECT *, Reasonability AS ReasonCode FROM CardDefaults WHERE CardType = ?", filter.type);
    // A type without a row of defaults is no error: each field then gets its empty value.
    const bool hasDefaults = defaults.next();
    for (const auto &[fields, empty, onlyWith] : cardDefaults) {
        const auto isInUse = [&](bool SystemSettings::*flag) { return settings.*flag; };
        if (!onlyWith.empty() && std::none_of(onlyWith.begin(), onlyWith.end(), isInUse)) continue;
        for (const QString &field : fields) {
            const Value value = hasDefaults ? defaults.row()[field] : Value();
            card[field] = value.isEmpty() ? empty : value;
        }
    }
    // Comes after the loop so that the random PIN replaces the default one. It is text because
    // leading zeros count: 57 becomes "0057".
    if (settings.AutoPin && filter.type != "V")
        card["Pin"] = QString::number(QRandomGenerator::system()->bounded(1, 9999)).rightJustified(4, '0');
}

// ---- Changing cards ----

std::vector<Value> controllerData(const Recordset &card) {
    // The order is fixed, so two results can be compared value by value.
    constexpr const char *held[] = {"ShortName",       "Pin",        "Odometer",  "ExpDate",
                                    "DailyAlloc",      "MonthAlloc", "StatCode",  "ProdRestrictCode",
                                    "QtyRestrictCode", "ReasonCode", "OdomEntry", "MiscEntry",
                                    "SecondLanguage",  "Update"};
    std::vector<Value> values;
    for (const char *field : held) values.push_back(card.value(card.fieldIndex(field)));
    return values;
}

// Run this before writing, or cards could end up in an account that another user has just removed.
// An empty account means the maintenance cards and passes.
static void requireAccount(const Database &db, const QString &account) {
    if (!account.isEmpty() &&
        db.value("SELECT 1 FROM Account WHERE AcctNum = ? AND NOT Deleted", account).isNull())
        throw Error(ErrorNumber::RelatedRecordMissing,
                    "Another user has deleted or renumbered the account " + account + '.');
}

void countNewCard(Database db, const QString &account) {
    requireAccount(db, account);
    AcctUpdateNumberOfCards(db, account);
    // The 1 is for the card that isn't stored yet.
    db.execute("UPDATE Account SET NumberOfCards = NumberOfCards + 1 WHERE AcctNum = ?", account);
}

void applyFuelEconomyToAll(Database db, const Value &estimate, const Value &range) {
    // IS NOT also reaches cards whose type is null, which <> would skip. The update flag stays as
    // it is, and controllerData() doesn't include these two fields either.
    db.execute("UPDATE Card SET EstMPG = ?, MPGRange = ? WHERE CardType IS NOT 'D'", orNull(estimate),
               orNull(range));
}

static void setField(Database db, const CardChoice &cards, const QString &field, const Value &value) {
    // Takes the condition by value, because it adds an argument to it.
    const auto update = [&](Condition condition) {
        // The placeholder in SET comes before those in WHERE, so its value must come first.
        condition.args.insert(condition.args.begin(), value);
        db.executeWith("UPDATE Card SET " + field + " = ?, \"Update\" = TRUE WHERE " + condition.sql,
                       condition.args);
    };
    // No list of numbers means all cards of the filter, while an empty list runs no update at all.
    if (!cards.numbers) return update(GetCardTabSQL(cards.among));
    for (const QString &number : *cards.numbers) {
        // The filter still applies to each number, so a card that has meanwhile left the listed
        // account or type isn't changed.
        Condition one = GetCardTabSQL(cards.among);
        one.add("CardNumber", number);
        update(one);
    }
}

void reassignCards(Database db, const CardChoice &cards, const QString &account) {
    requireAccount(db, account);
    setField(db, cards, "AcctNum", orNull(account));
    // Both accounts are brought up to date, and only after the cards have moved.
    AcctUpdateNumberOfCards(db, account);
    AcctUpdateNumberOfCards(db, cards.among.account.value_or(""));
}

void changeCardType(Database db, const CardChoice &cards, const QString &type) {
    // The cards stay in their accounts, so no count has to follow.
    setField(db, cards, "CardType", type);
}

}  // namespace console
