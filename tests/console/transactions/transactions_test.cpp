/*
 * Works the console's transactions tab as an operator would, with menu commands, keys and clicks,
 * and then reads the tables to see what was stored. The fixture inserts a few records, tells the
 * editor about them and opens the tab. A test then enters a mode, changes fields and saves,
 * cancels or moves on. What the console tells the operator gathers in a list of messages, which
 * the tests compare as closely as the stored rows. The export test builds a tab of its own, whose
 * exporter just notes what it was asked for.
 */
#include "texts/console/transactions.h"
#include "console/shell/globals.h"
#include "console/shell/sitecommands.h"
#include "console/shell/systemsettings.h"
#include "console/transactions/transactionstab.h"
#include "tests/console/archived.h"
#include "tests/console/editor/editorfixture.h"
#include "texts/console/editor.h"

#include <QApplication>
#include <QDialog>
#include <QTimer>

namespace {
// Many expected texts below rest on these rows. 0007 has a doubted odometer, 0004 comes from the
// network, and 0001 has cards and an account that cannot be looked up. Both incomplete rows share
// site and number, so that pair cannot tell them apart.
constexpr const char *records[] = {
    "INSERT INTO Account (AcctNum, Qul2Acct, ShortName) VALUES ('12', '0012', 'CITY')",
    "INSERT INTO Card (CardNumber, CardType, ShortName, AcctNum)"
    " VALUES ('1001', 'D', 'RIVERA', '12'), ('1002', 'S', 'MOWER', '12'), ('2001', 'V', 'TRUCK', '12')",
    "INSERT INTO Transactions (SiteID, TransNum, Date, Time, Card1, Card2, Pump, ProdId, Qty, PPG, "
    "TransTotal,"
    " AcctNum, Odometer, BadOd, ODReason, NetworkTrans) VALUES"
    " ('002', '0007', '2026-03-01 08:15:00', '08:15:00', '1001', '2001', '101', '01', 10, 3, 30, '12', '5', "
    "1, 2, 0),"
    " ('001', '0003', '2026-03-02 09:00:00', '09:00:00', '1002', NULL, '101', '01', 20, 3, 60, '12', '10', "
    "0, 0, 0),"
    " ('077', '0001', '2026-02-01', NULL, 'gone', 'lost', '101', '01', 20.5, 3.859, 79.1, NULL, NULL, 0, 0, "
    "0),"
    " ('001', '0004', '2026-03-02 10:00:00', '10:00:00', '4111', NULL, '101', '01', 5, 3, 15, NULL, NULL, 0, "
    "0, 1)",
    "INSERT INTO TransIncomplete (SiteID, TransNum, Card1, Reason, UserEntry1, UserEntry2, DrvrMsg) VALUES"
    " ('001', '0009', '9999', 'Unknown card', 'A-100', NULL, NULL),"
    " ('001', '0009', '9998', 'No date', 'A:200', '?-7', 'Hello')",
};

class Transactions : public EditorTest {
protected:
    // The rows are inserted past the editor, so the signal has to tell it of them before the tab
    // is shown.
    Transactions() {
        for (const char *sql : records) database().execute(sql);
        emit editor->news().transactionsChanged();
        run(Command::mnuViewTrans);
    }

    // Processing events lets work that the command has queued finish before a test looks at the
    // result.
    void run(Command command) {
        main->commands().run(command);
        QApplication::processEvents();
    }
    // Gives one field of the listed rows in their present order, so a comparison checks both the
    // filter and the sorting.
    QString listed(const char *field = "TransNum") const {
        const Recordset &rows = editor->source(RecordEditor::Transactions).rows();
        QStringList values;
        for (qint64 i = 0; i < rows.count(); ++i)
            values << rows.valueAt(i, rows.fieldIndex(field)).toString();
        return values.join(' ');
    }
    QString usable() const {
        QStringList names;
        for (const char *name :
             {"transCboId", "transTxtQty", "transTxtTotal", "transTxtOdom", "transTxtTermCode",
              "transCboCard2", "chkReceipt", "transCmdAdd", "transCmdDelete"})
            if (enabled(name)) names << name;
        return names.join(' ');
    }
    // The text arrives key by key, so a list may settle on other entries on the way to the one
    // that is meant.
    void pick(const char *list, const QString &start) const {
        control(list)->setFocus();
        QTest::keyClicks(control(list), start);
    }
    // Return ends the entry as an operator would, even where the text has not been changed.
    void leave(const char *name) const {
        control(name)->setFocus();
        QTest::keyClick(control(name), Qt::Key_Return);
    }
    // Rows run on without a mark between them, and NULL reads like an empty text. Tests that must
    // tell these apart ask for IS NULL or use ifnull.
    QString row(const QString &fields, const QString &from) const {
        QStringList values;
        for (const Row &row : database().read("SELECT " + fields + " FROM " + from))
            for (int i = 0; i < row.size(); ++i) values << row[i].toString();
        return values.join('|');
    }
    // Leaves site, date and second card to the test. The amounts are chosen for rounding: 10.01
    // times 3.5 is 35.035, stored as 35.04.
    void enterFuelling() const {
        for (const auto &[name, typed] : {std::pair("transTxtPump", "101"),
                                          {"transTxtProdId", "4"},
                                          {"transTxtPPG", "3.5"},
                                          {"transTxtQty", "10.01"}}) {
            enter(name, typed);
            leave(name);
        }
        pick("transCboCard1", "1001");
    }
};
}  // namespace

