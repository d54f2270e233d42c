#include "bareinsertion.h"
#include "benchmark.h"
#include "converter/transmute.h"
#include "platform/system/component.h"
#include "tests/converter/fleetdatabase.h"

#include <unistd.h>
#include <QApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QTimer>
#include <QWidget>

namespace {
constexpr int polled = 200'000;

/// A main database that holds a million transactions, and a capture file.
class BusyDatabase : public FleetDatabase {
public:
    explicit BusyDatabase(int records = polled) {
        open().execute(
            "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n LIMIT 1000000)"
            " INSERT INTO Transactions (SiteID, TransNum, Date, Time, TermCode, SeqNum, Card1, Card2, Pump, "
            "ProdId,"
            " Qty, PPG, TransTotal, AcctNum, DrvrName, VehcName, Odometer, ImportSource, ImportDate)"
            " SELECT printf('%03d', 3 + i % 2), printf('%04d', i % 10000),"
            " datetime('2020-01-01', printf('+%d minutes', i * 3)), time(i * 180, 'unixepoch'), 'I', '000',"
            " 1001 + i % 6, 2001 + i % 5, '101', '01', 20.5, 3.859, 79.11, '100200', 'A RIVERA', 'TRUCK 1',"
            " 100000 + i % 900000, 'R', '2026-01-01' FROM n");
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
};

double importTime() {
    const BusyDatabase db;
    return seconds([&] { db.import(); });
}

double insertionTime() {
    const BusyDatabase source, target;
    source.import();
    return bareInsertionTime(source.job().database(), target.job().database(), "Transactions", "R410Trans");
}

/// The longest time in which the windows of the caller didn't answer, in seconds.
double longestPause() {
    const BusyDatabase db;
    QElapsedTimer sinceLast;
    qint64 longest = 0;
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] { longest = std::max(longest, sinceLast.restart()); });
    timer.start(0);
    sinceLast.start();
    db.import();
    return double(longest) / 1000;
}

/// The longest time from a cancel, at several points of an import, to its end.
double cancelTime() {
    const BusyDatabase db;
    double longest = 0;
    for (int wait = 200;; wait += 600) {
        const auto converter = db.converter();
        QElapsedTimer cancelled;
        QTimer::singleShot(wait, [&] {
            cancelled.start();
            for (QWidget *window : QApplication::topLevelWidgets())
                if (window->isVisible()) window->close();
        });
        if (converter->ImportTransactions() == 0) return longest;
        longest = std::max(longest, double(cancelled.elapsed()) / 1000);
    }
}

/// The most memory that an import of so many records takes, in a program of its own.
double peakMemory(int records) {
    const BusyDatabase db(records);
    QProcess program;
    program.start(QCoreApplication::applicationFilePath(), {"--import", db.folder()});
    program.waitForFinished(-1);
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
        if (ImportTransactions(job, progress).errNumber) return 1;
        QFile status("/proc/self/status");
        if (!status.open(QIODevice::ReadOnly)) return 1;
        std::puts(QString(status.readAll()).section("VmHWM:", 1).section("kB", 0, 0).toLocal8Bit());
        return 0;
    }
    return runBenchmarks({{"import_capture", 2, insertionTime, importTime},
                          {"import_capture_memory", 1.2, [] { return peakMemory(polled / 10); },
                           [] { return peakMemory(polled); }},
                          {"import_capture_windows", 1, [] { return 0.1; }, longestPause},
                          {"import_capture_cancel", 1, [] { return 1.0; }, cancelTime}},
                         argc, argv);
}
