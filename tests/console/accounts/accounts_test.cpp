/*
 * Tests how accounts are checked, added, renumbered, deleted and linked to transactions. Most
 * tests work the record editor through its controls by name and then read the result back with
 * SQL, from the main database and in some cases from its archive as well. The member answer
 * decides what message boxes are told, and messages collects what they said, so its size shows
 * whether a question was asked at all. Triggers that raise an error stand in for a database that
 * refuses a change halfway.
 */
#include "console/accounts/accountrecords.h"
#include "fleetfixture.h"
#include "tests/console/archived.h"

#include <QTemporaryDir>

namespace {
class AccountsTest : public FleetTest {
protected:
    AccountsTest() : FleetTest(RecordEditor::Accounts) {}
};
}  // namespace

TEST_F(AccountsTest, KnowsWhatKeepsAnAccountFromBeingSaved) {
    database().execute(
        "INSERT INTO Account (AcctNum, Qul2Acct, Deleted) VALUES ('B', '0012', 0), ('Gone', '0013', 1)");
    // Each case holds the entry as typed, the account as stored before, and the start of the
    // expected message, where null means that no fault may be found. An empty stored account
    // stands for a new one. So "a1" clashes with A1 for a new account but not when A1 itself is
    // being edited, and 0251 is refused unless the account had that number already.
    const struct {
        AccountEntry entry, stored;
        const char *said;
    } cases[] = {
        {{"", "n", "0001"}, {}, "Account number is a required"},
        {{"a1", "n", "0001"}, {}, "The Account # is already in use"},
        {{"a1", "n", "0001"}, {"A1", "n"}, nullptr},
        {{"Gone", "n", "0001"}, {"A1", "n"}, "An account with this ID has been previously deleted"},
        {{"C", "", "0001"}, {}, "Account name is a required"},
        {{"C", "n", ""}, {}, "You must enter a Sys Acct #"},
        {{"C", "n", "0000"}, {}, "The Sys Acct# 0000 is reserved"},
        {{"C", "n", "0251"}, {}, "R410 Site Controllers do not support"},
        {{"C", "n", "0251"}, {"C", "n", "0251"}, nullptr},
        {{"C", "n", "0012"}, {}, "The Sys Acct # is already in use"},
        {{"C", "n", "0250"}, {}, nullptr},
    };
    for (const auto &[entry, stored, said] : cases) {
        const auto fault = faultOfAccount(database(), entry, stored, true);
        EXPECT_TRUE(said ? fault && fault->message.startsWith(said) : !fault)
            << (said ? said : qPrintable(entry.systemNumber));
    }
    // With false as the last argument a missing system number is no fault, although the same gap
    // is refused in the table above.
    EXPECT_FALSE(faultOfAccount(database(), {"C", "n"}, {}, false));
}

TEST_F(AccountsTest, AddsAnAccountWithTheCardDefaults) {
    SystemSettingsFlags.UseAcctsOnSys = true;
    editor->ToggleControls();
    // What to do in the dialogue is laid down before the command that opens it.
    inDialog([](QWidget &defaults) {
        enter(defaults.findChild<QWidget *>("cardTxtDAlloc"), "50");
        pick(defaults.findChild<QComboBox *>("cardCboProdRestCode"), "Diesel Only");
        defaults.findChild<QPushButton *>("cmdOK")->click();
    });
    // The command works as a switch: after its first run accounts can't be added and the cards tab
    // is off, so it must run again before the Add button can be used.
    run(Command::mnuEditNCD);
    EXPECT_FALSE(enabled("AcctCmdAdd") || control<QTabWidget>("Main")->isTabEnabled(RecordEditor::Cards));
    run(Command::mnuEditNCD);

    // The same button begins a new account at the first press and saves it at the second.
    press("AcctCmdAdd");
    // The spaces have to be trimmed, as the queries below look for exactly 'B2'. In the same way
    // the system number 7 is stored as 0007.
    enter("AcctTxtNumber", " B2 ");
    enter("AcctTxtName", "Fire");
    enter("AcctTxt_Qul2AcctNum", "7");
    press("AcctCmdAdd");
    EXPECT_EQ(messages, QStringList());
    EXPECT_EQ(editor->source(RecordEditor::Accounts).position(), 1);
    EXPECT_FALSE(enabled("AcctTxt_Qul2AcctNum"));
    EXPECT_EQ(value("SELECT Qul2Acct || OpenDate FROM Account WHERE AcctNum = 'B2'"),
              "0007" + QDate::currentDate().toString(Qt::ISODate));
    // The expected text is 50 for the daily allocation, 03 for "Diesel Only", and 1 each for
    // Update and New.
    EXPECT_EQ(value("SELECT DailyAlloc || ProdRestrictCode || \"Update\" || New FROM AccountCard WHERE "
                    "AcctNum = 'B2'"),
              "500311");
}

