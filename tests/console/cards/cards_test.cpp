/*
 * Drives the Cards tab of the record editor through its lists, buttons and commands, then checks
 * the widgets, the collected messages and the database. The rows come from the base fixture: 1001,
 * 1002 and 2001 belong to account A1, 900000001 to none. Controls are found by object name, so
 * renaming one in the form breaks a test here. press() and run() return only once the editor is
 * idle, and work for a modal dialog has to be queued with inDialog() before the command that opens
 * it.
 */
#include "console/cards/cardrecords.h"
#include "domain/odometercard.h"
#include "tests/console/accounts/fleetfixture.h"

#include <QAction>
#include <QCheckBox>

namespace {
// Starts on the Cards tab with every card listed, so a test that chooses nothing works on 1001,
// the first row.
class CardsTest : public FleetTest {
protected:
    CardsTest() : FleetTest(RecordEditor::Cards) {}

    // Entries are matched by their beginning, so callers pass the comma after the number too:
    // "A1," cannot hit an account A10.
    void list(const char *account, const char *type) const {
        pick("cardCboAcctNumber", account);
        pick("cardCboCardType", type);
    }
    // Reads column 0 of the record source rather than the grid and joins the numbers with spaces;
    // no rows give an empty string.
    QString listed() const {
        const Recordset &cards = editor->source(RecordEditor::Cards).rows();
        QStringList numbers;
        for (qint64 row = 0; row < cards.count(); ++row) numbers << cards.valueAt(row, 0).toString();
        return numbers.join(' ');
    }
};
}  // namespace

// Calls the check directly; fault 0 means that the number is accepted. Both flags matter:
// 4712000001 is refused while R410 controllers exist, because it does not begin with the site's
// network number 4711, and accepted without them. Without either flag the limit lies between 19
// and 20 digits.
TEST_F(CardsTest, KnowsWhichNumbersTheControllersTake) {
    database().execute("UPDATE Site SET R410NetworkNumber = '4711' WHERE SiteId = '001'");
    const struct {
        bool anyR410, inQuill2;
        const char *number;
        int fault;
    } cases[] = {
        {true, false, "", 5961},
        {true, false, "0007", 0},
        {true, false, "12345", 5967},
        {true, false, "12a4", 5967},
        {true, false, "1001", 5968},
        {false, false, "1234567890123456789", 0},
        {false, false, "12345678901234567890", 5963},
        {true, true, "471100001", 5962},
        {true, true, "47110001", 0},
        {true, true, "4712000001", 5966},
        {false, true, "4712000001", 0},
    };
    for (const auto &[anyR410, inQuill2, number, fault] : cases) {
        SystemSettings settings;
        settings.AnyR410 = anyR410;
        settings.R410CrdUsedInQul2 = inQuill2;
        EXPECT_EQ(faultOfCardNumber(database(), number, settings).number, fault) << number;
    }
}

// Card 3001 gets an account number that no account has. It must turn up under Maintenance,
// together with 900000001, whose account is NULL.
TEST_F(CardsTest, ListsByAccountAndType) {
    database().execute("INSERT INTO Card (CardNumber, CardType, AcctNum) VALUES ('3001', 'D', '?')");
    editor->TabRefreshDataControl();
    // Adding needs both an account (or Maintenance) and a single type, reassigning needs only the
    // account, and defaults need only the type. The last case has no cards, yet allows adding.
    const struct {
        const char *account, *type, *cards;
        bool canAdd, canReassign, hasDefaults;
    } cases[] = {
        {"All", "All", "1001 1002 2001 3001 900000001", false, false, false},
        {"All", "Driver", "2001 3001", false, false, true},
        {"Maintenance", "All", "3001 900000001", false, true, false},
        {"Maintenance", "Driver", "3001", true, true, true},
        {"A1,", "Single", "1001 1002", true, true, true},
        {"M,1,", "Vehicle", "", true, true, true},
    };
    for (const auto &c : cases) {
        list(c.account, c.type);
        EXPECT_EQ(listed(), c.cards);
        EXPECT_EQ(enabled("cardCmdAdd"), c.canAdd) << c.cards;
        EXPECT_EQ(offered(Command::mnuRecordsReassign), c.canReassign) << c.cards;
        EXPECT_EQ(offered(Command::DefCard), c.hasDefaults) << c.cards;
        // The name can be typed only while a card is listed; an empty expected list begins with
        // the terminating zero.
        EXPECT_EQ(enabled("cardTxtName"), *c.cards != 0) << c.cards;
    }
    EXPECT_FALSE(editor->state().isChanged);
}

