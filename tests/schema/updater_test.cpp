/*
 * Runs the database updater on a fresh copy of the shipped template in a scratch folder and checks
 * the version, the data, the files left behind and the error text. A test shapes the database with
 * SQL or damages its bytes, calls go, and looks at the result through new connections. Tests of
 * races, kills and a full disk start update_program as a process of its own. Throughout, a
 * successful update leaves no other file, and a failed one leaves a usable database.
 */
#include "impatience.h"
#include "platform/database/maintenance.h"
#include "platform/database/schema.h"
#include "platform/forms/messages.h"
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "schema/dbupdater.h"
#include "tests/platform/scratch.h"

#include <fcntl.h>
#include <QDir>
#include <QElapsedTimer>
#include <QProcess>

namespace {
// The updater forms the name of the copy itself; this constant has to match it.
const QString name = "HFW.mdb", safetyCopy = "Backup of HFW.mdb";

class UpdaterTest : public testing::Test {
protected:
    // Each test gets its own copy, so the template is never changed. It is of an older version,
    // and most tests bring it up to date with go first.
    UpdaterTest() { compactDatabase(programFolder() + "hfwtmplt.dat", folder.path(name)); }

    /// Each look at the database, and each change, has a connection of its own.
    Value value(const QString &sql, const QString &file = name) const {
        return Workspace().open(folder.path(file)).value(sql);
    }
    void change(const QString &sql, const QString &file = name) const {
        Workspace().open(folder.path(file)).execute(sql);
    }
    // Zeroes one page. Pages count from 1 and are taken as 4096 bytes long, so page 3 covers the
    // bytes 8192 to 12287. No connection should be open meanwhile.
    void blankPage(qint64 number) const {
        QFile file(folder.path(name));
        ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek((number - 1) * 4096));
        file.write(QByteArray(4096, 0));
    }
    int version() const { return value("SELECT Value FROM Properties WHERE Name = 'DBVersion'").toInt(); }
    // Hidden files count too, so that anything an update forgets to remove shows up. The names
    // come sorted, which the comparisons rely on.
    QStringList files() const { return QDir(folder.path("")).entryList(QDir::Files | QDir::Hidden); }

    // Makes a new updater for each run, as a program start does, and keeps it so that a test can
    // read ErrorText or repair afterwards. Gives 0 on success, otherwise the error number. Mode 0
    // stops at version 4; 2 and 4 reach version 10.
    int go(int systemMode = 4) {
        updater = createComponent<DBUpdater>();
        updater->HFWDBPath = folder.path("");
        updater->HFWDBName = name;
        updater->ErrDBName = folder.path("HFWErr.mdb");
        updater->HFWVersion = systemMode;
        return updater->Go();
    }

    // Declared before the updater and so destroyed after it, when nothing uses the files any more.
    const Scratch folder;
    const Impatience impatience;
    std::unique_ptr<DBUpdater> updater;
};

// Adds rows numbered from 1 to count, each dated that many days after 1 January 2001, so number 1
// falls on 2 January. The 200 digits in TextRec give the table bulk: 20000 rows exceed four
// million bytes. The recursion yields its first row before it tests the limit, so a count of 0
// would still add one.
void addTransactions(Database db, int count) {
    db.execute(
        "WITH RECURSIVE number (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < ?)"
        " INSERT INTO Transactions (SiteID, TransNum, Date, Card1, AcctName, TextRec)"
        " SELECT '001', n, date('2001-01-01', n || ' days'), n, 'Account', printf('%0200d', n) FROM number",
        count);
}
}  // namespace

