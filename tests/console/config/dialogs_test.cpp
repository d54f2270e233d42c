/*
 * Opens the options, code table and prompt dialogs on a scratch database, works them by control
 * name, and checks what reached the database, the saved registry settings and the caller's
 * objects. Much of it concerns saving as a whole: refuse() installs a trigger named refusal that
 * makes a table reject changes, the dialog must then stay open with nothing stored, and dropping
 * the trigger lets the same entries through. Questions are answered from the prepared answers, and
 * wasTold() checks the messages shown. In row texts, NULL appears as ~.
 */
#include "console/config/frmmiscconfig.h"
#include "console/config/frmoptions.h"
#include "console/config/frmpmptmsg.h"
#include "console/shell/configuration.h"
#include "console/shell/globals.h"
#include "tests/console/dialogtest.h"
#include "tests/platform/accesskeys.h"

#include <QListWidget>
#include <QTabWidget>
#include <QTimer>
#include <QTreeWidget>

using namespace console;

namespace {
// Sets the globals and saves the registry settings anew for each test, because both outlive a
// dialog and RegistryInfo::load() reads what was saved last.
class Options : public DialogTest {
protected:
    Options() {
        gDBPath = path;
        gDefaultDBChanged = false;
        registry.AssignTheDBPath = folder.path();
        registry.AssignDefaltDBName = "HFW.mdb";
        registry.SaveRegistryInfo();
    }
    void turnTo(int page) { control<QTabWidget>("stbOptions")->setCurrentIndex(page); }

    SystemSettings settings = GetSystemSettings(db);
    RegistryInfo registry;
};

class CodeTables : public DialogTest {
protected:
    // Lets pending events run after the row change, so that a test sees the table as it is once
    // the change has been dealt with.
    void choose(int table) {
        control<QListWidget>("listTables")->setCurrentRow(table);
        QApplication::processEvents();
    }
};
using Prompts = DialogTest;
}  // namespace

// Setting the flag must leave the unit of measure as it was, and must create the settings row when
// there is none.
TEST_F(Options, TheUseOfR410CardsInQuill2IsStoredAloneAlsoWithoutARow) {
    SetR410CrdUsedInQul2(db, true);
    EXPECT_EQ(rows("SELECT R410CrdUsedInQul2, UOM FROM SystemSettings"), "1|1");
    db.execute("DELETE FROM SystemSettings");
    SetR410CrdUsedInQul2(db, true);
    EXPECT_TRUE(GetSystemSettings(db).R410CrdUsedInQul2);
}

// Changes entries on several pages that end up in two tables and the registry, then has the
// database refuse one of them.
TEST_F(Options, StoresEverythingOrNothing) {
    db.execute("UPDATE SystemSettings SET UpdateAnyModifiedCard = TRUE");  // which is no choice here
    open<frmOptions>(db, settings, registry, nullptr);
    EXPECT_FALSE(enabled("CmdApply"));
    press("chkUOM");
    turnTo(1);
    // The field drops the letter, so 150 is stored below.
    enter("txtDays2SaveTRans", "15x0");
    turnTo(5);
    enter("txtCompName", "Acme");
    turnTo(7);
    press("cmdDefault");
    turnTo(4);
    enter("txtFrequency", ".");
    const auto stored = [&] {
        return rows(
            "SELECT UOM, Days2SaveTrans, CompanyName, ConfirmRecordDeletion, UpdateAnyModifiedCard"
            " FROM SystemSettings, UserStrings");
    };
    // A lone point is no number; the check stops the saving before the database is touched.
    press("cmdOK");
    EXPECT_TRUE(wasTold("\"Backup Frequency\" takes a whole number"));
    enter("txtFrequency", "7");
    refuse("SystemSettings");
    press("cmdOK");
    EXPECT_TRUE(wasTold("error occurred"));
    EXPECT_TRUE(form->isVisible());
    // None of the places may have changed, neither the database, the caller's settings nor the
    // registry: company name and days, in which nothing was wrong, are held back as well.
    EXPECT_EQ(stored(), "1|30|Your Company|1|1");
    EXPECT_TRUE(settings.UOM);
    EXPECT_EQ(registry.AssignBkpFrequency + RegistryInfo::load().AssignBkpFrequency, 0);

    db.execute("DROP TRIGGER refusal");
    press("CmdApply");
    EXPECT_FALSE(enabled("CmdApply"));
    // The last 1 is the flag set by SQL at the start. The dialog does not offer it, so saving must
    // not reset it.
    EXPECT_EQ(stored(), "0|150|Acme|1|1");
    EXPECT_FALSE(settings.UOM);
    EXPECT_EQ(RegistryInfo::load().AssignBkpFrequency, 7);
    EXPECT_EQ(RegistryInfo::load().AssignCurModemString, "AT&FE0V1X4S7=120&C1");
    EXPECT_FALSE(gDefaultDBChanged);
}

