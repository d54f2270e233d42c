/*
 * Imports a capture file into a database with a million transactions and takes four figures: the
 * time against bare insertion of the same rows, the memory as the records grow in number, the
 * longest pause between events, and the delay from a cancel to the end. Each import runs on a
 * database made for its measure, and row counts show whether the work was done. For the memory,
 * the program starts itself again with --import; main then prints one number instead of running
 * benchmarks.
 */
#include "baredatabase.h"
#include "benchmark.h"
#include "converter/transmute.h"
#include "platform/system/component.h"
#include "tests/converter/fleetdatabase.h"

#include <unistd.h>
#include <QApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QTimer>
#include <QWidget>

namespace {
constexpr int stored = 1'000'000, archived = 10'000, polled = 200'000;

/// A main database that holds a million transactions, an archive of older ones, and a capture file.
class BusyDatabase : public FleetDatabase {
public:
    explicit BusyDatabase(int records = polled) {
        // Rows stand three minutes apart. For i = 500 the site is 003, the number 0500 and the
        // date 1500 minutes after the start of 2020, which is 01:00 on January 2; the time, from
        // 90000 seconds, is 01:00 too.
        open().execute(
            "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n LIMIT ?)"
            " INSERT INTO Transactions (SiteID, TransNum, Date, Time, TermCode, SeqNum, Card1, Card2, Pump,"
            " ProdId, Qty, PPG, TransTotal, AcctNum, DrvrName, VehcName, Odometer, ImportSource, ImportDate)"
            " SELECT printf('%03d', 3 + i % 2), printf('%04d', i % 10000),"
            " datetime('2020-01-01', printf('+%d minutes', i * 3)), time(i * 180, 'unixepoch'), 'I', '000',"
            " 1001 + i % 6, 2001 + i % 5, '101', '01', 20.5, 3.859, 79.11, '100200', 'A RIVERA', 'TRUCK 1',"
            " 100000 + i % 900000, 'R', '2026-01-01' FROM n",
            archived + stored);
        // imported() subtracts only the stored million, so it relies on these first 10,000 rows
        // having left the table.
        archive("Transactions", QString("rowid <= %1").arg(archived));
        write("r410.trn", longPoll(records));
        sync();  // so that no figure contains the making of the database
    }

    std::unique_ptr<Transmute> converter() const {
        auto converter = createComponent<Transmute>();
        converter->HFWDBPath = converter->TxtFilePath = folder();
        converter->HFWDBName = "HFW.mdb";
        converter->TxtFileName = "r410.trn";
        return converter;
    }

    void import() const {
        const auto converter = this->converter();
        if (converter->ImportTransactions()) throw Error(converter->ErrorNumber, converter->ErrorText);
    }

    int imported() const { return open().value("SELECT count(*) FROM Transactions").toInt() - stored; }
};

double importTime() {
    const BusyDatabase db;
    const double time = seconds([&] { db.import(); });
    require(db.imported() == polled, "Rows are missing.");
    return time;
}

double insertionTime() {
    const BusyDatabase source;
    source.import();
    // One import fills the source for both runs, but each run gets a new target, so the second
    // doesn't add to the rows of the first. The function that bestOf returns is called at once,
    // while the source it refers to still lives.
    return bestOf(2, [&] {
        const BusyDatabase target;
        // R410Trans serves as the whole condition and picks the rows where it is true. The
        // constructor's INSERT doesn't set that field.
        return bareInsertionTime(source.job().database(), target.job().database(), "Transactions",
                                 "R410Trans");
    })();
}

/// The longest time in which the windows of the caller didn't answer, in seconds.
double longestPause() {
    const BusyDatabase db;
    QElapsedTimer sinceLast;
    qint64 longest = 0;
    QTimer timer;
    // A timer of 0 ms fires whenever events are processed, so the gap between two timeouts is a
    // time in which the windows got none.
    QObject::connect(&timer, &QTimer::timeout, [&] { longest = std::max(longest, sinceLast.restart()); });
    timer.start(0);
    sinceLast.start();
    db.import();
    // The stretch from the last timeout to the end has no timeout to record it. If none came at
    // all, this is the whole import.
    return double(std::max(longest, sinceLast.elapsed())) / 1000;
}

/// The longest time from a cancel, at ever later points of an import, to its end. Only the last one, which
/// may find the import committing, is allowed to come too late.
double cancelTime() {
    const BusyDatabase db;
    QElapsedTimer sinceCancel;
    QTimer cancel;
    cancel.setSingleShot(true);
    QObject::connect(&cancel, &QTimer::timeout, [&] {
        sinceCancel.start();
        // Closing the visible windows is what cancels the import.
        for (QWidget *window : QApplication::topLevelWidgets())
            if (window->isVisible()) window->close();
    });

    double longest = 0;
    for (int cancels = 0;; ++cancels) {
        // An invalid clock means that this round's cancel hasn't come yet; isValid() below asks
        // for that.
        sinceCancel.invalidate();
        // The cancels come after 200, 600, 1000 ms and so on, until an import ends before its
        // cancel or in spite of it.
        cancel.start(200 + 400 * cancels);
        const int result = db.converter()->ImportTransactions();
        if (sinceCancel.isValid()) longest = std::max(longest, double(sinceCancel.elapsed()) / 1000);
        if (result == 0) {
            // If even the import with the cancel at 200 ms succeeds, nothing was cancelled and
            // there is no figure.
            require(cancels > 0, "The import went on after the cancel.");
            return longest;
        }
        require(result == Transmute::Cancelled, "The import failed.");
        // The next round uses the same database, so a cancelled import must leave it as it was.
        require(db.imported() == 0, "A cancelled import has left rows.");
    }
}

/// The most memory that an import of so many records takes, in a program of its own.
double peakMemory(int records) {
    const BusyDatabase db(records);
    QProcess program;
    program.start(QCoreApplication::applicationFilePath(), {"--import", db.folder()});
    program.waitForFinished(-1);
    // The other program prints its figure whether or not its import succeeds, so the rows are
    // counted here.
    require(db.imported() == records, "Rows are missing.");
    return program.readAllStandardOutput().trimmed().toDouble();
}
}  // namespace

int main(int argc, char *argv[]) {
    QApplication application(argc, argv);
    if (argc == 3 && qstrcmp(argv[1], "--import") == 0) {
        ImportJob job;
        job.HFWDBPath = job.TxtFilePath = argv[2];
        job.HFWDBName = "HFW.mdb";
        job.TxtFileName = "r410.trn";
        Progress progress;
        std::printf("%f", peakMegabytes([&] { ImportTransactions(job, progress); }));
        return 0;
    }
    // Ten times the records may take 1.2 times the memory. Where the limit is 1, the constant
    // itself is the limit: 0.1 seconds for a pause and 1 second for a cancel.
    return runBenchmarks({{"import_capture", 2, bare(insertionTime), bestOf(2, importTime)},
                          {"import_capture_memory", 1.2, ourOwn([] { return peakMemory(polled / 10); }),
                           [] { return peakMemory(polled); }},
                          {"import_capture_windows", 1, constant(0.1), longestPause},
                          {"import_capture_cancel", 1, constant(1), cancelTime}},
                         argc, argv);
}