TEST_F(UpdaterTest, BringsTheShippedDatabaseToTheCurrentVersion) {
    ASSERT_EQ(go(), 0) << qPrintable(updater->ErrorText);
    EXPECT_EQ(version(), 10);
    // Neither the safety copy nor any working file may remain after a success.
    EXPECT_EQ(files(), QStringList{name});
    EXPECT_EQ(value("SELECT count(*) FROM Products WHERE AffectsMPG = TRUE AND ProdId BETWEEN '01' AND '32'"),
              32);
    EXPECT_EQ(value("SELECT group_concat(GID || Gauge) FROM GaugeTypes"),
              "1EECO 1500,2EECO 2000,3EECO Galaxy,4Levelguard 1,5Levelguard 2,6Levelguard 3,"
              "7Veeder-Root TLS-350,8TLS-350 Compatible");
    EXPECT_EQ(value("SELECT group_concat(SysCode) FROM (SELECT * FROM SystemTypes ORDER BY ListOrder)"),
              "5,1,9,10,3,4,7,6,8,2,11,12");
    // The 32 products are also the limit: the database itself refuses number 33.
    EXPECT_NE(errorOf([&] { change("INSERT INTO Products (ProdId) VALUES ('33')"); }), 0);

    // Whole rows go to the archive, in the order of the fields.
    Workspace workspace;
    compactDatabase(programFolder() + "archTmpl.dat", folder.path("archive"));
    const Schema main(workspace.open(folder.path(name))), archive(workspace.open(folder.path("archive")));
    // The position matters, not just the presence: the field has to be the fourth.
    EXPECT_EQ(main.table("SitePollLog").fields[3].name, "GaugePoll");
    // Lists name and declared type in field order, since a row copied whole puts its values in by
    // position.
    const auto shape = [](const TableDef &table) {
        QStringList shape;
        for (const FieldDef &field : table.fields)
            shape << field.name + ' ' + declaredType(field.type, field.size);
        return shape;
    };
    for (const char *table : {"Transactions", "SiteTankDeliveries", "SiteTankInventory"})
        EXPECT_EQ(shape(main.table(table)), shape(archive.table(table))) << table;
    EXPECT_EQ(shape(main.table("Transactions")), shape(main.table("TransIncomplete")));
    EXPECT_EQ(shape(main.table("Card")), shape(main.table("CardDeleted")));
}

TEST_F(UpdaterTest, GivesACurrentDatabaseTheIndexesThatItLacks) {
    ASSERT_EQ(go(), 0);
    // The version is current already, so no step from one version to the next can restore the
    // index; the updater has to look for it.
    change(R"(DROP INDEX "Transactions.BySite")");
    ASSERT_EQ(go(), 0);
    EXPECT_EQ(version(), 10);
    for (const QString list :
         {"NetworkTrans = FALSE ORDER BY SiteID",
          "NetworkTrans = FALSE ORDER BY SiteID DESC, Date DESC, Time DESC",
          "NetworkTrans = FALSE ORDER BY Date DESC, Time DESC", "BadOd = TRUE ORDER BY rowid"}) {
        QStringList plan;
        const Database db = Workspace().open(folder.path(name));
        for (const Row &step : db.read("EXPLAIN QUERY PLAN SELECT rowid FROM Transactions WHERE " + list))
            plan << step["detail"].toString();
        // A plan of one step means that no separate sort is needed, as that would add a step. A
        // covering index also spares the look into the table.
        EXPECT_TRUE(plan.size() == 1 && plan[0].contains("COVERING INDEX")) << qPrintable(plan.join("; "));
    }
}

TEST_F(UpdaterTest, GivesACurrentDatabaseTheReportsThatItLacksAndKeepsTheOperatorsChoices) {
    ASSERT_EQ(go(), 0);
    const QString reports =
        "SELECT group_concat(printf('%s %s %s %s %d %d %s', RptName, MenuItem, GuiLink, CardFilter, Act,"
        " ReportRemoved, params), char(10)) FROM (SELECT * FROM CannedControl ORDER BY RptName)";
    // These are the operator's choices, made before the snapshot, so they belong to what must be
    // found again.
    change("UPDATE CannedControl SET ReportRemoved = TRUE, params = ';C;P' WHERE RptName LIKE 'Fuel%'");
    const QString whole = value(reports).toString();
    change("DELETE FROM CannedControl WHERE RptName IN ('Activity Det By Driver', 'Prompts')");
    // A column that is not left to the operator. This report has both kinds of change: its filter
    // must go back, while ReportRemoved and params stay.
    change("UPDATE CannedControl SET CardFilter = 'V' WHERE RptName = 'Fuel Economy By Vehicle'");
    ASSERT_EQ(go(), 0);
    EXPECT_EQ(value(reports).toString(), whole);
}