TEST_F(Transactions, EachModeListsItsRecordsAndOpensItsFields) {
    const QString all =
        "transCboId transTxtQty transTxtTotal transTxtOdom transTxtTermCode transCboCard2"
        " chkReceipt transCmdDelete";
    // Editing leaves out the network's 0004 and lists the newest first. BadOdometers opens the
    // odometer alone, and Network opens nothing.
    const struct {
        TransactionMode mode;
        QString listed, usable, reason;
    } cases[] = {
        {TransactionMode::Editing, "0003 0007 0001", all, ""},
        {TransactionMode::BadOdometers, "0007", "transTxtOdom", "Only One Digit Entered"},
        {TransactionMode::Incomplete, "0009 0009", all, "Unknown card"},
        {TransactionMode::Network, "0004", "", ""},
    };
    for (const auto &c : cases) {
        editor->setTransactionMode(c.mode);
        EXPECT_EQ(listed(), c.listed);
        EXPECT_EQ(usable(), c.usable) << qPrintable(c.listed);
        EXPECT_EQ(control("transTxtReason")->isVisible() ? shown("transTxtReason") : "", c.reason);
        editor->setTransactionMode(TransactionMode::Browsing);
        EXPECT_EQ(listed(), "0003 0007 0001");
        EXPECT_EQ(usable(), "transCmdAdd");
    }

    // Sorted upwards, the missing odometer comes first, then 5, then 10. As texts, 10 would come
    // before 5.
    emit editor->grid(RecordEditor::Transactions).headerClicked("Odometer", Qt::LeftButton);
    control("transCmdAdd")->parent()->findChild<QAction *>("mnuUp")->trigger();
    run(Command::mnuEditTrans);
    EXPECT_EQ(listed(), "0001 0007 0003") << "editing keeps the order";
    run(Command::mnuEditTrans);
    // The refresh drops both order and filter: the rows stand as they were inserted, with 0004
    // among them.
    editor->transactions().TransTabRefresh();
    EXPECT_EQ(listed(), "0007 0003 0001 0004");
}

TEST_F(Transactions, AManualFuellingGetsTheNextNumberOfItsSiteAndDay) {
    const QDate today = QDate::currentDate();
    const auto taken = [&](const char *site, const char *number, QDate day) {
        database().execute("INSERT INTO Transactions (SiteID, TransNum, Date) VALUES (?, ?, ?)", site, number,
                           Moment{day, QTime(0, 0, 30)});
    };
    // Numbers must be compared as numbers, since M999 is greater than M1000 as text. Tomorrow's
    // M2000 must not count for today.
    taken("002", "M1000", today);
    taken("002", "M999", today);
    taken("002", "M2000", today.addDays(1));
    // The archive holds today's M1001, so the next free number is M1002. A search of the current
    // table alone would hand out M1001 again.
    Database archive = newArchive(database());
    archive.execute("INSERT INTO Transactions (SiteID, TransNum, Date) VALUES ('002', 'M1001', ?)", today);
    setLastArchiveDate(database(), today);

    click("transCmdAdd");
    EXPECT_EQ(usable(), "transCboId");
    leave("dtpDate");
    EXPECT_EQ(shown("transTxtNumber"), "M001");
    enterFuelling();
    pick("transCboCard2", "2");
    pick("transCboId", "002");
    EXPECT_EQ(shown("transTxtNumber"), "M1002");
    // Someone else takes the number on show before the save, so the record has to be stored as
    // M1003.
    taken("002", "M1002", today);
    click("transCmdAdd");

    EXPECT_EQ(messages, QStringList());
    // The last column checks that Date carries the same time as Time. Midnight is let through, as
    // a Date at that hour need not show a time.
    EXPECT_EQ(row("SiteID, TransNum, ProdId, TransTotal, Card1, Card2, DrvrName, VehcName, AcctNum, AcctName,"
                  " ManualFix, Date = Date(Date) || ' ' || Time OR Time = '00:00:00'",
                  "Transactions WHERE ManualEntry"),
              "002|M1003|04|35.04|1001|2001|RIVERA|TRUCK|12|CITY|0|1");
    EXPECT_EQ(value("SELECT LastDate FROM Account").toDate(), today);
    EXPECT_EQ(shown("transTxtNumber"), "M1003");
    EXPECT_EQ(usable(), "transCmdAdd");
}

