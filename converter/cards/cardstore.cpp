/*
 * Writes cards and accounts into the main database and gives the imports a common frame of
 * transaction, progress and log. CardImport::run opens the database, hands a CardStore to the work
 * of the particular import and commits at the end. The store sends its inserts and updates through
 * one Table for each of its three database tables, which also count the rows written. Errors and
 * cancels travel as exceptions up to run, which logs them and leaves without a commit.
 */
#include "cardstore.h"

#include "converter/core/carddefaults.h"
#include "converter/core/messages.h"
#include "platform/database/schema.h"
#include "texts/converter/cards.h"

namespace converter {

namespace {
QString nameOf(std::string_view field) {
    return QString::fromLatin1(field.data(), qsizetype(field.size()));
}
}  // namespace

// The query yields no rows, only the columns, in which add() later builds its default rows. The
// insert has one "?" per column, so a row must hold its values in table order. A taken key makes
// the insert write 0 rows instead of failing.
CardStore::Table::Table(const Database &db, const QString &name, const QString &key)
    : m_db(db), m_name(name), m_key(key), m_fields(db.edit("SELECT * FROM " + name + " WHERE FALSE")) {
    m_insert = "INSERT INTO " + name + " VALUES (" + QStringList(m_fields.fieldCount(), "?").join(", ") +
               ") ON CONFLICT DO NOTHING";
}

bool CardStore::Table::add(const QString &cardType, const FieldValues &values) {
    // An empty list means that this card type has not come up yet. Its defaults are then worked
    // out in a new record that is cancelled, and reused for later rows of the type.
    std::vector<Value> &defaults = m_defaults[cardType];
    if (defaults.empty()) {
        m_fields.add();
        ApplyCardDefaults(m_fields, m_db, cardType);
        for (int i = 0; i < m_fields.fieldCount(); ++i) defaults.push_back(m_fields.value(i));
        m_fields.cancel();
    }
    std::vector<Value> row = defaults;
    // Later values replace earlier ones of the same field. m_indexes keeps the views themselves as
    // keys, so the field names must outlive the table, as literals do.
    for (const auto &[field, value] : values) {
        const auto [index, isNew] = m_indexes.try_emplace(field);
        if (isNew) index->second = m_fields.fieldIndex(nameOf(field));
        if (index->second < 0) throw Error(ErrorNumber::ItemNotFound, "There is no field " + nameOf(field));
        row[size_t(index->second)] = value;
    }
    return write(m_insert, row);
}

// The arguments follow the order of the "?", with the key last. At least one value is required, or
// the SET clause would be empty.
bool CardStore::Table::change(const Value &key, const FieldValues &values) {
    QStringList assignments;
    std::vector<Value> args;
    for (const auto &[field, value] : values) {
        assignments += quotedName(nameOf(field)) + " = ?";
        args.push_back(value);
    }
    args.push_back(key);
    return write("UPDATE " + m_name + " SET " + assignments.join(", ") + " WHERE " + m_key + " = ?", args);
}

bool CardStore::Table::write(const QString &statement, const std::vector<Value> &values) {
    const qint64 rows = m_db.executeWith(statement, values);
    written += rows;
    return rows > 0;
}

CardStore::CardStore(const Database &db)
    : settings(GetSystemSettings(db)),
      m_db(db),
      m_cards(db, "Card", "CardNumber"),
      m_accounts(db, "Account", "AcctNum"),
      m_accountCards(db, "AccountCard", "AcctNum") {}

// Counts its refusals for the log, so asking twice about one account counts it twice.
bool CardStore::takesAccounts() {
    if (!settings.UseAcctsOnSys) ++m_passedOver;
    return settings.UseAcctsOnSys;
}

void CardStore::changeCard(const QString &number, const FieldValues &values) {
    m_cards.change(number, values);
    // nullif makes an empty name Null, and ifnull then fills it in. Card "1234567" without names
    // gets the Name "1234567" and the ShortName "4567".
    m_db.execute(
        "UPDATE Card SET Name = ifnull(nullif(Name, ''), CardNumber),"
        " ShortName = ifnull(nullif(ShortName, ''), substr(CardNumber, -4))"
        " WHERE CardNumber = ?",
        number);
}

bool CardStore::hasCard(const QString &number) const {
    return !m_db.value("SELECT 1 FROM Card WHERE CardNumber = ?", number).isNull();
}

std::optional<QString> CardStore::accountOf(const QString &qul2Acct) {
    // Only accounts that were found are remembered. A miss is looked up again the next time, as
    // the import may have added the account meanwhile.
    if (const auto known = m_acctNums.constFind(qul2Acct); known != m_acctNums.cend()) return *known;
    const Value acctNum = m_db.value("SELECT AcctNum FROM Account WHERE Qul2Acct = ?", qul2Acct);
    if (acctNum.isNull()) return {};
    return m_acctNums[qul2Acct] = acctNum.toString();
}

QString CardStore::accountName(const QString &qul2Acct, std::string_view field) const {
    // The field becomes part of the statement itself, so it must be a column name from the code
    // and not imported text.
    return m_db.value("SELECT " + nameOf(field) + " FROM Account WHERE Qul2Acct = ?", qul2Acct).toString();
}

bool CardStore::storeAccount(const Value &qul2Acct, const FieldValues &account,
                             const FieldValues &accountCard) {
    // A known number on the controllers leads to the AcctNum stored with it, which may differ.
    // Otherwise the number itself serves as the AcctNum of a new row.
    const auto stored = qul2Acct.isNull() ? std::nullopt : accountOf(qul2Acct.toString());
    const Value acctNum = stored ? *stored : qul2Acct;
    if (stored && !account.empty()) m_accounts.change(acctNum, account);
    const bool isWritten = stored || addAccountRow(acctNum, account);
    if (isWritten)
        m_db.execute("UPDATE Account SET Name = AcctNum WHERE AcctNum = ? AND ifnull(Name, '') = ''",
                     acctNum);
    // Say "25" is new as a controller number, but the AcctNum 25 is taken. If that account has the
    // controller number "7", nothing is written. If it has none, its AccountCard row is still
    // stored, though the result is false.
    const bool isAnother =
        !isWritten &&
        !m_db.value("SELECT 1 FROM Account WHERE AcctNum = ? AND Qul2Acct <> ''", acctNum).isNull();
    if (!isAnother) storeAccountCard(acctNum, accountCard);
    return isWritten;
}

bool CardStore::addAccount(const QString &number, const FieldValues &account,
                           const FieldValues &accountCard) {
    // The Account row comes first: if its number is taken, the AccountCard row of the existing
    // account stays untouched.
    if (!addAccountRow(number, account)) return false;
    storeAccountCard(number, accountCard);
    return true;
}

bool CardStore::addAccountRow(const Value &number, FieldValues values) {
    // Both go to the end of the list, where they win over values of the same fields from the
    // caller.
    values.emplace_back("AcctNum", number);
    values.emplace_back("Qul2Acct", number);
    return m_accounts.add({}, values);
}

void CardStore::storeAccountCard(const Value &acctNum, FieldValues values) {
    // An update that meets no row shows that the row is missing, and only then is one added, with
    // the defaults of type "A". The values must not be empty, because change() needs one.
    if (m_accountCards.change(acctNum, values)) return;
    values.emplace_back("AcctNum", acctNum);
    m_accountCards.add("A", values);
}

ImportResult CardImport::run(const std::function<void(CardStore &)> &work) const {
    ImportResult result;
    try {
        // Declared before the database and the transaction, so it is destroyed after them. It
        // stays unopened where the caller brought a workspace.
        Workspace own;
        Workspace &used = workspace ? *workspace : own;
        Database db = used.open(job.database());
        Transaction transaction(used);
        CardStore store(db);
        work(store);
        result.records = store.stored();
        if (store.accountsPassedOver() > 0)
            job.log(text(Text::AccountsPassedOver).arg(store.accountsPassedOver()));
        // The last look at the cancel button; from here to the commit a cancel has no effect.
        advance(progress.maximum());
        progress.setFromTo(text(Text::Committing));
        try {
            UpdateAccountCardCounts(db);
        } catch (const Error &) {
            // Failed counters do not cost the import: the error ends here and the commit follows.
            job.log("Unable to update card counters in account records!");
        }
        transaction.commit();
    } catch (const Error &error) {
        const bool isCancel = error.number() == Text::Cancelled.number;
        // A cancel gets an error line only if logsCancelAsError is set, and a LoggedError gets
        // none, as it is in the log already.
        if (isCancel ? logsCancelAsError : !dynamic_cast<const LoggedError *>(&error))
            job.log(QString("Error: %1 during %2 Import (%3)")
                        .arg(QString::number(error.number()), subject, error.text()));
        job.log(isCancel ? "Import canceled\r\n" : "Import failed.\r\n");
        return failed(error);
    }
    job.log("Import of " + subject + " succesful.\r\n");
    return result;
}

void CardImport::show(const QString &fileName) const {
    progress.setFromTo(text(Text::From) + fileName + text(Text::To) + job.HFWDBName);
}

void CardImport::advance(qint64 value) const {
    // Leaves the work as an Error too, so a catch around single records must let this number
    // through, or the import would go on.
    if (progress.cancelRequested()) throw failure(Text::Cancelled);
    progress.advance(value);
}

void CardImport::logRecordFailure(const Error &error, const char *record, const QString &where) const {
    // The four texts are put in by one call, so a "%2" within the error text or the line is not
    // taken for a placeholder. `where` is logged as it comes, so the PIN must be masked before.
    job.log(QString("Error %1 (%2) during import %3 from: %4")
                .arg(QString::number(error.number()), error.text(), record, where));
}

}  // namespace converter