TEST_F(AccountsTest, TakesNoTransactionsOfAnotherAccountAlongUnasked) {
    const char *deleted =
        "INSERT INTO Transactions (SiteID, TransNum, Date, AcctNum, BasicAcctNum)"
        " VALUES ('001', '1', '2025-01-01', 'Old', NULL), ('001', '2', '2025-01-01', NULL, 'old')";
    // One row names the account in AcctNum and the other, in lower case, in BasicAcctNum. Both
    // count, which makes the 2 in the message, though they are in the archive and not in the main
    // database.
    newArchive(database()).execute(deleted);

    pick("cardCboAcctNumber", "A1,");
    enter("AcctTxtNumber", "OLD");
    press("AcctCmdAdd");
    EXPECT_TRUE(messages.last().startsWith("Transactions are stored under the ID OLD already: 2,"));
    press("AcctCmdCancel");
    EXPECT_EQ(value("SELECT count(*) FROM Account WHERE AcctNum = 'A1'"), 1);

    // A new account may take the ID after a question: No leaves it unsaved and the entry open, so
    // that the next press asks again and Yes saves it.
    press("AcctCmdAdd");
    enter("AcctTxtNumber", "Old");
    enter("AcctTxtName", "Pool");
    answer = QMessageBox::No;
    press("AcctCmdAdd");
    EXPECT_TRUE(messages.last().endsWith("Is it the same account as before?"));
    EXPECT_EQ(value("SELECT count(*) FROM Account WHERE AcctNum = 'Old'"), 0);
    answer = QMessageBox::Yes;
    press("AcctCmdAdd");
    EXPECT_EQ(value("SELECT count(*) FROM Account WHERE AcctNum = 'Old'"), 1);
}