TEST_F(Transactions, ARefusedSaveChangesNothingAndKeepsTheEntries) {
    // Has the site and moment of 0007, so renaming that one to 0008 makes a duplicate.
    database().execute(
        "INSERT INTO Transactions (SiteID, TransNum, Date) VALUES ('002', '0008', '2026-03-01 08:15:00')");
    run(Command::mnuEditTrans);
    choose(listed().split(' ').indexOf("0007"));
    enter("transTxtQty", "1.2.3");
    run(Command::mnuRecordsUpdate);
    enter("transTxtQty", "0");
    run(Command::mnuRecordsUpdate);
    enter("transTxtQty", "11");
    enter("transTxtNumber", "0008");
    // Moving to another row first asks whether to save. The save then fails on the duplicate
    // number, which accounts for the last two messages, and the row is not left.
    clickRow(0);
    EXPECT_EQ(messages,
              QStringList({text(Text::InvalidFieldFormat) + "\n\n\"Quantity\" takes a number such as 1234.5.",
                           text(Text::QuantityZero), text(Text::SaveRecordQuestion),
                           text(Text::DuplicateTransaction)}));
    EXPECT_EQ(shown("transTxtQty"), "11.000");
    EXPECT_TRUE(value("SELECT LastDate FROM Account").isNull());

    enter("transTxtNumber", "0007");
    click("transCmdAdd");
    // With the number put back, the same entries are saved. The total follows the quantity, 11
    // times 3, and the account's last date becomes that of the fuelling, not today's.
    EXPECT_EQ(row("TransNum, Qty, TransTotal", "Transactions WHERE ManualFix"), "0007|11|33");
    EXPECT_EQ(value("SELECT LastDate FROM Account"), "2026-03-01");

    enter("transTxtPPG", "3.5");
    click("transCmdAdd");
    EXPECT_EQ(row("PPG, TransTotal", "Transactions WHERE ManualFix"), "3.5|38.5");
}

TEST_F(Transactions, TellsOfAnotherUserOnlyWhereBothHaveChangedTheSameAndKeepsTotalsRight) {
    // In the first case the two users touched different fields, so both changes stand, but the
    // other's MPG is emptied because the odometer is new. In the second, price and quantity both
    // feed the total, so the operator is told, and the next save stores 10.125 times 4, or 40.5.
    // In the third, the export mark is reported and survives the save.
    const struct {
        const char *field, *typed, *theirs;
        bool isTold;
        const char *stored;
    } cases[] = {
        {"transTxtOdom", "95", "Qty = 10.125, TransTotal = 30.38, MPG = 9", false, "95|10.125|3|30.38||0"},
        {"transTxtPPG", "4", "Qty = 7, TransTotal = 21", true, "95|10.125|4|40.5||0"},
        {"transTxtOdom", "96", "Exported2Fleet = TRUE", true, "96|10.125|4|40.5||1"},
    };
    run(Command::mnuEditTrans);
    for (const auto &[field, typed, theirs, isTold, stored] : cases) {
        enter(field, typed);
        database().execute(QString("UPDATE Transactions SET %1 WHERE TransNum = '0003'").arg(theirs));
        click("transCmdAdd");
        // Taking the messages out empties the list, so each case counts its own and the check
        // after the loop finds none left over.
        EXPECT_EQ(std::exchange(messages, {}).filter("Another user has changed").size(), isTold) << theirs;
        // After a warning the entries are still there, and this second press stores them. Where no
        // warning came, it must change nothing.
        click("transCmdAdd");
        EXPECT_EQ(row("Odometer, Qty, PPG, TransTotal, MPG, Exported2Fleet",
                      "Transactions WHERE TransNum = '0003'"),
                  stored);
    }
    EXPECT_EQ(messages, QStringList());
}