// With a last backup today and a frequency of 99 nothing is due, unless the folder changes: the
// new one holds no backup yet.
TEST_F(Options, AnotherBackupFolderAwaitsItsFirstBackup) {
    QDir(folder.path()).mkpath("backup");
    QDir(folder.path()).mkpath("other");
    registry.AssignBackupPath = folder.filePath("backup");
    registry.AssignBkpFrequency = 99;
    registry.AssignLastTimeBackup = QDate::currentDate();
    open<frmOptions>(db, settings, registry, nullptr);
    turnTo(4);
    const auto isDueAfterChoosing = [&](const char *name) {
        // Queued before the button is pressed, because the folder picker is modal and press() does
        // not return until it has closed. Capturing by reference works for the same reason.
        QTimer::singleShot(0, [&] {
            QWidget *picker = QApplication::activeModalWidget();
            picker->findChild<QLineEdit *>("txtSelected")->setText(folder.filePath(name));
            picker->findChild<QAbstractButton *>("cmdOK")->click();
        });
        press("cmdbrowser2");
        EXPECT_TRUE(enabled("CmdApply"));
        press("CmdApply");
        return RegistryInfo::load().isBackupDue(QDate::currentDate());
    };
    // The trailing slash alone must not count as another folder.
    EXPECT_FALSE(isDueAfterChoosing("backup/")) << "the same folder";
    EXPECT_TRUE(isDueAfterChoosing("other"));
}

// Last backup and frequency would put the next one far off; the empty folder must override both,
// so that the operator hears of it on leaving.
TEST_F(Options, WithoutABackupFolderTheNextExitTellsIt) {
    registry.AssignBackupPath.clear();
    registry.AssignLastTimeBackup = QDate::currentDate();
    open<frmOptions>(db, settings, registry, nullptr);
    turnTo(4);
    enter("txtFrequency", "99");
    press("cmdOK");
    EXPECT_TRUE(RegistryInfo::load().isBackupDue(QDate::currentDate()));
}

TEST_F(Options, NoAccessKeyHasTwoMeanings) {
    open<frmOptions>(db, settings, registry, nullptr);
    // Each page is turned to before it is examined, so its captions are judged together with those
    // outside the pages.
    for (int page = 0; page < control<QTabWidget>("stbOptions")->count(); ++page) {
        turnTo(page);
        EXPECT_EQ(ambiguousCaptions(*form), QStringList());
    }
}

// Two required names are empty. Leaving the page, leaving the field and pressing OK each report it
// and put the focus on the field concerned.
TEST_F(Options, LeadsFromOneEmptyUserStringToTheNextAndLetsCancelOut) {
    db.execute("UPDATE UserStrings SET AcctUser3 = NULL, TranCrd2Short = NULL");
    open<frmOptions>(db, settings, registry, nullptr);
    turnTo(5);
    turnTo(7);
    EXPECT_TRUE(wasTold("Entry must be made"));
    EXPECT_EQ(focus(), "txtAcctUser3");
    QTest::keyClick(control("txtAcctUser3"), Qt::Key_Tab);
    EXPECT_TRUE(wasTold("Entry must be made"));
    enter("txtAcctUser3", "Region");
    press("cmdOK");
    EXPECT_TRUE(wasTold("Entry must be made"));
    EXPECT_EQ(focus(), "txtCrd2Short");
    // A real mouse click, since the check on leaving a field must not keep the operator from
    // cancelling. Region, entered before, is not stored.
    QTest::mouseClick(control("cmdCancel"), Qt::LeftButton);
    EXPECT_FALSE(form->isVisible());
    EXPECT_EQ(rows("SELECT AcctUser3 FROM UserStrings"), "~");
}

