/*
 * Checks how sites are added, renumbered and deleted in the editor, and what each step does to the
 * records, the archive and the waiting files that carry the site's ID. The tests type into the
 * site form and press its buttons, then read the database, the archive or the files in the
 * database folder. SiteCmdAdd has two uses: it starts a new site, or saves the entry when one is
 * open.
 */
#include "console/shell/globals.h"
#include "console/shell/systemsettings.h"
#include "console/sites/siterecords.h"
#include "platform/system/wholefile.h"
#include "tests/console/archived.h"
#include "tests/console/editor/editorfixture.h"

#include <QTimer>

using namespace console;

using SitesTest = EditorTest;

TEST(SiteId, HasThreeDigitsAndFitsAnR410) {
    // The entry is filled with zeros to three digits. A faulty one comes back as it was typed,
    // with fault 5923 if empty and 5933 if above 99 or not a number.
    const std::tuple<const char *, const char *, int> cases[] = {{"7", "007", 0},      {"42", "042", 0},
                                                                 {"099", "099", 0},    {"", "", 5923},
                                                                 {"100", "100", 5933}, {"1a", "1a", 5933}};
    for (const auto &[entry, id, fault] : cases) {
        EXPECT_EQ(siteIdFrom(entry).id, id);
        EXPECT_EQ(siteIdFrom(entry).fault.number, fault) << entry;
    }
}

TEST_F(SitesTest, AddsASiteWithItsSettings) {
    // These rows are what an earlier site 007 left behind. The new one must not take over their
    // phone number or employee.
    database().execute("INSERT INTO SiteConnectInfo (SiteID, SitePhone) VALUES ('007', 'of a deleted site')");
    database().execute("INSERT INTO SiteEmps (SiteId, EmpID) VALUES ('007', 'of a deleted site')");
    database().execute("UPDATE SystemSettings SET AnyR410 = FALSE, AutoPin = TRUE");
    click("SiteCmdAdd");
    EXPECT_EQ(QApplication::focusWidget()->objectName(), "SiteTxtId");
    for (const char *button : {"SiteCmdComInfo", "SiteCmdProdTank", "SiteCmdEmployees"})
        EXPECT_FALSE(enabled(button)) << button;

    QTest::keyClicks(control("SiteTxtId"), "150");
    QTest::keyClick(control("SiteTxtId"), Qt::Key_Return);
    EXPECT_EQ(messages, QStringList("R410 Site ID's cannot be greater than 99!"));
    // Its value, 71, would be allowed; the entry is refused for its four characters.
    enter("SiteTxtId", "0071");
    QTest::keyClick(control("SiteTxtId"), Qt::Key_Return);
    EXPECT_EQ(messages.last(), "\"Site ID\" takes a number of at most 3 characters.");
    enter("SiteTxtId", "7");
    QTest::keyClick(control("SiteTxtId"), Qt::Key_Return);
    EXPECT_EQ(shown("SiteTxtId"), "007");
    click("SiteCmdAdd");
    EXPECT_EQ(messages.last(), "Enter a name for the site.");
    enter("SiteTxtName", "North yard");
    click("SiteCmdAdd");

    QApplication::processEvents();
    EXPECT_EQ(shown("SiteTxtId"), "007");
    // Counted from 0 in the order 001, 002, 007, 999.
    EXPECT_EQ(editor->source(RecordEditor::Sites).position(), 2) << "in front of site 999";
    EXPECT_TRUE(enabled("SiteCmdProdTank"));
    EXPECT_EQ(control<QLabel>("recordCount")->text(), "4   Records");
    EXPECT_EQ(value("SELECT Name || System || FuelProvId FROM Site WHERE SiteId = '007'"), "North yard50");
    EXPECT_EQ(value("SELECT Baud || ifnull(SitePhone, '') FROM SiteConnectInfo WHERE SiteID = '007'"),
              "9600");
    EXPECT_EQ(value("SELECT count(*) FROM SiteEmps"), 0);
    // Adding an R410 turns AnyR410 on and leaves AutoPin, which was set before, alone.
    EXPECT_EQ(value("SELECT AnyR410 || AutoPin FROM SystemSettings"), "11");
}

