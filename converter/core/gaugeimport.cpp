/*
 * Imports a tank gauge report into the tables of tank readings and deliveries, all within one
 * transaction. ImportGauge() opens the file and the database; run() then goes from site to site,
 * readBlock() through the lines of a site, and readEntry() hands each line by its kind to a method
 * that stores it and tells how it counts in the summary. An error at a line ends the run before
 * the commit. A LoggedError is already in the log, so the handlers further out pass it on without
 * logging it again.
 */
#include "archivedrows.h"
#include "domain/exchangefiles.h"
#include "gaugereport.h"
#include "importjob.h"
#include "messages.h"
#include "numbers.h"
#include "platform/system/files.h"
#include "textfile.h"

#include <QRegularExpression>

namespace converter {

namespace {
constexpr int ManifoldError = 9999;
constexpr int FirstManifoldTank = 51;  // the tank that stands for manifold group 1

/// An end line or the kind of an entry that was cut short. The next site's line may have gone into it.
bool hidesSiteLine(const QString &line) {
    // The kind may break off after "i", "i2" or "i20", with the site's three digits directly
    // behind: "i20" and "012 " make "i20012 ".
    static const QRegularExpression cut(R"(^(?:\*|i(?:20?\d|[^2])\d\d(?: |$)))");
    return cut.match(line).hasMatch();
}

/// A site line that was cut short, with that of the next poll directly behind it.
bool isTwoSiteLines(const QString &line) {
    // "012 03/05" cut off before "013 03/06/" reads "012 03/05013 03/": three digits stand where a
    // site line has none, followed by a new date or the end of the line.
    static const QRegularExpression merged(R"(^[\d/ :]+\d{3}(?: \d\d/|$))");
    return merged.match(line).hasMatch();
}

/// One run over a gauge report: site blocks with a line for each reading and delivery.
class GaugeImport {
public:
    GaugeImport(const ImportJob &job, Progress &progress, LineReader &reader, const Database &db)
        : m_job(job), m_progress(progress), m_reader(reader), m_db(db), m_archived(job, db) {
        m_summary.type = ImportSummary::Gauge;
    }

    void run();
    // The last error of UpdateRecord(), which doesn't end the run. ImportGauge() reports it once
    // the rest is committed.
    const std::optional<Error> &failedUpdate() const { return m_failedUpdate; }

private:
    using Kind = ImportSummary::Kind;

    void openTables() const;
    bool enterSite();  // False where the line names none
    LoggedError badSiteLine();
    LoggedError atThisLine(const Error &error) const;
    Error inPlainWords(const Error &error) const;
    void readBlock();
    std::optional<Kind> readEntry();  // nothing for an unknown kind
    Kind addInventory(const TankReading &reading);
    Kind addDelivery(const TankDelivery &delivery);
    Kind addReconDelivery(const ReconciledDelivery &delivery);
    Kind adjustDelivery(const DeliveryKey &key, const Value &date, const ReconciledDelivery &delivery);
    Kind UpdateRecord(const DeliveryKey &key, const ReconciledDelivery &delivery);
    QString tankId(int tank);
    template <class... Args>
    bool insert(const QString &sql, const Args &...args);  // False: it is there already
    QString place() const { return QString("(@Line: %1)").arg(m_reader.lineNumber()); }

