/*
 * Makes the shipped reports from sample data and compares their lines with figures worked out
 * separately from the same fuelings. The function report() turns a layout's pages into lines with
 * '|' between the cells, lineWith() picks one, and shownTotals() and expectedTotals() bring both
 * sides into the same form. One fleet is built at first use and shared, so it must not be changed.
 * Tests that write data or set an archive date make a fleet or folder of their own.
 */
#include "domain/archive.h"
#include "platform/system/files.h"
#include "reportfleet.h"
#include "reports/runner/reportlink.h"

#include <gtest/gtest.h>
#include <QDir>
#include <QLocale>
#include <QPrinter>
#include <QRegularExpression>

using namespace runner;

namespace {
using Fueling = ReportFleet::Fueling;
using Filter = std::function<bool(const Fueling &)>;

const ReportFleet &fleet() {
    static const ReportFleet fleet;
    return fleet;
}

// Ends with the last second of March 31, so that the whole day belongs to it.
const ReportCriteria quarter{.from = QDateTime({2026, 1, 1}, {0, 0}),
                             .to = QDateTime({2026, 3, 31}, {23, 59, 59})};

bool inQuarter(const Fueling &f) {
    // Both ends count: a fueling at midnight of January 1 is in the quarter.
    return f.at >= quarter.from && f.at <= quarter.to;
}

QStringList report(const QString &layout, const ReportCriteria &criteria = quarter) {
    return linesOf(makeReport(fleet().order(layout, criteria)));
}

QString lineWith(const QStringList &lines, const QString &start) {
    for (const QString &line : lines)
        if (line.startsWith(start)) return line;
    // A text instead of an empty result, so that a failed comparison names the line that was
    // missing.
    return "no line with " + start;
}

QString fixed(qint64 units, int decimals) {
    // Adding `one` keeps the zeros after the point: 5 cents give 100 + 5 = 105, without the first
    // digit "05", hence "0.05". The units must not be negative.
    const qint64 one = decimals == 2 ? 100 : 1000;
    return QLocale(QLocale::English).toString(units / one) + '.' + QString::number(one + units % one).mid(1);
}

/// "count|quantity|price|amount" of the quarter's fuelings that pass the filter.
QString expectedTotals(const Filter &counts) {
    // Whole numbers keep these sums exact, so differences can't come from rounding on this side.
    qint64 count = 0, thousandths = 0, cents = 0;
    for (const Fueling &f : fleet().fuelings()) {
        if (!inQuarter(f) || !counts(f)) continue;
        ++count;
        thousandths += f.thousandths;
        cents += f.cents;
    }
    // A filter that lets nothing pass would compare mere zeros and prove little.
    EXPECT_GT(count, 0);
    // The price in thousandths, rounded half up by computing twice the value: 500 cents for 2.000
    // units give 500 * 20000 / 2000 = 5000, then 5001 / 2 = 2500, shown as 2.500. The lower limit
    // of 1 prevents a division by zero.
    const qint64 price = (cents * 20000 / std::max<qint64>(thousandths, 1) + 1) / 2;
    return QString("%1|%2|%3|%4").arg(count).arg(fixed(thousandths, 3), fixed(price, 3), fixed(cents, 2));
}

/// The same from the line of a summary ("Grand total|12|…") or of a detail ("Grand total, 12
/// transactions|…").
QString shownTotals(const QString &line) {
    static const QRegularExpression counted(", (\\d+) transactions?");
    // A detail line has the count in its label, so "Grand total, 12 transactions|a|b|c" becomes
    // "12|a|b|c". A summary line already ends with the four cells.
    const QString count = counted.match(line).captured(1);
    return count.isEmpty() ? line.section('|', -4) : count + '|' + line.section('|', -3);
}

QStringList allLayouts() {
    // These three aren't in the menu table. The others get their first letter from it: s for menu
    // item Z, otherwise c.
    QStringList layouts{"eRun Time Errors", "eRadEvav Errors", "eRadEvav Cmds"};
    for (const Row &row :
         fleet().open().read("SELECT iif(MenuItem = 'Z', 's', 'c') || RptName FROM CannedControl"))
        layouts << row[0].toString();
    return layouts;
}

/// With REPORT_PDFS set to a folder, the reports are left there to be looked at.
void keep(const Pages &pages, const QString &name) {
    if (!qEnvironmentVariableIsSet("REPORT_PDFS")) return;
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFileName(joinPath(qEnvironmentVariable("REPORT_PDFS"), name + ".pdf"));
    printer.setPageSize(QPageSize(pages.size(), QPageSize::Point, {}, QPageSize::FuzzyOrientationMatch));
    printPages(pages, printer);
}

// Gives 0 if the report was made, so a test can tell success from a particular error.
int failureOf(const ReportOrder &order) {
    try {
        makeReport(order);
    } catch (const Error &error) {
        return error.number();
    }
    return 0;
}
}  // namespace

