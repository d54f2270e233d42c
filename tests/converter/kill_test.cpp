/*
 * Kills a separate import process at random moments and checks that the database holds either
 * nothing or all of the file. One undisturbed run in another database supplies the duration and
 * the expected final state.
 */
#include "fleetdatabase.h"
#include "platform/system/files.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QProcess>
#include <QRandomGenerator>

TEST(CaptureImport, LosesAndDoublesNothingWhenItIsKilled) {
    constexpr int records = 4'000;
    const FleetDatabase db;
    const QString file = db.write("r410.trn", longPoll(records));
    QProcess program;
    const auto start = [&] {
        program.start(programFolder() + "import_program", {db.folder(), file});
        ASSERT_TRUE(program.waitForStarted());
    };

    QElapsedTimer time;
    time.start();
    const FleetDatabase other;
    program.start(programFolder() + "import_program",
                  {other.folder(), other.write("r410.trn", longPoll(records))});
    ASSERT_TRUE(program.waitForFinished(-1));
    ASSERT_EQ(program.exitCode(), 0);
    // Milliseconds of a whole run, including the start of the process; the kills are spread over
    // its last three quarters.
    const int whole = int(time.elapsed());

    const QString state =
        "SELECT (SELECT count(*) FROM Transactions), (SELECT count(*) FROM TransProcessed),"
        " (SELECT max(Odometer) FROM Card)";
    const QString none = db.row(state), all = other.row(state);
    EXPECT_EQ(all, QString("%1|1|%2").arg(records).arg(100'000 + records - 1));
    // Ends early once a run got through before its kill, because from then on there is nothing
    // left to interrupt.
    for (int i = 0; i < 8 && db.row(state) == none; ++i) {
        start();
        program.waitForFinished(QRandomGenerator::global()->bounded(whole / 4, whole));
        program.kill();
        program.waitForFinished(-1);
        const QString left = db.row(state);
        EXPECT_TRUE(left == none || left == all) << left.toStdString();
    }
    // Has to succeed from either state: it imports everything or meets only duplicates.
    start();
    program.waitForFinished(-1);
    EXPECT_EQ(program.exitCode(), 0);
    EXPECT_EQ(db.row("SELECT count(*), sum(Qty) FROM Transactions"),
              other.row("SELECT count(*), sum(Qty) FROM Transactions"));
    EXPECT_EQ(db.row("PRAGMA integrity_check"), "ok");
}