TEST_F(SitesTest, DropsANewSite) {
    choose(1);
    click("SiteCmdAdd");
    enter("SiteTxtName", "");
    QTest::keyClicks(control("SiteTxtId"), "1");
    click("SiteCmdCancel");  // whatever is wrong with the fields
    EXPECT_EQ(messages, QStringList());
    EXPECT_EQ(shown("SiteTxtId"), "002");
    EXPECT_TRUE(enabled("dbgSites"));
    EXPECT_EQ(value("SELECT count(*) FROM Site"), 3);
}

TEST_F(SitesTest, RefusesAnIdInUseAndKeepsTheEntry) {
    click("SiteCmdAdd");
    enter("SiteTxtId", "1");
    enter("SiteTxtName", "Second North");
    click("SiteCmdAdd");
    EXPECT_TRUE(messages.last().contains("Another record already has the same SiteId."));
    // The refused save must not have touched the connection of the site that owns 001. The entry
    // stays in the form, so a free ID is enough to save it.
    EXPECT_EQ(value("SELECT SitePhone FROM SiteConnectInfo WHERE SiteID = '001'"), "9W5550100");
    EXPECT_EQ(shown("SiteTxtName"), "Second North");
    enter("SiteTxtId", "3");
    click("SiteCmdAdd");
    EXPECT_EQ(value("SELECT Name FROM Site WHERE SiteId = '003'"), "Second North");
}

TEST_F(SitesTest, ASiteKeepsWhatBelongsToItUnderAnotherId) {
    database().execute("INSERT INTO SiteEmps (SiteId, EmpID) VALUES ('001', '17')");
    database().execute("INSERT INTO SiteTanks (SiteID, TankID, ProdId) VALUES ('001', '1', '01')");
    database().execute("INSERT INTO Transactions (SiteID, TransNum, Date) VALUES ('001', '1', '2026-01-01')");
    // The record begins with the site and ends with the same digits. Just the first three are to
    // change, which gives "005000/I/001" below.
    database().execute("INSERT INTO TransIncomplete (SiteID, TextRec) VALUES ('001', '001000/I/001')");
    database().execute("INSERT INTO SitePollLog (SiteID, Date) VALUES ('001', '2026-01-01')");
    database().execute("UPDATE Site SET System = '6' WHERE SiteId = '001'");
    Database archive = newArchive(database());
    archive.execute("INSERT INTO Transactions (SiteID, TransNum, Date) VALUES ('001', '1', '2025-01-01')");
    archive.execute(
        "INSERT INTO SiteTankDeliveries (SiteID, TankID, DeliveryDate) VALUES ('001', '1', '2025-01-01')");
    archive.execute(
        "INSERT INTO SiteTankInventory (SiteID, TankID, InventoryDate) VALUES ('001', '1', '2025-01-01')");
    // Each table holds one row, so the join without a condition gives one text with the three IDs.
    const char *archived =
        "SELECT t.SiteID || d.SiteID || i.SiteID FROM Transactions t, SiteTankDeliveries d, "
        "SiteTankInventory i";
    // The form was filled before the SQL above changed the site, and takes the new System from the
    // database here.
    editor->TabRefreshDataControl();
    enter("SiteTxtId", "2");
    click("SiteCmdAdd");  // is in use
    // A refused ID must leave the archive as it was, although that is a database of its own.
    EXPECT_EQ(archive.value(archived).toString(), "001001001");
    enter("SiteTxtId", "5");
    click("SiteCmdAdd");
    EXPECT_EQ(value("SELECT SitePhone FROM SiteConnectInfo WHERE SiteID = '005'"), "9W5550100");
    EXPECT_EQ(value("SELECT EmpID FROM SiteEmps WHERE SiteID = '005'"), "17");
    EXPECT_EQ(archive.value(archived).toString(), "005005005");
    EXPECT_EQ(value("SELECT TankID FROM SiteTanks WHERE SiteID = '005'"), "1");
    EXPECT_EQ(value("SELECT count(*) FROM SiteConnectInfo WHERE SiteID = '002'"), 1);
    EXPECT_EQ(value("SELECT t.SiteID || p.SiteID FROM Transactions t, SitePollLog p"), "005005");
    EXPECT_EQ(value("SELECT SiteID || ' ' || TextRec FROM TransIncomplete"), "005 005000/I/001");
    // 6 is not what a new site gets, so it shows that the value moved along.
    EXPECT_EQ(value("SELECT System FROM Site WHERE SiteId = '005'"), "6");
    EXPECT_EQ(control<QComboBox>("siteCboSystem")->currentText(), "R7300");
}