TEST(Layouts, EveryReportOfTheMenusShipsAndNoOther) {
    QStringList expected = allLayouts(), shipped = QDir(programFolder()).entryList({"*.vsr"});
    // The suffix is removed before sorting, so that both lists are ordered by the same names.
    shipped.replaceInStrings(".vsr", "").sort();
    expected.sort();
    EXPECT_EQ(shipped, expected);
    // The comparison alone would still hold if a report vanished from the menus and from the
    // folder together.
    EXPECT_EQ(shipped.size(), 65);
}

TEST(Layouts, EveryOneFitsLetterAndA4AndShowsNoSecret) {
    for (const QString &layout : allLayouts())
        for (const QPageSize &paper : {QPageSize(QPageSize::Letter), QPageSize(QPageSize::A4)}) {
            SCOPED_TRACE(qPrintable(layout + " on " + paper.name()));
            ReportOrder order = fleet().order(layout, quarter);
            order.paper = paper;
            Pages pages;
            // If this throws, `pages` stays empty and the checks below still run. This is why
            // keep() is called only if there are pages.
            EXPECT_NO_THROW(pages = makeReport(order));
            EXPECT_GT(pages.count(), 0);
            EXPECT_EQ(flawsOf(pages), QStringList());
            EXPECT_EQ(linesOf(pages).filter("SECRET"), QStringList());
            if (pages.count()) keep(pages, paper.key() + ' ' + layout);
        }
}

TEST(Layouts, GrandTotalsAreThoseOfTheTransactions) {
    // Each family names the fuelings that its layouts have to count. Every layout of a family must
    // show the same grand total, however it groups them.
    const struct {
        Filter counts;
        QStringList layouts;
    } families[] = {
        {[](auto &) { return true; },
         {"Account Summary", "Activity Sum By Acct", "Activity Det By Acct", "Activity Sum By Acct For Month",
          "Activity Sum By Acct For Year", "Activity Sum By Acct For Prod", "Product Totals",
          "Product Totals For Month", "Product Totals For Year", "Activity Det By Product", "Site Totals",
          "Site Totals For Month", "Site Totals For Year", "Activity Det By Site", "Transaction List",
          "Daily Totals"}},
        {[](auto &f) { return !f.driver.isEmpty(); }, {"Activity Sum By Driver", "Activity Det By Driver"}},
        {[](auto &f) { return !f.vehicle.isEmpty(); },
         {"Activity Sum By Vehicle", "Activity Det By Vehicle", "Activity Sum By Vehicle For Year"}},
        {[](auto &f) { return (f.single || !f.vehicle.isEmpty()) && f.product != "14"; },
         {"Fuel Economy By Vehicle"}},
        {[](auto &f) { return f.single; },
         {"Activity Sum By Acct For Single Cards", "Activity Det By Acct For Single Cards"}},
        {[](auto &f) { return f.network; }, {"Network Transactions"}},
        {[](auto &f) { return f.byHand; }, {"Manual Transactions"}},
        {[](auto &f) { return f.answered; },
         {"Multi Proprietary User Entry1", "Multi Proprietary User Entry9"}},
    };
    // The letter c is put before each name here, as the layouts' file names have it.
    for (const auto &[counts, layouts] : families)
        for (const QString &layout : layouts)
            EXPECT_EQ(shownTotals(lineWith(report('c' + layout), "Grand total")), expectedTotals(counts))
                << qPrintable(layout);
}