// Edits the defaults of two types in one go, then adds a vehicle card for M,1 and looks for those
// defaults in the stored row.
TEST_F(CardsTest, BeginsANewCardWithTheDefaultsOfItsType) {
    database().execute("UPDATE CardDefaults SET CKMethod = '05', Reasonability = '02' WHERE CardType = 'V'");
    list("M,1,", "Single");
    run(Command::mnuEditNCD);
    EXPECT_FALSE(enabled("cardTxtName") || enabled("dbgCards") || enabled("cardCmdDelete"));
    enter("cardTxtPin", "1111");
    pick("cardCboCardType", "Vehicle");  // saves those of the single cards
    EXPECT_FALSE(enabled("cardTxtPin"));
    enter("cardTxtUser1", "Depot");
    pick("cardCboQtyRestCode", "Up to 20");
    run(Command::mnuEditNCD);
    EXPECT_EQ(messages.takeLast(), "The card defaults has been changed");
    EXPECT_EQ(shown("cardCboCardType"), "S");
    EXPECT_EQ(value("SELECT Pin FROM CardDefaults WHERE CardType = 'S'"), "1111");
    // '05' followed by 1: the check method that nobody edited has survived the saving, and the row
    // is flagged for update.
    EXPECT_EQ(value("SELECT CKMethod || \"Update\" FROM CardDefaults WHERE CardType = 'V'"), "051");

    pick("cardCboCardType", "Vehicle");
    press("cardCmdAdd");
    EXPECT_FALSE(enabled("cardCboAcctNumber") || editor->state().isChanged);
    enter("cardTxtCdNumber", "1001");
    enter("cardTxtName", "Grader");
    press("cardCmdAdd");
    EXPECT_EQ(messages.takeLast(), "Card number in use.");
    // Five characters are refused although the number is 71; the 7 entered next is padded to 0007
    // before it is stored.
    enter("cardTxtCdNumber", "00071");
    run(Command::mnuRecordsUpdate);
    EXPECT_TRUE(messages.takeLast().endsWith(" takes a number of at most 4 characters."));
    enter("cardTxtCdNumber", "7");
    run(Command::mnuRecordsUpdate);
    // Reads as M,1 - V - Depot - 02 - 02 - 1 - 1 - 0 - 0. Depot and the first 02 were entered as
    // defaults above, the second 02 is the Reasonability set by SQL, and a new card is marked New
    // but neither Modified nor Update.
    EXPECT_EQ(value("SELECT AcctNum || CardType || User1 || QtyRestrictCode || ReasonCode || OdomEntry || "
                    "New || Modified || \"Update\" FROM Card WHERE CardNumber = '0007'"),
              "M,1VDepot02021100");
    EXPECT_EQ(counts(), "3,1");
    EXPECT_FALSE(enabled("cardTxtCdNumber"));
}

TEST_F(CardsTest, CardDefaultsTakeTheKeyboardAndLeaveItToNoCard) {
    list("A1,", "Single");
    main->activateWindow();  // as the mouse does in the menu
    ASSERT_TRUE(QTest::qWaitForWindowActive(main.get()));
    run(Command::mnuEditNCD);
    EXPECT_TRUE(QTest::qWaitForWindowActive(editor));
    EXPECT_EQ(QApplication::focusWidget(), control("cardTxtCdNumber"));
    run(Command::mnuEditNCD);
    EXPECT_EQ(QApplication::focusWidget(), control("dbgCards")) << "the next key would replace a PIN";
}

// A new name alone must neither rewrite a status code that the list cannot show nor set Modified;
// a new PIN does set it.
TEST_F(CardsTest, ChangesOnlyWhatWasTouched) {
    const auto flags = [&] {
        return value("SELECT group_concat(ifnull(StatCode, '-') || Modified, ' ') FROM Card");
    };
    for (int row = 1; row <= 3; ++row) {  // an unknown code, none, a long number
        choose(row);
        enter("cardTxtName", "renamed");
        press("cardCmdAdd");
    }
    EXPECT_EQ(messages, QStringList());
    EXPECT_EQ(value("SELECT count(*) FROM Card WHERE Name = 'renamed'"), 3);
    // Each group is the status code followed by Modified, with '-' for NULL: 770 is card 1002,
    // with code 77 and not modified.
    EXPECT_EQ(flags(), "000 770 -0 000");

    choose(0);
    enter("cardTxtPin", "4711");
    control("cardTxtName")->setFocus();
    EXPECT_NE(control<QLineEdit>("cardTxtPin")->displayText(), "4711");
    pick("cardCboCardType", "Driver");  // Yes, save it
    EXPECT_EQ(flags(), "001 770 -0 000");
    EXPECT_FALSE(enabled("cardTxtOdom"));
}

// Both saving and applying to all refuse 256, hence two equal messages; 255 passes. Driver card
// 2001 is left out.
TEST_F(CardsTest, GivesFuelEconomyValuesThatFitToAllButDrivers) {
    SystemSettingsFlags.BadOd_EstMPG = true;
    editor->ToggleControls();
    enter("cardTxtEstMPG", "12");
    enter("cardTxtMPGRange", "256");
    press("cardCmdAdd");
    press("CardCmdAppToAll");
    EXPECT_EQ(messages, QStringList(2, "Enter a whole number from 0 to 255."));
    enter("cardTxtMPGRange", "255");
    press("CardCmdAppToAll");
    EXPECT_EQ(value("SELECT group_concat(CardNumber) FROM Card WHERE EstMPG = 12 AND MPGRange = 255"),
              "1001,1002,900000001");
    press("cardCmdAdd");
    EXPECT_EQ(messages.size(), 2) << "nobody else has changed the card";
}

