/*
 * Operates the dialogs for a site's connection, employees and tanks as an operator would, and
 * reads the result back from the database with SQL. The fixture owns the open dialog and finds its
 * controls by object name; typing, choosing and clicking go through it. What the dialogs tell or
 * ask collects in `messages`, and `answer` replies to their questions. The longer tests are one
 * session each, so a later check depends on the records and the focus that earlier steps left.
 */
#include "console/shell/globals.h"
#include "console/sites/frmemployees.h"
#include "console/sites/frmsitecom.h"
#include "console/sites/frmtanks.h"
#include "console/sites/siterecords.h"
#include "tests/console/archived.h"
#include "tests/console/editor/editorfixture.h"

#include <QListWidget>

using namespace console;

namespace {
/// A dialog about a site, with the operator in front of it.
class SiteDialogTest : public EditorTest {
protected:
    // Takes ownership and deletes the dialog opened before. Focus checks need an active window,
    // and the window system may activate it late, hence the wait of up to five seconds.
    void open(Form *opened) {
        form.reset(opened);
        form->show();
        form->activateWindow();
        EXPECT_TRUE(waitUntil([&] { return QApplication::activeWindow() == opened; }, 5000));
    }
    template <class T = QWidget>
    T *control(const char *name) const {
        return form->findChild<T *>(name);
    }
    QString shown(const char *name) const { return controlValue(control(name)).toString(); }
    bool enabled(const char *name) const { return control(name)->isEnabled(); }
    void enter(const char *name, const QString &text) const { EditorTest::enter(control(name), text); }
    // `click` does not move the focus, unlike a real mouse click, so it does not set off checks
    // tied to leaving a field. On a disabled button it does nothing.
    void press(const char *name) const { control<QPushButton>(name)->click(); }
    /// Chooses an entry with the keyboard.
    void pick(const char *list, const QString &text) const {
        auto *box = control<QComboBox>(list);
        // An entry that is not in the list would keep the loop below going forever. The assertion
        // leaves this function only; the test goes on.
        ASSERT_GE(box->findText(text), 0) << qPrintable(text);
        QTest::keyClick(box, Qt::Key_Home);
        while (box->currentText() != text) QTest::keyClick(box, Qt::Key_Down);
    }

    std::unique_ptr<Form> form;
};
}  // namespace

TEST_F(SiteDialogTest, KeepsTheConnectionOfASite) {
    // The row holds values that the dialog does not offer for an R410. It shows 1200 for the baud
    // rate and leaves port and login empty, but that alone does not count as a change: Apply stays
    // disabled.
    database().execute(
        "UPDATE SiteConnectInfo SET Baud = '300', Port = '256', LogInName = 'Waved', Password1 = 'old',"
        " InActiveTimeout = NULL WHERE SiteID = '001'");
    open(new frmSiteCom(database(), {"001", "North"}, SystemCode::R410, editor));
    EXPECT_EQ(form->focusWidget()->objectName(), "CboBaud");
    EXPECT_EQ(shown("CboBaud"), "1200");
    EXPECT_EQ(shown("CboPort"), "");
    EXPECT_EQ(shown("txtLogInName"), "");
    EXPECT_FALSE(enabled("txtPass1"));
    EXPECT_FALSE(enabled("CmdApply"));

    enter("txtPhone", "9,W555-1234xA");
    EXPECT_EQ(shown("txtPhone"), "9,W555-1234");
    // Two fields are wrong now. The mouse click on Cancel takes the focus out of the login, whose
    // check holds the dialog open; Escape closes it in spite of the entry.
    enter("CboTimeout", "x7");
    enter("txtLogInName", "12345");
    QTest::mouseClick(control("cmdCancel"), Qt::LeftButton);
    EXPECT_EQ(messages, QStringList("Password for R410 must be 6 characters."));
    EXPECT_TRUE(form->isVisible());
    QTest::keyClick(control("txtLogInName"), Qt::Key_Escape);
    EXPECT_FALSE(form->isVisible());

    open(new frmSiteCom(database(), {"001", "North"}, SystemCode::R410, editor));
    enter("txtPhone", "9,W555-1234");
    enter("txtLogInName", "123456");
    pick("CboParity", "Even");
    press("CmdApply");
    EXPECT_TRUE(messages.last().contains("none of COM1 to COM255"));
    EXPECT_FALSE(enabled("CmdApply"));
    // Joined after the bar: port 256 stays as stored because none was chosen, then baud 1200 as
    // shown, parity E, login 123456, a timeout of 0 for the former null, and an empty password in
    // place of 'old'.
    EXPECT_EQ(value("SELECT SitePhone || '|' || Port || Baud || Parity || LogInName || InActiveTimeout"
                    " || ifnull(Password1, '') FROM SiteConnectInfo WHERE SiteID = '001'"),
              "9,W555-1234|2561200E1234560");

    enter("CboTimeout", "x7");
    QTest::keyClick(control("CboTimeout"), Qt::Key_Return);
    EXPECT_TRUE(form->isVisible());
    EXPECT_TRUE(messages.last().contains("\n\"Inactivity Timeout\" takes ")) << qPrintable(messages.last());
    enter("CboTimeout", "5");
    QTest::keyClick(control("CboTimeout"), Qt::Key_Return);
    EXPECT_FALSE(form->isVisible());
    EXPECT_EQ(value("SELECT InActiveTimeout FROM SiteConnectInfo WHERE SiteID = '001'"), "5");
}