TEST(Layouts, SubtotalsOfSummaryAndDetailAreThoseOfTheTransactions) {
    const struct {
        QString summary, detail, label;
        Filter counts;
    } cases[] = {
        {"Activity Sum By Acct", "Activity Det By Acct", "Total for Parks and Recreation",
         [](auto &f) { return f.account == "PARKS"; }},
        {"Activity Sum By Acct", "Activity Det By Acct", "Total for No account",
         [](auto &f) { return f.account.isEmpty(); }},
        {"Activity Sum By Driver", "Activity Det By Driver", "Total for card 1001",
         [](auto &f) { return f.driver == "1001"; }},
        {"Activity Sum By Vehicle", "Activity Det By Vehicle", "Total for card 2003",
         [](auto &f) { return f.vehicle == "2003"; }},
        {"Site Totals", "Activity Det By Site", "Total for Harbor Depot",
         [](auto &f) { return f.site == "002"; }},
        {"Product Totals For Year", "Activity Det By Product", "Total for Diesel No. 2",
         [](auto &f) { return f.product == "04"; }},
        {"Site Totals", "Transaction List", "Motor Oil", [](auto &f) { return f.product == "14"; }},
    };
    // A summary has a line for the group itself, and a detail report ends the group with one. Both
    // are held against the same computed figures.
    for (const auto &[summary, detail, label, counts] : cases) {
        SCOPED_TRACE(qPrintable(label));
        const QString expected = expectedTotals(counts);
        // The first line that starts with the label is taken, so a label must not begin an earlier
        // line as well.
        EXPECT_EQ(lineWith(report('c' + summary), label).section('|', 1), expected);
        // The count is left out here, because a detail line doesn't have it in a cell of its own.
        EXPECT_EQ(lineWith(report('c' + detail), label).section('|', -3), expected.section('|', 1));
    }
}

TEST(Layouts, EconomyOfVehiclesAndSingleCardsLeavesBadReadingsOut) {
    const struct {
        QString card, name, detail, summary;
    } cases[] = {{"2003", "School Bus 41", "cActivity Det By Vehicle", {}},
                 {"3001", "Mika Berg", "cActivity Det By Acct For Single Cards",
                  "cActivity Sum By Acct For Single Cards"}};
    for (const auto &[card, name, detail, summary] : cases) {
        qint64 miles = 0, thousandths = 0, bad = 0;
        for (const Fueling &f : fleet().fuelings()) {
            // A card counts as vehicle or as driver, since a single card such as 3001 stands in
            // the driver's place. Product 14 is motor oil, which says nothing about economy.
            if (!inQuarter(f) || (f.vehicle != card && f.driver != card) || f.product == "14") continue;
            bad += f.badOdometer;
            // A bad reading loses its quantity along with its miles. Leaving out only the miles
            // would make the economy look worse.
            if (f.badOdometer) continue;
            miles += f.miles;
            thousandths += f.thousandths;
        }
        // Without a bad reading in the sample the exclusion would go untested.
        ASSERT_GT(bad, 0);
        const QString economy = QLocale(QLocale::English).toString(miles) + '|' +
                                fixed((miles * 200000 / thousandths + 1) / 2, 2);
        EXPECT_EQ(lineWith(report("cFuel Economy By Vehicle"), card).section('|', 1, 4),
                  QString("%1|%2|%3").arg(name, economy).arg(bad));
        EXPECT_EQ(lineWith(report(detail), "Total for card " + card).section('|', 1, 2), economy);
        // The vehicle's case names no summary, so it ends here.
        if (summary.isEmpty()) continue;
        EXPECT_EQ(lineWith(report(summary), card).section('|', 2, 3), economy);
    }
}