    // Job, progress and reader are held by reference and have to outlive the import.
    const ImportJob &m_job;
    Progress &m_progress;
    LineReader &m_reader;
    Database m_db;
    const ArchivedRows m_archived;
    ImportSummary m_summary;
    QString m_siteId;
    std::optional<Error> m_failedUpdate;
};

// Each round starts at a site line and leaves the reader at the end of a block. A cancellation is
// noticed between blocks and thrown, so that the commit isn't reached.
void GaugeImport::run() {
    openTables();
    while (m_reader.next()) {
        if (m_progress.cancelRequested()) throw failure(Text::Cancelled);
        if (!enterSite()) throw badSiteLine();
        readBlock();
        m_progress.advance(m_reader.position());
    }
    m_job.log("Tank Gauge Data Import completed.");
    WriteSummaryRecord(m_job, m_db, m_summary);
}

void GaugeImport::openTables() const {
    try {
        // LIMIT 0 fetches no row, but the statement fails where a table is missing, so this shows
        // before any line is read.
        m_db.value("SELECT 1 FROM SiteTankInventory, SiteTankDeliveries LIMIT 0");
    } catch (const Error &error) {
        m_job.log(
            QString("Error opening Table. System Reports ID: %1; %2").arg(error.number()).arg(error.text()));
        throw LoggedError(error);
    }
}

// Entry lines begin with a letter, so their first three characters are no number. That lets
// readBlock() use this method to tell site lines from entries. Site 7 becomes "007".
bool GaugeImport::enterSite() {
    bool isNumber;
    const int site = m_reader.text().left(3).toInt(&isNumber);
    if (!isNumber || site < 0) return false;
    // Thrown rather than answered with false, as readBlock() would take false for an entry line.
    if (isTwoSiteLines(m_reader.text())) throw badSiteLine();
    m_siteId = padded(site, 3);
    return true;
}

LoggedError GaugeImport::badSiteLine() {
    m_job.log("Error in Site ID");
    // Cleared before the place is added, or the error would name the site of the block before.
    m_siteId.clear();
    return atThisLine(failure(Text::UnrecognizedLine, m_reader.text()));
}

LoggedError GaugeImport::atThisLine(const Error &error) const {
    return LoggedError(atPlace(error, m_job, {m_reader.lineNumber(), m_reader.text(), m_siteId}));
}

/// Rewords the error for a missing site or tank, which the database tells by the names of its tables.
Error GaugeImport::inPlainWords(const Error &error) const {
    if (error.number() != ErrorNumber::RelatedRecordMissing) return error;
    // The site is asked for first, because a missing site would otherwise be reported as a missing
    // tank.
    if (m_db.value("SELECT 1 FROM Site WHERE SiteId = ?", m_siteId).isNull())
        return Error(error.number(), text(Text::UnknownSiteInFile) + m_siteId);
    return Error(error.number(), text(Text::UnknownTank).arg(m_reader.text().mid(14, 2).toInt()));
}

// Returns only at the end of a block; a file that stops earlier is an error, so a report that was
// cut off isn't stored in part.
void GaugeImport::readBlock() {
    while (m_reader.next()) {
        if (m_reader.line() == ExchangeFile::BlockEnd) return;
        // This has to come before the entries: it sets m_siteId, to which the lines that follow
        // are booked.
        if (enterSite()) continue;  // a poll broke off, and that of the next site follows
        // Going on here would book the entries of the hidden site to the one before, so the import
        // stops.
        if (hidesSiteLine(m_reader.text())) throw badSiteLine();
        // An unknown kind is logged and skipped without being counted, and the block goes on.
        if (const auto kind = readEntry())
            m_summary.count(*kind);
        else
            m_job.log("Unknown Entry in Tank Gauge Data File.  Entry is skipped");
    }
    m_job.log("Unexpected end of file");
    throw atThisLine(failure(Text::UnexpectedEnd));
}

std::optional<ImportSummary::Kind> GaugeImport::readEntry() {
    // The trailing spaces, which text() lacks, are put back, so that the line has its full length
    // when it is parsed.
    const QString line = m_reader.text() + QString(m_reader.trailingSpaces(), ' '), kind = line.left(4);
    const char *routine = kind == "i201"   ? "ParseInventory"
                          : kind == "i202" ? "ParseDelivery"
                                           : "ParseReconDelivery";
    try {
        if (kind == "i201") return addInventory(ParseInventory(line));
        if (kind == "i202") return addDelivery(ParseDelivery(line));
        if (kind == "i20B") return addReconDelivery(ParseReconDelivery(line));
        return {};
    } catch (const LoggedError &) {
        // tankId() has logged this error and added its place; the last handler would do both
        // again.
        throw;
    } catch (const MissingArchive &missing) {
        // Only this entry is lost: it counts as discarded and the run goes on, whereas the other
        // errors end it.
        m_job.log(QString("%1 of site %2, tank %3, %4 left out, because the archive is missing.")
                      .arg(kind == "i201" ? "Reading" : "Delivery", m_siteId,
                           QString::number(line.mid(14, 2).toInt()), Value(missing.date).toString()));
        return Kind::Discarded;
    } catch (const Error &refusal) {
        // Reworded before it is logged, so that the log and the result tell the same.
        const Error error = inPlainWords(refusal);
        m_job.log(QString("Exception occurred in TxtConverter.%1. %2%3 System Reports ID: %4; %5")
                      .arg(routine, place(), kind == "i201" ? " " : "", QString::number(error.number()),
                           error.text()));
        throw atThisLine(error);
    }
}

template <class... Args>
bool GaugeImport::insert(const QString &sql, const Args &...args) {
    // The statement has to end with its VALUES for the clause to fit. The clause passes over rows
    // whose key is taken; a missing site or tank is still an error, which inPlainWords() rewords.
    return m_db.execute(sql + " ON CONFLICT DO NOTHING", args...) > 0;
}

ImportSummary::Kind GaugeImport::addInventory(const TankReading &reading) {
    const QString tank = tankId(reading.tank);
    // The insert finds duplicates only in the table itself, so the archive has to be asked
    // separately.
    if (m_archived.hasReading(m_siteId, tank, reading.moment)) return Kind::Duplicate;
    const bool added = insert(
        "INSERT INTO SiteTankInventory (SiteID, TankID, InventoryDate, InventoryTime, InventoryGross,"
        " InventoryNet, Ullage, ProductHeight, WaterHeight, Temperature, WaterVolume, UseInRec)"
        " VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, TRUE)",
        m_siteId, tank, reading.moment, reading.time, reading.gross, reading.net, reading.ullage,
        reading.productHeight, reading.waterHeight, reading.temperature, reading.waterVolume);
    return added ? Kind::InventoryRec : Kind::Duplicate;
}

ImportSummary::Kind GaugeImport::addDelivery(const TankDelivery &delivery) {
    const DeliveryKey key{m_siteId, tankId(delivery.tank), delivery.start, delivery.end};
    // The insert alone wouldn't notice a reconciled delivery, which is dated by its start. One
    // from 23:50 on 1 May to 00:20 on 2 May is stored under 1 May, while this row would go under 2
    // May.
    if (key.isIn(m_db) || m_archived.hasDelivery(key)) return Kind::DeliveryDup;
    const bool added = insert(
        "INSERT INTO SiteTankDeliveries"
        " (SiteID, TankID, DeliveryDate, StartTime, DeliveryTime, Delivered, DeliveredNet, DeliveredWater)"
        " VALUES (?, ?, ?, ?, ?, ?, ?, ?)",
        m_siteId, key.tankId, delivery.end, delivery.start, delivery.endTime, delivery.delivered,
        delivery.deliveredNet, delivery.deliveredWater);
    return added ? Kind::DeliveryRec : Kind::DeliveryDup;
}

// There are three outcomes. Without a row of this end the delivery is added; a row dated by the
// same start makes the insert fail and gets the new figures; a row under another date is moved to
// this start.
ImportSummary::Kind GaugeImport::addReconDelivery(const ReconciledDelivery &delivery) {
    const DeliveryKey key{m_siteId, tankId(delivery.tank), delivery.start, delivery.end};
    if (m_archived.hasDelivery(key)) return Kind::DeliveryDup;
    const Value date = key.dateIn(m_db);
    if (!date.isNull() && date != Value(key.start)) return adjustDelivery(key, date, delivery);
    const bool added = insert(
        "INSERT INTO SiteTankDeliveries"
        " (SiteID, TankID, DeliveryDate, StartTime, DeliveryTime, Delivered, DeliveredNet, ChangedOrRecGauge)"
        " VALUES (?, ?, ?, ?, ?, ?, ?, TRUE)",
        m_siteId, key.tankId, delivery.start, delivery.startTime, delivery.end.time, delivery.delivered,
        delivery.deliveredNet);
    // The insert is refused where the reconciled delivery is there already, so its row is updated
    // instead.
    return added ? Kind::DeliveryRec : UpdateRecord(key, delivery);
}

/// The row becomes what it would be had the delivery come so at first. A plain one, which is dated by its
/// end, stays as the operator has corrected it.
ImportSummary::Kind GaugeImport::adjustDelivery(const DeliveryKey &key, const Value &date,
                                                const ReconciledDelivery &delivery) {
    // A row dated by its end is changed only while ChangedOrRecGauge isn't set; one under another
    // date, from an earlier start, is changed in any case. OR IGNORE leaves the row alone where
    // the new date is taken, and the delivery then counts as a duplicate.
    const qint64 adjusted = m_db.execute(
        "UPDATE OR IGNORE SiteTankDeliveries"
        " SET DeliveryDate = ?, StartTime = ?, Delivered = ?, DeliveredNet = ?, ChangedOrRecGauge = TRUE"
        " WHERE SiteID = ? AND TankID = ? AND DeliveryDate = ?"
        " AND (ChangedOrRecGauge IS NOT TRUE OR DeliveryDate <> ?)",
        key.start, delivery.startTime, delivery.delivered, delivery.deliveredNet, key.siteId, key.tankId,
        date, key.end);
    return adjusted ? Kind::Other : Kind::DeliveryDup;
}

/// A reconciled delivery that comes again, with the gauge's latest figures.
ImportSummary::Kind GaugeImport::UpdateRecord(const DeliveryKey &key, const ReconciledDelivery &delivery) {
    try {
        // Databases of earlier versions hold the start with its date.
        const qint64 updated = m_db.execute(
            "UPDATE SiteTankDeliveries SET Delivered = ?, DeliveredNet = ?, ChangedOrRecGauge = TRUE"
            " WHERE SiteID = ? AND TankID = ? AND DeliveryDate = ?"
            " AND StartTime IN (?, ?) AND DeliveryTime = ?",
            delivery.delivered, delivery.deliveredNet, key.siteId, key.tankId, delivery.start,
            delivery.startTime, delivery.start, delivery.end.time);
        if (updated != 1)
            m_job.log(
                "Exception occurred in TxtConverter.UpdateRecord. \r\n"
                "Database integrity error - Too many records returned");
    } catch (const Error &error) {
        // Kept instead of thrown, so that one failed update doesn't undo the import. A later
        // failure replaces it.
        m_failedUpdate = error;
        m_job.log(QString("Exception occurred in TxtConverter.UpdateRecord.  System Reports ID: %1; %2")
                      .arg(error.number())
                      .arg(error.text()));
    }
    return Kind::Other;
}

/// The tank's id, or that of the one tank that stands for the manifold group.
QString GaugeImport::tankId(int tank) {
    // Numbers from 51 on mean groups: 51 is group 1 and 52 is group 2.
    if (tank < FirstManifoldTank) return QString::number(tank);
    // Only masters (3), also of blends (5), choose their group. All other tanks carry group 1.
    constexpr auto find =
        "SELECT TankID FROM (SELECT TankID, rank() OVER (ORDER BY CASE Ttype WHEN 3 THEN 1 WHEN 5 THEN 1"
        " WHEN 6 THEN 2 ELSE 3 END) AS place FROM SiteTanks WHERE SiteID = ? AND LGGrp = ?) WHERE place = 1";
    // rank() gives equal tanks the same place, so all of the best class present come back. Types
    // 3, 6 and 1 yield only the first; type 6 counts where there is no 3 or 5, and the others only
    // where there is none of these. Two masters both come back and are refused below.
    QStringList masters;
    for (const Row &row : m_db.read(find, m_siteId, QString::number(tank - FirstManifoldTank + 1)))
        masters << row[0].toString();
    if (masters.size() == 1) return masters.first();

    const QString source = "Exception occurred in TxtConverter.GetManifoldGroupMasterTank. " + place();
    // Without exactly one master, the entry can't be given to a tank. Both cases are logged here
    // and thrown as a LoggedError, which ends the run.
    if (masters.isEmpty()) {
        m_job.log(QString("%1 No tanks configured for manifold group %2").arg(source).arg(tank));
        throw atThisLine(
            Error(ManifoldError, QString("No tanks configured for Manifold Group %1").arg(tank)));
    }
    m_job.log(QString("%1 Too many tanks configured for manifold group %2").arg(source).arg(tank));
    throw atThisLine(Error(ManifoldError, "Too many tanks configured as master for group x"));
}
}  // namespace

ImportResult ImportGauge(const ImportJob &job, Progress &progress) {
    if (!fileExists(job.file())) return nothingToImport(job, ImportSummary::Gauge);
    try {
        LineReader reader(job.file());
        // An empty file gives a default result, before anything is logged or the database is
        // opened.
        if (reader.size() == 0) return {};
        progress.setFromTo(text(Text::FromGauge));
        progress.start(reader.size());
        job.log("Tank Gauge Transactions Import from file: " + job.file() + " to database " + job.database() +
                " started...");

        Workspace workspace("UndoTGChangesIfCancelOrError" +
                            QDateTime::currentDateTime().toString(Qt::ISODate));
        Transaction transaction(workspace);
        // The database is opened in the workspace of the transaction, so that what the import
        // writes belongs to it.
        GaugeImport import(job, progress, reader, workspace.open(job.database()));
        import.run();
        transaction.commit();
        if (progress.cancelRequested()) job.log("Tank Gauge Data Import Cancelled by User.");
        // Asked after the commit: the result is a failure, although the other entries are stored.
        if (import.failedUpdate()) return failed(*import.failedUpdate());
        return {0, {}, reader.position()};
    } catch (const LoggedError &error) {
        return failed(error);
    } catch (const Error &error) {
        // A cancellation arrives here as an Error as well and is told from the others by its
        // number.
        job.log(
            error.number() == Text::Cancelled.number
                ? QString("Tank Gauge Data Import Cancelled by User.")
                : QString("Exception occurred in TxtConverter.ImportGaugeData.  System Reports ID: %1; %2")
                      .arg(error.number())
                      .arg(error.text()));
        return failed(error);
    }
}

}  // namespace converter