TEST_F(Transactions, ACorrectionIsNeverWrittenIntoTheRowThatTookItsPlace) {
    run(Command::mnuEditImCompleted);
    choose(1);
    enter("transTxtQty", "12");
    // SQLite can give a new row the rowid of a deleted last one. A save that went by the rowid
    // alone would then put the quantity into the record of card 7777.
    database().execute("DELETE FROM TransIncomplete WHERE Card1 = '9998'");
    database().execute(
        "INSERT INTO TransIncomplete (SiteID, TransNum, Card1) VALUES ('002', '0010', '7777')");
    // Saving twice must tell of the deletion once and write nothing either time.
    run(Command::mnuRecordsUpdate);
    run(Command::mnuRecordsUpdate);
    EXPECT_EQ(messages, QStringList("Another user has deleted this record."));
    EXPECT_EQ(row("Card1", "TransIncomplete WHERE Qty = 12"), "");
}

TEST_F(Transactions, ADateAndATimeThatAreMissingAreEnteredEachByItself) {
    run(Command::mnuEditImCompleted);
    enter("dtpTime", "945a");
    run(Command::mnuRecordsUpdate);
    choose(1);
    // A date without its year is refused, which is the one message expected; the time that is also
    // missing raises none.
    enter("dtpDate", "3/15");
    run(Command::mnuRecordsUpdate);
    EXPECT_EQ(messages.size(), 1);
    enter("dtpDate", "3/15/2026");
    run(Command::mnuRecordsUpdate);
    // The first row has a time and no date, the second a date and no time, hence the bar at either
    // end.
    EXPECT_EQ(row("Date, Time", "TransIncomplete"), "|09:45:00|2026-03-15|");
}

TEST_F(Transactions, OnlyTheCardThatIsFinallyChosenCounts) {
    database().execute(
        "INSERT INTO Card (CardNumber, CardType) VALUES ('1000', 'S'), ('1111', 'D'), ('1112', 'S')");
    run(Command::mnuEditTrans);
    choose(1);
    // The first key already fits 1000, a card of type S, which would clear the second card. 2001
    // must still be there once 1111 is complete.
    pick("transCboCard1", "1111");
    click("transCmdAdd");
    EXPECT_EQ(row("Card1, Card2, AcctNum", "Transactions WHERE ManualFix"), "1111|2001|12");
}

TEST_F(Transactions, TheAccountsNameStandsInForTheShortOneThatItLacks) {
    database().execute(
        "INSERT INTO Account (AcctNum, Qul2Acct, Name) VALUES ('20', '0020', 'Fire and Rescue')");
    database().execute("INSERT INTO Card (CardNumber, CardType, AcctNum) VALUES ('1200', 'S', '20')");
    // The account has a Name but no ShortName. The long name appears as a placeholder, so it is
    // seen but not saved, and AcctName stays empty.
    const auto standsIn = [this] { return control<QLineEdit>("transTxtAcctName")->placeholderText(); };
    run(Command::mnuEditTrans);
    choose(1);
    pick("transCboCard1", "1200");
    EXPECT_EQ(standsIn(), "Fire and Rescue");
    click("transCmdAdd");
    // A row without an account must clear the placeholder, or the name of the row before would
    // seem to belong to it.
    choose(2);
    EXPECT_EQ(standsIn(), "");
    choose(1);
    EXPECT_EQ(standsIn(), "Fire and Rescue");
    EXPECT_EQ(row("AcctNum, AcctName", "Transactions WHERE ManualFix"), "20|");
}

TEST_F(Transactions, RecordsThatCannotBeReadAreNotPassedOffAsNone) {
    // The console is closed while the table is renamed and then opened anew, so it meets the loss
    // when it first reads.
    main.reset();
    database().execute("ALTER TABLE Transactions RENAME TO Lost");
    openConsole();
    QApplication::processEvents();
    EXPECT_EQ(messages, QStringList()) << "not before he looks at them";
    run(Command::mnuViewTrans);
    ASSERT_EQ(messages.size(), 1);
    EXPECT_TRUE(messages[0].contains("The database has no table Transactions.")) << qPrintable(messages[0]);
}