TEST_F(SiteDialogTest, MakesTheConnectionOfASiteThatHasNone) {
    database().execute("DELETE FROM SiteConnectInfo WHERE SiteID = '002'");
    auto *settings = new frmSiteCom(database(), {"002", "North"}, SystemCode::R410, editor);
    open(settings);
    EXPECT_FALSE(settings->hasSettings());
    pick("CboPort", "COM12");
    // Makes the insert fail, so that the first OK must leave the dialog open. The second one
    // stores "129600": port 12 for COM12 and the baud rate 9600, which was not chosen here.
    database().execute(
        "CREATE TRIGGER full BEFORE INSERT ON SiteConnectInfo BEGIN SELECT raise(ABORT, 'full'); END");
    press("cmdOK");
    EXPECT_TRUE(form->isVisible());
    database().execute("DROP TRIGGER full");
    press("cmdOK");
    EXPECT_EQ(value("SELECT Port || Baud FROM SiteConnectInfo WHERE SiteID = '002'"), "129600");
}

TEST_F(SiteDialogTest, KeepsTheEmployeesOfASite) {
    open(new frmEmployees(database(), {"001", "North"}, editor));
    auto *names = control<QListWidget>("listName");
    const auto chooseFirst = [names] {
        names->setCurrentRow(0);
        QApplication::processEvents();
    };
    EXPECT_FALSE(enabled("txtLastName"));
    EXPECT_FALSE(enabled("cmdOK"));
    EXPECT_FALSE(enabled("CmdDelete"));

    press("cmdNew");
    EXPECT_EQ(form->focusWidget()->objectName(), "txtLastName");
    QTest::keyClicks(control("txtLastName"), "Okafor");
    press("CmdApply");
    EXPECT_EQ(messages, QStringList("Employee ID is a required entry."));
    enter("txtEmpId", "17");
    enter("txtSSN", "123-45-6789");
    press("CmdApply");
    EXPECT_EQ(names->currentItem()->text(), "Okafor");
    EXPECT_EQ(value("SELECT SiteId || EmpID || SSN || HireDate || Manager FROM SiteEmps"),
              "00117123-45-6789" + QDate::currentDate().toString(Qt::ISODate) + "0");

    press("cmdNew");  // while the focus is in the field that must not be empty
    enter("txtLastName", "Berg");
    enter("txtFirstName", "Ida");
    enter("txtEmpId", "x18");
    press("CmdApply");
    EXPECT_EQ(names->item(1)->text(), "Berg, Ida");
    EXPECT_EQ(value("SELECT SSN FROM SiteEmps WHERE EmpID = 'x18'"), "");

    // Another employee is shown once the changes to this one are saved or dropped.
    enter("txtEmpId", "");
    messages.clear();
    chooseFirst();
    // Yes is the answer here, so the dialog tries to save, fails on the empty ID and puts the
    // selection back on row 1. With No it drops the change and moves on.
    EXPECT_EQ(messages,
              QStringList({"Do you want to save the changes?", "Employee ID is a required entry."}));
    EXPECT_EQ(names->currentRow(), 1);
    EXPECT_EQ(shown("txtLastName"), "Berg");
    answer = QMessageBox::No;
    chooseFirst();
    EXPECT_EQ(shown("txtLastName"), "Okafor");
    EXPECT_FALSE(enabled("CmdApply"));

    answer = QMessageBox::Yes;
    press("CmdDelete");
    EXPECT_EQ(names->count(), 1);
    EXPECT_EQ(shown("txtLastName"), "Berg");
    enter("txtLastName", "Bergman");
    press("cmdNew");
    EXPECT_EQ(messages.takeLast(), "Do you want to save the changes?");
    EXPECT_EQ(shown("txtLastName"), "");
    enter("txtLastName", "dropped");
    answer = QMessageBox::Cancel;
    // A real click is needed to move selection and focus. Cancel brings both back: the new
    // employee has no row yet, so no row is selected.
    QTest::mouseClick(names->viewport(), Qt::LeftButton, {}, names->visualItemRect(names->item(0)).center());
    QApplication::processEvents();
    EXPECT_EQ(form->focusWidget()->objectName(), "txtLastName");
    EXPECT_TRUE(names->selectedItems().isEmpty());
    press("cmdCancel");
    EXPECT_EQ(value("SELECT group_concat(LastName) FROM SiteEmps"), "Bergman");
}

