/*
 * Pairs the readings of each tank and computes a row for every pair: what was in the tank,
 * delivered, sold and left. Masters take in the volumes of their slaves, and the sales of a blend
 * are shared out to the tanks that feed it. ReconcileTanks() calls compute(), which only collects
 * in memory, then write(), which replaces the table, then omissions(), which puts into words what
 * compute() noted on the way. An error in any of them is logged and passed on as a single kind of
 * error.
 */
#include "tankrec.h"

#include "makereport.h"
#include "platform/database/interruption.h"
#include "shared/logging.h"
#include "sitebook.h"
#include "texts/runner/making.h"

#include <algorithm>
#include <cmath>
#include <QLocale>
#include <set>

namespace runner {

namespace {
using Tank = SiteBook::Tank;

struct Reading {
    QString site, tank;
    Value date;
    Instant at;
    std::optional<Thousandths> volume;
    Value waterHeight, waterVolume;
    // Null at the last reading of a tank, which therefore opens no row. It points into m_readings,
    // so that list must not grow once the readings are linked.
    const Reading *next = nullptr;  // of the same tank
};

// The closing reading is not kept here, as it is the next one of the opening reading. Volumes stay
// in thousandths until the INSERT divides them.
struct ReconciliationRow {
    const Reading *opening;
    QString product;
    Thousandths opened, delivered, sold, closed;
    Thousandths blended = 0;
    QString comment = {};
    bool isPassedOver = false;  // it has no figures then
};

// A reading without a volume stops the reconciliation. Counted as zero, it would look like an
// empty tank.
Thousandths measured(const Reading &reading) {
    if (!reading.volume) throwMissing("The volume of a reading of tank " + reading.tank);
    return *reading.volume;
}

class TankRec {
public:
    TankRec(const Reconciliation &run, const Progress &progress) : m_run(run), m_progress(progress) {}

    void compute() {
        const Interruption interruption(m_run.source, m_progress);
        readInventories();
        // Without readings there can be no rows, so the books are not read. write() then leaves
        // the table empty.
        if (!m_readings.empty()) m_books = SiteBook::readAll(m_run);
        for (const Reading &reading : m_readings) {
            stopIfCancelled(m_progress);
            // Must be set before anything else in the loop: book(), readingAt() and fail() all
            // work on this site.
            m_site = reading.site;
            const Tank *tank = book().tank(reading.tank);
            if (!tank)
                m_deletedTanks.insert({reading.site, reading.tank});  // the archive keeps their readings
            if (tank && reading.next) reconcile(*tank, reading, *reading.next);
        }
    }

    /// What the rows leave out, in words.
    QStringList omissions() const {
        // The span of a site runs from its first opening to its latest closing. The rows come in
        // the order of their openings, so the first one of a site sets the start. The closing
        // needs a maximum, as the tanks may be read at different times. A site without rows gets
        // no remarks about sales.
        std::map<QString, Span> reconciled;  // by site
        for (const ReconciliationRow &row : m_rows) {
            Span &span = reconciled.try_emplace(row.opening->site, Span{row.opening->at, 0}).first->second;
            span.closing = std::max(span.closing, row.opening->next->at);
        }

        QStringList remarks;
        const QString unit = m_run.source.value("SELECT lower(Unit) FROM Words").toString();
        const auto tell = [&](const QString &site, SiteBook::Sales sales, TextEntry one, TextEntry several) {
            if (sales.count == 0) return;
            const QLocale figures(QLocale::English);  // as in the columns
            remarks << text(sales.count == 1 ? one : several)
                           .arg(site, figures.toString(sales.count),
                                figures.toString(double(sales.volume) / 1000, 'f', 3), unit);
        };
        // The book exists for certain here, because reconcile() used it for the rows of this site.
        for (const auto &[site, span] : reconciled) {
            const SiteBook &book = m_books.at(site);
            tell(site, book.salesOfNoTank(span), Text::SaleOfNoTank, Text::SalesOfNoTank);
            tell(site, book.incompleteSales(span), Text::IncompleteSale, Text::IncompleteSales);
        }
        for (const auto &[blend, share] : m_wrongBlends)
            remarks << text(Text::BlendTooHigh)
                           .arg(blend.first, blend.second, QString::number(share * 100, 'f', 1));
        for (const auto &[site, tank] : m_deletedTanks) remarks << text(Text::TankDeleted).arg(site, tank);
        return remarks;
    }

    // The deletion and the new rows share one transaction, so a failure between them doesn't leave
    // a half-filled table.
    void write() const {
        Workspace workspace;
        Database db = workspace.open(m_run.DBPath);
        Transaction transaction(workspace);
        db.execute("DELETE FROM SiteReconciliation");
        for (const ReconciliationRow &row : m_rows) WriteReconciliationRow(db, row);
        transaction.commit();
    }

