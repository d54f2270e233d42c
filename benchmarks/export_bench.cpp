/*
 * Times two jobs of the converter on a million fuellings, the CSV export and the fuel economy,
 * each beside plain SQLite calls that read and write about the same data. A Fuellings object gives
 * every run a fresh copy of one prepared database, because both jobs change the rows they handle.
 * The copy is made before the clock starts, and the converter's result is checked after it has
 * stopped.
 */
#include "baredatabase.h"
#include "benchmark.h"
#include "converter/transmute.h"
#include "platform/system/component.h"
#include "tests/converter/fleetdatabase.h"

#include <unistd.h>
#include <QApplication>
#include <QFileInfo>

namespace {
/// A million fuellings of 2,000 vehicles. Each figure begins with a copy of the same file.
class Fuellings : public FleetDatabase {
public:
    Fuellings() {
        // Both statics are set up by the first object alone: the database is made, then filled by
        // the initializer of rows. Later objects only copy the file.
        static const FleetDatabase original;
        // A vehicle comes back every 2,000 rows, and the odometer grows by one every 5 rows, so it
        // has gone 400 further on each return. Time is the clock part of Date, as 3 minutes are
        // 180 seconds.
        [[maybe_unused]] static const qint64 rows = original.open().execute(
            "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n LIMIT 1000000)"
            " INSERT INTO Transactions (SiteID, TransNum, Date, Time, TermCode, SeqNum, Card1, Card2, Pump,"
            " ProdId, Qty, PPG, TransTotal, AcctNum, DrvrName, VehcName, Odometer)"
            " SELECT printf('%03d', 3 + i % 2), printf('%04d', i % 10000),"
            " datetime('2020-01-01', printf('+%d minutes', i * 3)), time(i * 180, 'unixepoch'), 'I', '000',"
            " 1001 + i % 700, 2001 + i % 2000, '101', '01', 20.5, 3.859, 79.11, '100200', 'A RIVERA',"
            " 'TRUCK 1', 100000 + i / 5 FROM n");
        // QFile::copy doesn't overwrite, so the object's own database has to go first.
        QFile::remove(job().database());
        QFile::copy(original.job().database(), job().database());
        // Writes the copy out now, or the disk would still be busy with it during the measurement.
        sync();
    }

    QString file() const { return folder() + "/out.csv"; }

    /// The seconds of a conversion, after which nearly all rows have to meet the condition.
    double convert(int (Transmute::*method)(), const QString &done) const {
        const auto converter = createComponent<Transmute>();
        converter->HFWDBPath = folder();
        converter->HFWDBName = "HFW.mdb";
        converter->ShowFormRequested = false;
        converter->QuietMode = true;
        converter->ExportParameters = "True;;;True;True;True;True;1;" + file();
        const double time = seconds([&] {
            if ((*converter.*method)()) throw Error(converter->ErrorNumber, converter->ErrorText);
        });
        // Checked on a new connection and outside the time. The margin leaves room for rows such
        // as the first fuelling of each of the 2,000 vehicles, which has no earlier odometer.
        require(open().value("SELECT count(*) FROM Transactions WHERE " + done).toInt() > 990'000,
                "Rows were left out.");
        return time;
    }
};

double bareExport() {
    const Fuellings fuellings;
    // The same finished line is written for every row. The columns are still fetched one by one,
    // so the figure holds the reading and the writing but no formatting.
    const QByteArray line =
        R"("1001","2001",20200101,"00:00","0000","000","003","101","01",20.500,3.859,100000,)"
        R"("","100200","","A RIVERA","TRUCK 1","         ","        ","0",""," ","I")"
        "\r\n";
    // Shared by the SELECT and the UPDATE, so that exactly the rows that were written get marked.
    // It begins with a space because it is appended to both.
    const QByteArray chosen = " WHERE NOT ManualEntry AND NOT NetworkTrans AND NOT Exported2Fleet";
    return seconds([&] {
        BareDatabase db(fuellings.job().database());
        FILE *file = std::fopen(fuellings.file().toUtf8(), "w");
        const BareStatement rows = db.prepare(
            "SELECT Qty, PPG, Card1, Card2, Date, Time, TransNum, SeqNum, SiteID, Pump, ProdId, Odometer,"
            " MiscKB, BasicAcctNum, AcctNum, AcctName, DrvrName, VehcName, Receipt, ManualEntry, TermCode"
            " FROM Transactions" +
            chosen);
        const int fields = sqlite3_column_count(rows.get());
        while (db.step(rows)) {
            for (int i = 0; i < 2; ++i) sqlite3_column_double(rows.get(), i);
            for (int i = 2; i < fields; ++i) sqlite3_column_text(rows.get(), i);
            std::fwrite(line.data(), 1, line.size(), file);
        }
        // fflush only hands the buffer to the kernel; fsync then waits until the data is on the
        // disk, which makes the writing part of the figure.
        std::fflush(file);
        fsync(fileno(file));
        std::fclose(file);
        db.run("UPDATE Transactions SET Exported2Fleet = 1" + chosen);
    });
}

double bareEconomy() {
    const Fuellings fuellings;
    return seconds([&] {
        BareDatabase db(fuellings.job().database());
        // One transaction around everything, or each of the million updates would be committed on
        // its own.
        db.run("BEGIN IMMEDIATE");
        const BareStatement rows = db.prepare(
            "SELECT rowid, Date, Card1, Card2, Odometer, Qty, BadOd, ODReason"
            " FROM Transactions ORDER BY Date");
        // The constants are what the rows work out to: 400 miles on 20.5 gallons are 19.512.
        // Neither Date nor rowid changes, so the update can't disturb the order in which the open
        // SELECT delivers its rows.
        const BareStatement update = db.prepare(
            "UPDATE Transactions SET MPG = 19.512, MilesTraveled = 400, ODReason = 0 WHERE rowid = ?");
        while (db.step(rows)) {
            for (int i = 1; i <= 4; ++i) sqlite3_column_text(rows.get(), i);
            // SQLite refuses to bind to a statement that hasn't been reset since its last step, so
            // the loop depends on step() for that.
            sqlite3_bind_int64(update.get(), 1, sqlite3_column_int64(rows.get(), 0));
            db.step(update);
        }
        db.run("COMMIT");
    });
}

double exportTime() {
    return Fuellings().convert(&Transmute::ExportTransactions, "Exported2Fleet");
}

double economyTime() {
    return Fuellings().convert(&Transmute::CalculateMPG, "MPG > 0");
}
}  // namespace

int main(int argc, char *argv[]) {
    QApplication application(argc, argv);
    return runBenchmarks({{"export_csv", 1.5, bare(bareExport), exportTime},
                          {"fuel_economy", 2, bare(bareEconomy), economyTime}},
                         argc, argv);
}