TEST(Layouts, DriverAndVehicleAreWhatTheCardsWereAtTheFueling) {
    // A folder of its own, because the transactions are rewritten for each case.
    const ReportFolder folder;
    folder.add(
        "rows Card CardNumber | CardType | Name | ShortName\n"
        "    11 | D | Ann Lee | ANN\n    21 | V | Red Truck | RED\n"
        "    22 | D | Bob Ash | BOB\n    23 | D | Cy Fox | CY\n"
        "rows CardDeleted CardNumber | CardType | Name\n    23 | V | Old Bus\n    24 | V | Old Van");
    // The text `read` fills Card1, DrvrName, Card2 and VehcName in the order of reading, so a
    // vehicle may stand in the driver's fields. Number 23 belongs to two cards: with CY it is the
    // driver Cy Fox, with BUS the deleted vehicle Old Bus. A number found on no fitting card, such
    // as 25, keeps the name from the transaction.
    const struct {
        QString read, driver, vehicle;
    } cases[] = {
        {"11 | ANN | 21 | RED", "11   Ann Lee", "21   Red Truck"},
        {"21 | RED | 11 | ANN", "11   Ann Lee", "21   Red Truck"},
        {"21 | RED | |", "", "21   Red Truck"},
        {"11 | ANN | |", "11   Ann Lee", ""},
        // Deleted.
        {"24 | VAN | 11 | ANN", "11   Ann Lee", "24   Old Van"},
        {"25 | JEEP | 11 | ANN", "11   Ann Lee", "25   JEEP"},
        {"21 | RED | 12 | DAN", "12   DAN", "21   Red Truck"},
        {"12 | DAN | 25 | JEEP", "12   DAN", "25   JEEP"},
        // The vehicle's number has gone to a driver.
        {"11 | ANN | 22 | CAB", "11   Ann Lee", "22   CAB"},
        {"22 | CAB | 11 | ANN", "11   Ann Lee", "22   CAB"},
        {"22 | CAB | |", "", "22   CAB"},
        {"23 | BUS | |", "", "23   Old Bus"},
        {"21 | RED | 23 | CY", "23   Cy Fox", "21   Red Truck"},
    };
    const auto lines = [&](const char *layout) { return linesOf(makeReport(folder.order(layout))); };
    const auto heading = [&](const char *layout) {
        // Group headings start with two digits and three spaces. Joining them lets an unexpected
        // second heading fail the comparison, and no heading gives an empty text.
        return lines(layout).filter(QRegularExpression("^\\d\\d   ")).join('\n');
    };
    for (const auto &[read, driver, vehicle] : cases) {
        SCOPED_TRACE(qPrintable(read));
        // The previous case has to go, or its card would add a heading.
        folder.open().execute("DELETE FROM Transactions");
        folder.add(
            "rows Transactions SiteID | TransNum | Date | Odometer | Card1 | DrvrName | Card2 | VehcName\n"
            "    001 | 1 | 2026-01-05 | 500 | " +
            read);
        EXPECT_EQ(heading("cActivity Det By Driver"), driver);
        EXPECT_EQ(heading("cActivity Det By Vehicle"), vehicle);
    }

    // The last case left card 21 in the first place. The list must still show the driver 11 first,
    // although that card now stands second.
    folder.open().execute("UPDATE Transactions SET Card2 = '11', VehcName = 'ANN'");
    EXPECT_EQ(lineWith(lines("cTransaction List"), "01/05").section('|', 3, 7), "11|ANN|21|RED|500");
    // NULL is another case than the empty fields above, and the report by vehicle still has to
    // list the fueling.
    folder.open().execute("UPDATE Transactions SET Card2 = NULL, VehcName = NULL");
    EXPECT_EQ(lineWith(lines("cActivity Det By Vehicle"), "01/05").section('|', 3, 3), "500");
}

TEST(Layouts, ListsCountWhatTheyAreOf) {
    const std::pair<QString, QString> cases[] = {
        {"Account List", "4 accounts|6"},
        {"Card List", "8 cards"},
        {"Driver Card List", "2 cards"},
        {"Vehicle Card List", "3 cards"},
        {"Single Card List", "3 cards"},
        {"Maintenance Card List", "2 cards"},
        {"Cards Expiring", "3 cards in all"},
        {"Site List", "3 sites|3|3"},
        {"Site Pumps", "4 hoses"},
        {"Odometer Exceptions", "14 exceptions in all"},
        {"Odometer Exceptions By Account", "14 exceptions in all"},
        {"Incomplete Transactions", "Total, 2 transactions|41.355|155.17"},
        {"Import Summary", "Total, 2 imports|63|54|1|0|4|3|1|0"},
        {"Tank Deliveries", "Grand total, 6 deliveries|6,075.00|6,001.50|0.00"},
        {"Tank Inventory", "33 readings"},
        {"Tank Inventory", "01/05/2026  06:00|5,557.80|5,517.80|4,442.20|53.06|0.25|2.10|48.5|Yes"},
    };
    // A whole line has to match, not a part of it. Tank Inventory comes twice, once for its total
    // and once for a single reading.
    for (const auto &[layout, line] : cases)
        EXPECT_TRUE(report('c' + layout).contains(line)) << qPrintable(layout);
}