    void log(const QString &text, const char *type) const {
        if (!m_run.errorLog.isEmpty()) LogError(ERR_RECONCILE, text, type, m_run.errorLog);
    }

private:
    void readInventories() {
        // The order by date is what lets the loop below link each reading simply to the one before
        // it of the same tank.
        for (const Row &row :
             m_run.source.read("SELECT SiteID, TankID, InventoryDate, iif(?, InventoryNet, InventoryGross),"
                               " WaterHeight, WaterVolume"
                               " FROM SiteTankInventory WHERE UseInRec AND InventoryDate BETWEEN ? AND ?"
                               " ORDER BY InventoryDate, SiteID, TankID",
                               m_run.UseNet, m_run.FromDate, m_run.ToDate))
            m_readings.push_back({row[0].toString(), row[1].toString(), row[2], instantOf(row, 2),
                                  volumeOf(row, 3), row[4], row[5]});
        // Asks without UseInRec, so that AddSlaveInventories() can tell a slave whose readings
        // were left out from one that is not gauged.
        for (const Row &row : m_run.source.read("SELECT DISTINCT SiteID, TankID FROM SiteTankInventory"
                                                " WHERE InventoryDate BETWEEN ? AND ?",
                                                m_run.FromDate, m_run.ToDate))
            m_gauged.insert({row[0].toString(), row[1].toString()});
        // Links only when the list is complete, as a growing vector would move the readings away
        // from under the pointers.
        for (Reading &reading : m_readings) {
            std::vector<Reading *> &ofTank = m_byTank[{reading.site, reading.tank}];
            if (!ofTank.empty()) ofTank.back()->next = &reading;
            ofTank.push_back(&reading);
        }
    }

    // Only a reading of the very same second will do, as the volumes of a manifold can be added up
    // only for one moment.
    const Reading *readingAt(const QString &tank, Instant at) {
        const std::vector<Reading *> &readings = m_byTank[{m_site, tank}];
        const auto found = std::partition_point(readings.begin(), readings.end(),
                                                [&](const Reading *reading) { return reading->at < at; });
        return found != readings.end() && (*found)->at == at ? *found : nullptr;
    }

    // Keeps the number of the finding, by which ReconcileTanks() chooses the type in the log and
    // the wording.
    [[noreturn]] void fail(TextEntry finding, const QString &detail = {}) const {
        throw Error(finding.number, text(finding) + m_site + detail);
    }

    // A site that has readings but no tanks gets an empty book here, and its readings then count
    // as those of deleted tanks.
    const SiteBook &book() { return m_books[m_site]; }

    // No sales in the span give 0, but a tank without any hose ends the whole run, as its sales
    // can't be known.
    Thousandths soldFrom(const Tank &tank, Span span) {
        if (!book().hasPumps(tank.id)) fail(Text::TankWithoutPumps, text(Text::WhichTank).arg(tank.id));
        return book().MeteredSalesForTank(tank.id, span);
    }

    void reconcile(const Tank &tank, const Reading &opening, const Reading &closing) {
        // A slave gets no row of its own. Its volumes go into the row of its master.
        if (tank.type == SiteBook::Slave) return;
        const Span span{opening.at, closing.at};
        const Thousandths sold = soldFrom(tank, span);
        const SiteBook::Delivered delivered = book().DeliveriesForTank(tank.id, span);
        ReconciliationRow row{&opening,         tank.product, measured(opening),
                              delivered.volume, sold,         measured(closing)};
        // Only the first of up to three comments: those about slaves and blends replace it.
        if (delivered.withSales) row.comment = text(Text::DeliveryCalculated);

        const bool primary = tank.type == SiteBook::Primary || tank.type == SiteBook::MasterPrimary;
        const bool secondary = tank.type == SiteBook::Secondary || tank.type == SiteBook::MasterSecondary;
        if (tank.type == SiteBook::Master || tank.type == SiteBook::MasterPrimary ||
            tank.type == SiteBook::MasterSecondary)
            AddSlaveInventories(row, tank, span);
        // A MasterPrimary or MasterSecondary goes through both steps, first the slaves, then the
        // blends. A row that is passed over skips the second, which keeps the comment on the
        // missing reading.
        if ((primary || secondary) && !row.isPassedOver)
            addBlends(row, tank, span, primary ? Text::PrimaryBlend : Text::SecondaryBlend);
        m_rows.push_back(row);
    }

    void AddSlaveInventories(ReconciliationRow &row, const Tank &master, Span span) {
        bool hasSlaves = false;
        for (const Tank &slave : book().tanks()) {
            if (slave.type != SiteBook::Slave || slave.primary != master.id) continue;
            hasSlaves = true;
            // A slave without a gauge adds nothing and doesn't spoil the row.
            if (!m_gauged.contains({m_site, slave.id})) continue;
            const Reading *opening = readingAt(slave.id, span.opening),
                          *closing = readingAt(slave.id, span.closing);
            // A gauged slave that lacks one of the two readings would make the sum too low, so the
            // row keeps its place but loses its figures.
            if (!opening || !closing) {
                row.isPassedOver = true;
                row.comment = text(Text::ReadingLacks).arg(slave.id);
                return;
            }
            row.opened += measured(*opening);
            row.closed += measured(*closing);
        }
        if (hasSlaves) return;
        row.comment = text(Text::NoSlaves);
        // The row comment is repeated for every span, the entry in the log is made once for each
        // master. Tanks don't move after readAll(), so their address can serve as the key.
        if (m_warnedOf.insert(&master).second) log(text(Text::MasterWithoutSlaves) + m_site, "U");
    }