TEST_F(SiteDialogTest, KeepsTheTanksOfASite) {
    open(new frmTanks(*gWorkspace, gWorkspace->open(gDBPath), {"001", "North"}, editor));
    EXPECT_FALSE(enabled("CmdEdit"));
    EXPECT_FALSE(enabled("cboProdId"));
    EXPECT_EQ(form->windowTitle(), "Tank Configuration - Site 001 North");
    const int height = form->height();

    struct Tank {
        const char *number, *type, *product;
    };
    // Entered out of order so that the sorting shows: by number it is 2, 3, 10, while as text 10
    // would come first.
    const Tank tanks[] = {{"2", "Standard/Primary", "Diesel No. 2"},
                          {"10", "Standard/Secondary", "Biodiesel"},
                          {"3", "Manifold Master", "Diesel No. 2"}};
    for (const Tank &tank : tanks) {
        press("cmdNew");
        pick("cboTankId", tank.number);
        pick("cboTankType", tank.type);
        press("CmdApply");
        EXPECT_EQ(messages.takeLast(), "Product ID is a required entry.");
        pick("cboProdId", tank.product);
        press("CmdApply");
    }
    auto *table = control<QTableView>("lvwTanks");
    const QAbstractItemModel *list = table->model();
    const auto listed = [&] {
        QStringList tanks;
        for (int row = 0; row < list->rowCount(); ++row)
            tanks << list->index(row, 0).data().toString() + ' ' + list->index(row, 2).data().toString();
        return tanks;
    };
    press("cmdNew");
    // The row of the new tank stands last and is blank, two empty cells joined by the space. Its
    // number is proposed as 1, the lowest that 2, 3 and 10 leave free.
    EXPECT_EQ(listed(), QStringList({"Tank2 Standard/Primary", "Tank3 Manifold Master",
                                     "Tank10 Standard/Secondary", " "}));
    EXPECT_EQ(table->selectionModel()->selectedRows().value(0).row(), 3);
    EXPECT_EQ(shown("cboTankId"), "1");
    EXPECT_EQ(form->focusWidget()->objectName(), "cboTankId");
    pick("cboProdId", "Diesel, Dyed");
    pick("cboTankType", "Blended");
    QCoreApplication::processEvents();
    EXPECT_EQ(form->height(), height);
    press("CmdApply");
    EXPECT_EQ(messages.takeLast(), "The Primary Tank ID is required for blended product.");
    pick("cboPrimary", "Tank2");
    pick("cboSec", "Tank10");
    enter("cboPercentage", "101");
    press("CmdApply");
    EXPECT_EQ(messages.takeLast(), "The Primary Blend Percentage can't be more than 100.");
    enter("cboPercentage", "60%");
    press("CmdApply");
    EXPECT_FALSE(enabled("cboProdId"));
    // The percentage is stored as a fraction, "60%" as 0.6, and is shown as 60 again below.
    EXPECT_EQ(
        value("SELECT PrimaryTankId || '|' || SecondaryTankId || '|' || PrimBlendPercentage || '|' || LGGrp"
              " || '|' || ProdId || Ttype FROM SiteTanks WHERE TankID = '1'"),
        "2|10|0.6|1|067");

    EXPECT_EQ(listed(), QStringList({"Tank1 Blended", "Tank2 Standard/Primary", "Tank3 Manifold Master",
                                     "Tank10 Standard/Secondary"}));
    EXPECT_EQ(shown("cboPercentage"), "60");

    // Its readings go along when a tank gets another number, and go with it.
    database().execute(
        "INSERT INTO SiteTankInventory (SiteID, TankID, InventoryDate) VALUES ('001', '1', '2026-01-01')");
    press("CmdEdit");
    pick("cboTankId", "32");
    press("CmdApply");
    EXPECT_EQ(value("SELECT TankID FROM SiteTankInventory"), "32");
    press("CmdDelete");
    EXPECT_EQ(value("SELECT count(*) FROM SiteTankInventory"), 0);
    EXPECT_EQ(shown("cboTankId"), "10");
    EXPECT_EQ(value("SELECT count(*) FROM SiteTanks"), 3);

    press("cmdNew");
    press("CmdCancelEdit");
    EXPECT_EQ(list->rowCount(), 3);
    press("CmdEdit");
    press("cmdOK");
    EXPECT_EQ(value("SELECT count(*) FROM SiteTanks"), 3);
}

