/*
 * Drives the windows for tank gauges, pumps, fuel providers and gauge readings through their named
 * controls, as an operator would, and compares the tables afterwards. Each test fills the tables
 * it needs, opens a form on the same database and presses its buttons. Replies to questions are
 * put in answers beforehand and are used up in order. A failing write is brought about with
 * refuse, which puts a trigger on a table. In the compared texts | parts the columns, ; parts the
 * rows, and ~ stands for null.
 */
#include "console/equipment/frmfuelprovider.h"
#include "console/equipment/frmgauge.h"
#include "console/equipment/frmmodifydelivery.h"
#include "console/equipment/frmpumpconfiguration.h"
#include "console/equipment/frmsitegaugedata.h"
#include "platform/forms/grid.h"
#include "tests/console/dialogtest.h"

#include <QListWidget>
#include <QTimer>
#include <QTreeWidget>

using namespace console;

namespace {
/// A site with fourteen tanks, of which the second is a manifold slave.
class Equipment : public DialogTest {
protected:
    Equipment() {
        db.execute("INSERT INTO Site (SiteId, ShortName) VALUES ('001', 'North'), ('002', 'South')");
        for (int tank = 1; tank <= 14; ++tank)
            db.execute("INSERT INTO SiteTanks (SiteID, TankID, ProdID, Ttype) VALUES ('001', ?, '04', ?)",
                       QString::number(tank), tank == 2 ? 4 : 0);
    }
    // Lets events that the change of row has queued run before the test looks at the form.
    void chooseProvider(int row) {
        control<QListWidget>("listFPName")->setCurrentRow(row);
        QApplication::processEvents();
    }
    // The index passed on is invalid, so the form can't learn from it which row is meant.
    void doubleClickFirstRow() { emit control<Grid>("dbgGaugeData")->doubleClicked({}); }
};
const char *Gauge =
    "SELECT GaugeType, ConnectMethod, GaugePhone, SecCode, Port, Baud, Parity, Length, StopBits, SupportsRec "
    "FROM SiteGauge";
}  // namespace

// Each press of cmdOK finds the next thing that is missing, and the table stays empty until the
// phone number, the last of them, is there.
TEST_F(Equipment, GaugeIsSavedOnlyWithAWayToReachIt) {
    open<frmGauge>(db, "001", "North", 5, nullptr);
    EXPECT_EQ(control("lblSiteName")->property("text"), "North");
    EXPECT_FALSE(enabled("radioCM2"));
    EXPECT_FALSE(enabled("txtSecCode"));
    QTest::keyClick(control("CboGType"), Qt::Key_Tab);
    EXPECT_TRUE(wasTold("select a gauge type"));
    pick("CboGType", "EECO 2000");
    press("chkSupportsRec");
    press("cmdOK");
    EXPECT_TRUE(wasTold("Connect Method is required"));
    press("radioCM1");
    press("cmdOK");
    EXPECT_TRUE(wasTold("COM Settings"));
    for (const auto &[list, entry] : {std::pair("CboPort", "COM3"),
                                      {"CboBaud", "9600"},
                                      {"CboLength", "7"},
                                      {"CboStop", "1.5"},
                                      {"CboParity", "Odd"}})
        pick(list, entry);
    press("cmdOK");
    EXPECT_TRUE(wasTold("valid phone number"));
    EXPECT_EQ(rows(Gauge), "");
    // The space and one of the two letters don't reach the record, which gets 9,P555-1. COM3 is
    // stored as 3 and Odd as O.
    enter("txtGPhone", "9,pP 555-1");
    press("cmdOK");
    EXPECT_FALSE(form->isVisible());
    EXPECT_EQ(rows(Gauge), "2|2|9,P555-1|~|3|9600|O|7|1.5|1");

    open<frmGauge>(db, "001", "North", 6, nullptr);
    // The other way to connect replaces the phone number by the security code, so the old number
    // must become null while the COM settings stay.
    pick("CboGType", "Levelguard 1");
    press("radioCM2");
    enter("txtSecCode", "secret");
    press("CmdApply");
    EXPECT_EQ(rows(Gauge), "4|3|~|secret|3|9600|O|7|1.5|0");
}

TEST_F(Equipment, GaugeIsRemovedAfterAQuestion) {
    // Neither the port '0' nor the parity 'x' is on offer. The port is then shown blank and the
    // parity as N.
    db.execute(
        "INSERT INTO SiteGauge (SiteID, GaugeType, ConnectMethod, Port, Parity) VALUES ('001', 1, 1, '0', "
        "'x')");
    open<frmGauge>(db, "001", "North", 5, nullptr);
    EXPECT_EQ(shown("CboPort") + shown("CboParity"), "N");
    // No puts the old gauge type back and leaves the form open. Yes deletes the record and closes
    // it.
    answers = {QMessageBox::No, QMessageBox::Yes};
    pick("CboGType", "");
    press("cmdOK");
    EXPECT_EQ(shown("CboGType"), "1");
    pick("CboGType", "");
    press("cmdOK");
    EXPECT_FALSE(form->isVisible());
    EXPECT_EQ(rows(Gauge), "");
}

