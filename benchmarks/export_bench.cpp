#include "benchmark.h"
#include "converter/transmute.h"
#include "platform/system/component.h"
#include "tests/converter/fleetdatabase.h"

#include <sqlite3.h>
#include <unistd.h>
#include <QApplication>
#include <QFileInfo>

namespace {
/// A million fuellings of 2,000 vehicles. Each figure begins with a copy of the same file.
class Fuellings : public FleetDatabase {
public:
    Fuellings() {
        static const FleetDatabase original;
        [[maybe_unused]] static const qint64 rows = original.open().execute(
            "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n LIMIT 1000000)"
            " INSERT INTO Transactions (SiteID, TransNum, Date, Time, TermCode, SeqNum, Card1, Card2, Pump, "
            "ProdId,"
            " Qty, PPG, TransTotal, AcctNum, DrvrName, VehcName, Odometer)"
            " SELECT printf('%03d', 3 + i % 2), printf('%04d', i % 10000), datetime('2020-01-01', "
            "printf('+%d minutes', i * 3)),"
            " time(i * 180, 'unixepoch'), 'I', '000', 1001 + i % 700, 2001 + i % 2000, '101', '01', 20.5, "
            "3.859, 79.11,"
            " '100200', 'A RIVERA', 'TRUCK 1', 100000 + i / 5 FROM n");
        QFile::remove(job().database());
        QFile::copy(original.job().database(), job().database());
        sync();
    }

    QString file() const { return folder() + "/out.csv"; }

    double convert(int (Transmute::*method)()) const {
        const auto converter = createComponent<Transmute>();
        converter->HFWDBPath = folder();
        converter->HFWDBName = "HFW.mdb";
        converter->ShowFormRequested = false;
        converter->QuietMode = true;
        converter->ExportParameters = "True;;;True;True;True;True;1;" + file();
        return seconds([&] {
            if ((*converter.*method)()) throw Error(converter->ErrorNumber, converter->ErrorText);
        });
    }

    /// Times work on a connection that has nothing of ours around it.
    double bare(const std::function<void(sqlite3 *)> &work) const {
        return seconds([&] {
            sqlite3 *db;
            sqlite3_open(job().database().toUtf8(), &db);
            sqlite3_exec(db, "PRAGMA synchronous = FULL", nullptr, nullptr, nullptr);
            work(db);
            sqlite3_close(db);
        });
    }
};

sqlite3_stmt *prepared(sqlite3 *db, const char *sql) {
    sqlite3_stmt *statement;
    if (sqlite3_prepare_v2(db, sql, -1, &statement, nullptr) != SQLITE_OK) qFatal("%s", sqlite3_errmsg(db));
    return statement;
}

double bareExport() {
    const Fuellings fuellings;
    const QByteArray line =
        "\"1001\",\"2001\",20200101,\"00:00\",\"0000\",\"000\",\"003\",\"101\",\"01\",20.500,3.859,100000,"
        "\"\","
        "\"100200\",\"\",\"A RIVERA\",\"TRUCK 1\",\"         \",\"        \",\"0\",\"\",\" \",\"I\"\r\n";
    return fuellings.bare([&](sqlite3 *db) {
        FILE *file = std::fopen(fuellings.file().toUtf8(), "w");
        sqlite3_stmt *rows = prepared(
            db,
            "SELECT Qty, PPG, Card1, Card2, Date, Time, TransNum, SeqNum, SiteID, Pump, ProdId, Odometer, "
            "MiscKB, BasicAcctNum,"
            " AcctNum, AcctName, DrvrName, VehcName, Receipt, ManualEntry, TermCode FROM Transactions"
            " WHERE NOT ManualEntry AND NOT NetworkTrans AND NOT Exported2Fleet");
        while (sqlite3_step(rows) == SQLITE_ROW) {
            for (int i = 0; i < 2; ++i) sqlite3_column_double(rows, i);
            for (int i = 2; i < sqlite3_column_count(rows); ++i) sqlite3_column_text(rows, i);
            std::fwrite(line.data(), 1, line.size(), file);
        }
        sqlite3_finalize(rows);
        std::fflush(file);
        fsync(fileno(file));
        std::fclose(file);
        sqlite3_exec(db,
                     "UPDATE Transactions SET Exported2Fleet = 1 WHERE NOT ManualEntry AND NOT NetworkTrans "
                     "AND NOT Exported2Fleet",
                     nullptr, nullptr, nullptr);
    });
}

double bareEconomy() {
    return Fuellings().bare([](sqlite3 *db) {
        sqlite3_exec(db, "BEGIN IMMEDIATE", nullptr, nullptr, nullptr);
        sqlite3_stmt *rows = prepared(db,
                                      "SELECT rowid, Date, Card1, Card2, Odometer, Qty, BadOd, ODReason FROM "
                                      "Transactions ORDER BY Date");
        sqlite3_stmt *update = prepared(
            db, "UPDATE Transactions SET MPG = 19.512, MilesTraveled = 400, ODReason = 0 WHERE rowid = ?");
        while (sqlite3_step(rows) == SQLITE_ROW) {
            for (int i = 1; i <= 4; ++i) sqlite3_column_text(rows, i);
            sqlite3_bind_int64(update, 1, sqlite3_column_int64(rows, 0));
            sqlite3_step(update);
            sqlite3_reset(update);
        }
        sqlite3_finalize(rows);
        sqlite3_finalize(update);
        sqlite3_exec(db, "COMMIT", nullptr, nullptr, nullptr);
    });
}
}  // namespace

int main(int argc, char *argv[]) {
    QApplication application(argc, argv);
    return runBenchmarks(
        {{"export_csv", 1.5, bareExport, [] { return Fuellings().convert(&Transmute::ExportTransactions); }},
         {"fuel_economy", 2, bareEconomy, [] { return Fuellings().convert(&Transmute::CalculateMPG); }}},
        argc, argv);
}
