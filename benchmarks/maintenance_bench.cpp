/*
 * Times archiving and repricing on a database of a million transactions, each beside SQL
 * statements that make a similar change directly. Both jobs alter the file, so onFreshCopy wraps
 * each of the four pieces of work: it copies a prepared original, adds an empty archive, times the
 * work and removes both files again. Our own side also checks its row counts, so that a run which
 * did too little can't pass as a quick one.
 */
#include "baredatabase.h"
#include "benchmark.h"

#include "console/config/archiving.h"
#include "console/config/repricing.h"
#include "tests/console/config/transactions.h"
#include "tests/console/editor/currentdatabase.h"

#include <unistd.h>
#include <QApplication>
#include <QTemporaryDir>

using namespace console;

/// Archiving half of a million transactions and repricing all of them, against the bare statements.
int main(int argc, char **argv) {
    // Has to be set before the application is constructed, since that is when Qt picks its
    // platform plugin.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const QTemporaryDir folder;
    const QString original = folder.filePath("original.mdb"), path = folder.filePath("HFW.mdb");

    const auto onFreshCopy = [&](const std::function<void()> &work) {
        // The work is captured by value because the parameter is gone when the returned function
        // runs; the rest are locals of main and outlive it.
        return [&, work] {
            // The first measurement to run makes the original, and all later ones reuse it.
            if (!QFile::exists(original)) {
                makeCurrentDatabase(folder.path(), "original.mdb");
                addYearOfTransactions(Workspace().open(original), 1'000'000);
            }
            QFile::copy(original, path);
            compactDatabase(programFolder() + "archTmpl.dat", archivePath(path));
            sync();  // so that no figure contains the copying
            const double time = seconds(work);
            // Needed for the next run too: QFile::copy would not replace a file that is still
            // there.
            removeDatabase(path);
            removeDatabase(archivePath(path));
            return time;
        };
    };
    const auto bareArchive = [&] {
        BareDatabase db(path);
        // Before 2 July means up to the end of 1 July whatever the time of day, the same last day
        // that ourArchive passes.
        db.run("ATTACH '" + archivePath(path).toUtf8() + "' AS archive");
        db.run(
            "BEGIN IMMEDIATE;"
            "INSERT INTO archive.Transactions SELECT * FROM main.Transactions WHERE Date < '2025-07-02';"
            "DELETE FROM main.Transactions WHERE Date < '2025-07-02';"
            "COMMIT");
    };
    const auto ourArchive = [&] {
        Progress progress;
        // Spread evenly over 2025, the 182 days up to 1 July would hold about 498,600 of the
        // million rows.
        require(ExecuteArchive(path, {2025, 7, 1}, progress).moved > 495'000, "Too few rows were archived.");
    };
    const auto bareReprice = [&] {
        // The total is rounded to cents: 10.5 * 257 = 2698.5 becomes 2699 and then 26.99. The plus
        // before Date keeps SQLite from using an index on it.
        BareDatabase(path).run(
            "UPDATE Transactions SET PPG = 2.57, TransTotal = round(Qty * 257) / 100"
            " WHERE +Date BETWEEN '2025-01-01' AND '2025-12-31 23:59:00'"
            " AND ProdId IN ('01', '02', '03', '04') AND NOT NetworkTrans");
    };
    const auto ourReprice = [&] {
        Progress progress;
        const Repricing year{
            {{1, 2570}, {2, 2670}, {3, 2770}, {4, 3019}}, {2025, 1, 1}, {2025, 12, 31}, true};
        require(reprice(path, year, progress)->at(4) == 250'000, "Too few rows were repriced.");
    };
    return runBenchmarks({{"archive", 2, bare(onFreshCopy(bareArchive)), onFreshCopy(ourArchive)},
                          {"reprice", 2, bare(onFreshCopy(bareReprice)), onFreshCopy(ourReprice)}},
                         argc, argv);
}