TEST_F(Equipment, PumpsKeepTheirTanksAndAreRenumberedInOneStep) {
    const char *pumps = "SELECT SiteId, Pump, Hose1, Hose2, Hose8 FROM SitePumps ORDER BY 1, 2";
    db.execute(
        "INSERT INTO SitePumps (SiteId, Pump, Hose1, Hose8) VALUES ('001', '01', '1', '14'), ('002', '02', "
        "'1', NULL)");
    open<frmPumpConfiguration>(db, "001", "North", nullptr);
    // Hoses hold tank numbers, not places in the list. The slave tank 2 is left out and one entry
    // comes before Tank 1, so Tank 3 is at index 2 and Tank 14 at index 13.
    EXPECT_EQ(control<QTreeWidget>("lvwPumps")->topLevelItem(0)->text(8), "Tank 14 - Diesel No. 2");
    EXPECT_EQ(control<QComboBox>("cmbHoses0")->itemText(2), "Tank 3 - Diesel No. 2");
    const QSize size = form->sizeHint();
    press("pbAdd");
    EXPECT_EQ(form->sizeHint(), size);
    // Pump 02 is free here although site 002 has one, since numbers count within their site.
    EXPECT_EQ(shown("cmbPumps"), "02");
    pick("cmbPumps", "01");
    press("pbSave");
    EXPECT_TRUE(wasTold("already exists"));
    pick("cmbPumps", "05");
    pick("cmbHoses1", "Tank 3 - Diesel No. 2");
    press("pbSave");
    // The new pump stores the bare tank number 3, and an empty text for the first hose, which was
    // left unchosen.
    const std::string two = "001|01|1|~|14;001|05||3|~;002|02|1|~|~";
    EXPECT_EQ(rows(pumps), two);

    control<QTreeWidget>("lvwPumps")->setCurrentItem(control<QTreeWidget>("lvwPumps")->topLevelItem(0));
    press("pbEdit");
    pick("cmbPumps", "05");
    // Pump 01 is to take the number of pump 05. The first save ends with the No; the second goes
    // ahead and meets the trigger. Both pumps must then be as before, so replacing the one and
    // renumbering the other have to succeed or fail together.
    refuse("SitePumps");
    answers = {QMessageBox::No, QMessageBox::Yes};
    press("pbSave");
    EXPECT_TRUE(wasTold("The pump #05 exists!"));
    press("pbSave");
    EXPECT_TRUE(wasTold("error occurred"));
    EXPECT_EQ(rows(pumps), two);
    db.execute("DROP TRIGGER refusal");
    // The first Yes lets pump 01 replace pump 05, hoses included; the second one is for pbDelete,
    // which removes the last pump of the site and so leaves nothing to edit.
    answers = {QMessageBox::Yes, QMessageBox::Yes};
    press("pbSave");
    EXPECT_EQ(rows(pumps), "001|05|1|~|14;002|02|1|~|~");
    press("pbDelete");
    EXPECT_EQ(rows(pumps), "002|02|1|~|~");
    EXPECT_FALSE(enabled("pbEdit"));
}

// An id counts as taken if a provider has it or a site names it. With providers 1, 2 and 4 the
// answer is 3; once a site names 3 it is 5, although no provider 3 exists.
TEST_F(Equipment, NewProviderGetsTheLowestIdThatNobodyNames) {
    EXPECT_EQ(newProviderId(db), 1);
    db.execute("INSERT INTO FuelProviders (FuelProvId) VALUES (1), (2), (4)");
    EXPECT_EQ(newProviderId(db), 3);
    db.execute("UPDATE Site SET FuelProvId = 3 WHERE SiteId = '001'");
    EXPECT_EQ(newProviderId(db), 5);
}