    /// The tank's share of every blend that it feeds, rounded once to hundredths.
    void addBlends(ReconciliationRow &row, const Tank &tank, Span span, TextEntry label) {
        // Shares are in millionths and volumes in thousandths, so their products are whole
        // billionths and add up without rounding errors.
        constexpr qint64 whole = 1'000'000;
        qint64 billionths = 0;
        QStringList shares;
        bool isBlended = false;
        for (const Tank &blend : book().tanks()) {
            if (blend.type != SiteBook::Blended || (blend.primary != tank.id && blend.secondary != tank.id))
                continue;
            if (!blend.primaryShare) throwMissing("The percentage of blended tank " + blend.id);
            isBlended = true;
            // The stored share is a fraction, 0.6 for 60 percent. A blend above 1 is left out of
            // the sum and goes to omissions().
            if (*blend.primaryShare > 1) {
                m_wrongBlends[{m_site, blend.id}] = *blend.primaryShare;
                continue;
            }
            const qint64 ofPrimary = std::llround(*blend.primaryShare * whole);
            // The secondary gets the remainder, so that both shares together give exactly the
            // whole.
            const qint64 share = blend.primary == tank.id ? ofPrimary : whole - ofPrimary;
            billionths += share * soldFrom(blend, span);
            // A share of 400000 is shown as "40.0%", one of 50000 as "05.0%".
            shares << QString::asprintf("%04.1f%%", std::round(double(share) / 1000) / 10);
        }
        // A tank whose type says that it feeds a blend must be named by one. If all its blends
        // were left out above, the row merely stays without blended sales.
        if (!isBlended) fail(Text::NoBlendedTank);
        if (shares.isEmpty()) return;
        // For 1234.567 sold at a share of 0.4, 493826800000 billionths are 49382.68 hundredths.
        // They are rounded to 49383 and stored as 493830 thousandths, which is 493.83.
        row.blended = std::llround(double(billionths) / (10 * whole)) * 10;
        row.comment = (text(label) + shares.join(", ")).left(50);
    }

    static void WriteReconciliationRow(Database &db, const ReconciliationRow &row) {
        static const QString insert =
            "INSERT INTO SiteReconciliation (SiteID, TankID, ProductID, OpenDate, CloseDate, OpenVolume,"
            " CalcDelivery, MeteredSales, BlendedSales, PolledInventory, WaterHeight, WaterVol, Comment)"
            " VALUES (?, ?, ?, ?, ?, ? / 1e3, ? / 1e3, ? / 1e3, ? / 1e3, ? / 1e3, ?, ?, nullif(?, ''))";
        const Reading &opening = *row.opening, &closing = *opening.next;
        // A row that is passed over gets nulls instead of figures, but still its dates, water and
        // comment.
        const auto figure = [&](Thousandths volume) { return row.isPassedOver ? Value() : Value(volume); };
        db.execute(insert, opening.site, opening.tank, row.product, opening.date, closing.date,
                   figure(row.opened), figure(row.delivered), figure(row.sold), figure(row.blended),
                   figure(row.closed), closing.waterHeight, closing.waterVolume, row.comment);
    }

    const Reconciliation &m_run;
    const Progress &m_progress;
    std::vector<Reading> m_readings;
    std::map<std::pair<QString, QString>, std::vector<Reading *>> m_byTank;
    std::map<QString, SiteBook> m_books;
    QString m_site;  // of the reading in hand
    std::set<const Tank *> m_warnedOf;
    std::set<std::pair<QString, QString>> m_gauged;  // by site, also those whose readings are all left out
    std::set<std::pair<QString, QString>> m_deletedTanks;
    std::map<std::pair<QString, QString>, double> m_wrongBlends;  // with their primary's share
    std::vector<ReconciliationRow> m_rows;
};
}  // namespace

QStringList ReconcileTanks(const Reconciliation &run, const Progress &progress) {
    TankRec tanks(run, progress);
    try {
        tanks.compute();
        tanks.write();
        return tanks.omissions();
    } catch (const Error &error) {
        // Comes first, so that a run that was cancelled is neither logged nor reported as a failed
        // reconciliation.
        stopIfCancelled(progress);
        tanks.log(error.text(), error.number() == Text::TankWithoutPumps.number ? "U" : "R");
        // Findings from 3001 to 3009 have texts that speak for themselves. Other errors get their
        // number in front, so that it isn't lost when the new error takes its place.
        const bool isFinding = error.number() > 3000 && error.number() < 3010;
        const QString cause = isFinding ? QString() : QString("Error: %1\r\n").arg(error.number());
        throw Error(ERR_RECONCILE, cause + error.text() + "\r\n\n" + text(Text::ReportAborted));
    }
}

}  // namespace runner
