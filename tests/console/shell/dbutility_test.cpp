/*
 * Checks how the console's databases are backed up, compacted and repaired, and how accounts are
 * marked as deleted. Most tests damage, replace or hold open real files in a temporary folder, run
 * one of these jobs and then open the results in a Workspace of their own. The replies to
 * questions are set in answers beforehand, told collects the messages in order and logged the
 * failures. A backup is started directly, by closing the main window or by a logout; the last two
 * look at the date in the registry to see whether one is due.
 */
#include "console/shell/dbutility.h"
#include "console/shell/systemsettings.h"
#include "fakes.h"
#include "platform/database/schema.h"
#include "platform/forms/datasource.h"
#include "platform/forms/desktop.h"
#include "platform/forms/grid.h"
#include "platform/forms/waits.h"
#include "platform/system/wholefile.h"
#include "tests/console/archived.h"
#include "tests/console/editor/currentdatabase.h"
#include "texts/console/shell.h"
#include "workplace.h"

#include <sys/resource.h>
#include <csignal>
#include <QFileInfo>
#include <QThread>
#include <QTimer>

using namespace console;

namespace {
// Starts each test with one named site, by which a copy can be recognised, and with a last backup
// made yesterday. A frequency of 1 then makes the next one due.
class Maintenance : public Workplace {
protected:
    Maintenance() {
        database().execute("INSERT INTO Site (SiteID, Name) VALUES ('001', 'North Yard')");
        registry.AssignBackupPath = backup;
        registry.AssignLastTimeBackup = yesterday;
    }

    /// The name of the site in a database, or nothing where there is none.
    static QString siteIn(const QString &path) {
        return fileExists(path)
                   ? Workspace().open(path).value("SELECT Name FROM Site WHERE SiteID = '001'").toString()
                   : QString();
    }
    // SQLite counts pages from 1, so page 5 begins at byte 16384. Only the root page of Products
    // is overwritten: its rows can't be reached any more, while other tables such as Site stay
    // readable. The temporary Workspace is gone before the file is written.
    static void spoilProducts() {
        const int page = Workspace()
                             .open(gDBPath)
                             .value("SELECT rootpage FROM sqlite_schema WHERE name = 'Products'")
                             .toInt();
        QFile file(gDBPath);
        ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek((page - 1) * 4096));
        file.write(QByteArray(4096, 'x'));
    }
    // A backup without this database adds a message, so tests that expect none put it in place
    // first.
    void addSchedulerDatabase() { compactDatabase(programFolder() + "ppstmplt.dat", gDBFolder + "KELT.MDB"); }

    const QDate yesterday = QDate::currentDate().addDays(-1);
    const QString backup = folder.path() + "/backup/new/";
    RegistryInfo registry;
};
}  // namespace

TEST_F(Maintenance, BacksUpAllDatabases) {
    addSchedulerDatabase();
    copyDatabase(gDBPath, gDBFolder + "Arch Of HFW.mdb");
    replaceWholeFile(gDBFolder + "CU003", "waits");
    // The one Yes is for making the folder. Nothing else may ask.
    answers = {QMessageBox::Yes};
    HFWBackupDB(registry);
    EXPECT_EQ(readWholeFile(backup + "CU003"), "waits");
    EXPECT_EQ(told, QStringList(text(Text::CreateBackupDirectory))) << "the folder had to be made";
    EXPECT_EQ(siteIn(backup + "HFW.mdb"), "North Yard");
    EXPECT_EQ(siteIn(backup + "Arch Of HFW.mdb"), "North Yard");
    EXPECT_TRUE(fileExists(backup + "KELT.mdb"));
    EXPECT_EQ(registry.AssignLastTimeBackup, QDate::currentDate());
    // Backups hold the same records as the database, so neither the folder nor the copies may be
    // readable by others.
    for (const QString &path : {backup, backup + "HFW.mdb", backup + "CU003"})
        EXPECT_FALSE(QFile::permissions(path) & (QFile::ReadGroup | QFile::ReadOther)) << qPrintable(path);
    QFile::remove(gDBFolder + "CU003");  // as it has been sent
    HFWBackupDB(registry);
    // A waiting file that has left the data folder must leave the backup too, or it could be put
    // back and sent twice.
    EXPECT_FALSE(fileExists(backup + "CU003"));
}

