/*
 * Reads account and card files of an R410 and puts their records into the card store. Both ways in
 * describe the files as a list for importFiles(), which takes them in order with one store; run()
 * then opens a file and stores its records one after the other. A record that fails is logged in
 * guarded() and its error ends the run, whereas an empty file, a card number of zero or an account
 * that the store refuses is logged and passed over. An import with a workspace counts as a
 * migration, which changes some messages and the kind of error that is thrown.
 */
#include "bankimport.h"

#include "cardstore.h"
#include "converter/core/messages.h"
#include "converter/core/numbers.h"
#include "platform/system/files.h"
#include "r410fileio.h"

namespace converter {

namespace {
/// Imports one bank file.
class BankImport {
public:
    BankImport(const CardImport &import, CardStore &store, const BankFile &file)
        : m_import(import), m_job(import.job), m_store(store), m_file(file) {}

    void run(qint64 progress);  // the progress goes on by `Steps`
    // Each file counts the same, whatever its size: halfway through the second of three files the
    // progress is 1500 of 3000.
    static constexpr int Steps = 1000;

private:
    bool isInMigration() const { return m_import.workspace != nullptr; }
    QString path() const { return joinPath(m_job.TxtFilePath, m_file.name); }
    bool open(clsR410FileIO &reader) const;  // False: the file has no record
    void ImportBankAccount(const R410AccountRecord &record);
    void ImportBankCard(const R410CardRecord &record);
    FieldValues valuesOf(const R410CardRecord &record) const;
    void guarded(const char *record, const QString &where, const std::function<void()> &store) const;