TEST_F(SiteDialogTest, ARenumberedTankKeepsItsHosesBlendAndArchivedReadings) {
    Database db = database(), archive = newArchive(db);
    db.execute(
        "INSERT INTO SiteTanks (SiteID, TankID, ProdId, PrimaryTankId, SecondaryTankId)"
        " VALUES ('001', '1', '01', NULL, NULL), ('001', '2', '01', '1', '3'), ('001', '3', '01', '2', '1')");
    db.execute(
        "INSERT INTO SitePumps (SiteID, Pump, Hose1, Hose8) VALUES ('001', '1', '2', '1'), ('002', '1', '1', "
        "'1')");
    archive.execute(
        "INSERT INTO SiteTankInventory (SiteID, TankID, InventoryDate)"
        " VALUES ('001', '1', '2025-01-01'), ('001', '4', '2025-01-01'), ('002', '1', '2025-01-01')");
    const char *readings =
        "SELECT group_concat(TankID, '') FROM (SELECT * FROM SiteTankInventory ORDER BY rowid)";
    open(new frmTanks(*gWorkspace, gWorkspace->open(gDBPath), {"001", "North"}, editor));
    press("CmdEdit");
    pick("cboTankId", "4");  // of a deleted tank
    press("CmdApply");
    // Site 001 has no tank 4, but the archive has a reading under that number, which the
    // renumbered tank would take over.
    EXPECT_TRUE(messages.takeLast().contains("Choose another number"));

    // A main database that fails in its commit leaves what a kill between the two files does.
    db.execute(
        "CREATE TABLE Refusal (Id REFERENCES Refusal (Own) DEFERRABLE INITIALLY DEFERRED, Own UNIQUE)");
    // The inserted Id refers to an Own that does not exist. Being deferred, the constraint lets
    // the update pass and fails at the commit, when the archive has already been written.
    db.execute(
        "CREATE TRIGGER refuse AFTER UPDATE ON SitePumps BEGIN INSERT INTO Refusal (Id) VALUES (1); END");
    pick("cboTankId", "5");
    press("CmdApply");
    // In order of entry: the reading of tank 1 is now under 5, while tank 4 and the tank 1 of site
    // 002 are as before. The main database still has tank 1.
    EXPECT_EQ(archive.value(readings).toString(), "541");
    EXPECT_EQ(value("SELECT min(TankID) FROM SiteTanks"), "1");

    db.execute("DROP TRIGGER refuse");
    // The same choice again completes the half-done change, although the archive now has a reading
    // under 5 and such a number was refused before.
    press("CmdApply");
    EXPECT_EQ(archive.value(readings).toString(), "541");
    // At site 001 hose 1 keeps tank 2 and hose 8 goes from 1 to 5; site 002 keeps its own tank 1.
    // The blends follow: tank 2 has 5 and 3, tank 3 has 2 and 5. Tank 1 has nulls there, which
    // group_concat leaves out.
    EXPECT_EQ(value("SELECT group_concat(Hose1 || Hose8) FROM SitePumps"), "25,11");
    EXPECT_EQ(value("SELECT group_concat(PrimaryTankId || SecondaryTankId) FROM SiteTanks"), "53,25");
}

