/*
 * Moves dated rows from a main database into the archive beside it and checks both files
 * afterwards, after success, refusal, cancellation and a killed process. The rule behind the tests
 * is that a row must be in the archive before it leaves the main database, so an interruption can
 * leave it in both but never in neither. Work proceeds in slices of 20000 rowids; several tests
 * set rowids by hand to place rows at the edge of a slice or to spread them over many. Some call
 * ExecuteArchive() directly, others go through the dialog.
 */
#include "console/config/archiving.h"

#include "console/config/frmarchive.h"
#include "platform/database/schema.h"
#include "tests/console/dialogtest.h"
#include "tests/platform/scratch.h"
#include "transactions.h"

#include <QRandomGenerator>
#include <QThread>
#include <thread>

using namespace console;

namespace {
// Each call of archive() opens the file anew, so it shows what has been committed there, and it
// needs an archive to exist.
class Archive : public DialogTest {
protected:
    ArchiveResult run(QDate through) { return ExecuteArchive(path, through, progress); }
    Database archive() { return workspace.open(archivePath(path)); }
    // Quantity and driver are fixed, so two rows added with the same number and date are equal
    // until a test alters one.
    void add(const char *number, const char *date) {
        db.execute(
            "INSERT INTO Transactions (SiteID, TransNum, Date, Qty, DrvrName) VALUES ('001', ?, ?, 10.1, "
            "'Pat')",
            number, date);
    }

    Progress progress;
};
const char *Numbers = "SELECT TransNum FROM Transactions ORDER BY 1";
}  // namespace

// The limit is 23:59:00 of the chosen day, inclusive: row 2 moves, row 3, thirty seconds later,
// stays.
TEST_F(Archive, MovesWhatIsDatedUpToTheLastMinuteOfTheDay) {
    add("1", "2025-11-30");
    add("2", "2025-11-30 23:59:00");
    add("3", "2025-11-30 23:59:30");
    add("4", "2025-12-01");
    db.execute("UPDATE Transactions SET rowid = 20000 WHERE TransNum = '2'");  // the last row of a slice
    db.execute("INSERT INTO SiteTanks (SiteID, TankID, ProdID) VALUES ('999', '1', '01')");
    db.execute(
        "INSERT INTO SiteTankDeliveries (SiteID, TankID, DeliveryDate, Delivered) VALUES ('999', '1', "
        "'2025-11-02', 900.5), ('999', '1', '2025-12-02', 7)");
    db.execute(
        "INSERT INTO SiteTankInventory (SiteID, TankID, InventoryDate, UseInRec) VALUES ('999', '1', "
        "'2025-11-03', 1)");
    const std::string whole = rows("SELECT * FROM Transactions WHERE TransNum = '2'");

    // Transactions 1 and 2, one delivery and one inventory row make four; the count covers all
    // three tables.
    EXPECT_EQ(run({2025, 11, 30}).moved, 4);
    EXPECT_EQ(rows(Numbers), "3;4");
    EXPECT_EQ(rows(archive(), Numbers), "1;2");
    EXPECT_EQ(rows(archive(), "SELECT * FROM Transactions WHERE TransNum = '2'"), whole);
    // Each table holds one row, so the join without a condition gives a single line.
    EXPECT_EQ(rows(archive(), "SELECT Delivered, UseInRec FROM SiteTankDeliveries, SiteTankInventory"),
              "900.5|1");
    EXPECT_EQ(rows("SELECT Delivered FROM SiteTankDeliveries UNION ALL SELECT 1 FROM SiteTankInventory"),
              "7.0");
    EXPECT_EQ(lastArchiveDate(db), QDate(2025, 11, 30));
}

// Only the owner may read the main database here, and the newly made archive must not be open to
// more users than that.
TEST_F(Archive, IsAsPrivateAsItsDatabase) {
    QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner);
    run({2025, 11, 30});
    EXPECT_EQ(QFile::permissions(archivePath(path)), QFile::permissions(path));
}