TEST_F(Transactions, SavingLeavesAloneWhatTheOperatorDidNotTouch) {
    const QString fields =
                      "SiteID, Date, Time, Card1, Card2, Qty, PPG, TransTotal, DrvrName, VehcName, AcctNum,"
                      " AcctName, MiscKB",
                  odd = "Transactions WHERE TransNum = '0001'";
    // These names match no card or account record, so a fresh lookup during the save would show up
    // as a difference.
    database().execute("UPDATE Transactions SET DrvrName = 'ANN', VehcName = 'VAN', AcctName = 'PARKS'");
    database().execute("UPDATE Account SET ShortName = NULL");
    const QString before = row(fields, odd);
    run(Command::mnuEditTrans);
    choose(2);
    // Opening and closing a list without choosing must not replace a number that the list does not
    // contain, such as lost.
    for (const char *name : {"transCboId", "transCboCard1", "transCboCard2"}) {
        control<QComboBox>(name)->showPopup();
        control<QComboBox>(name)->hidePopup();
    }
    EXPECT_EQ(shown("transCboCard2"), "lost");
    // The keys pass through 1002 and 2001, which do exist, before the final 9 fits nothing. The
    // stored numbers must come back, along with the names and account.
    pick("transCboCard1", "10029");  // no card has these numbers
    pick("transCboCard2", "20019");
    // Leaving price and quantity unchanged must not work out the total again: 20.5 times 3.859
    // rounds to 79.11, but 79.1 is stored.
    for (const char *name : {"dtpDate", "dtpTime", "transTxtPPG", "transTxtQty"}) leave(name);
    enter("transTxtMiscKB", "X");
    click("transCmdAdd");
    EXPECT_EQ(row(fields, odd), before + "X");

    // A real choice does count: a card of type S closes the second list, empties Card2 and brings
    // in its account.
    pick("transCboCard1", "1002");
    EXPECT_FALSE(enabled("transCboCard2"));
    click("transCmdAdd");
    EXPECT_EQ(row("Card1, Card2 IS NULL, AcctNum", odd), "1002|1|12");
}

TEST_F(Transactions, TellsTheCalculationOfFuelEconomyWhatHasChanged) {
    const QString edited = "Transactions WHERE TransNum = '0003'",
                  next = "Transactions WHERE TransNum = '0004'";
    // A NULL reason marks a row for the next calculation. It is read as due, to set it apart from
    // a stored 0.
    const QString reason = "ifnull(ODReason, 'due')";
    database().execute("UPDATE Products SET AffectsMPG = FALSE WHERE ProdId = '04'");
    // Gives 0004 the same card as 0003, which makes it the next fuelling of that card and so
    // dependent on the edited one.
    database().execute("UPDATE Transactions SET Card1 = '1002' WHERE TransNum = '0004'");
    run(Command::mnuEditTrans);
    choose(0);
    // A remark leaves both rows alone. Product 04 does not affect the economy, so its own row gets
    // -1 while the next falls due. Going back to product 01 makes both due.
    const std::tuple<const char *, const char *, const char *> edits[] = {{"transTxtMiscKB", "X", "0 0"},
                                                                          {"transTxtProdId", "4", "-1 due"},
                                                                          {"transTxtProdId", "1", "due due"}};
    for (const auto &[field, typed, expected] : edits) {
        enter(field, typed);
        click("transCmdAdd");
        EXPECT_EQ(row(reason, edited) + ' ' + row(reason, next), expected) << typed;
    }

    choose(listed().split(' ').indexOf("0007"));  // whose odometer is doubted
    // A new quantity does not settle the doubt about the odometer, so 1 and 2 stay. A new odometer
    // clears the doubt and makes the row due.
    for (const auto &[field, typed, expected] :
         {std::tuple("transTxtQty", "11", "1|2"), {"transTxtOdom", "510", "0|due"}}) {
        enter(field, typed);
        click("transCmdAdd");
        EXPECT_EQ(row("BadOd, " + reason, "Transactions WHERE TransNum = '0007'"), expected);
    }
}

