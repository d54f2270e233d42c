/*
 * Imports a capture file of fuellings in two phases. First readRecords goes through the file, and
 * add() has each record parsed, checked by the rules and put into Staging. Then moveIn brings the
 * staged records into the database in one transaction, together with the fleet and the summary.
 * Within readRecords the site blocks come first and the R410 lines last. Both parsers share the
 * reader's current line: they start at it, and a block leaves it on the first line that isn't its
 * own.
 */
#include "archivedrows.h"
#include "domain/controllers.h"
#include "domain/exchangefiles.h"
#include "importjob.h"
#include "messages.h"
#include "numbers.h"
#include "platform/system/files.h"
#include "staging.h"
#include "textfile.h"

#include <QFileInfo>
#include <QHash>

namespace converter {

namespace {
// Only a first guess from the file name: each site block and the R410 part set the type anew. It
// stays for a file that is empty or not there.
ImportSummary::Type captureType(const ImportJob &job) {
    const bool isOfR410 = job.TxtFileName.contains("R410", Qt::CaseInsensitive);
    return isOfR410 ? ImportSummary::R410 : ImportSummary::LetterCoded;
}

Moment momentOf(const QDateTime &time) {
    return {time.date(), time.time()};
}

struct Site {
    QString id;
    ControllerType controller;
    QString r410NetworkNumber;
    bool dadidevIs10Digits = false;
    QString fromTo = {};  // what the progress window says meanwhile
};

Site siteOf(const Database &db, const QString &id) {
    for (const Row &row : db.read(
             "SELECT System, R410NetworkNumber, DadidevIs10Digits FROM Site WHERE SiteId = ? LIMIT 1", id))
        return {id, controllerType(row[0].toString()), row[1].toString(), row[2].toBool()};
    return {id, {}, {}};
}

/// One run over a capture file: site blocks whose headers name the fields, then lines of R410 sites.
class CaptureImport {
public:
    CaptureImport(const ImportJob &job, Progress &progress, LineReader &reader, const Database &db);

    bool readRecords();   // False where the operator cancelled between two blocks
    Place place() const;  // at which the reading has failed
    void moveIn();

private:
    qint64 siteNumber() const;                   // -1 where the line is no site line
    bool ParseSiteBlock(const QString &siteId);  // False at the end of the file
    void ParseR410Lines();
    QStringList ApplyR410NetworkNumber(QStringList fields);
    void enterSite(const QString &id);
    void add(const CaptureLayout &layout, const QStringList &fields, const char *source);