TEST_F(Equipment, ProvidersAreAddedChangedAndDeleted) {
    const char *providers = "SELECT FuelProvId, Name, Phone1 FROM FuelProviders";
    int changes = 0;
    QObject::connect(&open<frmFuelProvider>(db), &frmFuelProvider::providersChanged, [&] { ++changes; });
    EXPECT_FALSE(enabled("txtName"));
    for (const char *name : {"Valley", "Cascade", "Harbor"}) {
        press("cmdNew");
        enter("txtPhone1", "x(1) 2");
        press("cmdOK");
        EXPECT_TRUE(wasTold("Provider's name"));
        enter("txtName", name);
        press("CmdApply");
    }
    enter("txtPhone1", "");
    // Yes saves Harbor's emptied phone as null, No drops the new name typed over Valley, and the
    // last Yes deletes Cascade in row 1. Three additions, one change and one deletion make the
    // five signals.
    answers = {QMessageBox::Yes, QMessageBox::No, QMessageBox::Yes};
    chooseProvider(0);
    enter("txtName", "Dropped");
    chooseProvider(1);
    press("CmdDelete");
    EXPECT_EQ(shown("txtName"), "Valley");
    EXPECT_EQ(rows(providers), "1|Valley|(1) 2;3|Harbor|~");
    EXPECT_EQ(changes, 5);

    press("cmdNew");
    enter("txtName", "Dropped");
    // Cancel keeps the unsaved entry and takes the focus back to its name, which is why the focus
    // is moved to the list first. No gives the entry up.
    answers = {QMessageBox::Cancel, QMessageBox::No};
    control("listFPName")->setFocus();
    chooseProvider(0);
    EXPECT_EQ(focus(), "txtName");
    chooseProvider(0);

    enter("txtName", "Refused");
    refuse("FuelProviders");
    press("cmdOK");
    EXPECT_TRUE(form->isVisible());
    EXPECT_EQ(shown("txtName"), "Refused");
}

TEST_F(Equipment, ReadingsAreMarkedAndDeletedAndDeliveriesCorrected) {
    db.execute("INSERT INTO SiteGauge (SiteID) VALUES ('001'), ('999')");
    db.execute(
        "INSERT INTO SiteTankInventory (SiteID, TankID, InventoryDate, UseInRec) VALUES ('001', '1', "
        "'2025-01-01', 1), ('001', '1', '2025-01-02', 1)");
    db.execute(
        "INSERT INTO SiteTankDeliveries (SiteID, TankID, DeliveryDate, Delivered) VALUES ('001', '1', "
        "'2025-01-01', 1250)");
    open<frmSiteGaugeData>(db, "Tank Gauge Data");
    EXPECT_EQ(control<QComboBox>("cmbSites")->count(), 2);
    EXPECT_FALSE(enabled("pbEdit"));
    pick("cmbSites", "001     North");
    // Typing a site number selects as picking does. Site 002 has no gauge and disables the button;
    // 001 enables it again.
    for (const char *site : {"002", "001"}) {
        control<QComboBox>("cmbSites")->lineEdit()->selectAll();
        QTest::keyClicks(control("cmbSites"), site);
        EXPECT_EQ(enabled("pbEdit"), site == std::string("001"));
    }
    doubleClickFirstRow();
    // The double-click changes the later date, so the grid lists the newest reading first. The
    // space key then turns the same mark on and off.
    const char *used = "SELECT UseInRec FROM SiteTankInventory ORDER BY InventoryDate";
    EXPECT_EQ(rows(used), "1;0");
    QApplication::processEvents();  // shows the grid
    control("dbgGaugeData")->setFocus();
    for (const char *expected : {"1;1", "1;0"}) {
        QTest::keyClick(control("dbgGaugeData"), Qt::Key_Space);
        EXPECT_EQ(rows(used), expected);
    }
    // Each Yes deletes the current reading, the newest first. With the last one gone the button is
    // disabled.
    answers = {QMessageBox::Yes, QMessageBox::Yes};
    press("pbEdit");
    EXPECT_EQ(rows("SELECT InventoryDate FROM SiteTankInventory"), "2025-01-01");
    press("pbEdit");
    EXPECT_FALSE(enabled("pbEdit"));

    press("rbDelivery");
    EXPECT_EQ(control<Grid>("dbgGaugeData")->model()->index(0, 3).data(), "1250.00");
    doubleClickFirstRow();  // does nothing while the button is disabled
    control("pbEdit")->setEnabled(true);
    // The dialog opened by pbEdit blocks until it closes, so the entries are queued beforehand and
    // typed from its own event loop. The captured references stay valid because that happens
    // before this function returns.
    const auto correct = [&](const QStringList &entries) {
        QTimer::singleShot(0, [&] {
            EXPECT_EQ(control("lblTankTxt")->property("text"), "1 - Diesel No. 2");
            for (const QString &entry : entries) {
                enter("edDelivery", entry);
                control<QAbstractButton>("pbOK")->click();
            }
        });
        press("pbEdit");
        return rows("SELECT Delivered, ChangedOrRecGauge FROM SiteTankDeliveries");
    };
    // Zero is refused and the dialog stays open for the next entry. Entering the stored 1250 again
    // doesn't mark the delivery as changed, while 1300.5 does; the comma in 1,300.5 makes it no
    // number.
    EXPECT_EQ(correct({"0", "1250"}), "1250.0|0");
    EXPECT_TRUE(wasTold("greater then zero"));
    EXPECT_EQ(correct({"1,300.5", "1300.5"}), "1300.5|1");
    EXPECT_TRUE(wasTold("takes a number"));
}