TEST_F(AccountsTest, TakesOverWhatSitesHaveBilledToItsSystemNumberIfToldTo) {
    SystemSettingsFlags.UseAcctsOnSys = true;
    Database db = database(), archive = newArchive(db);
    for (Database *file : {&db, &archive})
        file->execute(
            "INSERT INTO Transactions (SiteID, TransNum, Date, AcctNum) VALUES"
            " ('001', '1', '2026-01-01', '?0050'), ('001', '2', '2026-01-01', '?0051')");
    db.execute("INSERT INTO TransIncomplete (AcctNum) VALUES ('?0052')");  // follows the number by itself
    // Each round adds one account. B51 is told No and changes nothing, B50 is told Yes and turns
    // ?0050 into B50 in both files, and B52 finds no transaction waiting for it in either file.
    for (const auto &[told, number, billed] : {std::tuple(QMessageBox::No, "51", "?0050,?0051"),
                                               {QMessageBox::Yes, "50", "B50,?0051"},
                                               {QMessageBox::No, "52", "B50,?0051"}}) {
        answer = told;
        press("AcctCmdAdd");
        enter("AcctTxtNumber", QString("B") + number);
        enter("AcctTxtName", "Pool");
        enter("AcctTxt_Qul2AcctNum", number);
        press("AcctCmdAdd");
        for (const Database &file : {db, archive})
            EXPECT_EQ(file.value("SELECT group_concat(AcctNum) FROM Transactions"), billed);
    }
    // Only B51 and B50 led to a question, as nothing in Transactions was billed to 0052.
    EXPECT_EQ(messages.size(), 2);
    EXPECT_EQ(value("SELECT count(*) FROM Account NATURAL JOIN AccountCard WHERE Qul2Acct > '0049'"), 3);

    db.execute("INSERT INTO Card (CardNumber, AcctNum) VALUES ('51', 'B51')");
    choose(2);  // B51
    // Saving an existing account asks again as long as transactions wait for its number. No leaves
    // ?0051, Yes turns it into B51, and the third save has nothing left to ask about.
    for (const auto &[told, name, billed] : {std::tuple(QMessageBox::No, "Pool 1", "B50,?0051"),
                                             {QMessageBox::Yes, "Pool 2", "B50,B51"},
                                             {QMessageBox::Yes, "Pool 3", "B50,B51"}}) {
        answer = told;
        enter("AcctTxtName", name);
        press("AcctCmdAdd");
        for (const Database &file : {db, archive})
            EXPECT_EQ(file.value("SELECT group_concat(AcctNum) FROM Transactions"), billed);
    }
    // Taking over transactions must not mark the account's cards as modified.
    EXPECT_FALSE(value("SELECT Modified FROM Card WHERE CardNumber = '51'").toBool());

    // Transactions wait for the number once more, but the archive that the stored date speaks of
    // is now gone. The save must go through without a question, so the count stays at 4: two from
    // adding and two from "Pool 1" and "Pool 2".
    db.execute("UPDATE Transactions SET AcctNum = '?0051'");
    setLastArchiveDate(db, {2026, 1, 1});
    QFile::remove(archive.path());
    enter("AcctTxtName", "Pool 4");
    press("AcctCmdAdd");
    EXPECT_EQ(value("SELECT Name FROM Account WHERE AcctNum = 'B51'"), "Pool 4") << "the archive is missing";
    EXPECT_EQ(messages.size(), 4);
}

