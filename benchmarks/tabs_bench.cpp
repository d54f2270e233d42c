#include "benchmark.h"
#include "idlemodules.h"

#include "console/cards/cardstab.h"
#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/transactions/transactionstab.h"
#include "tests/console/editor/currentdatabase.h"

#include <malloc.h>
#include <sqlite3.h>
#include <QApplication>
#include <QTemporaryDir>

using namespace console;

namespace {
constexpr int cards = 100000, transactions = 1000000, oneScreen = 25;

void makeFleet() {
    Database db = Workspace().open(gDBPath);
    const QString numbers = "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n LIMIT ?) ";
    db.execute(numbers + "INSERT INTO Account (AcctNum, Name) SELECT 100000 + i, 'Account ' || i FROM n",
               cards / 20);
    db.execute(numbers +
                   "INSERT INTO Card (CardNumber, CardType, AcctNum, Name, StatCode)"
                   " SELECT 1000000 + i * 7919 % 100003, substr('SDV', 1 + i % 3, 1), 100000 + i / 20,"
                   " 'Card ' || i, '00' FROM n",
               cards);
}

void makeBusyDatabase() {
    Database db = Workspace().open(gDBPath);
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

/// The measurement, on a main database of that name which is made when it is first needed.
std::function<double()> on(const char *name, void (*fill)(), const std::function<double()> &measure) {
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

/// Each run takes a few milliseconds. It begins with none of the file's pages at hand, as a first one does:
/// SQLite drops them when another connection has written.
double bestOfMany(const std::function<double()> &measure) {
    Database other = Workspace().open(gDBPath);
    double least = 1e9;
    for (int i = 0; i < 50; ++i) {
        other.execute("UPDATE UserStrings SET CompanyName = ?", QString::number(i));
        least = std::min(least, measure());
    }
    return least;
}

using BestOf = double (*)(const std::function<double()> &);

double bareIds(const char *select, size_t rows, BestOf best) {
    sqlite3 *db;
    sqlite3_open_v2(gDBPath.toUtf8(), &db, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
    std::vector<sqlite3_int64> ids;
    const double time = best([&] {
        ids.clear();
        return seconds([&] {
            sqlite3_stmt *query;
            sqlite3_prepare_v2(db, select, -1, &query, nullptr);
            while (sqlite3_step(query) == SQLITE_ROW) ids.push_back(sqlite3_column_int64(query, 0));
            sqlite3_finalize(query);
            if (ids.size() != rows) qFatal("rows are missing");
        });
    });
    sqlite3_close(db);
    return time;
}

/// From the choice of all cards, in a tab that lists none, until the first one stands in the fields and the
/// texts of a screen of them are read. Making the tab and painting it are left out: neither depends on the
/// number of cards.
double listCards() {
    Workspace workspace;
    IdleModules modules;
    CardsTab tab(modules.context(workspace, workspace.open(gDBPath)));
    tab.resize(950, 600);
    tab.show();
    auto *filter = tab.findChild<DropDown *>("cardCboCardType");
    const QAbstractItemModel &list = *tab.grid().model();
    return bestOfMany([&] {
        tab.source().close();
        QApplication::processEvents();
        return seconds([&] {
            emit filter->edited();
            for (int row = 0; row < oneScreen; ++row)
                for (int column = 0; column < list.columnCount(); ++column) list.index(row, column).data();
            if (list.rowCount() != cards || list.index(0, 0).data() != "1000000") qFatal("rows are missing");
        });
    });
}

/// From a tab that is not there yet to its first screen.
double openTransactions() {
    Workspace workspace;
    IdleModules modules;
    const TabContext context = modules.context(workspace, workspace.open(gDBPath));
    std::optional<TransactionsTab> tab;
    const double time = seconds([&] {
        tab.emplace(context);
        tab->resize(950, 600);
        tab->show();
        QApplication::processEvents();
    });
    if (tab->source().count() != transactions) qFatal("rows are missing");
    return time;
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
    mallopt(M_TRIM_THRESHOLD, 64 << 20);  // or the bare query would pay for fresh memory in each run
    QTemporaryDir folder;
    qputenv("HALCYON_SETTINGS", folder.filePath("settings.ini").toLocal8Bit());
    QApplication application(argc, argv);
    gDBFolder = withSeparator(folder.path());
    const auto fleet = std::bind_front(on, "Fleet.mdb", makeFleet);
    const auto busy = std::bind_front(on, "Busy.mdb", makeBusyDatabase);
    const auto mostMegabytes = [] { return 150.0; };
    constexpr auto cardIds = "SELECT rowid FROM Card ORDER BY CardNumber";
    constexpr auto transactionIds = "SELECT rowid FROM Transactions WHERE NetworkTrans = 0 ORDER BY SiteID";
    return runBenchmarks(
        {{"open_cards", 1.5, fleet([] { return bareIds(cardIds, cards, bestOfMany); }), fleet(listCards)},
         {"open_cards_memory", 1, mostMegabytes,
          fleet([] { return megabytesOfConsole(Command::mnuViewCards); })},
         {"open_transactions", 1.5, busy([] { return bareIds(transactionIds, transactions, bestOfThree); }),
          busy([] { return bestOfThree(openTransactions); })},
         {"open_transactions_memory", 1, mostMegabytes,
          busy([] { return megabytesOfConsole(Command::mnuViewTrans); })}},
        argc, argv);
}