TEST_F(UpdaterTest, CarriesTheDataOver) {
    // Rows in the old form, each set for a conversion that the checks below look at. For example,
    // account gone is marked as deleted, and a short name has 12 letters.
    for (const char *sql : {
             "INSERT INTO Account (AcctNum, Qul2Acct, DelType, Deleted)"
             " VALUES ('back', '1', 2, 0), ('bare', '2', 2, 0), ('gone', '3', 1, 1)",
             "INSERT INTO AccountCard (AcctNum, StatCode, Deleted) VALUES ('back', '04', 0), ('gone', '04', "
             "1)",
             "INSERT INTO Card (CardNumber, CardType, ShortName, EstMPG, R410)"
             " VALUES ('1', 'D', 'ABCDEFGHIJKL', 20, 1), ('2', 'V', '', 20, 1)",
             "INSERT INTO CardDeleted (CardNumber) VALUES ('3')",
             "UPDATE CardDefaults SET CKMethod = '00', CKLowerOdom = NULL, MonthAlloc = '' WHERE CardType = "
             "'V'",
             "UPDATE SystemSettings SET R410CrdUsedInQul2 = TRUE",
             "INSERT INTO Site (SiteId, System) VALUES ('001', '5'), ('002', '1')",
             "INSERT INTO SiteProducts (SiteId, TankId, ProdId, PrimaryProdId) VALUES ('001', '1', '01', "
             "'2')",
             "INSERT INTO Transactions (SiteID, TransNum, Date) VALUES ('001', '1', '2001-03-15')",
             "INSERT INTO TransIncomplete (SiteID, TransNum, Date) VALUES ('001', '1', '2001-03-15')",
         })
        change(sql);
    ASSERT_EQ(go(), 0) << qPrintable(updater->ErrorText);

    // Values are joined into one text per table. A NULL would make its whole term vanish from
    // group_concat, so ifnull shows it as a dash. In the Card line the name is cut to nine
    // letters, the D card loses its EstMPG and the V card keeps 20, both with R410 at 0:
    // ABCDEFGHI00,200.
    const struct {
        const char *sql, *expected;
    } checks[] = {
        {"SELECT group_concat(AcctNum || DelType || ifnull(NoQul2Status, '-')) FROM Account",
         "back991,bare2-"},
        {"SELECT group_concat(AcctNum || StatCode) FROM AccountCard", "back00"},
        {"SELECT count(*) FROM CardDeleted", "0"},
        {"SELECT group_concat(ShortName || EstMPG || R410) FROM Card", "ABCDEFGHI00,200"},
        {"SELECT CKMethod || CKLowerOdom || MonthAlloc FROM CardDefaults WHERE CardType = 'V'", "0010"},
        {"SELECT group_concat(SiteId || DadidevIs10Digits) FROM Site", "9991,0011,0020"},
        {"SELECT SiteID || TankID || PrimaryTankId || ifnull(LGGrp, '-') FROM SiteTanks", "00112-"},
        {"SELECT group_concat(Reconciled) FROM Transactions", "1"},
        {"SELECT group_concat(Reconciled) FROM TransIncomplete", "0"},
        {"SELECT count(*) FROM CannedControl WHERE RptName LIKE 'Multi Proprietary User Entry_'", "9"},
        {"SELECT count(*) FROM CannedControl WHERE Act <> (RptName LIKE 'Activity%')", "0"},
    };
    for (const auto &[sql, expected] : checks) EXPECT_EQ(value(sql), expected) << sql;

    // Deleting a site must take its tanks along, so the relation has to exist after the tank data
    // has moved to SiteTanks.
    change("DELETE FROM Site WHERE SiteId = '001'");
    EXPECT_EQ(value("SELECT count(*) FROM SiteTanks"), 0);
}