TEST_F(Maintenance, SetsTheBackupAsideOnceADatabaseHasLostWhatItHolds) {
    const QString events = gDBFolder + "KELT.MDB", archive = archivePath(gDBPath);
    const auto makeAnew = [](const QString &path, const QString &from) {
        removeDatabase(path);
        compactDatabase(from, path);
    };
    const auto loseRowsInRepair = [] {
        spoilProducts();
        EXPECT_NE(repairDatabase(gDBPath).losses, QStringList());
    };
    // Compacting and a needless repair lose nothing, so the backup may be overwritten. In the
    // other cases a database is replaced, loses rows or disappears, and the old backup may be the
    // last place that has them.
    const struct {
        const char *name;
        std::function<void()> happen;
        bool setsAside = true;
    } cases[] = {
        {"compacted", [] { compactDatabase(gDBPath); }, false},
        {"repaired without need", [] { repairDatabase(gDBPath); }, false},
        {"new events", [&] { makeAnew(events, programFolder() + "ppstmplt.dat"); }},
        {"a new archive", [&] { makeAnew(archive, programFolder() + "archTmpl.dat"); }},
        {"only the archive put back", [&] { makeAnew(archive, archivePath(backup + "HFW.mdb")); }},
        {"repaired with losses", loseRowsInRepair},
        {"the archive gone", [&] { removeDatabase(archive); }},
    };
    addSchedulerDatabase();
    newArchive(database());
    QDir().mkpath(backup);
    // Makes the first backup, which the cases then replace one after another.
    HFWBackupDB(registry);
    for (const auto &[name, happen, setsAside] : cases) {
        const QString before = siteIn(backup + "HFW.mdb");
        // The site takes the name of the case, which tells afterwards from which round a copy
        // comes.
        database().execute("UPDATE Site SET Name = ? WHERE SiteID = '001'", name);
        happen();
        told.clear();
        // The second backup must not set anything aside again: the number of messages is compared
        // with the flag, so it has to be 0 or 1.
        for (int time = 0; time < 2; ++time) HFWBackupDB(registry);
        EXPECT_EQ(siteIn(backup + "HFW.mdb"), name);
        ASSERT_EQ(told.size(), setsAside) << name << qPrintable(told.join('\n'));
        if (!setsAside) continue;
        // The last line of the message is the folder, which must hold the previous round's backup
        // whole: the database, its archive and the scheduler's events.
        const QString aside = told[0].section('\n', -1);
        EXPECT_EQ(siteIn(aside + "/HFW.mdb"), before) << name;
        EXPECT_EQ(QDir(aside).entryList(QDir::Files).size(), 3) << name;
    }
    EXPECT_FALSE(fileExists(archivePath(backup + "HFW.mdb"))) << "it is no part of the last backup";
}

TEST_F(Maintenance, KeepsOnceTheBackupThatHasWhatWentIntoALostOrDamagedArchive) {
    const QString archive = archivePath(gDBPath);
    // Overwrites the archive from this byte to its end. From 20000 on, the first four pages of
    // 4096 bytes are spared and the file can still be recognised; from 0 on, even its header is
    // gone.
    const auto spoil = [&](qint64 from) {
        QFile file(archive);
        ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek(from));
        file.write(QByteArray(file.size() - from, 'x'));
    };
    const struct {
        const char *name;
        std::function<void()> happen;
    } cases[] = {
        {"lost", [&] { removeDatabase(archive); }},
        {"damaged", [&] { spoil(20000); }},
        {"unreadable", [&] { spoil(0); }},
    };
    removeDatabase(gDBPath);
    makeCurrentDatabase(gDBFolder, gDBName);
    addSchedulerDatabase();
    QDir().mkpath(backup);
    for (const auto &[name, happen] : cases) {
        SCOPED_TRACE(name);
        // Clears away what the last round has left of the archive.
        QFile::remove(archive);
        newArchive(database());
        // The transaction gets into the backup and is then deleted from the database as if it had
        // been archived. Once the archive is lost or damaged, the backup is the only place that
        // still has it.
        database().execute("INSERT INTO Transactions (SiteID, TransNum, Date) VALUES ('001', '1', ?)",
                           yesterday);
        HFWBackupDB(registry);
        database().execute("DELETE FROM Transactions");
        setLastArchiveDate(database(), yesterday);
        happen();
        told.clear();
        // Three runs give four messages: one about the archive each time, and after the first of
        // them, as told[1], where the backup was kept. Later runs must neither overwrite that copy
        // nor make another.
        for (int time = 0; time < 3; ++time) HFWBackupDB(registry);
        ASSERT_EQ(told.size(), 4) << "each time what is wrong with the archive, and once where the backup is"
                                  << qPrintable(told.join('\n'));
        const Database kept = Workspace().open(told[1].section('\n', -1) + "/HFW.mdb");
        EXPECT_EQ(kept.value("SELECT count(*) FROM Transactions").toInt(), 1);
    }
}

