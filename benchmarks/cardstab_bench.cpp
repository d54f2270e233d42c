#include "benchmark.h"
#include "idlemodules.h"

#include "console/cards/cardstab.h"
#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "tests/console/editor/currentdatabase.h"

#include <malloc.h>
#include <sqlite3.h>
#include <QApplication>
#include <QTemporaryDir>

using namespace console;

namespace {
constexpr int cards = 100000, oneScreen = 25;

void makeFleet() {
    makeCurrentDatabase(gDBFolder, gDBName);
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

double bareIds() {
    sqlite3 *db;
    sqlite3_open_v2(gDBPath.toUtf8(), &db, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
    std::vector<sqlite3_int64> ids;
    const double time = bestOfMany([&] {
        ids.clear();
        return seconds([&] {
            sqlite3_stmt *query;
            sqlite3_prepare_v2(db, "SELECT rowid FROM Card ORDER BY CardNumber", -1, &query, nullptr);
            while (sqlite3_step(query) == SQLITE_ROW) ids.push_back(sqlite3_column_int64(query, 0));
            sqlite3_finalize(query);
            if (ids.size() != cards) qFatal("rows are missing");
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

void openConsole() {
    gWorkspace = std::make_unique<Workspace>("MainWS");
    {
        frmMain console(consoleModules(), RegistryInfo());
        console.commands().run("mnuViewCards");
        QApplication::processEvents();
    }
    gWorkspace.reset();
}
}  // namespace

int main(int argc, char **argv) {
    mallopt(M_TRIM_THRESHOLD, 64 << 20);  // or the bare query would pay for fresh memory in each run
    QTemporaryDir folder;
    qputenv("HALCYON_SETTINGS", folder.filePath("settings.ini").toLocal8Bit());
    QApplication application(argc, argv);
    gDBFolder = withSeparator(folder.path());
    gDBName = "HFW.mdb";
    gDBPath = gDBFolder + gDBName;
    makeFleet();
    return runBenchmarks(
        {{"open_cards", 1.5, bareIds, listCards},
         {"open_cards_memory", 1, [] { return 150.0; }, [] { return peakMegabytes(openConsole); }}},
        argc, argv);
}