TEST_F(UpdaterTest, ChangesTheDatabasesBesideTheMainOne) {
    const QString archive = "Arch Of " + name;
    compactDatabase(programFolder() + "archTmpl.dat", folder.path(archive));
    compactDatabase(programFolder() + "ppstmplt.dat", folder.path("KELT.MDB"));
    {
        Workspace workspace;
        Schema old(workspace.open(folder.path(archive)));
        // Takes both neighbours back to an older form: a field under its former name, a missing
        // table and a missing field. The inner block closes the connections before the update.
        old.renameField("Transactions", "Reconciled", "Reconcilied");
        old.dropTable("SiteTankInventory");
        Schema(workspace.open(folder.path("KELT.MDB"))).dropField("Events", "PollATGAfterSiteController");
    }
    ASSERT_EQ(go(), 0) << qPrintable(updater->ErrorText);
    // The tables are empty, so the 0 says little; the query would fail if the field were missing.
    EXPECT_EQ(value("SELECT count(Reconciled) FROM Transactions", archive), 0);
    EXPECT_EQ(value("SELECT count(UseInRec) FROM SiteTankInventory", archive), 0);
    EXPECT_EQ(value("SELECT count(PollATGAfterSiteController) FROM Events", "KELT.MDB"), 0);
}

TEST_F(UpdaterTest, GoesAsFarAsTheSystemModeAllows) {
    // Mode 0 ends at version 4 and still counts as success.
    EXPECT_EQ(go(0), 0);
    EXPECT_EQ(version(), 4);

    // A purge that fails comes again at the next start.
    change("INSERT INTO CardDeleted (CardNumber) VALUES ('1')");
    // Makes the purge of deleted cards fail. The run still returns 0, stays at version 4 and keeps
    // no safety copy, so the next start can try again.
    change("CREATE TRIGGER busy BEFORE DELETE ON CardDeleted BEGIN SELECT raise(ABORT, 'busy'); END");
    EXPECT_EQ(go(4), 0);
    EXPECT_EQ(version(), 4);
    EXPECT_EQ(files(), QStringList{name});
    change("DROP TRIGGER busy");

    EXPECT_EQ(go(2), 0);
    EXPECT_EQ(version(), 10);
    // Mode 2 reaches the current version without purging, so the deleted card is still there; the
    // default mode removes such rows.
    EXPECT_EQ(value("SELECT count(*) FROM CardDeleted"), 1);
}

TEST_F(UpdaterTest, DatesTheStartOfADelivery) {
    ASSERT_EQ(go(), 0);
    // Winds an updated database back to version 8 and drops fields that the later steps add, so
    // that those steps run again on data in the old form.
    Schema(Workspace().open(folder.path(name))).setProperty("DBVersion", 8);
    for (const char *field : {"Hose5", "Hose6", "Hose7", "Hose8"})
        Schema(Workspace().open(folder.path(name))).dropField("SitePumps", field);
    Schema(Workspace().open(folder.path(name))).dropField("SiteTanks", "LGGrp");
    change("INSERT INTO Site (SiteId) VALUES ('001')");
    change("INSERT INTO SiteTanks (SiteID, TankID) VALUES ('001', '1')");
    // Only the time of day in StartTime counts; the date comes from the delivery. So 09:58:30
    // becomes 2001-03-15 09:58:00 without its seconds, a date of 1999 gives way to 17 March,
    // midnight leaves the bare date, and NULL stays NULL.
    change(
        "INSERT INTO SiteTankDeliveries (SiteID, TankID, DeliveryDate, StartTime) VALUES"
        " ('001', '1', '2001-03-15 10:42:00', '09:58:30'), ('001', '1', '2001-03-16 10:42:00', '00:00:00'),"
        " ('001', '1', '2001-03-17 10:42:00', '1999-12-31 23:00:00'), ('001', '1', '2001-03-18', NULL)");
    EXPECT_NE(go(), 0);  // the products of the next version are there already
    EXPECT_EQ(version(), 9);
    EXPECT_EQ(value("SELECT group_concat(ifnull(StartTime, '-')) FROM SiteTankDeliveries"),
              "2001-03-15 09:58:00,2001-03-16,2001-03-17 23:00:00,-");
}

/// Without its lock, the next program that closes the database would take the log away from under it.
TEST_F(UpdaterTest, LeavesItsCallersConnectionItsLock) {
    ASSERT_EQ(go(), 0);
    // Stays open across the second run. On Linux, closing a file can drop the locks that the same
    // process holds on it through other descriptors, and the updater opens this very file.
    const Database held = Workspace().open(folder.path(name));
    ASSERT_EQ(go(), 0);

    QFile file(folder.path(name));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    struct flock lock {};
    lock.l_type = F_WRLCK;
    // Asks which lock would stand in the way of a write lock on the whole file, without taking
    // one. The variant for open file descriptions also reports locks of this same process, which
    // plain F_GETLK leaves out. F_RDLCK means that the shared lock of the held connection is still
    // there.
    ASSERT_EQ(fcntl(file.handle(), F_OFD_GETLK, &lock), 0);
    EXPECT_EQ(lock.l_type, F_RDLCK);
}