TEST_F(Transactions, CancelLeadsToWhereTheModeGoesOn) {
    for (const auto &[mode, field] :
         {std::pair{Command::mnuEditOdom, "transTxtOdom"}, {Command::mnuEditTrans, "transCboId"}}) {
        run(mode);
        enter("transTxtOdom", "5");
        click("transCmdCancel");
        EXPECT_EQ(editor->focusWidget(), control(field)) << field;
        // Giving the command again leaves the mode, so that the next one starts from browsing.
        run(mode);
    }
}

TEST_F(Transactions, ADeletedFuellingMakesTheVehiclesNeighboursDue) {
    database().execute("DELETE FROM Transactions");
    // The vehicle is 2001, which may stand in either card column. Row 2 has no odometer and row 4
    // belongs to 2002, so neither counts as a neighbour. Rows 6 and 7 share a date.
    database().execute(
        "INSERT INTO Transactions (SiteID, TransNum, Date, Card1, Card2, Odometer, ODReason)"
        " SELECT '001', column1, '2026-03-0' || column2, column3, column4, column5, 0 FROM (VALUES"
        " (1, 1, '1001', '2001', '200'), (2, 2, '1001', '2001', ''), (3, 3, '2001', '1001', '200'),"
        " (4, 4, '1001', '2002', '70'), (5, 5, '2001', NULL, '300'), (6, 6, '1001', '2001', '400'),"
        " (7, 6, '1001', '2001', '400'))");
    run(Command::mnuEditTrans);
    // Deleting 3 empties the reason of 1 and 5, the nearest on either side that have an odometer,
    // and passes over 2 and 4. Deleting 7 then does the same to 6, though both have the same date.
    for (const auto &[number, expected] :
         {std::pair{"3", "1||2|0|4|0|5||6|0|7|0"}, {"7", "1||2|0|4|0|5||6|"}}) {
        choose(listed().split(' ').indexOf(number));
        click("transCmdDelete");
        EXPECT_EQ(row("TransNum, ODReason", "Transactions ORDER BY Date"), expected);
    }
}

TEST_F(Transactions, ABadOdometerIsCorrectedWhenItsModeIsLeft) {
    run(Command::mnuEditOdom);
    enter("transTxtOdom", "50-123");
    // Leaving the mode stores the correction without a click on save. The dash is dropped, and
    // OdomMod is set rather than ManualFix.
    run(Command::mnuEditOdom);
    EXPECT_EQ(
        row("Odometer, BadOd, OdomMod, ODReason IS NULL, ManualFix", "Transactions WHERE TransNum = '0007'"),
        "50123|0|1|1|0");
    // No doubted odometer is left, so the mode is no longer offered. Emptying the row's reason
    // must not remove reason 2 from its own table.
    EXPECT_FALSE(offered(Command::mnuEditOdom));
    EXPECT_EQ(value("SELECT count(*) FROM ODReason WHERE ODReason = 2"), 1);
}

TEST_F(Transactions, AnIncompleteOneIsMendedAndDeletedInItsOwnTable) {
    run(Command::mnuEditImCompleted);
    pick("transCboCard1", "1001");
    enter("transTxtProdId", "4");
    leave("transTxtQty");
    click("transCmdAdd");
    EXPECT_EQ(messages, QStringList()) << "what is missing may stay so";
    choose(1);
    click("transCmdDelete");
    // Of the two rows the mended one is left: the card brought account 12, product 4 became 04,
    // and the date may still be missing.
    EXPECT_EQ(row("Card1, AcctNum, ProdId, Date IS NULL, ManualFix", "TransIncomplete"), "1001|12|04|1|1");
    // With the last row gone no field may stay open, and Transactions must still hold its four
    // rows.
    click("transCmdDelete");
    EXPECT_EQ(usable(), "");
    EXPECT_FALSE(enabled("transCmdExportData"));
    EXPECT_EQ(value("SELECT count(*) FROM Transactions"), 4);
}

TEST_F(Transactions, NothingReadsOrMovesThemBehindAnUnsavedCorrection) {
    run(Command::mnuEditImCompleted);
    enter("transTxtQty", "12");
    // Each command has to ask about the unsaved quantity first. Cancel must then stop it before it
    // touches a table, and the entry must stay on show.
    answer = QMessageBox::Cancel;
    using enum Command;
    const auto commands = {mnuUtilImpImcomplete, mnuFileExport, mnuFileArchive, mnuFileBackup, mnuRptCalMPG};
    for (const Command command : commands) run(command);
    EXPECT_EQ(messages.filter("Would you like to save it").size(), commands.size());
    EXPECT_EQ(row("Reason", "TransIncomplete"), "Unknown card|No date");
    EXPECT_EQ(shown("transTxtQty"), "12");
}