// After a first run the same numbers are added again. Row 3 equals its archived namesake and
// leaves the main database without being doubled, 4 is new, and 1 and 2 differ and stay: two
// moved, two stayed.
TEST_F(Archive, KeepsARowThatDiffersFromItsNamesake) {
    for (const char *number : {"1", "2", "3"}) add(number, "2025-11-01");
    run({2025, 11, 30});
    for (const char *number : {"1", "2", "3", "4"}) add(number, "2025-11-01");
    db.execute("UPDATE Transactions SET Qty = 10.2 WHERE TransNum = '1'");
    db.execute("UPDATE Transactions SET DrvrName = 'PAT' WHERE TransNum = '2'");

    const ArchiveResult result = run({2025, 12, 31});
    EXPECT_EQ(result.moved, 2);
    EXPECT_EQ(result.stayed, 2);
    EXPECT_EQ(rows(Numbers), "1;2");
    // In binary order 'PAT' sorts before 'Pat', so the minimum would reveal an overwritten driver;
    // the collation is named because another one could treat the two as equal.
    EXPECT_EQ(rows(archive(), "SELECT count(*), max(Qty), min(DrvrName COLLATE BINARY) FROM Transactions"),
              "4|10.1|Pat");
}

// An archive from an older template lacks a column and a table; both have to be added before rows
// are copied, or the quantity would be lost.
TEST_F(Archive, FillsUpAnOlderArchive) {
    compactDatabase(programFolder() + "archTmpl.dat", archivePath(path));
    Schema(archive()).dropField("Transactions", "Qty");
    Schema(archive()).dropTable("SiteTankInventory");
    add("1", "2025-11-01");
    run({2025, 11, 30});
    EXPECT_EQ(rows(archive(), "SELECT Qty, DrvrName FROM Transactions"), "10.1|Pat");
    EXPECT_TRUE(Schema(archive()).hasTable("SiteTankInventory"));
}

// The insert fails, so the row must stay and no archive date may be recorded.
TEST_F(Archive, RemovesNothingThatTheArchiveRefuses) {
    add("1", "2025-11-01");
    compactDatabase(programFolder() + "archTmpl.dat", archivePath(path));
    archive().execute(
        "CREATE TRIGGER refusal BEFORE INSERT ON Transactions BEGIN SELECT RAISE(ABORT, 'no'); END");
    EXPECT_NE(errorOf([&] { run({2025, 11, 30}); }), 0);
    EXPECT_EQ(rows(Numbers), "1");
    EXPECT_FALSE(lastArchiveDate(db).isValid());
}

TEST_F(Archive, TellsWhatHadMovedWhenTheDiskIsFull) {
    for (const char *number : {"1", "2", "3", "4"}) add(number, "2025-04-30 08:00:00");
    // The last row of the first slice, the first of the second, and one in the third.
    db.execute("UPDATE Transactions SET rowid = rowid + 19998 WHERE TransNum IN ('2', '3')");
    // Rowids 2 and 3 became 20000 and 20001, and 50000 lies in the third slice. The later date
    // tells whether the failed slice counted towards the archive date.
    db.execute("UPDATE Transactions SET rowid = 50000, Date = '2025-05-01' WHERE TransNum = '4'");
    compactDatabase(programFolder() + "archTmpl.dat", archivePath(path));
    archive().execute(
        "CREATE TRIGGER full BEFORE INSERT ON Transactions WHEN new.TransNum = '4'"
        " BEGIN SELECT RAISE(ABORT, '3026 The disk is full. Nothing was saved.'); END");
    open<frmArchive>(db, path, nullptr);
    press("cmdOK");
    // Three records had already moved, so the text from the trigger is passed on without its
    // sentence that nothing was saved.
    EXPECT_TRUE(wasTold("Records moved so far: 3\n\nThe disk is full.\n"));
    EXPECT_EQ(rows(Numbers), "4");
    EXPECT_EQ(lastArchiveDate(db), QDate(2025, 4, 30));
}

