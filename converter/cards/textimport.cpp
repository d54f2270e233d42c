/*
 * Imports cards and accounts from a text file whose blocks each begin with a line that says which
 * fields follow. TextImport pairs that template with every line of its block, and the record's
 * kind decides whether it goes to the CardStore as a card or an account. A card can bring its
 * account into being, and an account record that comes later then fills in the real names. A line
 * that can't be recognized or stored with an Error ends the import, while a duplicate card is just
 * logged.
 */
#include "textimport.h"

#include "cardstore.h"
#include "cardtext.h"
#include "converter/core/messages.h"
#include "converter/core/textfile.h"

namespace converter {

namespace {
// Doubles as a marker: ImportAccountRecord() treats a name with this text as not yet given. With
// another text, accounts created earlier would keep it as their real name.
constexpr char AutoCreated[] = "Auto Created During Cards Import";

class TextImport {
public:
    TextImport(const CardImport &import, CardStore &store)
        : m_import(import), m_job(import.job), m_store(store) {}

    void read(LineReader &reader);

private:
    void ImportRecordLine(const TextRecord &record);
    void ImportAccountRecord(const TextRecord &record);
    void ImportCardRecord(const TextRecord &record);
    std::optional<QString> AutoCreateAccount(const QString &number);
    QString where(const TextRecord &record) const { return m_job.file() + ", record: " + record.forLog(); }

    const CardImport &m_import;
    const ImportJob &m_job;
    CardStore &m_store;
};

void TextImport::read(LineReader &reader) {
    m_import.progress.start(reader.size());
    m_import.show(m_job.TxtFileName);
    // The outer call reads a template, the inner ones its records up to "//" or the end of the
    // file. The line after "//" is therefore taken as the next template.
    while (reader.next()) {
        const QString fieldTemplate = TextRecord::templateOf(reader.text());
        while (reader.next() && reader.line() != "//") {
            ImportRecordLine(TextRecord(fieldTemplate, reader.text()));
            m_import.advance(reader.position());
        }
    }
}

void TextImport::ImportRecordLine(const TextRecord &record) {
    const TextRecord::Kind kind = record.kind();
    // Stays outside the try block, which would report the line as an account.
    if (kind == TextRecord::Unrecognized) throw LoggedError(failure(Text::UnrecognizedLine, record.forLog()));
    try {
        if (kind == TextRecord::Card)
            ImportCardRecord(record);
        else if (m_store.takesAccounts())
            ImportAccountRecord(record);
    } catch (const Error &error) {
        m_import.logRecordFailure(error, kind == TextRecord::Card ? "a card" : "an account", where(record));
        // Keeps the error's number for the caller and adds at most 1000 characters of the record's
        // place.
        throw LoggedError(Error(error.number(), error.text() + '\n' + where(record).left(1000)));
    }
}

/// A controller holds no more than an account's short name, so an account keeps the names that it has.
void TextImport::ImportAccountRecord(const TextRecord &record) {
    FieldValues names = record.account();
    std::erase_if(names, [&](const auto &name) {
        const QString stored = m_store.accountName(record.number().toString(), name.first);
        return !stored.isEmpty() && stored != AutoCreated;
    });
    if (!m_store.storeAccount(record.number(), names, record.accountCard()))
        m_job.log("Error, Cannot add account from " + where(record));
}

void TextImport::ImportCardRecord(const TextRecord &record) {
    FieldValues values = record.card();
    const QString account =
        record.namesAccount() && m_store.takesAccounts() ? record.accountOfCard() : QString();
    if (const auto acctNum = account.isEmpty() ? std::nullopt : AutoCreateAccount(account))
        values.emplace_back("AcctNum", *acctNum);
    if (!m_store.addCard(record.cardType(), values)) m_job.log("Duplicate card in " + where(record));
}

/// Where the number is another account's AcctNum, the card gets no account, or that one would be billed.
std::optional<QString> TextImport::AutoCreateAccount(const QString &number) {
    // A stored account is looked up first. Only if there is none is the number used as the new
    // AcctNum, and a refusal then means that it is taken. The card is still added, without an
    // account.
    if (const auto stored = m_store.accountOf(number)) return stored;
    if (m_store.addAccount(number, {{"Name", AutoCreated}}, {{"StatCode", "00"}})) return number;
    m_job.log(QString("Error %1 (Another account has this number) when creating account during import card "
                      "from: %2, AcctNum: %3")
                  .arg(QString::number(ErrorNumber::DuplicateKey), m_job.file(), number));
    return {};
}
}  // namespace

ImportResult ImportCardsAndAccounts(const ImportJob &job, Progress &progress, Workspace *workspace) {
    job.log("Cards and Accounts Import from file " + job.file() + " started");
    const CardImport import{job, progress, workspace};
    return import.run([&](CardStore &store) {
        LineReader reader(job.file());
        TextImport(import, store).read(reader);
    });
}

}  // namespace converter