TEST(Layouts, RangesTakeKeysAndPatterns) {
    // Twenty letters z sort behind the sample's accounts, so filled("9") takes whatever starts
    // with 9 or comes before it.
    const auto filled = [](QString start) { return start.leftJustified(20, 'z'); };
    // Accounts compare as text: from 1005 to 9… come 1005 and 200, but not 100, which sorts before
    // 1005. A star covers what begins so, an empty end is open, and "parks" finds PARKS. The
    // quotes in the last case are part of the value and must not widen the range. Fuelings without
    // an account count only where the words are "All accounts".
    const struct {
        QString from, to, words;
        QStringList accounts;
    } cases[] = {
        {"0*", "z*", "All accounts", {"", "100", "1005", "200", "PARKS"}},
        {"0", filled(""), "All accounts", {"", "100", "1005", "200", "PARKS"}},
        {"100", "100", "Account 100", {"100"}},
        {"100*", "100*", "Account 100…", {"100", "1005"}},
        {"0*", "1005", "Accounts up to 1005", {"100", "1005"}},
        {"1005", filled("9"), "Accounts 1005 to 9…", {"1005", "200"}},
        {"parks", "", "Accounts from parks", {"PARKS"}},
        {"2", "3' OR '1' = '1", "Accounts 2 to 3' OR '1' = '1", {"200"}},
    };
    for (const auto &range : cases) {
        const QStringList lines =
            report("cAccount Summary", {range.from, range.to, quarter.from, quarter.to});
        // The third line of the page names the period and then the range. With value() a shorter
        // page fails the comparison instead of ending the program.
        EXPECT_EQ(lines.value(2), "January 1, 2026 to March 31, 2026   ·   " + range.words);
        EXPECT_EQ(shownTotals(lineWith(lines, "Grand total")),
                  expectedTotals([&](auto &f) { return range.accounts.contains(f.account); }));
    }
}

TEST(Layouts, ThePeriodIsNamedWhereItCounts) {
    // The periods all start on January 1, 2026. One that covers exactly a day, a month or a year
    // is named so, and one that ends within a day is written out with its times.
    const std::pair<QDateTime, QString> cases[] = {
        {{{2026, 1, 1}, {23, 59, 59}}, "January 1, 2026"},
        {{{2026, 1, 31}, {23, 59, 59}}, "January 2026"},
        {{{2026, 12, 31}, {23, 59, 59}}, "Year 2026"},
        {{{2026, 1, 31}, {14, 30}}, "01/01/2026 00:00:00 to 01/31/2026 14:30:00"},
    };
    for (const auto &[to, words] : cases)
        EXPECT_EQ(report("cDaily Totals", {.from = quarter.from, .to = to}).value(2), words);
    // A list of accounts doesn't depend on a period, so the line names just the range.
    EXPECT_EQ(report("cAccount List").value(2), "All accounts");
}

TEST(Layouts, AReportSaysWhereTheArchiveHasPartOfItsPeriod) {
    // The archive date is written into the database, so the shared fleet can't be used.
    const ReportFleet archived;
    const auto says = [&](const QString &layout) {
        return !linesOf(makeReport(archived.order(layout, quarter)), 1)
                    .filter("Without the data archived")
                    .isEmpty();
    };
    // The archive ends on the day before the quarter, so nothing of the quarter is missing. One
    // day later it reaches into it.
    setLastArchiveDate(archived.open(), {2025, 12, 31});
    EXPECT_FALSE(says("cAccount Summary"));
    setLastArchiveDate(archived.open(), {2026, 1, 1});
    for (const char *layout : {"cAccount Summary", "cTransaction List", "cFuel Economy By Vehicle"})
        EXPECT_TRUE(says(layout)) << layout;
    // This list has no period from which something could be missing.
    EXPECT_FALSE(says("cAccount List"));

    ReportOrder order = archived.order("cAccount Summary", quarter);
    order.archive = true;
    QFile::copy(programFolder() + "archTmpl.dat", archivePath(order.database));
    // The archive copied from the template has no transactions yet.
    EXPECT_THROW(makeReport(order), Error) << "instead of saying that there is no data";
    // One transaction on the last archived day is enough for the archive to yield a report.
    Workspace()
        .open(archivePath(order.database))
        .execute("INSERT INTO Transactions (SiteID, TransNum, Date) VALUES ('001', '1', '2026-01-01')");
    EXPECT_EQ(linesOf(makeReport(order), 1).filter("01/01/2026, incomplete: export, then archive").size(), 1)
        << "New Year's Day has not moved";
}