TEST_F(UpdaterTest, RefusesWhatIsNoMainDatabase) {
    change("DROP TABLE SitePollLog");
    EXPECT_EQ(go(), ErrorNumber::ItemNotFound);
    EXPECT_TRUE(updater->ErrorText.contains(" (invalid Halcyon database, cannot access SitePollLog table.)"));
    EXPECT_TRUE(updater->ErrorText.contains("restore a backup"));
    // The refusal must leave no copy, since one left behind would block the next start.
    EXPECT_FALSE(files().contains(safetyCopy));

    QStringList asked;
    auto answer = QMessageBox::No;
    const MessageAnswers answers([&](const ShownMessage &message) {
        asked << message.text;
        return answer;
    });
    // Plain text of more than one page, which is no database at all. Whether the repair is
    // declined or accepted, the error is the same and the bytes must stay as they were.
    const QByteArray letter = "Dear customer, " + QByteArray(5000, 'x');
    folder.file(name, letter);
    EXPECT_EQ(go(), ErrorNumber::NotADatabase);
    answer = QMessageBox::Yes;
    EXPECT_EQ(go(), ErrorNumber::NotADatabase);
    EXPECT_EQ(asked.size(), 2);
    EXPECT_TRUE(asked.first().startsWith("Main DataBase file is corrupted."));
    QFile file(folder.path(name));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), letter);

    file.remove();
    EXPECT_EQ(go(), ErrorNumber::FileNotFound);
    // One entry for each of the four failed runs: the missing table, the letter twice and the
    // missing file.
    EXPECT_EQ(value("SELECT count(*) FROM Errors WHERE ErrorType = 'R' AND Source IS NULL", "HFWErr.mdb"), 4);
}

TEST_F(UpdaterTest, ARepairedDatabaseHasAllThatItsVersionHas) {
    // Lists tables, triggers and unique indexes by name. Plain indexes are left out of the
    // comparison.
    const QString items =
        "SELECT group_concat(type || ' ' || name, char(10)) FROM (SELECT * FROM sqlite_schema"
        " WHERE type <> 'index' OR sql LIKE 'CREATE UNIQUE%' ORDER BY name)";
    const struct {
        int systemMode;  // 0 stops at version 4
        const char *lost;
    } cases[] = {{0, "TABLE \"Site\""},
                 {0, "TABLE \"Properties\""},
                 {4, "TABLE \"Properties\""},
                 {4, "TABLE \"Site\""},
                 {4, "INDEX \"Transactions.PrimaryKey\""},
                 {4, "TRIGGER \"SiteSiteTanks.key\""}};
    for (const auto &[systemMode, lost] : cases) {
        ASSERT_EQ(go(systemMode), 0);
        // A value that no new database has, to prove that the repair saves the old rows and does
        // not just put in fresh ones.
        change("UPDATE SystemSettings SET Days2SaveTrans = 99");
        const Value before = value(items);
        QFile file(folder.path(name));
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        // Finds the page that holds the text of this definition and blanks it. A match at byte
        // 9000 gives 9000 / 4096 + 1, which is page 3. Other definitions on the same page are lost
        // with it.
        blankPage(file.readAll().indexOf(QByteArray("CREATE ") + lost) / 4096 + 1);

        EXPECT_TRUE(updater->RepairSuccessful(folder.path(name))) << lost;
        EXPECT_EQ(value(items), before) << lost;
        EXPECT_EQ(value("SELECT Days2SaveTrans FROM SystemSettings"), 99) << lost;
        // A repaired database must also pass the updater, which would fail on anything that its
        // version should have.
        EXPECT_EQ(go(systemMode), 0) << lost << qPrintable(updater->ErrorText);
        EXPECT_EQ(version(), systemMode ? 10 : 4);
    }
}