TEST_F(Maintenance, BacksUpTheArchiveOfALinkedDatabase) {
    addSchedulerDatabase();
    QDir().mkpath(backup);
    // Closes the console's own connection before the file is moved away under it.
    gWorkspace.reset();
    const QString real = folder.path() + "/real.mdb";
    ASSERT_TRUE(QFile::rename(gDBPath, real) && QFile::link(real, gDBPath));
    // The archive lies beside the link and not beside the file it leads to, so its place must be
    // worked out from the path as given.
    copyDatabase(real, archivePath(gDBPath));
    HFWBackupDB(registry);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(siteIn(archivePath(backup + "HFW.mdb")), "North Yard");
}

TEST_F(Maintenance, BacksUpNothingWithoutTheOperatorsWill) {
    // An empty path and a lone backslash both count as no folder and end with one message. A
    // folder that doesn't exist leads to a question first, and the No to a second message.
    const struct {
        QString folder;
        QStringList told;
    } cases[] = {
        {"", {text(Text::NoBackupDirectory) + "\n\n" + text(Text::NotBackedUp)}},
        {"\\", {text(Text::NoBackupDirectory) + "\n\n" + text(Text::NotBackedUp)}},
        {backup, {text(Text::CreateBackupDirectory), text(Text::NotBackedUp)}},
    };
    for (const auto &[folder, expected] : cases) {
        registry.AssignBackupPath = folder;
        answers = {QMessageBox::No};
        told.clear();
        HFWBackupDB(registry);
        EXPECT_EQ(told, expected);
    }
    EXPECT_FALSE(QFileInfo::exists(backup));

    QDir().mkpath(backup);
    registry.AssignBackupPath = backup;
    // This earlier backup has no site 001. The empty name below therefore shows that Cancel left
    // it as it was.
    compactDatabase(programFolder() + "hfwtmplt.dat", backup + "HFW.mdb");
    registry.AssignReqPrompt = true;
    answers = {QMessageBox::Cancel};
    told.clear();
    HFWBackupDB(registry);
    EXPECT_EQ(told, QStringList(text(Text::BackupQuestion)));
    EXPECT_EQ(siteIn(backup + "HFW.mdb"), "");
    EXPECT_EQ(registry.AssignLastTimeBackup, yesterday);
}

TEST_F(Maintenance, AFailedBackupKeepsTheLastGoodOne) {
    QDir().mkpath(backup);
    // The scheduler's database is missing, which is told and logged but doesn't keep the main
    // database from being backed up.
    HFWBackupDB(registry);
    EXPECT_TRUE(told.value(0).endsWith(text(Text::NoSchedulerDatabase)))
        << "the error log has no more to say";
    EXPECT_EQ(logged, QStringList("HFWBackupDB"));
    EXPECT_FALSE(fileExists(backup + "KELT.mdb"));

    // The connection has to be closed before the file is replaced by bytes that are no database.
    gWorkspace.reset();
    QFile database(gDBPath);
    ASSERT_TRUE(database.open(QFile::WriteOnly));
    database.write(QByteArray(5000, 'x'));
    database.close();
    logged.clear();
    // The first backup has moved the date on. Set back, it shows whether a failed run moves it.
    registry.AssignLastTimeBackup = yesterday;
    // Each run logs two failures, but the good backup is set aside only once and also stays
    // readable in its usual place.
    for (int time = 0; time < 2; ++time) HFWBackupDB(registry);
    EXPECT_EQ(logged.size(), 4);
    EXPECT_EQ(QDir(backup).entryList({"Set aside *"}).size(), 1);
    EXPECT_EQ(registry.AssignLastTimeBackup, yesterday) << "the backup stays due";
    EXPECT_EQ(siteIn(backup + "HFW.mdb"), "North Yard");
}