TEST_F(Archive, FinishesWhatStoodInBothFilesAndWasExportedMeanwhile) {
    add("1", "2025-10-01");
    run({2025, 10, 31});
    add("2", "2025-11-01 08:00:00");
    // The reference is checked only at commit. The delete trigger inserts an Id without a matching
    // Own, so deleting succeeds and the commit of the main database fails, after the archive has
    // committed its copy.
    db.execute(
        "CREATE TABLE Refusal (Id REFERENCES Refusal (Own) DEFERRABLE INITIALLY DEFERRED, Own UNIQUE)");
    db.execute(
        "CREATE TRIGGER refuse AFTER DELETE ON Transactions BEGIN INSERT INTO Refusal (Id) VALUES (1); END");
    EXPECT_NE(errorOf([&] { run({2025, 11, 30}); }), 0) << "in the main database's commit";
    ASSERT_EQ(rows(archive(), Numbers), "1;2");

    db.execute("DROP TRIGGER refuse");
    db.execute("UPDATE Transactions SET Exported2Fleet = TRUE");
    EXPECT_EQ(run({2025, 11, 30}).moved, 1);
    // The copy archived before the failure was not yet exported. The next run accepts it as the
    // same row, in spite of the changed flag, and brings the flag up to date.
    EXPECT_EQ(rows(archive(), "SELECT TransNum, Exported2Fleet FROM Transactions"), "1|0;2|1");
}

// Once a run has been recorded, an absent archive is an error. A new empty one would hide that
// earlier rows are gone.
TEST_F(Archive, MakesNoNewArchiveInPlaceOfALostOne) {
    run({2025, 10, 31});
    removeDatabase(archivePath(path));
    add("1", "2025-11-01");
    EXPECT_EQ(errorOf([&] { run({2025, 11, 30}); }), ErrorNumber::DatabaseNotFound);
    EXPECT_FALSE(fileExists(archivePath(path)));
    EXPECT_EQ(rows(Numbers), "1");
}

TEST_F(Archive, MovesNothingIntoADamagedOne) {
    run({2025, 10, 31});
    // Finds the page where an index of the deliveries begins. Pages count from 1 and have 4096
    // bytes here, so page 5 would start at byte 16384. The transaction to be moved does not touch
    // this index, so only a check of the archive itself can notice.
    const int index = archive()
                          .value(
                              "SELECT rootpage FROM sqlite_schema WHERE type = 'index' AND tbl_name = "
                              "'SiteTankDeliveries'")
                          .toInt();
    QFile file(archivePath(path));
    ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek((index - 1) * 4096));
    file.write(QByteArray(4096, 0));
    file.close();
    add("1", "2025-11-01");
    EXPECT_EQ(errorOf([&] { run({2025, 11, 30}); }), ErrorNumber::DatabaseDamaged);
    EXPECT_EQ(rows(Numbers), "1");
}

