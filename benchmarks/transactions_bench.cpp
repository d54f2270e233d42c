/*
 * Measures what it costs to open the transactions tab on a database of a million transactions.
 * bareIds() reads the same rows' ids with plain SQLite calls, openTab() builds and shows the tab
 * alone, and openConsole() brings up the whole main window for the memory figure. They find the
 * database through the global gDBPath, which main() sets first. The wrapper in main() builds that
 * database when a measurement finds no file yet, so the measurements share one copy.
 */
#include "benchmark.h"
#include "idlemodules.h"

#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/recordeditor.h"
#include "console/transactions/transactionstab.h"
#include "tests/console/editor/currentdatabase.h"

#include <sqlite3.h>
#include <QApplication>
#include <QTemporaryDir>

using namespace console;

namespace {
constexpr size_t transactions = 1000000;

// The LIMIT counts rows and is what ends each recursion. Cards 1000000 to 1099999 alternate
// between types D (even) and V (odd), and the transactions refer only to these: i = 50001 gives i
// % 50000 * 2 = 2, hence Card1 1000002 and Card2 1000003.
void makeBusyDatabase() {
    makeCurrentDatabase(gDBFolder, gDBName);
    Database db = Workspace().open(gDBPath);
    // A negative cache_size counts in KiB, so this allows about 300 MB.
    db.execute("PRAGMA cache_size = -300000");
    db.execute(
        "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n LIMIT 100000)"
        " INSERT INTO Card (CardNumber, CardType, Name) SELECT 1000000 + i, substr('DV', 1 + i % 2, 1), i "
        "FROM n");
    db.execute(
        "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n LIMIT ?)"
        " INSERT INTO Transactions (SiteID, TransNum, Date, Time, Card1, Card2, Pump, ProdId, Qty, PPG,"
        " TransTotal, AcctNum, DrvrName, VehcName, Odometer, BadOd)"
        " SELECT printf('%03d', 1 + i % 20), printf('%04d', i % 10000),"
        " datetime('2020-01-01', printf('+%d minutes', i * 3)), time(i * 180, 'unixepoch'),"
        " 1000000 + i % 50000 * 2, 1000001 + i % 50000 * 2, '101', '01', 20.5, 3.859, 79.11, '100200',"
        " 'A RIVERA', 'TRUCK 1', 100000 + i % 900000, i % 500 = 0 FROM n",
        transactions);
}

// Opening and closing the database stay outside the timed part. The insert leaves NetworkTrans
// out, so the count can only match if the column defaults to 0.
double bareIds() {
    sqlite3 *db;
    sqlite3_open(gDBPath.toUtf8(), &db);
    const double time = seconds([&] {
        sqlite3_stmt *query;
        sqlite3_prepare_v2(db, "SELECT rowid FROM Transactions WHERE NetworkTrans = 0 ORDER BY SiteID", -1,
                           &query, nullptr);
        std::vector<sqlite3_int64> ids;
        while (sqlite3_step(query) == SQLITE_ROW) ids.push_back(sqlite3_column_int64(query, 0));
        sqlite3_finalize(query);
        if (ids.size() != transactions) qFatal("rows are missing");
    });
    sqlite3_close(db);
    return time;
}

/// From a tab that is not there yet to its first screen.
double openTab() {
    Workspace workspace;
    IdleModules modules;
    const TabContext context = modules.context(workspace, workspace.open(gDBPath));
    // The optional lets the tab's construction fall inside the timed lambda while the tab itself
    // lives on for the count below.
    std::optional<TransactionsTab> tab;
    const double time = seconds([&] {
        tab.emplace(context);
        tab->resize(950, 600);
        tab->show();
        // show() leaves work in the event queue; handling it here makes it part of the measured
        // time.
        QApplication::processEvents();
    });
    if (tab->source().count() != transactions) qFatal("rows are missing");
    return time;
}

void openConsole() {
    gWorkspace = std::make_unique<Workspace>("MainWS");
    {
        // The inner block destroys the window while gWorkspace still exists.
        frmMain console(consoleModules(), RegistryInfo());
        console.commands().run("mnuViewTrans");
        QApplication::processEvents();
    }
    gWorkspace.reset();
}
}  // namespace

int main(int argc, char **argv) {
    QTemporaryDir folder;
    qputenv("HALCYON_SETTINGS", folder.filePath("settings.ini").toLocal8Bit());
    QApplication application(argc, argv);
    gDBFolder = withSeparator(folder.path());
    gDBName = "HFW.mdb";
    gDBPath = gDBFolder + gDBName;
    // The file is looked for when the measurement runs, not when it is wrapped, and building it
    // happens before measure() starts its clock.
    const auto prepared = [](auto measure) {
        return [=] {
            if (!fileExists(gDBPath)) makeBusyDatabase();
            return measure();
        };
    };
    return runBenchmarks({{"open_transactions", 1.5, prepared([] { return bestOfThree(bareIds); }),
                           prepared([] { return bestOfThree(openTab); })},
                          {"open_transactions_memory", 1, [] { return 150.0; },
                           prepared([] { return peakMegabytes(openConsole); })}},
                         argc, argv);
}