TEST_F(Transactions, PromptAnswersGoToTheirOwnRow) {
    SystemSettingsFlags.AnyMulti = true;
    run(Command::mnuEditImCompleted);
    choose(1);
    QStringList labels;
    QTimer atWork;
    // The dialog is modal, so the click that opens it does not return until it closes. The timer
    // fires inside the dialog's own event loop, and is therefore started beforehand.
    QObject::connect(&atWork, &QTimer::timeout, [&] {
        QWidget *dialog = QApplication::activeModalWidget();
        if (!dialog) return;
        const auto box = [&](const char *name) { return dialog->findChild<QWidget *>(name); };
        for (const char *name : {"txtUserEntry0", "txtUserEntry1", "txtUserEntry2"})
            labels << labelOf(box(name))->text();
        EXPECT_FALSE(box("txtUserEntry2")->isEnabled());
        // The entry is tidied when stored: the # is dropped and the letter joined with a dash, so
        // A:200 becomes A-250.
        enter(box("txtUserEntry0"), "25#0");
        enter(box("txtDriverMsg"), "Bye");
        QTest::keyClick(box("txtDriverMsg"), Qt::Key_Return);
    });
    atWork.start(10);
    control("transCmdUserPrompts")->setFocus();
    click("transCmdUserPrompts");
    const QWidget *prompts = control("transCmdUserPrompts");
    EXPECT_EQ(prompts->window()->focusWidget(), prompts);  // and not Export, for a second Enter
    EXPECT_EQ(labels, QStringList({"ENTER ODOMETER:", "Unknown Id:", "User Entry3 Empty:"}));
    EXPECT_EQ(messages, QStringList("The Prompt Id ? cannot be found in prompts table"));
    // The first row keeps A-100 and its two empty fields. Site and number are the same in both
    // rows, so a save by those would have changed it as well.
    EXPECT_EQ(row("UserEntry1, UserEntry2, DrvrMsg", "TransIncomplete"), "A-100|||A-250|?-7|Bye");
}

TEST_F(Transactions, TheExportsShortcutWorksFromEveryField) {
    run(Command::mnuEditImCompleted);
    QAction *command = main->findChild<QAction *>("mnuFileExport");
    // Takes away what the command really does, so that the keys are counted and nothing is
    // exported.
    command->disconnect();
    int pressed = 0;
    QObject::connect(command, &QAction::triggered, [&] { ++pressed; });
    // A field can claim Ctrl+E as an editing key before the shortcut sees it, so several kinds of
    // field are tried.
    for (const char *name : {"transTxtQty", "dtpDate", "transTxtReason", "transCboCard1"})
        QTest::keyClick(control(name), Qt::Key_E, Qt::ControlModifier);
    QApplication::processEvents();
    EXPECT_EQ(pressed, 4);
}

TEST_F(Transactions, ExportsWhatIsListed) {
    struct : SiteCommands {
        bool isServerLoaded() const override { return false; }
        bool isServerBusy() const override { return false; }
        void leaveServer() override {}
        void RequestToGetTransFromTab(const QString &) override {}
        void exportTransactions(const QString &condition, bool incomplete) override {
            // Keeps the condition as the end of a query, so that the test can run it and compare
            // the rows it selects rather than its wording.
            from = (incomplete ? "TransIncomplete WHERE " : "Transactions WHERE ") + condition;
        }
        QString from;
    } exporter;
    // The exporter is declared before the tab and so outlives it.
    TransactionsTab tab(
        {*gWorkspace, database(), editor->news(), exporter, main->equipment(), main->configuration()});
    using enum TransactionMode;
    // The condition has to follow the mode: browsing leaves out the network's card 4111, and
    // Incomplete reads the other table.
    for (const auto &[mode, cards] : {std::pair(Browsing, "1001|1002|gone"),
                                      {BadOdometers, "1001"},
                                      {Incomplete, "9998|9999"},
                                      {Network, "4111"}}) {
        tab.enterMode(mode);
        tab.findChild<QPushButton *>("transCmdExportData")->click();
        EXPECT_EQ(row("Card1", exporter.from + " ORDER BY Card1"), cards);
    }
}