TEST_F(UpdaterTest, ARepairBringsBackTheRowsThatTheProgramsNeed) {
    ASSERT_EQ(go(), 0);
    const QString rows =
        "SELECT (SELECT UOM FROM SystemSettings) || (SELECT max(SiteId) FROM Site) ||"
        " (SELECT count(*) FROM CardDefaults) || (SELECT count(*) FROM SystemTypes)";
    const Value before = value(rows);
    // Blanking the root page cuts a table off from all its rows, while its definition survives in
    // the schema. So these rows can only come from a new database.
    for (const char *table : {"SystemSettings", "Site", "CardDefaults", "SystemTypes", "Products"})
        blankPage(value("SELECT rootpage FROM sqlite_schema WHERE name = '" + QString(table) + "'").toInt());
    EXPECT_TRUE(updater->RepairSuccessful(folder.path(name)));
    EXPECT_EQ(value(rows), before);
    EXPECT_EQ(value("SELECT count(*) FROM Products"), 32) << "no import works without them";
    // The text has to tell how much was lost and that the rows now present are not the old ones.
    EXPECT_TRUE(
        updater->ErrorText.contains("\nProducts: 32 of 32 records are lost. Those of a new database"));
    EXPECT_TRUE(updater->ErrorText.contains("Site: 1 of 1 records are lost. Those of a new database"));
}

TEST_F(UpdaterTest, AFailedStepLeavesAWholeVersionAndTheSafetyCopy) {
    { Schema(Workspace().open(folder.path(name))).dropRelation("SiteSiteTankRec"); }
    // The relation dropped above is missed in the step from 6 to 7. The steps before it are kept,
    // the failed one is undone as a whole, and so the database stands at version 6.
    EXPECT_EQ(go(), ErrorNumber::ItemNotFound);
    EXPECT_TRUE(
        updater->ErrorText.contains(" (cannot delete unused table(s), going from database version 6->7)"));
    EXPECT_TRUE(updater->ErrorText.contains(safetyCopy));
    EXPECT_EQ(version(), 6);
    EXPECT_EQ(value("SELECT count(*) FROM CannedControl WHERE RptName = 'Tank Deliveries'"), 0);
    EXPECT_EQ(value("SELECT count(*) FROM Errors", "HFWErr.mdb"), 1);

    // The copy from the failed run is still there, and a new run must not overwrite the only good
    // state. It refuses at once and adds no entry to the error log.
    EXPECT_EQ(go(), 9001);
    EXPECT_EQ(updater->ErrorText, "Cannot update database to the current version... previous backup exists!");
    EXPECT_EQ(value("SELECT count(*) FROM Errors", "HFWErr.mdb"), 1);

    // The copy is the database as it was before.
    ASSERT_TRUE(QFile::remove(folder.path(name)) &&
                QFile::rename(folder.path(safetyCopy), folder.path(name)));
    // An updated database has 12 system types and the column Act; 10 types and no such column
    // prove that the copy predates every step.
    EXPECT_EQ(value("SELECT count(*) FROM SystemTypes"), 10);
    EXPECT_NE(errorOf([&] { value("SELECT Act FROM CannedControl"); }), 0);
}

TEST_F(UpdaterTest, NamesTheSiteThatATankLacks) {
    // Two tanks without a site, given with 777 first; the message lists them in order.
    change("INSERT INTO SiteProducts (SiteId, TankId, ProdId) VALUES ('777', '1', '01'), ('001', '1', '01')");
    // Narrowed before the update, to show that the copy takes over the permissions and does not
    // open the data to others.
    QFile::setPermissions(folder.path(name), QFile::ReadOwner | QFile::WriteOwner);
    EXPECT_EQ(go(), ErrorNumber::RelatedRecordMissing);
    EXPECT_TRUE(updater->ErrorText.contains("Site, which lacks SiteID 001, 777. ("))
        << qPrintable(updater->ErrorText);
    EXPECT_EQ(QFile::permissions(folder.path(safetyCopy)), QFile::permissions(folder.path(name)));
}