    const CardImport &m_import;
    const ImportJob &m_job;
    CardStore &m_store;
    const BankFile &m_file;
};

void BankImport::run(qint64 progress) {
    m_import.show(m_file.name);
    clsR410FileIO reader;
    if (!open(reader)) return;
    // A successful open already stands at the first record, so that one is handled before moving
    // on.
    do {
        if (m_file.holdsAccounts)
            ImportBankAccount(reader.CurrentAccountRecord());
        else
            ImportBankCard(reader.CurrentCardRecord());
        // Multiplied before it is divided, so that whole numbers don't round down to 0: position
        // 512 of 2048 gives 512 * 1000 / 2048 = 250.
        m_import.advance(progress + reader.CurPos() * Steps / reader.length());
    } while (m_file.holdsAccounts ? reader.MoveToTheNextDefinedAccountInFile()
                                  : reader.MoveToTheNextDefinedCardInFile());
}

bool BankImport::open(clsR410FileIO &reader) const {
    reader.FileName = path();
    if (m_file.holdsAccounts ? reader.OpenAccountsFile(true) : reader.OpenCardsFile(true)) return true;
    // A failed open means one of two things. With an error number the file couldn't be read, and
    // the import ends; without one it has no valid record, and the import goes on with the next
    // file.
    if (reader.ErrNumber()) {
        const QString subject = m_file.holdsAccounts && !isInMigration() ? "Accounts" : m_import.subject;
        m_job.log(QString("Error: %1 during %2 Import (%3) file: %4")
                      .arg(QString::number(reader.ErrNumber()), subject, reader.ErrText(), path()));
        throw LoggedError(Error(reader.ErrNumber(), reader.ErrText()));
    }
    const char *records = m_file.holdsAccounts ? "accounts." : "cardss.";
    m_job.log("Warning: File " + path() + " does not have any valid " +
              (isInMigration() ? "records." : records));
    return false;
}

void BankImport::guarded(const char *record, const QString &where, const std::function<void()> &store) const {
    try {
        store();
    } catch (const Error &error) {
        m_import.logRecordFailure(error, record, where);
        // A migration gets the original error; otherwise the type tells that the log already has
        // it.
        if (isInMigration()) throw;
        throw LoggedError(error);
    }
}

void BankImport::ImportBankAccount(const R410AccountRecord &record) {
    constexpr int addressLength = 35;
    // The index counts within a bank. Bank 0 leaves it as it is, and each further bank adds
    // AccountsInBank.
    const QString number = padded(record.AcctIndex + m_file.bank * R410Slots::AccountsInBank, 4);
    const QString where = path() + ", acct-number: " + QString::number(record.AcctIndex);
    guarded("an account", where, [&] {
        FieldValues account = {{"ShortName", m_store.accountOf(number).value_or(number)}};
        // What the controller lacks stays as it is here.
        if (!record.AcctName.isEmpty()) account.emplace_back("Name", record.AcctName);
        // Both lines go together, so that a new first line doesn't end up above an old second one.
        if (!record.AddressLine1.isEmpty() || !record.AddressLine2.isEmpty())
            account.insert(account.end(), {{"Address1", record.AddressLine1.left(addressLength)},
                                           {"Address2", record.AddressLine2.left(addressLength)}});
        const FieldValues accountCard = {{"StatCode", record.Status == 0 ? "00" : "01"},
                                         {"ProdRestrictCode", padded(record.ProdCode, 2)},
                                         {"QtyRestrictCode", padded(record.QtyCode, 2)}};
        if (!m_store.storeAccount(number, account, accountCard))
            m_job.log("Error, Cannot add account from " + where);
    });
}

void BankImport::ImportBankCard(const R410CardRecord &record) {
    const QString lastDigits = padded(record.CardIndex + m_file.bank * R410Slots::CardsInBank, 4);
    const QString number = m_file.cardPrefix + lastDigits, where = path() + ", number: " + lastDigits;
    // Happens, for example, without a prefix when the bank and the index are both 0.
    if (numberOf(number) < 1) return m_job.log("Card Number Zero detected in " + path() + ", ignored.");

    guarded("a card", where, [&] {
        const bool isStored = m_store.hasCard(number);
        // With R410SystemVersion a stored card is brought up to date further down; without it the
        // card stays as it is.
        if (isStored && !m_job.R410SystemVersion) return m_job.log("Duplicate card detected in " + where);

        FieldValues values = valuesOf(record);
        if (record.AcctIndex != 0 && m_store.takesAccounts()) {
            const auto account = m_store.accountOf(padded(record.AcctIndex, 4));
            // A new card whose account is unknown gets a question mark, while a stored card keeps
            // the account it has.
            if (account || !isStored) values.emplace_back("AcctNum", account.value_or("?"));
        }
        if (isStored) return m_store.changeCard(number, values);
        // Set for a new card only, so that a repeated import leaves the names of a stored card
        // alone.
        values.insert(values.end(), {{"CardNumber", number}, {"Name", number}, {"ShortName", lastDigits}});
        m_store.addCard(record.TypeLetter, values);
    });
}

FieldValues BankImport::valuesOf(const R410CardRecord &record) const {
    FieldValues values = {{"CardType", record.TypeLetter},
                          {"StatCode", record.StatusCode},
                          {"MiscEntry", record.MiscCode > 0},
                          {"OdomEntry", record.OdomFlag},
                          {"ProdRestrictCode", padded(record.ProdCode, 2)},
                          {"QtyRestrictCode", padded(record.QtyCode, 2)},
                          {"R410", !m_file.cardPrefix.isEmpty() && m_store.settings.R410CrdUsedInQul2},
                          {"R4AccessTime", padded(record.AccessTime, 2)},
                          {"R4IssueNum", record.IssueNum},
                          {"R4NumPerDay", record.NumPerDay},
                          {"R4NumInvalPins", record.NumInvalPins},
                          {"R4MiscCode", record.MiscCode}};
    // Digits of 0000 are left out, so that changeCard() isn't given them for a card that has a
    // PIN.
    if (record.PinDigits != "0000") values.emplace_back("Pin", record.PinDigits);
    return values;
}

ImportResult importFiles(const CardImport &import, const std::vector<BankFile> &files) {
    import.progress.start(qint64(files.size()) * BankImport::Steps);
    return import.run([&](CardStore &store) {
        qint64 done = 0;
        for (const BankFile &file : files) BankImport(import, store, file).run(done++ * BankImport::Steps);
    });
}
}  // namespace

ImportResult ImportBanks(const ImportJob &job, const std::vector<BankFile> &files, Progress &progress) {
    job.log("Cards and Accounts Import from R410 files started.");
    return importFiles({job, progress}, files);
}

ImportResult ImportFromDOSWizard(const ImportJob &job, const QStringList &files, const QString &prefix,
                                 Progress &progress, Workspace &workspace) {
    job.log("Cards and Accounts Import from R410 files started (inside 'DOS' Wizard).");
    // ACCT2.DAT becomes an account file of bank 2: the first letter, in either case, tells the
    // kind, and the last character before the first point tells the bank. Without a digit there,
    // toInt() gives bank 0.
    std::vector<BankFile> banks;
    for (const QString &name : files)
        banks.push_back({name, name.startsWith('A', Qt::CaseInsensitive),
                         name.section('.', 0, 0).right(1).toInt(),
                         job.R410SystemVersion ? QString() : prefix});
    return importFiles({job, progress, &workspace, "R410 Dadidevs", true}, banks);
}

}  // namespace converter