TEST(Layouts, AnArchivedPeriodIsNotSaidToHaveNoData) {
    const ReportFolder folder;
    setLastArchiveDate(folder.open(), quarter.from.date());
    QFile::copy(programFolder() + "archTmpl.dat", folder.path("Arch Of HFW.mdb"));
    // Gives the text of the error, or an empty text if a report without pages came back.
    const auto failure = [&](const QString &layout, const ReportCriteria &criteria, bool archive = false) {
        ReportOrder order = folder.order(layout, criteria);
        order.archive = archive;
        try {
            EXPECT_EQ(makeReport(order).count(), 0);
        } catch (const Error &error) {
            return error.text();
        }
        return QString();
    };
    for (const char *layout : {"cSite Totals", "cTank Inventory", "cTank Reconciliation"})
        EXPECT_EQ(failure(layout, quarter),
                  "The data through 01/01/2026 is archived. Repeat the report with \"Use Archived Data\".");
    // The period starts the day after the archive ends, so the archive can't hold part of it, and
    // an empty report is the right answer.
    const ReportCriteria later = {.from = quarter.from.addDays(1), .to = quarter.to};
    EXPECT_EQ(failure("cSite Totals", later), "");
    // The opposite mistake: the archive is asked for a period that lies wholly behind its end, and
    // the advice is turned round.
    EXPECT_EQ(failure("cSite Totals", later, true),
              "The archive ends on 01/01/2026. Repeat the report without \"Use Archived Data\".");
    EXPECT_EQ(failure("cSite Totals", quarter, true), "") << "without the archive he would be sent back";
    // These two give no advice for the same quarter and simply come out empty.
    for (const char *layout : {"cOdometer Exceptions", "cImport Summary"})
        EXPECT_EQ(failure(layout, quarter), "") << layout;
}

TEST(Layouts, AFuelingAtMidnightIsInItsDayOnly) {
    const Fueling &atMidnight = fleet().fuelings()[30];
    // The checks below rest on this fueling, transaction 0031, being exactly at the start of the
    // quarter, so the test stops if it isn't.
    ASSERT_EQ(atMidnight.at, quarter.from);
    const auto lists = [](const QDateTime &from, const QDateTime &to) {
        return !report("cTransaction List", {.from = from, .to = to}).filter("|0031|").isEmpty();
    };
    // A period of a single instant includes it, because both ends count. Ending one second earlier
    // or starting one second later leaves it out.
    EXPECT_TRUE(lists(atMidnight.at, atMidnight.at));
    EXPECT_FALSE(lists(atMidnight.at.addDays(-1), atMidnight.at.addSecs(-1)));
    EXPECT_FALSE(lists(atMidnight.at.addSecs(1), atMidnight.at.addDays(1)));
}

TEST(Linking, EachRunReadsItsOwnDatabaseOrArchiveAndCannotWrite) {
    const ReportFolder folder;
    folder.add(
        "rows Account AcctNum | Name\n    7 | Seven\n"
        "rows Transactions SiteID | TransNum | Date | AcctNum | Qty | TransTotal\n"
        "    001 | 1 | 2026-01-05 | 7 | 1 | 3");
    // Both orders name the same database and differ only in the archive flag.
    ReportOrder current = folder.order("cAccount Summary"), archived = current;
    archived.archive = true;
    EXPECT_EQ(failureOf(archived), ERR_REPORT_LINK);
    // The failed attempt must not have created an archive.
    EXPECT_FALSE(fileExists(folder.path("Arch Of HFW.mdb")));

    QFile::copy(programFolder() + "archTmpl.dat", folder.path("Arch Of HFW.mdb"));
    EXPECT_EQ(makeReport(archived).count(), 0);
    folder.add(
        "rows Transactions SiteID | TransNum | Date | AcctNum | Qty | TransTotal\n"
        "    001 | 1 | 2020-01-05 | 7 | 2 | 5",
        "Arch Of HFW.mdb");
    // This link to the archive stays open while both reports run, and neither may take its data
    // from the wrong place: 5.00 for 2.000 makes 2.500 in the archive, 3.00 for 1.000 makes 3.000
    // in the current data.
    Database link = linkReportQueries(folder.path(), true);
    EXPECT_EQ(lineWith(linesOf(makeReport(archived)), "7"), "7|Seven|1|2.000|2.500|5.00");
    EXPECT_EQ(lineWith(linesOf(makeReport(current)), "7"), "7|Seven|1|1.000|3.000|3.00");
    // The transactions come from the archive and the accounts from the current database. Writing
    // is refused for both.
    EXPECT_THROW(link.execute("DELETE FROM Transactions"), Error);
    EXPECT_THROW(link.execute("DELETE FROM Account"), Error);

    // An archive can't stand in for the database itself, and this gives the same error as a
    // missing archive.
    current.database = folder.path("Arch Of HFW.mdb");
    EXPECT_EQ(failureOf(current), ERR_REPORT_LINK);
    EXPECT_EQ(failureOf(folder.order("cNo Such Report")), ERR_NO_LAYOUT);
}