TEST_F(SitesTest, ARenumberedSiteTakesItsPlaceInTheList) {
    enter("SiteTxtId", "5");
    click("SiteCmdAdd");
    // The order is now 002, 005, 999. The list may be read again some time after the save, hence
    // the wait.
    EXPECT_TRUE(waitUntil([&] { return editor->source(RecordEditor::Sites).position() == 1; }, 5000));
    EXPECT_EQ(shown("SiteTxtId"), "005");
}

TEST_F(SitesTest, WhatWaitsForASiteTakesItsNewIdAlong) {
    const auto content = [](const QString &name) {
        // "none" stands for a file that does not exist, which keeps it apart from an empty one
        // such as CU001.all.
        return fileExists(gDBFolder + name) ? readWholeFile(gDBFolder + name) : QByteArray("none");
    };
    // A line of r410.trn is 64 characters and the site in two digits, or 70 and the site. Both
    // forms go from 01 to 05; the line of site 02 and the one that ends in a single 0 stay.
    const QByteArray fuelling = QByteArray("2603310802").leftJustified(64, '1'), longer = fuelling + "000000";
    // Each file is given with its content before and after 001 becomes 005. In r7300.trn and
    // Gauge.dat the site is changed where a block opens; the 001 inside "001/I/001" stays. CU001
    // replaces what a deleted 005 left, but the old bs005 is kept as bs005.002, behind bs001 and
    // bs001.001, which become bs005 and bs005.001. r410.001 is not touched.
    const std::tuple<const char *, QByteArray, QByteArray> files[] = {
        {"r410.trn", fuelling + "01\r\n" + fuelling + "02\r\n" + longer + "01\r\n" + fuelling + "0\r\n",
         fuelling + "05\r\n" + fuelling + "02\r\n" + longer + "05\r\n" + fuelling + "0\r\n"},
        {"r410.001", fuelling + "01\r\n", fuelling + "01\r\n"},
        {"r7300.trn", "001\r\nX/abc\r\n001/I/001\r\n***END***\r\n002\r\n",
         "005\r\nX/abc\r\n001/I/001\r\n***END***\r\n002\r\n"},
        {"Gauge.dat", "001 03/31/26 08:02\r\ni201260331080201 1\r\n***END***\r\n",
         "005 03/31/26 08:02\r\ni201260331080201 1\r\n***END***\r\n"},
        {"CU001", "A1001/\r\n", "none"},
        {"CU002", "of the site 002", "of the site 002"},
        {"CU005", "of a deleted site", "A1001/\r\n"},
        {"CU001.all", "", "none"},
        {"CU005.all", "none", ""},
        {"bs001", "last", "none"},
        {"bs001.001", "first", "none"},
        {"bs005", "of a deleted site", "last"},
        {"bs005.001", "none", "first"},
        {"bs005.002", "none", "of a deleted site"},
        {"RC0001.DAT", "bank", "none"},
        {"RC0005.DAT", "none", "bank"},
    };
    for (const auto &[name, before, after] : files)
        if (before != "none") replaceWholeFile(gDBFolder + name, before);

    enter("SiteTxtId", "2");
    click("SiteCmdAdd");  // is in use
    for (const auto &[name, before, after] : files) EXPECT_EQ(content(name), before) << name;
    enter("SiteTxtId", "5");
    click("SiteCmdAdd");
    for (const auto &[name, before, after] : files) EXPECT_EQ(content(name), after) << name;

    answer = QMessageBox::Yes;
    click("SiteCmdDelete");
    // The capture files now name 005, so the site cannot go before they are imported.
    EXPECT_TRUE(messages.last().contains("wait for their import"));
    for (const char *imported : {"r410.trn", "r7300.trn", "Gauge.dat"}) QFile::remove(gDBFolder + imported);
    click("SiteCmdDelete");
    EXPECT_EQ(value("SELECT count(*) FROM Site WHERE SiteId = '005'"), 0);
    // Deleting takes both CU files along and leaves bs005.
    EXPECT_EQ(content("CU005") + content("CU005.all") + content("bs005"), "nonenonelast");
}