TEST_F(Maintenance, BacksUpAtTheEndOfTheConsoleWhenItIsDue) {
    QDir().mkpath(backup);
    registry.AssignBkpFrequency = 1;
    frmMain(fakeModules(), registry).close();
    EXPECT_EQ(siteIn(backup + "HFW.mdb"), "North Yard");
    // Read through load, as the next start of the console would, and not from the fixture's own
    // copy.
    EXPECT_EQ(RegistryInfo::load().AssignLastTimeBackup, QDate::currentDate());
}

TEST_F(Maintenance, BacksUpBeforeALogoutUnlessLongWorkHasTheDatabase) {
    QDir().mkpath(backup);
    registry.AssignBkpFrequency = 1;
    const frmMain main(fakeModules(), registry);
    // The timer fires while runOnThread waits for its work. The logout is allowed at that moment,
    // but without a backup, since the work may be using the database. Asked again afterwards,
    // mayLogOut makes the backup first.
    QTimer::singleShot(0, [] { EXPECT_TRUE(mayLogOut()); });
    runOnThread([] { QThread::msleep(200); });
    EXPECT_FALSE(fileExists(backup + "HFW.mdb"));
    EXPECT_TRUE(mayLogOut());
    EXPECT_EQ(siteIn(backup + "HFW.mdb"), "North Yard");
    EXPECT_EQ(RegistryInfo::load().AssignLastTimeBackup, QDate::currentDate());
}

TEST_F(Maintenance, AFullDiskHoldsNoLogoutUp) {
    QDir().mkpath(backup);
    registry.AssignBkpFrequency = 1;
    const frmMain main(fakeModules(), registry);
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit becomes 0, so every write that would make a file grow fails as on a full
    // disk. The hard limit is kept, because a process without privileges could not raise it again.
    const rlimit none{0, usual.rlim_max};
    // By default this signal ends the process. Ignored, it turns into an ordinary write error.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &none);
    EXPECT_TRUE(mayLogOut());
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_FALSE(told.isEmpty());
}

TEST_F(Maintenance, WaitsForABackupFolderThatWakesUpButNotForOneThatHangs) {
    QDir().mkpath(backup);
    registry.AssignBkpFrequency = 1;
    const QByteArray path = qgetenv("PATH");
    // The test's folder comes first in PATH, so the script below is found in place of the system's
    // test command.
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + path);
    const auto closeWhenFolderTakes = [&](const char *seconds) {
        const QString touch = folder.filePath("test");  // what touches it first
        // The script plays a folder that answers only after some seconds. With exec the sleep
        // takes the place of the shell, so stopping that process leaves no child behind.
        replaceWholeFile(touch, QByteArray("#!/bin/sh\nexec sleep ") + seconds);
        QFile::setPermissions(touch, QFile::ReadOwner | QFile::ExeOwner);
        frmMain(fakeModules(), registry).close();
    };
    // A folder that takes 60 seconds is given up and one that takes 10 is waited for, so the limit
    // has to lie between the two.
    closeWhenFolderTakes("60");
    EXPECT_TRUE(told.value(0).endsWith("No answer from " + backup + "\n\n" + text(Text::NotBackedUp)));
    EXPECT_EQ(RegistryInfo::load().AssignLastTimeBackup, yesterday) << "the backup stays due";
    closeWhenFolderTakes("10");
    EXPECT_EQ(siteIn(backup + "HFW.mdb"), "North Yard");
    qputenv("PATH", path);
}