// Four processes start on one database. One does the work, and the others have to wait and then
// find it done; all must end with 0.
TEST_F(UpdaterTest, ProgramsThatStartTogetherUpdateOnce) {
    addTransactions(Workspace().open(folder.path(name)), 20000);
    std::array<QProcess, 4> programs;
    for (QProcess &program : programs)
        program.start(programFolder() + "update_program", {folder.path(""), name});
    for (QProcess &program : programs) {
        ASSERT_TRUE(program.waitForFinished(120000));
        EXPECT_EQ(program.exitCode(), 0) << program.readAllStandardOutput().toStdString();
    }
    EXPECT_EQ(version(), 10);
    EXPECT_EQ(files(), QStringList{name});
}

// Round 0 runs undisturbed to measure an update, and the ten after it are killed at evenly spread
// moments. At 500 ms these are 0, 50 and so on up to 450 ms after the copy is begun.
TEST_F(UpdaterTest, AKilledUpdateGoesOnAtTheNextStart) {
    constexpr int transactions = 5000, kills = 10;
    // The copy bears this name while an update is under way. That tells a killed update, which the
    // next start carries on, from a failed one, whose finished copy makes it refuse.
    const QString unfinished = safetyCopy + ".unfinished";
    addTransactions(Workspace().open(folder.path(name)), transactions);
    copyDatabase(folder.path(name), folder.path("old"));

    qint64 length = 0;  // of an update, from the moment at which its safety copy is made
    int interrupted = 0;
    for (int kill = 0; kill <= kills; ++kill) {
        // Each round starts from the same old database, whatever the last one left.
        copyDatabase(folder.path("old"), folder.path(name));
        QProcess program;
        program.start(programFolder() + "update_program", {folder.path(""), name});
        while (!files().contains(unfinished) && !program.waitForFinished(1)) continue;
        QElapsedTimer clock;
        clock.start();
        if (kill == 0) {
            ASSERT_TRUE(program.waitForFinished(120000));
            length = clock.elapsed();
            continue;
        }
        program.waitForFinished(int(length * (kill - 1) / kills));
        program.kill();
        program.waitForFinished();
        // An update may end just before its kill, so only those that left the unfinished copy are
        // counted.
        interrupted += files().contains(unfinished);

        // Read straight after the kill: no row may be missing, whichever step was cut off.
        EXPECT_EQ(value("SELECT count(*) FROM Transactions"), transactions);
        ASSERT_EQ(go(), 0) << qPrintable(updater->ErrorText);
        EXPECT_EQ(version(), 10);
        EXPECT_EQ(value("SELECT count(*) FROM Transactions WHERE Reconciled = TRUE"), transactions);
        EXPECT_EQ(files(), QStringList({name, "old"}));
    }
    // If no kill had struck in the middle, the rounds above would have proved nothing.
    EXPECT_GT(interrupted, 0);
}

TEST_F(UpdaterTest, AFullDiskLeavesAWholeDatabase) {
    addTransactions(Workspace().open(folder.path(name)), 20000);
    // Taken before the update, so as the later limit it leaves room for the safety copy but none
    // for growth.
    const QString size = QString::number(QFileInfo(folder.path(name)).size());
    // The first limit is below the size of the database, so the copy itself fails and none is
    // left. The second takes effect once the copy is made, and the update fails instead. This case
    // has to be last, as its copy would stop any further run.
    const struct {
        QStringList limit;
        const char *text;
        bool copied;
    } cases[] = {{{"1000000"}, "cannot create backup copy of database", false},
                 {{size, "later"}, "kept beside it as \"Backup of HFW.mdb\"", true}};
    for (const auto &[limit, text, copied] : cases) {
        QProcess program;
        program.start(programFolder() + "update_program", QStringList{folder.path(""), name} + limit);
        ASSERT_TRUE(program.waitForFinished(120000));
        EXPECT_EQ(program.exitCode(), 1);
        const QString told = program.readAllStandardOutput();
        EXPECT_TRUE(told.contains(text)) << qPrintable(told);
        EXPECT_EQ(files(), copied ? QStringList({safetyCopy, name}) : QStringList{name});
        EXPECT_EQ(value("SELECT count(*) FROM Transactions"), 20000);
    }
    // With the copy gone and no limit in this process, the same database must update in full.
    QFile::remove(folder.path(safetyCopy));
    EXPECT_EQ(go(), 0) << qPrintable(updater->ErrorText);
    EXPECT_EQ(value("SELECT count(*) FROM Transactions WHERE Reconciled = TRUE"), 20000);
}