TEST_F(Archive, LetsOthersWriteMeanwhileAndCanBeCancelled) {
    addYearOfTransactions(db, 3000);
    // At 20000 rowids a slice, 100000000 makes 5000 slices to walk through.
    db.execute("UPDATE Transactions SET rowid = 100000000 WHERE TransNum = '0'");  // so that it lasts
    ArchiveResult result;
    const std::unique_ptr<QThread> thread(QThread::create([&] { result = run({2025, 12, 31}); }));
    thread->start();
    EXPECT_TRUE(waitUntil([&] { return progress.value() > 0; }, 60'000));
    EXPECT_EQ(errorOf([&] { add("new", "2026-01-01"); }), 0);
    progress.requestCancel();
    // The result is written by the thread and may be read only after it has ended.
    thread->wait();

    EXPECT_TRUE(result.cancelled);
    EXPECT_EQ(lastArchiveDate(db), archive().value("SELECT max(Date) FROM Transactions").toDate());
    EXPECT_TRUE(awaitsArchiving(db)) << "the row that was to move last";
    EXPECT_FALSE(awaitsArchiving(db, {2025, 1, 2}));
    EXPECT_EQ(archive().value("SELECT count(*) FROM Transactions").toInt(), result.moved);
    // 3001 is the 3000 generated rows and the one added during the run.
    EXPECT_EQ(db.value("SELECT count(*) FROM Transactions").toInt(), 3001 - result.moved);
}

TEST_F(Archive, LosesAndDoublesNothingWhenItIsKilled) {
    addYearOfTransactions(db, 3000);
    // Spaces the rows 200 rowids apart, about 100 to a slice, so 3000 rows take some 30 slices and
    // a kill can fall between them.
    db.execute("UPDATE Transactions SET rowid = 1000000 + rowid * 200");
    const char *sums = "SELECT count(*), sum(TransNum), round(sum(Qty), 2) FROM Transactions";
    const std::string all = rows(sums);
    // An open SQLite connection must not be carried into a child process.
    db.close();
    const quint32 seed = QRandomGenerator::global()->generate();
    SCOPED_TRACE(seed);
    QRandomGenerator random(seed);
    for (int i = 0; i < 10; ++i) {
        // Up to 30 milliseconds, drawn in the parent so that the traced seed repeats the same
        // moments.
        const unsigned moment = random.bounded(30'000);
        Child archiving([&] {
            // The killer waits beside the run until progress has been reported, then ends the
            // whole child without any cleanup.
            std::thread([&] {
                while (progress.fromTo().isEmpty()) usleep(200);
                usleep(moment);
                raise(SIGKILL);
            }).detach();
            run({2025, 12, 31});
        });
        archiving.wait();
        const Database main = Workspace().open(path);
        // After each kill either all rows are still in the main database or an archive date says
        // that some have moved.
        EXPECT_TRUE(rows(main, sums) == all || lastArchiveDate(main).isValid()) << "rows have left unnoticed";
    }
    EXPECT_EQ(run({2025, 12, 31}).stayed, 0);
    EXPECT_EQ(rows(archive(), sums), all);
    EXPECT_EQ(rows(workspace.open(path), Numbers), "");
}

TEST_F(Archive, DialogRefusesTheFutureAndMovesWhatWasEnteredLate) {
    add("1", "2025-11-01");
    open<frmArchive>(db, path, nullptr);
    EXPECT_EQ(control<DateField>("dtpArchive")->date().addDays(1).day(), 1);
    Workspace().open(path).execute("UPDATE Transactions SET Qty = 1");  // would fail behind a transaction
    control<DateField>("dtpArchive")->setDate(QDate::currentDate().addDays(1));
    press("cmdOK");
    EXPECT_TRUE(wasTold("in the future"));
    press("cmdCancel");
    EXPECT_FALSE(lastArchiveDate(db).isValid());
    EXPECT_FALSE(fileExists(archivePath(path)));

    // Rows dated before the last archived day may still be moved later. Archiving up to the 15th
    // must not set the recorded date back from the 30th.
    for (const auto &[late, day] : {std::pair{"2", 30}, {"3", 30}, {"4", 15}}) {
        add(late, "2025-11-02");
        open<frmArchive>(db, path, nullptr);
        control<DateField>("dtpArchive")->setDate({2025, 11, day});
        press("cmdOK");
        EXPECT_FALSE(form->isVisible());
        EXPECT_EQ(rows(Numbers), "");
        EXPECT_EQ(lastArchiveDate(db), QDate(2025, 11, 30));
    }
    EXPECT_EQ(control("lblLabel4")->property("text"), "11/30/25");
    EXPECT_EQ(told, QStringList());
}

// The paths have 36, 39 and 45 characters. The first stays whole, the second loses only its first
// folder, and the last keeps its long file name although the result still has 44.
TEST(ArchivePath, IsShortenedFromItsFirstFolders) {
    EXPECT_EQ(shortenedPath("/srv/fleet/data/2025/Arch Of HFW.mdb"), "/srv/fleet/data/2025/Arch Of HFW.mdb");
    EXPECT_EQ(shortenedPath("/srv/fleet/halcyon/data/Arch Of HFW.mdb"),
              "/../fleet/halcyon/data/Arch Of HFW.mdb");
    EXPECT_EQ(shortenedPath("/srv/" + QString(40, 'x')), "/../" + QString(40, 'x'));
}