TEST_F(Maintenance, CompactsAndRepairsUnlessAnotherProgramHasTheDatabaseOpen) {
    QStringList asked;
    Modules modules = fakeModules();
    modules.recordEditor = [&](frmMain &) {
        auto editor = std::make_unique<FakeEditor>(asked);
        // The editor and the window below both hold rows of the database open. Compacting needs it
        // for itself, so both must have let go by then.
        editor->rows.open(database().edit("Site"));
        return editor;
    };
    frmMain main(modules, registry);
    auto *window = new Form("frmSiteGaugeData", "Tank Gauge Data");  // goes some time after it has closed
    window->setAttribute(Qt::WA_DeleteOnClose);
    (new DataSource(window))->open(database().edit("Site"));
    window->show();
    // A million characters take some 244 pages of 4096 bytes. Setting them to null frees the pages
    // but leaves them in the file, so there is something to compact.
    database().execute("UPDATE Site SET Memo = ?", QString(1000000, 'x'));
    database().execute("UPDATE Site SET Memo = NULL");
    const auto unused = [] { return Workspace().open(gDBPath).value("PRAGMA freelist_count").toInt(); };
    EXPECT_GT(unused(), 100);

    {
        // Its connection lasts until the end of this block and stands for another program, so both
        // jobs must refuse. After the block the same calls succeed.
        Workspace other;
        const Database open = other.open(gDBPath);
        HFWCompactDB(main);
        HFWRepairDB(main);
        EXPECT_EQ(logged, QStringList({"DBUtility/HFWCompactDB", "DBUtility/HFWRepairDB"}));
        EXPECT_TRUE(told.value(0).contains("is open in another program")) << told.value(0).toStdString();
    }
    logged.clear();
    HFWRepairDB(main);
    // Compacting comes last, since it is to leave no unused page.
    HFWCompactDB(main);
    EXPECT_EQ(logged, QStringList());
    EXPECT_EQ(unused(), 0);
    EXPECT_EQ(siteIn(gDBPath), "North Yard");
}

TEST_F(Maintenance, OffersToRepairADamagedDatabaseInPlaceOfCompactingIt) {
    frmMain main(fakeModules(), registry);
    main.show();
    Schema(database()).setProperty("DBVersion", 0);
    spoilProducts();
    answers = {QMessageBox::Yes};
    HFWCompactDB(main);
    EXPECT_EQ(told.size(), 1) << "a window whose handler asks would go while it runs";
    // The repair is not part of the call above: it runs from the event loop after HFWCompactDB has
    // returned, so its message has to be waited for.
    ASSERT_TRUE(waitUntil([&] { return told.size() == 2; }, 10000)) << qPrintable(told.join('\n'));
    EXPECT_TRUE(told[0].contains("needs repair. It was not compacted.")) << qPrintable(told[0]);
    EXPECT_TRUE(told[1].contains("Products: 16 of 16 records are lost.")) << qPrintable(told[1]);
    // The damaged file is kept beside the repaired one, so lost rows can still be looked for
    // there.
    EXPECT_TRUE(fileExists(gDBFolder + "Damaged HFW.mdb"));
    EXPECT_EQ(siteIn(gDBPath), "North Yard");
}

TEST_F(Maintenance, OffersToRepairADatabaseWhoseRowsCantBeShown) {
    frmMain main(fakeModules(), registry);
    main.show();
    DataSource rows;
    Grid grid("grdProducts", rows);
    rows.open(database().edit("Products"));
    // The failure is logged at once, but the question comes only when the grid is shown and events
    // are handled.
    rows.noteFailure(Error(ErrorNumber::DatabaseDamaged, "X"), "frmtabs/TabRefresh");
    EXPECT_EQ(logged, QStringList("frmtabs/TabRefresh"));
    answers = {QMessageBox::No};
    grid.show();
    ASSERT_TRUE(waitUntil([&] { return !told.isEmpty(); }, 10000));
    EXPECT_TRUE(told[0].endsWith(text(Text::RepairQuestion))) << qPrintable(told[0]);
}

TEST_F(Maintenance, OffersNoRepairWhereThatHasJustFailed) {
    frmMain main(fakeModules(), registry);
    main.show();
    QFile file(gDBPath);
    // WriteOnly empties the file first, so nothing of the database is left to save. The one
    // message must not offer the repair again, or the operator could go round in circles.
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(QByteArray(40960, 'x'));
    file.close();
    HFWRepairDB(main);
    ASSERT_EQ(told.size(), 1) << qPrintable(told.join('\n'));
    EXPECT_TRUE(told[0].contains("can be saved")) << qPrintable(told[0]);
    EXPECT_FALSE(told[0].contains(text(Text::RepairQuestion))) << qPrintable(told[0]);
}

