/*
 * Times the database updater on an old database of a million transactions, beside the least SQLite
 * work that such an update could consist of. Both measurements build their own database in a
 * temporary folder before the clock starts, because an update changes the file and a second run
 * would find it already updated. Failures of the updater become exceptions, so they never yield a
 * time.
 */
#include "baredatabase.h"
#include "benchmark.h"
#include "platform/database/maintenance.h"
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "schema/dbupdater.h"
#include "tests/schema/impatience.h"

#include <QTemporaryDir>

namespace {
/// A main database as it shipped, after years of use.
void makeOldDatabase(const QString &path) {
    // The rows go into the compacted copy at path, not into the template.
    compactDatabase(programFolder() + "hfwtmplt.dat", path);
    // n runs from 0 to 999999, two minutes apart, which spans about 3.8 years. Card1 stays below
    // 5000 and Card2 from 5000 up, so they never coincide: n = 1000 gives 2000 and 8000.
    Workspace().open(path).execute(R"(
        WITH RECURSIVE number (n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM number WHERE n < 999999)
        INSERT INTO Transactions (SiteID, TransNum, Date, Time, TermCode, SeqNum, Card1, Card2, Pump, ProdId, Qty,
            PPG, TransTotal, AcctNum, AcctName, DrvrName, VehcName, MiscKB, Odometer, MPG, MilesTraveled)
        SELECT printf('%03d', n % 20), printf('%04d', n % 10000), datetime('1996-01-01', (2 * n) || ' minutes'),
            time('00:00', (2 * n) || ' minutes'), 'I', printf('%05d', n % 100000), printf('%04d', n * 7 % 5000),
            printf('%04d', 5000 + n * 3 % 5000), printf('%d', n % 8 + 1), printf('%02d', n % 4 + 1), n % 90 + 0.125,
            1.459, (n % 90 + 0.125) * 1.459, printf('%04d', n % 250), 'CITY', 'DRIVER', 'TRUCK', '', n % 900000,
            14.2, n % 400
        FROM number)");
}

/// A plain copy of the file, the one statement of all steps that changes every transaction, and the indexes.
double copyAndUpdateTime() {
    const QTemporaryDir folder;
    makeOldDatabase(folder.filePath("HFW.mdb"));
    return seconds([&] {
        // Both connections open and close inside the lambda, so that counts too.
        BareDatabase db(folder.filePath("HFW.mdb")), copy(folder.filePath("copy"));
        sqlite3_backup *backup = sqlite3_backup_init(copy.handle(), "main", db.handle(), "main");
        // With -1 a single step copies all pages.
        sqlite3_backup_step(backup, -1);
        sqlite3_backup_finish(backup);
        copy.run(
            "PRAGMA journal_mode = OFF;"  // a copy that fails is thrown away
            "UPDATE Transactions SET Reconcilied = 1;"
            "CREATE INDEX a ON Transactions (SiteID, Date, Time, NetworkTrans);"
            "CREATE INDEX b ON Transactions (Date, Time, NetworkTrans);"
            "CREATE INDEX c ON Transactions (BadOd)");
    });
}

double updateTime() {
    const QTemporaryDir folder;
    makeOldDatabase(folder.filePath("HFW.mdb"));
    const Impatience impatience;
    const auto updater = createComponent<DBUpdater>();
    updater->HFWDBPath = folder.path();
    updater->HFWDBName = "HFW.mdb";
    updater->HFWVersion = 4;
    const double time = seconds([&] { updater->Go(); });
    // Go() leaves its failure in ErrorNumber, where 0 means none.
    if (updater->ErrorNumber) throw Error(updater->ErrorNumber, updater->ErrorText);
    return time;
}
}  // namespace

int main(int argc, char **argv) {
    // Installed before the application exists, so that messages from its start are dropped too.
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});  // no display here
    QApplication application(argc, argv);
    return runBenchmarks({{"update_database", 3, bare(copyAndUpdateTime), updateTime}}, argc, argv);
}
