/*
 * Measures reports and the tank reconciliation on a generated year of a million transactions:
 * whole runs, the first page, peak memory and the time to abandon a job. The bare functions read
 * comparable rows straight through SQLite, while the others go through the report runner and throw
 * if pages or rows are missing. All of them use the one database behind fleet(), which is built on
 * first use, so each measurement calls fleet() before its clock or memory count starts.
 */
#include "baredatabase.h"
#include "benchmark.h"
#include "reports/runner/reportlink.h"
#include "reports/runner/tankrec.h"
#include "tests/layouts/reportfleet.h"

#include <unistd.h>
#include <QApplication>
#include <QEventLoop>
#include <QThread>
#include <QTimeZone>

using namespace runner;

namespace {
const QDateTime newYear({2025, 1, 1}, {0, 0}, QTimeZone::utc());
// A million steps of 31 seconds are 31,000,000 s, or about 359 days, so all transactions fall
// within the year of 31,536,000 s. With 32 the last ones would spill over.
constexpr int secondsApart = 31;
const ReportCriteria year{.from = newYear, .to = newYear.addYears(1).addSecs(-1)};
// Holds exactly the first 100,000 transactions, numbers 0 to 99,999. Number 100,000 lies on the
// full 3,100,000 s, which the - 1 shuts out.
const ReportCriteria weeks{.from = newYear, .to = newYear.addSecs(100'000 * secondsApart - 1)};

/// A year of a million transactions of 200 accounts, at 20 sites with three tanks that are read daily.
class BusyYear : public ReportFolder {
public:
    BusyYear() {
        fill(20, "Site (SiteId, Name) SELECT printf('%03d', i + 1), 'Yard ' || i");
        fill(60,
             "SiteTanks (SiteID, TankID, ProdId, Ttype) SELECT " + tank + ", printf('%02d', i / 20 + 1), 0");
        fill(60, "SitePumps (SiteId, Pump, Hose1) SELECT " + tank + ", printf('%02d', i / 20 + 1)");
        // 60 tanks make up one day, so i / 60 is the day, and each tank gets 365 readings.
        fill(60 * 365, "SiteTankInventory (SiteID, TankID, InventoryDate, InventoryNet, UseInRec) SELECT " +
                           tank +
                           ", datetime('2025-01-01 06:00', (i / 60) || ' days'), 5000 + i % 997, TRUE");
        // The division comes first and drops the remainder, which makes the deliveries weekly: row
        // 125 gives 125 / 60 * 7 = 14 days, so 16 January.
        fill(60 * 52, "SiteTankDeliveries (SiteID, TankID, StartTime, DeliveryDate, DeliveredNet) SELECT " +
                          tank +
                          ", datetime('2025-01-02 09:00', (i / 60 * 7) || ' days'),"
                          " datetime('2025-01-02 09:40', (i / 60 * 7) || ' days'), 7000");
        fill(200, "Account (AcctNum, Name) SELECT 100000 + i, 'Department ' || i");
        fill(4000,
             "Card (CardNumber, CardType, AcctNum)"
             " SELECT 10000 + i, iif(i < 2000, 'D', 'V'), 100000 + i % 200");
        // Cards and accounts agree with the Card table: row 300 has 300 * 7 % 2000 = 100, so cards
        // 10100 and 12100, and both belong to account 100100. A time of exactly midnight is cut
        // off, so row 0 has the date '2025-01-01' alone.
        fill(1'000'000,
             QString("Transactions (SiteID, TransNum, Date, Card1, Card2, DrvrName, VehcName, AcctNum, Pump,"
                     " ProdId, Qty, PPG, TransTotal, Odometer)"
                     " SELECT printf('%03d', i % 20 + 1), i % 10000,"
                     " replace(datetime('2025-01-01', (i * %1) || ' seconds'), ' 00:00:00', ''),"
                     " 10000 + i * 7 % 2000, 12000 + i * 7 % 2000, 'A RIVERA', 'TRUCK 12',"
                     " 100000 + i * 7 % 200, 101 + i % 3, printf('%02d', i % 3 + 1), 5 + i % 40000 / 1e3,"
                     " 3.859, round((5 + i % 40000 / 1e3) * 3.859, 2), 100000 + i % 900000")
                 .replace("%1", QString::number(secondsApart)));
        // Gets the new file onto the disk before anything is timed.
        sync();
    }

    void readBare(const QByteArray &sql) const { require(BareDatabase(path()).read(sql) > 0, "No rows."); }

private:
    // The text names the table and its columns and ends in a SELECT without a FROM, which is added
    // here. Its i runs from 0 to rows - 1.
    void fill(int rows, const QString &into) {
        open().execute(
            "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n LIMIT ?) INSERT INTO " + into +
                " FROM n",
            rows);
    }

    // Two columns, the site and the tank. Row 45 is site 006 and tank 03 (45 / 20 % 3 + 1), and
    // row 60 begins again at site 001 and tank 01. The constructor can use it because members are
    // initialized before its body.
    const QString tank = "printf('%03d', i % 20 + 1), printf('%02d', i / 20 % 3 + 1)";
};

// Built by the first call and shared by all later ones, so nothing that is measured may change
// what another measurement reads.
const BusyYear &fleet() {
    static const BusyYear fleet;
    return fleet;
}

QByteArray between(const ReportCriteria &period) {
    // Spaces at both ends, because callers join it directly to the column name before it and the
    // clause after it.
    return (" BETWEEN '" + Value(period.from).toString() + "' AND '" + Value(period.to).toString() + "' ")
        .toUtf8();
}

/// The best of some runs: the first may have to fetch the file, and short ones are easily disturbed.
Measure timed(const std::function<void()> &work, int runs = 2) {
    return bestOf(runs, [=] {
        // Makes sure that the database exists before the clock starts.
        fleet();
        return seconds(work);
    });
}

// The year is the whole table, so for it a scan is quicker than the index of the dates.

void bareSummary() {
    fleet().readBare(
        "SELECT AcctNum, ProdId, count(*), sum(Qty), sum(TransTotal)"
        " FROM Transactions NOT INDEXED WHERE Date" +
        between(year) + "GROUP BY 1, 2");
}

void bareDetail() {
    fleet().readBare(
        "SELECT AcctNum, Date, SiteID, TransNum, Card1, DrvrName, Card2, VehcName, Odometer, ProdId,"
        " Qty, PPG, TransTotal FROM Transactions WHERE Date" +
        between(weeks) + "ORDER BY 1, 2");
}

// Fetches one row, yet SQLite has to read and sort the whole year for it, since NOT INDEXED rules
// out an index that already has the order.
void bareFirstRowByVehicle() {
    BareDatabase db(fleet().path());
    const BareStatement rows = db.prepare(
        "SELECT Card2, VehcName, Date, SiteID, TransNum, AcctNum, Card1, DrvrName, Odometer, MilesTraveled,"
        " MPG, ProdId, Qty, PPG, TransTotal FROM Transactions NOT INDEXED WHERE Date" +
        between(year) + "ORDER BY Card2, Date");
    require(db.step(rows), "No rows.");
}

// Only reads the three tables that the reconciliation draws on; it computes and stores nothing.
void bareReconciliation() {
    fleet().readBare(
        "SELECT SiteID, Pump, Date, Qty, R410Trans FROM Transactions NOT INDEXED"
        " WHERE NOT DontIncludeInRec AND Date" +
        between(year));
    fleet().readBare("SELECT * FROM SiteTankInventory WHERE UseInRec AND InventoryDate" + between(year));
    fleet().readBare("SELECT * FROM SiteTankDeliveries WHERE DeliveryDate" + between(year));
}

void summary() {
    if (!makeReport(fleet().order("cActivity Sum By Acct", year)).count()) throw Error(0, "No summary.");
}

void detail() {
    const Pages pages = makeReport(fleet().order("cActivity Det By Acct", weeks));
    // The total on the last page shows that all rows of the period went into the report.
    if (linesOf(pages, pages.count()).filter("100,000 transactions").isEmpty())
        throw Error(0, "Rows are missing.");
}

void reconciliation() {
    ReconcileTanks({linkReportQueries(fleet().path(), false), fleet().path(), year.from, year.to, true, {}});
    // 365 readings of a tank have 364 intervals between them, which for 60 tanks makes 21,840
    // rows.
    if (fleet().open().value("SELECT count(*) FROM SiteReconciliation").toInt() != 60 * 364)
        throw Error(0, "Rows are missing.");
}

double detailMegabytes() {
    // Called first so that building the database doesn't count towards the peak.
    fleet();
    return peakMegabytes(detail);
}

double firstPageTime(const QString &layout, const ReportCriteria &period) {
    QEventLoop loop;
    const auto job = startReport(fleet().order(layout, period));
    QObject::connect(job.get(), &ReportJob::pagesAdded, &loop, &QEventLoop::quit);
    // A report can also end without any page. Without this connection the loop would then never
    // quit; with it the check below throws.
    QObject::connect(job.get(), &ReportJob::finished, &loop, &QEventLoop::quit);
    const double time = seconds([&] { loop.exec(); });
    if (job->pages().count() == 0) throw Error(0, "No page.");
    return time;
}

double firstDetailPage() {
    return firstPageTime("cActivity Det By Acct", weeks);
}

double firstPageByVehicle() {
    return firstPageTime("cActivity Det By Vehicle", year);
}

/// While the database is still sorting a whole year.
double abortTime() {
    auto job = startReport(fleet().order("cActivity Det By Acct", year));
    // Gives the job half a second to get under way. The figure is then just the time that
    // destroying it takes.
    QThread::msleep(500);
    return seconds([&] { job.reset(); });
}
}  // namespace

int main(int argc, char **argv) {
    QApplication application(argc, argv);
    // The first page of the detail report is set against the whole of the same report, and memory
    // and aborting against fixed figures; the others have a bare counterpart.
    return runBenchmarks(
        {{"report_summary", 1.5, bare(timed(bareSummary)), timed(summary)},
         {"report_detail", 4, bare(timed(bareDetail, 7)), timed(detail, 7)},
         {"report_detail_megabytes", 1, constant(150), detailMegabytes},
         {"report_detail_first_page", 0.8, ourOwn(timed(detail, 3)), bestOf(3, firstDetailPage)},
         {"report_by_vehicle", 3, bare(timed(bareFirstRowByVehicle, 3)), bestOf(3, firstPageByVehicle)},
         {"report_abort", 1, constant(0.2), abortTime},
         {"reconciliation", 3, bare(timed(bareReconciliation)), timed(reconciliation)}},
        argc, argv);
}