// The account is not chosen in the list, yet its count must drop from 3 to 2. The editor has to
// take note of its own change, or saving the account afterwards would look like a conflict.
TEST_F(CardsTest, CountsADeletedCardUnderAllAccountsToo) {
    press("cardCmdDelete");
    EXPECT_EQ(shown("cardTxtName"), "Van");
    EXPECT_EQ(counts(), "2,0");
    editor->setCurrentTab(RecordEditor::Accounts);
    enter("AcctTxtCity", "Bend");
    press("AcctCmdAdd");
    EXPECT_EQ(value("SELECT City FROM Account WHERE AcctNum = 'A1'"), "Bend")
        << "the count is no stranger's change";
}

TEST_F(CardsTest, ReassignsSelectedCardsOrAllOfEveryType) {
    list("A1,", "Single");
    // Runs inside the dialog's event loop while run() below is still waiting, so the database is
    // examined between the clicks.
    inDialog([&](QWidget &dialog) {
        auto *move = dialog.findChild<QPushButton *>("CmdReassign");
        move->click();
        EXPECT_EQ(counts(), "3,0") << "none is selected";
        dialog.findChild<QTableView *>("lstCard")->selectRow(1);
        move->click();
        // Without a chosen target the selected card goes to Maintenance: its account becomes NULL
        // and Update is set, so the expression yields 1.
        EXPECT_EQ(value("SELECT AcctNum IS NULL AND \"Update\" FROM Card WHERE CardNumber = '1002'"), 1);

        pick(dialog.findChild<QComboBox *>("cboAccount"), "M,1,");
        dialog.findChild<QCheckBox *>("chkAssignAll")->click();
        database().execute("UPDATE Account SET Deleted = TRUE WHERE AcctNum = 'M,1'");
        move->click();
        EXPECT_TRUE(messages.takeLast().contains("has deleted"));
        database().execute("UPDATE Account SET Deleted = FALSE");
        move->click();
        EXPECT_FALSE(dialog.isVisible());
    });
    run(Command::mnuRecordsReassign);
    // The list showed single cards only, but driver card 2001 has moved as well. A1 had 3 cards,
    // lost 1002 and then these two, so the counts end at 0 and 2.
    EXPECT_EQ(value("SELECT group_concat(CardNumber) FROM Card WHERE AcctNum = 'M,1'"), "1001,2001");
    EXPECT_EQ(counts(), "0,2");
    EXPECT_EQ(listed(), "");
}

TEST_F(CardsTest, StoresEachChangeOfTypeAtOnce) {
    list("A1,", "Single");
    choose(1);
    inDialog([&](QWidget &dialog) {
        pick(dialog.findChild<QComboBox *>("cboCardType"), "Vehicle");
        dialog.findChild<QPushButton *>("CmdChange")->click();
        // Checked while the dialog is still open, since the change must not wait for its closing.
        EXPECT_EQ(value("SELECT group_concat(CardNumber || CardType) FROM Card WHERE \"Update\""), "1002V");
    });
    control<QAction>("mnuChngCard")->trigger();
    settle();
    EXPECT_EQ(listed(), "1001");

    list("Maintenance", "Vehicle");
    inDialog([&](QWidget &dialog) {
        pick(dialog.findChild<QComboBox *>("cboCardType"), "Driver");
        dialog.findChild<QCheckBox *>("chkAssignAll")->click();
        dialog.findChild<QPushButton *>("CmdChange")->click();
    });
    control<QAction>("mnuChngCard")->trigger();
    EXPECT_EQ(value("SELECT group_concat(CardType, '') FROM Card"), "SVDD");
}

// Going to another tab and back makes the editor read the 500. The 620 then arrives during an edit
// and must neither be overwritten nor reported as a conflict.
TEST_F(CardsTest, KeepsWhatAnImportStoresBesideAnEdit) {
    editor->setCurrentTab(RecordEditor::Sites);
    database().execute("UPDATE Card SET Odometer = '500'");
    editor->setCurrentTab(RecordEditor::Cards);
    EXPECT_EQ(shown("cardTxtOdom"), "500");

    enter("cardTxtName", "Tractor");
    database().execute("UPDATE Card SET Odometer = '620'");
    press("cardCmdAdd");
    EXPECT_EQ(messages, QStringList());
    EXPECT_EQ(value("SELECT Name || Odometer || Modified FROM Card WHERE CardNumber = '1001'"),
              "Tractor6200");
    // An imported odometer leaves no date; only a value typed by the operator is recorded with the
    // current day.
    EXPECT_TRUE(odometerTypedAt(database(), "1001").isNull());
    enter("cardTxtOdom", "5");
    press("cardCmdAdd");
    EXPECT_EQ(odometerTypedAt(database(), "1001").toDate(), QDate::currentDate());
}

TEST_F(CardsTest, CancelLeadsToTheAccounts) {
    enter("cardTxtName", "dropped");
    click("cardCmdCancel");
    // Asks the editor, not the application, for its focus widget, so the window need not be
    // active.
    EXPECT_EQ(editor->focusWidget(), control("cardCboAcctNumber"));
}