TEST_F(AccountsTest, RenumbersAnAccountWhollyOrNotAtAll) {
    Database db = database();
    db.execute("INSERT INTO CardDeleted (CardNumber, AcctNum) VALUES ('1', 'A1')");
    db.execute(
        "INSERT INTO Transactions (SiteID, TransNum, Date, AcctNum) VALUES ('001', '1', '2026-01-01', 'A1')");
    db.execute("CREATE TRIGGER refusal BEFORE UPDATE ON Account BEGIN SELECT RAISE(ABORT, 'refused'); END");
    Database archive = newArchive(db);
    archive.execute(
        "INSERT INTO Transactions (SiteID, TransNum, Date, AcctNum, BasicAcctNum)"
        " VALUES ('001', '1', '2025-01-01', 'A1', NULL), ('001', '2', '2025-01-01', NULL, 'A1')");
    // Counts the rows of an account in both files. For A1 that is 2 in the archive, then 1
    // account, 1 set of card defaults, 3 cards, 1 deleted card and 1 transaction, 9 in all. Any
    // table left behind or changed too early alters the sum.
    const auto rowsOf = [&](const char *account) {
        int rows =
            archive
                .value("SELECT count(*) FROM Transactions WHERE ifnull(AcctNum, BasicAcctNum) = ?", account)
                .toInt();
        for (const QString table : {"Account", "AccountCard", "Card", "CardDeleted", "Transactions"})
            rows += db.value("SELECT count(*) FROM " + table + " WHERE AcctNum = ?", account).toInt();
        return rows;
    };
    pick("cardCboAcctNumber", "A1,");
    enter("AcctTxtNumber", "Z9");
    press("AcctCmdAdd");
    EXPECT_EQ(messages.size(), 1);
    EXPECT_EQ(rowsOf("A1"), 9);
    // The typed number stays after the failure, so the later presses try the same renumbering
    // again.
    EXPECT_EQ(shown("AcctTxtNumber"), "Z9");

    db.execute("DROP TRIGGER refusal");
    // Now the refusal comes at the cards instead of the account, and what was changed in other
    // tables and in the archive has to be undone as well.
    db.execute("CREATE TRIGGER refusal BEFORE UPDATE ON Card BEGIN SELECT RAISE(ABORT, 'refused'); END");
    press("AcctCmdAdd");
    EXPECT_EQ(messages.last(), "Can't update associated card with this modified account.");
    EXPECT_EQ(rowsOf("A1"), 9);

    db.execute("DROP TRIGGER refusal");
    const QTemporaryDir halfway;  // where only the archive's part is done
    const QString behind = halfway.filePath("HFW.mdb");
    // Copied before the renumbering, so this database still says A1. Together with the archive
    // copied afterwards, which says Z9, it gives the state of a renumbering that stopped between
    // the two files.
    compactDatabase(db.path(), behind);
    press("AcctCmdAdd");
    EXPECT_EQ(rowsOf("Z9"), 9);
    compactDatabase(archive.path(), archivePath(behind));
    const auto mayBecomeZ9 = [&](const char *account) {
        return !faultOfAccount(Workspace().open(behind), {"Z9", "Parks"}, {account, "Parks"}, false);
    };
    // The archive already holds transactions of Z9, which would normally stand in the way of
    // taking that ID. A1 must still be able to finish its own renumbering, while an unrelated
    // account such as C1 must not slip in.
    EXPECT_TRUE(mayBecomeZ9("A1") && !mayBecomeZ9("C1"));
    EXPECT_EQ(shown("AcctTxtName"), "Parks");
    EXPECT_TRUE(value("SELECT OpenDate FROM Account WHERE AcctNum = 'Z9'").isNull()) << "nobody touched it";
    EXPECT_TRUE(value("SELECT Modified FROM AccountCard WHERE AcctNum = 'Z9'").toBool());
    EXPECT_EQ(shown("cardCboAcctNumber"), "Z9");
    EXPECT_EQ(editor->source(RecordEditor::Cards).count(), 3);
}

TEST_F(AccountsTest, DeletesAnAccountWithItsCardsButNotItsTransactions) {
    Database db = database();
    db.execute(
        "INSERT INTO Transactions (SiteID, TransNum, Date, AcctNum) VALUES ('001', '1', '2026-01-01', 'A1')");
    pick("cardCboAcctNumber", "A1,");
    answer = QMessageBox::No;
    press("AcctCmdDelete");
    // Messages are taken off the list as they are checked, so each check sees one that its own
    // step produced.
    EXPECT_TRUE(messages.takeLast().startsWith("All cards assigned to this account"));

    answer = QMessageBox::Yes;
    db.execute("CREATE TRIGGER refusal BEFORE DELETE ON Account BEGIN SELECT RAISE(ABORT, 'refused'); END");
    press("AcctCmdDelete");
    EXPECT_TRUE(messages.takeLast().endsWith("Account Deletion Terminated!"));
    // All 4 cards are still there, so a refused deletion of the account leaves its cards in place
    // too.
    EXPECT_EQ(value("SELECT count(*) FROM Card"), 4);

    db.execute("DROP TRIGGER refusal");
    press("AcctCmdDelete");
    EXPECT_EQ(value("SELECT group_concat(CardNumber) FROM Card"), "900000001");
    // The comma belongs to the ID: this is the single account "M,1", not two joined values.
    EXPECT_EQ(value("SELECT group_concat(AcctNum) FROM AccountCard"), "M,1");
    EXPECT_EQ(value("SELECT AcctNum FROM Transactions"), "A1");
    EXPECT_EQ(shown("cardCboAcctNumber"), "All Accounts");
    EXPECT_EQ(shown("cardTxtName"), "Spare");

    messages.clear();
    answer = QMessageBox::No;
    SystemSettingsFlags.ConfirmRecordDeletion = true;
    // This account has no cards, so the warning about cards is left out and the general
    // confirmation appears, which depends on the setting. With the setting off, the next press
    // deletes without asking.
    press("AcctCmdDelete");
    EXPECT_EQ(messages, QStringList("Delete the current record!")) << "it has no cards";
    EXPECT_EQ(shown("AcctTxtName"), "Roads");
    SystemSettingsFlags.ConfirmRecordDeletion = false;
    press("AcctCmdDelete");
    // That was the last account, so there is nothing left to edit or delete.
    EXPECT_FALSE(enabled("AcctTxtName") || enabled("AcctCmdDelete"));
}

