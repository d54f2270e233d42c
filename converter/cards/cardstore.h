#pragma once

#include "converter/core/importjob.h"
#include "domain/systemsettings.h"
#include "fieldvalues.h"

#include <functional>
#include <QHash>
#include <unordered_map>

namespace converter {

/// The cards and accounts of the main database, as an import writes them within its transaction.
class CardStore {
public:
    explicit CardStore(const Database &db);

    const SystemSettings settings;

    /// Whether the site controllers' accounts are in use. Ask it for each account or card that depends on it.
    bool takesAccounts();
    qint64 accountsPassedOver() const { return m_passedOver; }  // how often it said no
    qint64 stored() const { return m_cards.written + m_accounts.written + m_accountCards.written; }

    /// With the defaults of its type. False: there is a card with this number.
    bool addCard(const QString &cardType, const FieldValues &values) { return m_cards.add(cardType, values); }
    /// A card without a name is called by its number.
    void changeCard(const QString &number, const FieldValues &values);
    bool hasCard(const QString &number) const;

    /// The AcctNum of the account with this number on the controllers.
    std::optional<QString> accountOf(const QString &qul2Acct);
    /// Its Name or ShortName; empty where there is none.
    QString accountName(const QString &qul2Acct, std::string_view field) const;
    /// Changes that account, or adds one with the number as its AcctNum. False: another account has that
    /// AcctNum. If it has no number on the controllers, its AccountCard row was written.
    bool storeAccount(const Value &qul2Acct, const FieldValues &account, const FieldValues &accountCard);
    /// False, and nothing is written, where the number is taken.
    bool addAccount(const QString &number, const FieldValues &account, const FieldValues &accountCard);

private:
    class Table {
    public:
        Table(const Database &db, const QString &name, const QString &key);
        bool add(const QString &cardType, const FieldValues &values);  // False: the key is taken
        bool change(const Value &key, const FieldValues &values);      // False: there is no such row
        qint64 written = 0;

    private:
        bool write(const QString &statement, const std::vector<Value> &values);

        Database m_db;
        const QString m_name, m_key;
        Recordset m_fields;
        QString m_insert;
        std::unordered_map<std::string_view, int> m_indexes;
        QHash<QString, std::vector<Value>> m_defaults;  // a new row of each card type
    };

    bool addAccountRow(const Value &number, FieldValues values);
    void storeAccountCard(const Value &acctNum, FieldValues values);

    Database m_db;
    Table m_cards, m_accounts, m_accountCards;
    QHash<QString, QString> m_acctNums;  // that were found, by Qul2Acct
    qint64 m_passedOver = 0;
};

/// What the imports of cards share: one transaction, nested in that of the caller's workspace where there is
/// one, at whose end the accounts' cards are counted, and the last lines in the log.
struct CardImport {
    const ImportJob &job;
    Progress &progress;
    Workspace *workspace = nullptr;
    QString subject = "Cards";  // as the log calls it
    bool logsCancelAsError = false;

    ImportResult run(const std::function<void(CardStore &)> &work) const;

    void show(const QString &fileName) const;  // as the file being imported
    void advance(qint64 value) const;          // throws after a cancel
    /// `record` is "a card" or "an account".
    void logRecordFailure(const Error &error, const char *record, const QString &where) const;
};

}  // namespace converter
