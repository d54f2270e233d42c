/*
 * Measures how quickly the cards and transactions tabs open, sort and search, and how much memory
 * a console needs to show them, beside bare queries or fixed limits. There are two databases, one
 * with many cards and one with a million transactions. on() points the global database path at the
 * right one before each measurement and makes the file if it isn't there yet. The bare side and
 * the tabs both keep one connection open over their runs, so that both can profit from cached
 * pages.
 */
#include "baredatabase.h"
#include "benchmark.h"
#include "idlemodules.h"

#include "console/cards/cardstab.h"
#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/search.h"
#include "console/transactions/transactionstab.h"
#include "tests/console/editor/currentdatabase.h"

#include <malloc.h>
#include <QApplication>
#include <QTemporaryDir>

using namespace console;

namespace {
constexpr int cards = 100000, transactions = 1000000;

void makeFleet() {
    Database db = Workspace().open(gDBPath);
    const QString numbers = "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n LIMIT ?) ";
    db.execute(numbers + "INSERT INTO Account (AcctNum, Name) SELECT 100000 + i, 'Account ' || i FROM n",
               cards / 20);
    // 100003 is a prime above the number of cards, so the products leave distinct remainders and
    // the numbers come in scattered order: row 1 gets 1007919 and row 13 gets 1002944. With i / 20
    // each of the 5,000 accounts has 20 cards.
    db.execute(numbers +
                   "INSERT INTO Card (CardNumber, CardType, AcctNum, Name, StatCode)"
                   " SELECT 1000000 + i * 7919 % 100003, substr('SDV', 1 + i % 3, 1), 100000 + i / 20,"
                   " 'Card ' || i, '00' FROM n",
               cards);
}

void makeBusyDatabase() {
    Database db = Workspace().open(gDBPath);
    // A negative size is in KiB, so this connection may keep about 293 MiB of pages while it
    // inserts.
    db.execute("PRAGMA cache_size = -300000");
    db.execute(
        "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n LIMIT 100000)"
        " INSERT INTO Card (CardNumber, CardType, Name)"
        " SELECT 1000000 + i, substr('DV', 1 + i % 2, 1), i FROM n");
    // Even card numbers are drivers and odd ones vehicles, as in the table above: row 50,001 gets
    // 1000002 and 1000003. Every 500th row has BadOd set, 2,000 in all.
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

/// The measurement, on a main database of that name which is made when it is first needed.
Measure on(const char *name, void (*fill)(), const Measure &measure) {
    // The globals are set on each call, because the benchmarks take turns with the two files.
    // Making a file isn't in the figure, since measure() returns its own.
    return [=] {
        gDBName = name;
        gDBPath = gDBFolder + gDBName;
        if (!fileExists(gDBPath)) {
            makeCurrentDatabase(gDBFolder, gDBName);
            fill();
        }
        return measure();
    };
}

/// The best of some runs on one connection, as on our side.
double bareIds(const char *select, size_t rows, int runs) {
    BareDatabase db(gDBPath);
    std::vector<sqlite3_int64> ids;
    return bestOf(runs, [&] {
        // Cleared outside the time. The vector keeps its capacity, so later runs don't have to
        // grow it again.
        ids.clear();
        return seconds([&] {
            const BareStatement query = db.prepare(select);
            while (db.step(query)) ids.push_back(sqlite3_column_int64(query.get(), 0));
            require(ids.size() == rows, "Rows are missing.");
        });
    })();
}

/// Notes whether a widget has been painted.
struct PaintWatch : QObject {
    // Sees the event before the widget does; returning false lets it go on to be painted. By the
    // time processEvents() returns and the flag is read, the painting is done.
    bool eventFilter(QObject *, QEvent *event) override {
        painted |= event->type() == QEvent::Paint;
        return false;
    }
    bool painted = false;
};

/// From a tab that is not there yet until its first screen is painted. The best of some runs, so the
/// fonts and the database's pages are at hand.
template <class Tab>
double openTab(qint64 rows, int runs) {
    Workspace workspace;
    IdleModules modules;
    const TabContext context = modules.context(workspace, workspace.open(gDBPath));
    return bestOf(runs, [&] {
        PaintWatch grid;
        // Lives outside the timed work, so destroying the tab isn't in the figure. It is declared
        // after the watch and so goes before it.
        std::optional<Tab> tab;
        const double time = seconds([&] {
            tab.emplace(context);
            // Installed before show(), so that the first paint can't be missed.
            tab->grid().viewport()->installEventFilter(&grid);
            tab->resize(950, 600);
            tab->show();
            while (!grid.painted) QApplication::processEvents();
        });
        require(tab->source().count() == rows, "Rows are missing.");
        return time;
    })();
}

double sortBySite() {
    Workspace workspace;
    const Database db = workspace.open(gDBPath);
    const Query bySite = sorted(viewOf(TransactionMode::Browsing).query, "SiteID", Qt::DescendingOrder);
    return bestOf(5, [&] {
        // The query and the connection are ready beforehand; a run holds only opening the
        // recordset and counting its rows.
        return seconds([&] { require(db.edit(bySite).count() == transactions, "Rows are missing."); });
    })();
}

double findNobody() {
    Workspace workspace;
    const Recordset rows = workspace.open(gDBPath).edit(viewOf(TransactionMode::Browsing).query);
    // All drivers in the database are 'A RIVERA', so the search can't stop early and has to rule
    // out every row. A negative result means that nothing was found.
    const Search nobody = Search::forText("Nobody", "DrvrName", FieldType::Text, Match::WholeField);
    return bestOf(3, [&] {
        return seconds(
            [&] { require(rows.search(nobody.condition, nobody.values, 0) < 0, "Somebody was found."); });
    })();
}

double megabytesOfConsole(Command view) {
    return peakMegabytes([view] {
        gWorkspace = std::make_unique<Workspace>("MainWS");
        {
            frmMain console(consoleModules(), RegistryInfo());
            console.commands().run(view);
            QApplication::processEvents();
        }
        gWorkspace.reset();
    });
}
}  // namespace

int main(int argc, char **argv) {
    // Freed memory is used again, or each run on either side would mostly time the kernel's fresh pages.
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
    // Smaller blocks than 32 MiB now come from the heap. In mappings of their own they would go
    // back to the kernel on every free, whatever the trim threshold. A million ids of 8 bytes stay
    // well below it.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    QTemporaryDir folder;
    qputenv("HALCYON_SETTINGS", folder.filePath("settings.ini").toLocal8Bit());
    QApplication application(argc, argv);
    gDBFolder = withSeparator(folder.path());
    // Name and filling are fixed here, so that only the measurement is left to pass.
    const auto fleet = std::bind_front(on, "Fleet.mdb", makeFleet);
    const auto busy = std::bind_front(on, "Busy.mdb", makeBusyDatabase);
    // The three queries are constexpr, so the lambdas below can use them without a capture.
    constexpr auto cardIds = "SELECT rowid FROM Card ORDER BY CardNumber";
    constexpr auto transactionIds = "SELECT rowid FROM Transactions WHERE NetworkTrans = 0 ORDER BY SiteID";
    constexpr auto nobody = "SELECT rowid FROM Transactions WHERE DrvrName = 'nobody' COLLATE NOCASE";
    return runBenchmarks(
        {{"open_cards", 4, bare(fleet([] { return bareIds(cardIds, cards, 50); })),
          fleet([] { return openTab<CardsTab>(cards, 50); })},
         {"open_cards_memory", 1, constant(150),
          fleet([] { return megabytesOfConsole(Command::mnuViewCards); })},
         {"open_transactions", 1.5, bare(busy([] { return bareIds(transactionIds, transactions, 5); })),
          busy([] { return openTab<TransactionsTab>(transactions, 5); })},
         {"sort_transactions", 1.5, bare(busy([] { return bareIds(transactionIds, transactions, 5); })),
          busy(sortBySite)},
         {"find_transaction", 3, bare(busy([] { return bareIds(nobody, 0, 3); })), busy(findNobody)},
         {"open_transactions_memory", 1, constant(150),
          busy([] { return megabytesOfConsole(Command::mnuViewTrans); })}},
        argc, argv);
}