TEST_F(SiteDialogTest, ADeletedTankLeavesNoHosesToTheNextOne) {
    database().execute("INSERT INTO SiteTanks (SiteID, TankID, ProdId) VALUES ('001', '1', '01')");
    database().execute(
        "INSERT INTO SitePumps (SiteID, Pump, Hose1, Hose2, Hose8)"
        " VALUES ('001', '01', '1', '2', '1'), ('002', '01', '1', '2', '1')");
    open(new frmTanks(*gWorkspace, gWorkspace->open(gDBPath), {"001", "North"}, editor));
    press("CmdDelete");
    // At site 001 the first hose becomes an empty text and the eighth null, shown as '-'; a null
    // in Hose1 would make the whole expression null. Hose 2 keeps its tank, and site 002 keeps all
    // three with "121".
    EXPECT_EQ(value("SELECT group_concat(Hose1 || Hose2 || ifnull(Hose8, '-')) FROM SitePumps"), "2-,121");
}

TEST_F(SiteDialogTest, ShowsTheTankBeforeADeletedOne) {
    database().execute(
        "INSERT INTO SiteTanks (SiteID, TankID, ProdId) SELECT '001', value, '01' FROM json_each('[1, 2, 3, "
        "4]')");
    open(new frmTanks(*gWorkspace, gWorkspace->open(gDBPath), {"001", "North"}, editor));
    // Moves from tank 1 to tank 2, which is then deleted with neighbours on both sides: the dialog
    // must show 1, not 3.
    QTest::keyClick(control("lvwTanks"), Qt::Key_Down);
    press("CmdDelete");
    EXPECT_EQ(shown("cboTankId"), "1");
}

TEST_F(SiteDialogTest, KeepsATankWhoseProductHasLostItsDescription) {
    database().execute("INSERT INTO SiteTanks (SiteID, TankID, ProdId) VALUES ('001', '1', '01')");
    // Null and empty text are tried in turn. In both cases the list shows the ID in place of the
    // description, and saving without a change must write back '01'.
    for (const Value &description : {Value(), Value("")}) {
        database().execute("UPDATE Products SET Description = ? WHERE ProdId = '01'", description);
        open(new frmTanks(*gWorkspace, gWorkspace->open(gDBPath), {"001", "North"}, editor));
        EXPECT_EQ(control<QComboBox>("cboProdId")->currentText(), "01");
        press("CmdEdit");
        press("CmdApply");
        EXPECT_EQ(messages, QStringList());
        EXPECT_EQ(value("SELECT ProdId FROM SiteTanks"), "01");
    }
}

TEST_F(SiteDialogTest, AsksForTheGroupOfAManifoldThatTheGaugeReportsSo) {
    // With this gauge type on record a manifold master needs a group; KeepsTheTanksOfASite, which
    // adds no such row, saves one without it.
    database().execute("INSERT INTO SiteGauge (SiteID, GaugeType) VALUES ('001', 5)");
    open(new frmTanks(*gWorkspace, gWorkspace->open(gDBPath), {"001", "North"}, editor));
    press("cmdNew");
    EXPECT_FALSE(control("cboGrpId")->isVisible());
    pick("cboTankType", "Manifold Master");
    EXPECT_TRUE(control("cboGrpId")->isVisible());
    pick("cboProdId", "Diesel No. 2");
    press("CmdApply");
    EXPECT_TRUE(messages.takeLast().startsWith("Group ID is a required entry"));
    pick("cboGrpId", "3");
    press("CmdApply");
    press("cmdNew");
    pick("cboTankType", "Manifold Slave");
    pick("cboProdId", "Diesel No. 2");
    press("CmdApply");
    EXPECT_EQ(messages.takeLast(), "A Master Tank ID is required for manifolded tanks.");
    pick("cboSec", "Tank1");
    press("CmdApply");
    // The master has group 3 and no primary tank. The slave's master was chosen in cboSec but is
    // stored as PrimaryTankId, and its LGGrp is 1 as well.
    EXPECT_EQ(value("SELECT group_concat(LGGrp || ifnull(PrimaryTankId, '-')) FROM SiteTanks"), "3-,11");

    press("CmdEdit");
    pick("cboTankType", "Manifold Master");
    press("CmdApply");
    EXPECT_TRUE(messages.takeLast().startsWith("Group ID is a required entry"));
    press("CmdCancelEdit");
    QTest::keyClick(control("lvwTanks"), Qt::Key_Up);
    EXPECT_EQ(shown("cboGrpId"), "3");
}