TEST_F(Maintenance, RepairsAllDatabasesOfTheFolder) {
    frmMain main(fakeModules(), registry);
    addSchedulerDatabase();
    const QString events = gDBFolder + "KELT.MDB", archive = archivePath(gDBPath);
    const auto addEvent = [&] {
        Workspace().open(events).execute("INSERT INTO Events (Name, Type) VALUES ('night', 'Poll')");
    };
    addEvent();
    newArchive(database())
        .execute("INSERT INTO Transactions (SiteID, TransNum, Date) VALUES ('001', '1', '2025-11-01')");
    for (const QString &path : {events, archive, gErrDBPath}) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // ReadWrite doesn't empty the file: only the first page, with the header and the list of
        // tables, becomes zeros. The rows in later pages are still there to be recovered.
        file.write(QByteArray(4096, 0));
    }
    HFWRepairDB(main);
    EXPECT_EQ(told.join('\n').count("kept as"), 3) << qPrintable(told.join('\n'));
    // The event added after the repair gets number 2, which shows that the first one kept its
    // number and that counting goes on from there.
    addEvent();
    EXPECT_EQ(Workspace().open(events).value("SELECT group_concat(AutoID || Name) FROM Events"),
              "1night,2night");
    EXPECT_EQ(Workspace().open(archive).value("SELECT count(*) FROM Transactions"), 1);

    Workspace scheduler;
    // While the events are open elsewhere only that database is reported, and the others cause no
    // message.
    const Database inUse = scheduler.open(events);
    told.clear();
    HFWRepairDB(main);
    EXPECT_EQ(told, QStringList(events + " is open in another program."));
}

TEST_F(Maintenance, RepairsAtTheEndOfTheConsoleWhatItsBackupFindsDamaged) {
    QDir().mkpath(backup);
    registry.AssignBkpFrequency = 1;
    frmMain main(fakeModules(), registry);
    addSchedulerDatabase();
    Schema(database()).setProperty("DBVersion", 0);
    spoilProducts();
    answers = {QMessageBox::Yes};
    // Unlike the offer after compacting, the repair here must be finished when close returns, so
    // both messages are checked without waiting.
    main.close();
    ASSERT_EQ(told.size(), 2) << qPrintable(told.join('\n'));
    EXPECT_TRUE(told[0].endsWith(text(Text::RepairQuestion))) << qPrintable(told[0]);
    EXPECT_TRUE(told[1].contains("Products: 16 of 16 records are lost.")) << qPrintable(told[1]);
}

TEST_F(Maintenance, MarksAnAccountAsDeleted) {
    Database db = database();
    // The quote in the number would break a statement put together as text, so the number has to
    // be passed as a parameter.
    const QString account = "7'7";
    const struct {
        // Type 3 sets the number of cards to 0, and types 1 and 2 keep the 5. Type 2 leaves the
        // card undeleted but gives it the status passed in, here 99. Without accounts on the
        // controllers the card isn't touched at all.
        int type;
        bool onControllers;
        QString account, card;  // Deleted, DelType, NumberOfCards; Deleted, StatCode, Update
    } cases[] = {
        {3, true, "1 3 0", "1 01 1"},
        {1, true, "1 1 5", "1 01 1"},
        {2, true, "1 2 5", "0 99 1"},
        {3, false, "1 3 0", "0 01 0"},
    };
    for (const auto &[type, onControllers, accountAfter, cardAfter] : cases) {
        db.execute("DELETE FROM Account");
        db.execute("DELETE FROM AccountCard");
        db.execute("INSERT INTO Account (AcctNum, NumberOfCards) VALUES (?, 5)", account);
        db.execute("INSERT INTO AccountCard (AcctNum, StatCode) VALUES (?, '01')", account);
        SystemSettingsFlags.UseAcctsOnSys = onControllers;
        DeleteAnAccount(db, account, type, "99");
        EXPECT_EQ(
            db.value("SELECT Deleted || ' ' || DelType || ' ' || NumberOfCards FROM Account").toString(),
            accountAfter);
        EXPECT_EQ(
            db.value("SELECT Deleted || ' ' || StatCode || ' ' || \"Update\" FROM AccountCard").toString(),
            cardAfter);
    }
    EXPECT_EQ(logged, QStringList());

    SystemSettingsFlags.UseAcctsOnSys = true;
    // When the account can't be changed, its card must stay unchanged too, so the old status 01 is
    // still there.
    DeleteAnAccount(db, account, 40000, "99");
    EXPECT_EQ(logged.size(), 1) << "the account can't hold that type";
    EXPECT_EQ(db.value("SELECT StatCode FROM AccountCard").toString(), "01");

    db.execute("DELETE FROM AccountCard");
    // A missing card is logged, but the account is marked as deleted all the same.
    DeleteAnAccount(db, account, 1, "");
    EXPECT_EQ(db.value("SELECT DelType FROM Account").toInt(), 1);
    EXPECT_EQ(logged.size(), 2) << "its card is missing";
}