    const ImportJob &m_job;
    Progress &m_progress;
    LineReader &m_reader;
    Database m_db;
    const SystemSettings m_settings;
    const ProductFlags m_products;
    Fleet m_fleet;
    // Built from the members above, so it must be declared behind them.
    const FuellingRules m_rules;
    const bool m_othersWait;  // in TransIncomplete
    Staging m_staging;
    ImportSummary m_summary;
    Moment m_importDate, m_pollDate;
    Site m_site;
    QHash<QString, Site> m_sites;  // lines of several sites may alternate
    // Goes before the reader's line in place(), because the reader has moved on by the time such a
    // record is refused.
    std::optional<Place> m_cutRecord;
};

CaptureImport::CaptureImport(const ImportJob &job, Progress &progress, LineReader &reader, const Database &db)
    : m_job(job),
      m_progress(progress),
      m_reader(reader),
      m_db(db),
      m_settings(GetSystemSettings(db)),
      m_products(db),
      m_fleet(db),
      m_rules{m_fleet, m_products, m_settings, job.IgnoreCardAccountChecking},
      m_othersWait(!db.value("SELECT 1 FROM TransIncomplete LIMIT 1").isNull()),
      m_staging(db) {
    m_summary.type = captureType(job);
    m_importDate = momentOf(QDateTime::currentDateTime());
    m_pollDate = momentOf(QFileInfo(actualPath(job.file())).lastModified());
    m_progress.start(2 * reader.size());  // moving the records in takes about as long as reading them
}

// Takes site blocks as long as the current line is a site line, with "7" read as site "007"; what
// follows them must be R410 lines to the end. A cancel noticed after a record comes as an
// exception out of add() instead.
bool CaptureImport::readRecords() {
    bool more = m_reader.next();
    for (; more && siteNumber() >= 0; more = ParseSiteBlock(padded(siteNumber(), 3)))
        if (m_progress.cancelRequested()) return false;
    if (more && m_progress.cancelRequested()) return false;
    if (more) ParseR410Lines();
    m_staging.finish();
    return true;
}

qint64 CaptureImport::siteNumber() const {
    return m_reader.line().size() <= 3 ? digits(m_reader.text()) : -1;
}

Place CaptureImport::place() const {
    return m_cutRecord.value_or(Place{m_reader.lineNumber(), m_reader.text(), m_site.id});
}

// Asks the database once for each site; moveIn goes through the same map to see whether a
// controller family has changed since.
void CaptureImport::enterSite(const QString &id) {
    if (!m_sites.contains(id)) {
        Site site = siteOf(m_db, id);
        site.fromTo =
            text(Text::From) + m_job.TxtFileName + text(Text::To) + m_job.HFWDBName + " Site: " + id;
        m_sites.insert(id, site);
    }
    m_site = m_sites[id];
    m_progress.setFromTo(m_site.fromTo);
}

/// Stops at the line behind the block. One that lacks its end line ends where the next begins.
bool CaptureImport::ParseSiteBlock(const QString &siteId) {
    enterSite(siteId);
    if (m_site.controller.family != ControllerType::R7300) throw failure(Text::UnknownSiteInFile, siteId);
    m_summary.type = ImportSummary::LetterCoded;

    if (!m_reader.next()) throw failure(Text::UnexpectedEnd);
    std::optional<CaptureLayout> layout;
    std::optional<Place> unclosed;  // the last record, where no "/" follows its messages
    bool more = true;
    for (; more; more = m_reader.next()) {
        // The regular end: the record before is complete, so unclosed no longer matters.
        if (m_reader.line() == ExchangeFile::BlockEnd) return m_reader.next();
        const QString line = m_reader.text();
        // A site line or an R410 line opens what comes next. It stays the current line, and
        // readRecords goes on from it.
        if (!line.contains('/') && (siteNumber() >= 0 || SplitR410CaptureLine(line))) break;
        if (!layout) {
            layout.emplace(line);
            continue;
        }
        const QStringList fields = line.split('/');
        add(*layout, fields, "S");
        // Set anew for each record, since only the last one before a missing end line can be cut
        // short.
        unclosed = layout->endsInMessage(fields) ? std::optional(place()) : std::nullopt;
    }
    m_cutRecord = unclosed;  // the block has no end line, so that record may be cut short
    if (m_cutRecord) throw failure(Text::UnrecognizedLine, m_cutRecord->line);
    return more;
}

/// From the current line to the end of the file.
void CaptureImport::ParseR410Lines() {
    m_summary.type = ImportSummary::R410;
    qsizetype lengthBefore = 0;
    do {
        const QString line = m_reader.text();
        const auto record = SplitR410CaptureLine(line);
        // A long record cut to just the length of a short one would split without complaint; being
        // shorter than the line before gives it away. The first line has none to compare with.
        const bool isCutShort = m_reader.isCut() && line.size() < lengthBefore;  // though it can be split
        if (!record || isCutShort) {
            m_site = {};  // unknown: the site stands at the end of the line
            throw failure(Text::UnrecognizedLine, line);
        }
        lengthBefore = line.size();

        if (record->siteId != m_site.id) enterSite(record->siteId);
        if (m_site.controller.family != ControllerType::R410)
            throw failure(Text::UnknownSiteInFile, m_site.id);
        add(R410Record::layout(), ApplyR410NetworkNumber(record->fields), "R");
    } while (m_reader.next());
}

/// The cards of an R410 get the numbers by which the other controllers know them.
QStringList CaptureImport::ApplyR410NetworkNumber(QStringList fields) {
    // For network number "12" without DadidevIs10Digits, card "0345" becomes "12000345". It keeps
    // its short number only where the fleet knows that one and not the long one. An empty card
    // stays empty and doesn't turn into a bare prefix.
    if (m_job.R410SystemVersion || !m_settings.R410CrdUsedInQul2) return fields;
    const QString prefix = (m_site.r410NetworkNumber + (m_site.dadidevIs10Digits ? "" : "00")).trimmed();
    for (const int index : {R410Record::Card1, R410Record::Card2}) {
        const QString card = fields[index].trimmed();
        const QString longNumber = card.isEmpty() ? QString() : prefix + card;
        if (!m_fleet.CardExists(card) || m_fleet.CardExists(longNumber)) fields[index] = longNumber;
    }
    return fields;
}

void CaptureImport::add(const CaptureLayout &layout, const QStringList &fields, const char *source) {
    if (auto record = ParseRecordLine(layout, fields)) {
        Fuelling fuelling(std::move(*record));
        fuelling.siteId = m_site.id;
        fuelling.importSource = source;
        fuelling.importDate = m_importDate;
        m_rules.apply(fuelling, layout, m_site.controller.code == SystemCode::R7300UserIds);
        const bool isIncomplete = !fuelling.reason.isEmpty();
        if (isIncomplete) fuelling.pollDate = m_pollDate;
        // The text is kept for incomplete records, and for all of them where others waited in
        // TransIncomplete at the start. It is the site and the fields as they came in, R410 cards
        // with their new numbers; bars become slashes, and quotes become blanks.
        if (isIncomplete || m_othersWait)
            fuelling.textRec = m_site.id + fields.join('/').replace('|', '/').replace('"', ' ');
        m_staging.add(fuelling);
    } else {
        // ParseRecordLine gives nothing for a record that is to be skipped; a broken one throws
        // and ends the import.
        m_summary.count(ImportSummary::Discarded);
    }
    m_progress.advance(m_reader.position());
    if (m_progress.cancelRequested()) throw failure(Text::Cancelled);
}

void CaptureImport::moveIn() {
    // The operator may have renumbered a site since its lines were read.
    for (const Site &site : std::as_const(m_sites))
        if (siteOf(m_db, site.id).controller.family != site.controller.family)
            throw failure(Text::UnknownSiteInFile, site.id);
    // Needs the transaction of ImportTransactions, in which ArchivedRows takes its lock before the
    // first row is moved.
    m_staging.moveIn(ArchivedRows(m_job, m_db), m_job.IgnoreCardAccountChecking ? nullptr : &m_fleet,
                     m_summary, m_progress);
    m_fleet.save();
    WriteSummaryRecord(m_job, m_db, m_summary);
}
}  // namespace

// A file that isn't there goes to nothingToImport, not to failed(). On success the result holds
// the position up to which the file was read.
ImportResult ImportTransactions(const ImportJob &job, Progress &progress, Workspace *caller) {
    job.log("Transactions Import from file: " + job.file() + " to database " + job.database() +
            " started...");
    if (!fileExists(job.file())) return nothingToImport(job, captureType(job));

    std::optional<LineReader> reader;
    try {
        reader.emplace(job.file());
    } catch (const Error &error) {
        job.log("Error when opening source file: " + numberAndText(error));
        return failed(error);
    }

    try {
        Workspace own(QStringLiteral("UndoChangesIfCancelOrError") +
                      QDateTime::currentDateTime().toString(Qt::ISODate));
        Workspace &workspace = caller ? *caller : own;
        CaptureImport import(job, progress, *reader, workspace.open(job.database()));
        // Errors in reading get their place in the file, which the outer handler couldn't give; a
        // cancel goes back without one.
        try {
            if (!import.readRecords()) return failed(failure(Text::Cancelled));
        } catch (const Error &error) {
            const Place place = import.place();
            job.log(
                QString("Error during Transactions Import: %1 when processing %2 file, line (%3): %4")
                    .arg(numberAndText(error), job.file(), QString::number(place.lineNumber), place.line));
            return failed(error.number() == Text::Cancelled.number ? error : atPlace(error, job, place));
        }
        // Opened only now, so that it doesn't hold the database while the file is read.
        Transaction transaction(workspace);
        import.moveIn();
        transaction.commit();
    } catch (const Error &error) {
        if (error.number() != Text::Cancelled.number)
            job.log("General Error during Transactions Import: " + numberAndText(error));
        return failed(error);
    }
    job.log("Transactions Import completed.");
    return {0, {}, reader->position()};
}

}  // namespace converter