TEST_F(SitesTest, DeletesASiteWithItsTanksUnlessOthersReferToIt) {
    Database db = database();
    db.execute(
        "INSERT INTO SiteTanks (SiteID, TankID, ProdId) VALUES ('001', '1', '01'), ('002', '1', '01')");
    db.execute(
        "INSERT INTO SiteTankInventory (SiteID, TankID, InventoryDate) VALUES ('001', '1', '2026-01-01')");
    // Makes 001 the one site with this system, so that deleting it must turn Any6100s off again.
    db.execute("UPDATE Site SET System = '9' WHERE SiteId = '001'");
    db.execute("INSERT INTO Transactions (SiteID, TransNum, Date) VALUES ('002', '1', '2026-01-01')");
    db.execute("INSERT INTO SiteEmps (SiteId, EmpID) VALUES ('001', '17'), ('002', '18')");
    db.execute("INSERT INTO SitePollLog (SiteID, Date) VALUES ('001', '2026-01-01')");
    SystemSettingsFlags.Any6100s = true;

    answer = QMessageBox::No;
    click("SiteCmdDelete");
    EXPECT_EQ(messages.takeLast(), "Delete the current record!");
    EXPECT_EQ(value("SELECT count(*) FROM Site"), 3);

    answer = QMessageBox::Yes;
    click("SiteCmdDelete");
    EXPECT_EQ(shown("SiteTxtId"), "002");
    EXPECT_EQ(value("SELECT count(*) FROM SiteTanks WHERE SiteID = '001'"), 0);
    EXPECT_EQ(value("SELECT count(*) FROM SiteTankInventory"), 0);
    EXPECT_EQ(value("SELECT group_concat(EmpID) FROM SiteEmps"), "18");
    EXPECT_FALSE(SystemSettingsFlags.Any6100s);

    EXPECT_EQ(value("SELECT count(*) FROM SitePollLog"), 0);

    db.execute("DELETE FROM Transactions");
    const std::pair<Database, QString> places[] = {
        {db, "Transactions"}, {db, "TransIncomplete"}, {newArchive(db), "Transactions"}};
    // Each round puts one row into one table and empties it afterwards, so each of the three
    // blocks the deletion by itself, the archive included.
    for (auto [file, table] : places) {
        file.execute("INSERT INTO " + table + " (SiteID, TransNum, Date) VALUES ('002', '1', '2026-01-01')");
        click("SiteCmdDelete");
        EXPECT_TRUE(messages.last().endsWith("\n\nSite Deletion Terminated!"));
        file.execute("DELETE FROM " + table);
    }
    EXPECT_EQ(shown("SiteTxtId"), "002");
    EXPECT_EQ(value("SELECT count(*) FROM Site"), 2);

    choose(1);
    // Site 999 can be looked at, but its name and system are locked and it cannot be deleted.
    EXPECT_EQ(shown("SiteTxtId"), "999");
    for (const char *locked : {"SiteTxtName", "SiteCmdDelete", "SiteCmdComInfo", "siteCboSystem"})
        EXPECT_FALSE(enabled(locked)) << locked;
}