TEST_F(Options, WarnsWhenTheSpaceBarClearsAccountCards) {
    open<frmOptions>(db, settings, registry, nullptr);
    // The first press ticks the box without a message; the second clears it and brings the one
    // warning.
    for (const int warnings : {0, 1}) {
        QTest::keyClick(control("chkUseAcctsOnSys"), Qt::Key_Space);
        QApplication::processEvents();
        EXPECT_EQ(told.size(), warnings);
    }
}

// With no database to read, the other options are disabled and OK stays so until a usable file is
// chosen. Files are refused for being foreign, for lacking a table and for lying in the backup
// folder or below it.
TEST_F(Options, OffersOnlyTheFileLocationsWithoutADatabase) {
    registry.AssignTheDBPath = "/no/such/folder";
    registry.AssignBackupPath = folder.filePath("backup/");
    FileLocations &locations = open<frmOptions>(registry).fileLocations();
    EXPECT_EQ(shown("txtDBPath"), "/no/such/folder - (Invalid path)");
    EXPECT_EQ(shown("txtDBName"), "HFW.mdb cannot be found!");
    EXPECT_FALSE(enabled("chkUOM"));
    locations.useDatabase(programFolder() + "errtmplt.dat");
    EXPECT_TRUE(wasTold("not a valid Halcyon Database"));
    copyDatabase(path, folder.filePath("lacking.mdb"));
    Workspace().open(folder.filePath("lacking.mdb")).execute("DROP TABLE SitePollLog");
    locations.useDatabase(folder.filePath("lacking.mdb"));
    EXPECT_TRUE(wasTold("lacks the table SitePollLog"));
    QDir(folder.path()).mkpath("backup/Set aside 2026-03-31 17.05");
    for (const char *copy : {"backup/HFW.mdb", "backup/Set aside 2026-03-31 17.05/HFW.mdb"}) {
        copyDatabase(path, folder.filePath(copy));
        locations.useDatabase(folder.filePath(copy));
        EXPECT_TRUE(wasTold("This is a backup copy")) << copy;
    }
    EXPECT_FALSE(enabled("cmdOK"));

    copyDatabase(path, folder.filePath("other.mdb"));
    locations.useDatabase(folder.filePath("other.mdb"));
    // Apply stays disabled even now: a change of database is accepted only with OK, which also
    // tells the rest of the program through gDefaultDBChanged.
    EXPECT_FALSE(enabled("CmdApply"));
    press("cmdOK");
    EXPECT_TRUE(gDefaultDBChanged);
    EXPECT_EQ(registry.AssignTheDBPath, folder.path());
    EXPECT_EQ(RegistryInfo::load().AssignDefaltDBName, "other.mdb");
}

TEST_F(CodeTables, ShowTheColumnsThatATableAndTheControllersHave) {
    // Gives one character for each column of a line, x for visible and - for hidden: "x-x--" shows
    // code and description only. The control names end in the line number, counted from 0.
    const auto visible = [&](int line) {
        QString columns;
        for (const char *name : {"txtCode", "txtCode61", "txtDescription", "txtShortName", "Check1"})
            columns += control(name + QString::number(line))->isVisible() ? 'x' : '-';
        return columns.toStdString();
    };
    open<frmMiscConfig>(db, true, Configuration::CardStatus, nullptr);
    EXPECT_EQ(visible(15), "x-x--");
    EXPECT_FALSE(control<QLineEdit>("txtDescription13")->isReadOnly());
    EXPECT_TRUE(control<QLineEdit>("txtDescription14")->isReadOnly());
    choose(Configuration::QuantityRestriction);
    EXPECT_EQ(visible(9), "xxx--");
    EXPECT_EQ(visible(10), "-----");
    open<frmMiscConfig>(db, false, Configuration::MoreProducts, nullptr);
    EXPECT_EQ(visible(15), "x-xxx");
    EXPECT_EQ(shown("txtCode0"), "17");
    EXPECT_EQ(control("txtDescription0")->accessibleName(), "Description 17");
}

