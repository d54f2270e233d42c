#include "benchmark.h"

#include "console/cards/cardstab.h"
#include "tests/console/editor/currentdatabase.h"

#include <sqlite3.h>
#include <QApplication>
#include <QTemporaryDir>

using namespace console;

namespace {
constexpr int manyCards = 100000, oneScreen = 20;

class Fleet {
public:
    explicit Fleet(int cards) : m_cards(cards) {
        makeCurrentDatabase(m_folder.path(), "HFW.mdb");
        Database db = Workspace().open(path());
        const QString numbers = "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n LIMIT ?) ";
        db.execute(numbers + "INSERT INTO Account (AcctNum, Name) SELECT 100000 + i, 'Account ' || i FROM n",
                   cards / 20);
        db.execute(numbers +
                       "INSERT INTO Card (CardNumber, CardType, AcctNum, Name, StatCode) SELECT 1000000 + i "
                       "* 7919 % 100003,"
                       " substr('SDV', 1 + i % 3, 1), 100000 + i / 20, 'Card ' || i, '00' FROM n",
                   cards);
    }

    double readIds() const {
        sqlite3 *db;
        sqlite3_open(path().toUtf8(), &db);
        const double time = seconds([&] {
            sqlite3_stmt *query;
            sqlite3_prepare_v2(db, "SELECT rowid FROM Card ORDER BY CardNumber", -1, &query, nullptr);
            std::vector<sqlite3_int64> ids;
            while (sqlite3_step(query) == SQLITE_ROW) ids.push_back(sqlite3_column_int64(query, 0));
            sqlite3_finalize(query);
            if (int(ids.size()) != m_cards) qFatal("rows are missing");
        });
        sqlite3_close(db);
        return time;
    }

    /// From a tab that is not there yet to its first screen.
    double openTab() const {
        Workspace workspace;
        RecordNews news;
        const TabContext context{workspace, workspace.open(path()), news};
        std::optional<CardsTab> tab;
        const double time = seconds([&] {
            tab.emplace(context);
            tab->resize(950, 600);
            tab->show();
            QApplication::processEvents();
        });
        if (tab->source().count() != m_cards) qFatal("rows are missing");
        return time;
    }

private:
    QString path() const { return m_folder.filePath("HFW.mdb"); }

    const int m_cards;
    QTemporaryDir m_folder;
};

double best(int cards, double (Fleet::*work)() const) {
    const Fleet fleet(cards);
    double least = 1e9;
    for (int i = 0; i < 15; ++i) least = std::min(least, (fleet.*work)());
    return least;
}
}  // namespace

int main(int argc, char **argv) {
    QTemporaryDir settings;
    qputenv("HALCYON_SETTINGS", settings.filePath("settings.ini").toLocal8Bit());
    QApplication application(argc, argv);
    // Making and painting any window takes longer than this query, so the bare figure has that in it too.
    const auto bare = [] { return best(manyCards, &Fleet::readIds) + best(oneScreen, &Fleet::openTab); };
    return runBenchmarks({{"open_cards", 1.5, bare, [] { return best(manyCards, &Fleet::openTab); }}}, argc,
                         argv);
}