TEST_F(AccountsTest, KeepsTheLatestDayOfUse) {
    EXPECT_TRUE(transUpdateLastUseDate(database(), "A1", {2026, 3, 2}));
    // The same day again is no change, and neither is an earlier one. Only a later day is stored
    // and reported as true.
    EXPECT_FALSE(transUpdateLastUseDate(database(), "A1", {2026, 3, 2}));
    EXPECT_FALSE(transUpdateLastUseDate(database(), "A1", {2025, 12, 31}));
    EXPECT_EQ(value("SELECT LastDate FROM Account WHERE AcctNum = 'A1'"), QDate(2026, 3, 2));
}

TEST_F(AccountsTest, StoresThePromptsOfTheAccountThatIsShown) {
    SystemSettingsFlags.AnyMulti = true;
    database().execute("UPDATE AccountCard SET Verify2LetterCode = '?', Verify2Data = 'kept'");
    choose(1);
    // The prompts dialogue opens from within the values dialogue, so its steps are laid down
    // inside the outer ones, before the button that opens it is clicked.
    inDialog([&](QWidget &values) {
        enter(values.findChild<QWidget *>("cardTxtMAlloc"), "900");
        inDialog([&](QWidget &prompts) {
            pick(prompts.findChild<QComboBox *>("cboCode1"), "B,");
            // A prompt code without its data is refused and the dialogue stays open, so the data
            // can be filled in and OK clicked again.
            prompts.findChild<QPushButton *>("cmdOK")->click();
            EXPECT_EQ(messages, QStringList("Verified prompt is required for Entry 1."));
            enter(prompts.findChild<QWidget *>("txtData1"), "4711");
            prompts.findChild<QPushButton *>("cmdOK")->click();
        });
        values.findChild<QPushButton *>("CmdVerPmpts")->click();
        values.findChild<QPushButton *>("cmdOK")->click();
    });
    press("AcctCmdAdvanced");
    // The result reads as account "M,1", code B, data 4711, second code ? and monthly allocation
    // 900. A second account in the list would mean that one which was not shown had been modified.
    EXPECT_EQ(value("SELECT group_concat(AcctNum || Verify1LetterCode || Verify1Data || Verify2LetterCode || "
                    "MonthAlloc) FROM AccountCard WHERE Modified"),
              "M,1B4711?900");
}

TEST_F(AccountsTest, LeavingRepriceWithoutARunReadsNothingAgain) {
    waitFor(400);  // the window was just activated, and reads what came in
    int readings = 0;
    QObject::connect(&editor->source(RecordEditor::Transactions), &DataSource::rowsChanged, editor,
                     [&] { ++readings; });
    // The dialogue is left without starting a run, so the count, which began after the window had
    // settled, must stay at zero.
    inDialog([](QWidget &) {});
    press("AcctCmdPrice");
    EXPECT_EQ(readings, 0);
}