TEST_F(CodeTables, SaveTheTableThatWasEditedWhollyOrNotAtAll) {
    const char *products = "SELECT Description, Short, AffectsMPG FROM Products WHERE ProdId IN ('01', '02')";
    const frmMiscConfig &editor = open<frmMiscConfig>(db, true, Configuration::Products, nullptr);
    enter("txtCode610", "x");
    press("cmdSave");
    EXPECT_TRUE(wasTold("entry is required"));
    QTest::mouseClick(control("cmdClose"), Qt::LeftButton);  // it reads Cancel, and then Close
    // The first click has undone the edit and turned the button into Close. A hasty double click
    // on it must not close the dialog as well.
    QTest::mouseDClick(control("cmdClose"), Qt::LeftButton);
    QTest::mouseRelease(control("cmdClose"), Qt::LeftButton);
    EXPECT_TRUE(editor.isVisible());
    EXPECT_EQ(shown("txtCode610"), "1");
    EXPECT_FALSE(enabled("cmdSave"));

    enter("txtDescription0", "");
    enter("txtShortName1", "A*dBlue");
    press("Check11");
    // Only product 02 is refused, so a change to 01 made in the same saving has to be taken back.
    refuse("Products", "old.ProdId = '02'");
    answers = {QMessageBox::Yes};
    choose(Configuration::ProductRestriction);
    EXPECT_TRUE(wasTold("error occurred"));
    // As saving failed, the selection returns to the table whose edits are still open.
    EXPECT_EQ(control<QListWidget>("listTables")->currentRow(), Configuration::Products);
    EXPECT_EQ(rows(products), "Regular Unleaded|Unl|1;Midgrade Unleaded|Mid|1");
    EXPECT_FALSE(editor.hasSaved());

    db.execute("DROP TRIGGER refusal");
    answers = {QMessageBox::Yes, QMessageBox::No};
    choose(Configuration::ProductRestriction);
    // The emptied description is stored as NULL, and A*dBlue loses its asterisk and is cut to four
    // characters.
    EXPECT_EQ(rows(products), "~|Unl|1;Midgrade Unleaded|AdBl|0");
    enter("txtDescription0", "Dropped");
    // Answered with No: the text typed into the second table is dropped, while hasSaved() still
    // reports the first one.
    form->close();
    EXPECT_FALSE(form->isVisible());
    EXPECT_EQ(rows("SELECT Description FROM ProdRestriction LIMIT 1"), "All Products");
    EXPECT_TRUE(editor.hasSaved());
}

// One prompt is edited under two kinds of controller, with a text of 27 characters that the first
// kind refuses and the second accepts.
TEST_F(Prompts, AreCheckedForTheirKindOfControllerBeforeTheyAreStored) {
    const QString longPrompt(27, 'X');
    SystemSettings settings;
    settings.Any6100s = settings.AnyMulti = true;
    int stored = 0;
    QObject::connect(&open<frmPmptMsg>(db, settings, nullptr), &frmPmptMsg::stored, [&] { ++stored; });
    auto *list = control<QTreeWidget>("LstViewPmpt");
    list->setCurrentItem(list->topLevelItem(1));
    EXPECT_EQ(shown("txtId"), "B");
    enter("txtPrompt", longPrompt);
    enter("txtLength", "x12");
    press("cmdOK");
    EXPECT_TRUE(wasTold("26 characters or less"));

    press("optTW6100");
    // The same row is B for one kind and 2 for the other.
    EXPECT_EQ(shown("txtId"), "2");
    enter("txtPrompt", longPrompt);
    refuse("Prompts");
    press("cmdOK");
    EXPECT_TRUE(form->isVisible());
    // The signal may be sent only after the database has taken the change.
    EXPECT_EQ(stored, 0);
    db.execute("DROP TRIGGER refusal");
    press("cmdOK");
    EXPECT_FALSE(form->isVisible());
    EXPECT_EQ(stored, 1);
    // The row is stored under B even though 2 was shown, and the 12 typed before the switch has
    // not become its length.
    EXPECT_EQ(rows("SELECT PromptId, Length FROM Prompts WHERE length(Prompt) = 27"), "B|7");

    // With only 6100 controllers left, the other choice is disabled and the dialog starts with the
    // numeric identifiers.
    settings.AnyMulti = false;
    open<frmPmptMsg>(db, settings, nullptr);
    EXPECT_FALSE(enabled("optMulti"));
    EXPECT_EQ(shown("txtId"), "1");
}