TEST_F(SitesTest, AnR7300KeepsItsThreePasswordsInComInfo) {
    database().execute("UPDATE Site SET System = '6' WHERE SiteId = '001'");
    database().execute("UPDATE SiteConnectInfo SET LogInName = 'OFFICE', Password1 = 'A', Password2 = 'B'");
    editor->TabRefreshDataControl();
    // The click below does not return until the dialog is closed, so its operator is queued first
    // and runs from the dialog's own event loop.
    QTimer::singleShot(0, [] {
        QWidget *form = QApplication::activeModalWidget();
        enter(form->findChild<QWidget *>("txtPhone"), "5550199");
        form->findChild<QAbstractButton *>("cmdOK")->click();
    });
    click("SiteCmdComInfo");
    EXPECT_EQ(value("SELECT SitePhone || Password1 || Password2 FROM SiteConnectInfo WHERE SiteID = '001'"),
              "5550199AB");
}

TEST_F(SitesTest, KnowsWhichControllersAreInUse) {
    // Each digit of the second text is one column in the order given. Systems 5 and 7 set the last
    // two, while 12 sets the first two.
    const std::pair<const char *, const char *> cases[] = {// AnyBank, AnyMulti, Any6100s, AnyR410, DADIDEV
                                                           {"'5', '7'", "00011"},
                                                           {"'12'", "11000"},
                                                           {"'9'", "10100"},
                                                           {"'10'", "01100"},
                                                           {"'1', '6'", "00000"}};
    for (const auto &[systems, flags] : cases) {
        database().execute("DELETE FROM Site");
        // Makes one site for each system, with the system number as its ID too.
        database().execute(QString("INSERT INTO Site (SiteId, System)"
                                   " SELECT value, value FROM json_each(json_array(%1))")
                               .arg(systems));
        SystemSettings settings;
        SiteUpdateSysSettings(database(), settings);
        EXPECT_EQ(value("SELECT AnyBank || AnyMulti || Any6100s || AnyR410 || DADIDEV FROM SystemSettings"),
                  flags)
            << systems;
        EXPECT_EQ(settings.AnyBank, flags[0] == '1');
    }
}

TEST_F(SitesTest, FollowsTheFuelProviders) {
    EXPECT_EQ(control<QComboBox>("SiteCboFP")->currentText(), "Cascade Oil");
    database().execute("UPDATE FuelProviders SET Name = 'Cascade Fuel' WHERE FuelProvId = 2");
    emit editor->news().fuelProvidersChanged();
    EXPECT_EQ(control<QComboBox>("SiteCboFP")->currentText(), "Cascade Fuel");
    // The list was filled again, which must not look like a change by the operator.
    EXPECT_FALSE(enabled("SiteCmdCancel"));

    // A provider that is gone shows as none, and stays as it is until another one is chosen.
    database().execute("DELETE FROM FuelProviders WHERE FuelProvId = 2");
    emit editor->news().fuelProvidersChanged();
    enter("SiteTxtCity", "Bend");
    click("SiteCmdAdd");
    // The edited city is saved while the provider, shown as none, keeps its 2. The key V then
    // chooses the one whose name begins with it, number 1.
    EXPECT_EQ(value("SELECT FuelProvId FROM Site WHERE SiteId = '001'"), 2);
    QTest::keyClick(control("SiteCboFP"), Qt::Key_V);
    click("SiteCmdAdd");
    EXPECT_EQ(value("SELECT FuelProvId FROM Site WHERE SiteId = '001'"), 1);
}
