#include "benchmark.h"
#include "platform/database/maintenance.h"
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "schema/dbupdater.h"
#include "tests/schema/impatience.h"

#include <sqlite3.h>
#include <cstdio>
#include <QTemporaryDir>

namespace {
/// A main database as it shipped, after years of use.
void makeOldDatabase(const QString &path) {
    compactDatabase(programFolder() + "hfwtmplt.dat", path);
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

void run(sqlite3 *db, const char *sql) {
    char *message = nullptr;
    if (sqlite3_exec(db, sql, nullptr, nullptr, &message) == SQLITE_OK) return;
    std::fprintf(stderr, "%s: %s\n", sql, message);
    std::exit(1);
}

/// A plain copy of the file, the one statement of all steps that changes every transaction, and the indexes.
void copyAndUpdate(const QString &path, const QString &copy) {
    sqlite3 *db, *copied;
    sqlite3_open(path.toUtf8(), &db);
    sqlite3_open(copy.toUtf8(), &copied);
    sqlite3_backup *backup = sqlite3_backup_init(copied, "main", db, "main");
    sqlite3_backup_step(backup, -1);
    sqlite3_backup_finish(backup);
    run(copied, "UPDATE Transactions SET Reconcilied = 1");
    run(copied,
        "CREATE INDEX a ON Transactions (SiteID, Date, TransNum, NetworkTrans);"
        "CREATE INDEX b ON Transactions (Date, Time, NetworkTrans); CREATE INDEX c ON Transactions (BadOd)");
    sqlite3_close(db);
    sqlite3_close(copied);
}
}  // namespace

int main(int argc, char **argv) {
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});  // no display here
    QApplication application(argc, argv);
    const QTemporaryDir folder;
    const QString path = folder.filePath("HFW.mdb");
    const Benchmark update{"update_database", 3,
                           [&] {
                               makeOldDatabase(path);
                               const double time =
                                   seconds([&] { copyAndUpdate(path, folder.filePath("copy")); });
                               QFile::remove(folder.filePath("copy"));
                               return time;
                           },
                           [&] {
                               const Impatience impatience;
                               const auto updater = createComponent<DBUpdater>();
                               updater->HFWDBPath = folder.path();
                               updater->HFWDBName = "HFW.mdb";
                               updater->HFWVersion = 4;
                               const double time = seconds([&] { updater->Go(); });
                               if (updater->ErrorNumber)
                                   std::fprintf(stderr, "%s\n", qPrintable(updater->ErrorText));
                               return updater->ErrorNumber ? 1e9 : time;
                           }};
    return runBenchmarks({update}, argc, argv);
}
