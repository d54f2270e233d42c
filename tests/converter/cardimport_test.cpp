/*
 * Brings cards and accounts into a fleet database in three ways: from text files whose header
 * letters name the fields, from R410 bank files of fixed-width digits, and through migrations that
 * read a whole folder. Small helpers build these files byte by byte, the import runs as a job, and
 * queries on Card, Account and Site show the result. In bank files a card or account has no number
 * of its own: it follows from the bank and the place in the file. Tests with a wizard queue their
 * clicks before they make the call that shows it, since that call returns only when the wizard
 * closes.
 */
#include "converter/cards/bankwizard.h"
#include "converter/cards/r410fileio.h"
#include "converter/cards/textimport.h"
#include "converter/migration/oldhalcyondb.h"
#include "converter/transmute.h"
#include "fleetdatabase.h"
#include "platform/system/component.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QPlainTextEdit>
#include <QTimer>
#include <QTreeWidget>

namespace {
// GoogleTest makes a new fixture for each test, so no test sees the database of another. Within a
// test all imports share the database and the progress.
struct CardImports : testing::Test {
    // With this option off, the imports pass over accounts, as one of the tests below shows.
    CardImports() { sql("UPDATE SystemSettings SET UseAcctsOnSys = TRUE"); }
    void sql(const QString &statement) { db.open().execute(statement); }
    // The lines are written with "\n" in the tests and get the line ends of the file here.
    ImportResult importText(QByteArray lines) {
        return ImportCardsAndAccounts(db.job(db.write("bc012", lines.replace("\n", "\r\n"))), progress);
    }
    // The cards that the database starts with have no name, and an import gives one to each card
    // that it adds or updates. That makes the name the mark of an imported card, and "" means that
    // nothing came in.
    QString newCards(const QString &fields) const {
        return db.row("SELECT " + fields + " FROM Card WHERE Name NOT NULL ORDER BY CardNumber");
    }

    const FleetDatabase db;
    // A cancel that is requested once stays in force for the later imports of the same test.
    Progress progress;
};

// One line of a bank holds four cards of 16 digits. Missing ones are filled with zeros, which
// stand for no card; a longer text isn't cut.
QByteArray cardLine(const QByteArray &cards) {
    return cards.leftJustified(64, '0') + "\r\n";
}

// An account is four lines of 64 digits. The codes take up the first 40, then the name follows
// with two digits for each character, the high one first. Digits above 9 go on in ASCII behind
// '9', so 'C' (0x43) becomes "43" and 'O' (0x4F) becomes "4?".
QByteArray accountLines(const QByteArray &codes, const QByteArray &name = {}) {
    QByteArray record = codes.leftJustified(40, '0'), lines;
    // As uchar, since a signed character from 0x80 on would give negative digits.
    for (const uchar character : name)
        record.append(char('0' + character / 16)).append(char('0' + character % 16));
    for (int line = 0; line < 4; ++line) lines += cardLine(record.mid(line * 64, 64));
    return lines;
}

// A fixed record of 74 bytes, padded with zero bytes. The place of a record in the file gives the
// number of its site.
QByteArray station(const QByteArray &phone, const QByteArray &login = {}) {
    return phone.leftJustified(50, '\0') + login.leftJustified(24, '\0');
}

void click(QWidget *window, const char *name) {
    window->findChild<QAbstractButton *>(name)->click();
}
}  // namespace

TEST_F(CardImports, ReadTheLettersOfATextFile) {
    // These defaults have to turn up in card 7001, a vehicle, and not in 7002, which is a driver's
    // card of type D.
    sql("UPDATE CardDefaults SET EstMPG = 17, Reasonability = '02' WHERE CardType = 'V'");
    // A sixth flag of 1 makes a record an account. "13012030" is month 13 of 2030 and becomes
    // 2031-01-01. The second header changes the fields from there on, and the field under its
    // unknown letter "?" is skipped. Card 1001 exists already, so it is only logged. The last byte
    // is the end mark of DOS text files.
    const ImportResult result = importText(
        "SITE/abcdghlntuw/\n"
        "7001/10110011/0042/13012030/000150/0000/3/A LONG VEHICLE/05/06/7/\n"
        "0042/10000100/0000/12312040/000000/0075/4/CITY/00//O 12/0105/\n"
        " // \n"
        "ab?c/\n"
        "7002/01001010//0100/\n"
        "1001/00000000//0/\n\x1A");
    ASSERT_EQ(result.errNumber, 0) << result.errText.toStdString();
    EXPECT_EQ(
        newCards("CardNumber, CardType, StatCode, MiscEntry, OdomEntry, SecondLanguage, AcctNum, Name,"
                 " ShortName, ExpDate, MonthAlloc, DailyAlloc, ProdRestrictCode, CKLowerOdom, CKUpperOdom,"
                 " CKMethod, EstMPG, ReasonCode"),
        "7001|V|04|1|1|0|0042|A LONG VEHICLE|A LONG VE|2031-01-01|150||03|05|06|7|17|02\n"
        "7002|D|02|0|0|1|100200|7002|||0|0|00|01|01|0|0|00");
    EXPECT_EQ(
        db.row("SELECT Name, Qul2Acct, NumberOfCards, StatCode, DailyAlloc, ProdRestrictCode,"
               " Verify1LetterCode, Verify1Data, Discount FROM Account JOIN AccountCard USING (AcctNum)"),
        "CITY|0042|1|01|75|04|O| 12|010");
    EXPECT_TRUE(db.log().contains("bc012, record: 1001/00000000//0/"));
}

TEST_F(CardImports, LeaveAnAccountTheNamesThatItHas) {
    sql("UPDATE Account SET Name = 'City of Riverton', ShortName = 'CITY WORKS' WHERE AcctNum = '100200'");
    sql("INSERT INTO Account (AcctNum, Qul2Acct, Name) VALUES ('100400', '0300', 'School District')");
    importText(
        "abcn/\n"
        "7001/00000000/0042//\n"
        "0100/00000100/0000/CITY WORK/\n"
        "0200/00000100/0000/HARBOR/\n"
        "0300/00000100/0000/SCHOOLS/\n"
        "0042/00000100/0000/FARM/\n");
    // Stored names stay and empty ones are filled: 100400 keeps "School District" and gets only
    // the short name. The file finds an account by its Qul2Acct, so 0100 is 100200; 0042 is found
    // nowhere and becomes a new account.
    EXPECT_EQ(db.row("SELECT AcctNum, Name, ShortName FROM Account ORDER BY AcctNum"),
              "0042|FARM|FARM\n100200|City of Riverton|CITY WORKS\n100300|HARBOR|HARBOR\n"
              "100400|School District|SCHOOLS");
}

TEST_F(CardImports, LeaveAnAccountWhatItsBankLacks) {
    sql("UPDATE Account SET Name = 'Public Works', Address1 = '12 Civic Plaza', Address2 = 'Riverton'"
        " WHERE AcctNum = '100200'");
    // Fills the whole name field with zeros, so the text behind it falls into the address.
    const QByteArray noName(36, '\0');
    // The cases build on each other. An empty name leaves the stored one alone. A new first
    // address line clears the second, since the old one would belong to another address.
    const std::pair<QByteArray, const char *> cases[] = {
        {"", "Public Works|12 Civic Plaza|Riverton"},
        {"CITY", "CITY|12 Civic Plaza|Riverton"},
        {noName + "1 MAIN ST", "CITY|1 MAIN ST|"}};
    for (const auto &[inBank, stored] : cases) {
        // The 37th account of bank 1. A bank has 64 accounts, so its number is 1 * 64 + 36 = 100,
        // which is the Qul2Acct of account 100200.
        db.write("Ra1003.dat", accountLines("0").repeated(36) + accountLines("8", inBank));
        EXPECT_EQ(ImportBanks(db.job(), {{"Ra1003.dat", true, 1}}, progress).errNumber, 0);
        EXPECT_EQ(db.row("SELECT Name, Address1, Address2 FROM Account WHERE AcctNum = '100200'"), stored);
    }
}

TEST_F(CardImports, GiveNoStatusToAnAccountWithAnotherSystemNumber) {
    // Account 0060 has the system number 0300. The records below mean system number 60 and must
    // not be taken for it just because the digits of AcctNum are the same.
    sql("INSERT INTO Account (AcctNum, Qul2Acct) VALUES ('0060', '0300')");
    sql("INSERT INTO AccountCard (AcctNum, StatCode) VALUES ('0060', '00')");
    // Place 60 in bank 0 is number 60. The text file below names the same number and also carries
    // another status.
    db.write("Ra0003.dat", accountLines("0").repeated(60) + accountLines("8"));
    EXPECT_EQ(ImportBanks(db.job(), {{"Ra0003.dat", true, 0}}, progress).errNumber, 0);
    EXPECT_EQ(importText("abc/\n0060/10000100/0000/\n").errNumber, 0);
    EXPECT_EQ(db.row("SELECT StatCode FROM AccountCard WHERE AcctNum = '0060'"), "00");
}

TEST_F(CardImports, TakeNothingOfABadTextFileAndShowNoPin) {
    // Each case is a second record behind a good one, whose card must not stay either. 32768 is
    // one more than a signed 16-bit number holds. The 9753 is the PIN, which may turn up neither
    // in the message nor in the log, whatever is wrong with the record.
    const std::pair<QByteArray, int> cases[] = {
        {"7002/00000000/9753/0/12312040", 8501},
        {"7002/9753/0/12312040/", 8501},
        {"7002/00000X00/9753/0/12312040/", 8501},
        {"7002/00000000/9753//12312040/", 13},
        {"7002/00000000/9753/32768/12312040/", 6},
        {"7002/00000000/9753/0//", 13},
        {"7002/00000000/9753975/0/12312040/", ErrorNumber::TextTooLong},
        {"//\n9753", 9}};
    for (const auto &[line, number] : cases) {
        const ImportResult result = importText("abicd/\n7001/00000000/9753/7/12312040/\n" + line + '\n');
        EXPECT_EQ(result.errNumber, number) << line.toStdString();
        EXPECT_FALSE(result.errText.contains("9753") || db.log().contains("9753")) << line.toStdString();
    }
    // The slash in the name "A/B" moves the PIN one field on. From there everything is starred,
    // one star for each character, so the PIN stays hidden although it isn't where the header puts
    // it.
    EXPECT_EQ(importText("abni/\n1001/00000000/A/B/9753/\n").errNumber, 0);
    EXPECT_TRUE(db.log().contains("record: 1001/00000000/A/*/****/"));
    // From here on the shared progress is cancelled, and a text without any mistake brings in
    // nothing.
    progress.requestCancel();
    EXPECT_EQ(importText("ab/\n7001/00000000/\n").errNumber, 8500);
    EXPECT_EQ(newCards("CardNumber"), "");
    EXPECT_EQ(db.row("SELECT count(*) FROM Account"), "2");
}

TEST_F(CardImports, UpdateStoredCardsFromBanksOnlyInAnR410System) {
    db.write("Ra1003.dat", accountLines("0").repeated(36) + accountLines("8012", "CITY "));
    // A blank line takes up the places of four cards. The first line holds 1000 to 1003, the blank
    // one stands for 1004 to 1007, and the 8 after it belongs to card 1008.
    db.write("Rc1003.dat", cardLine("0000000000000000"
                                    "?;12345060975364"
                                    "5000000000000007") +
                               "\r\n" + cardLine("8000000000000007"));
    const std::vector<BankFile> files = {{"Ra1003.dat", true, 1}, {"Rc1003.dat", false, 1}};
    const QString fields =
        "CardNumber, ShortName, CardType, StatCode, AcctNum, Pin, OdomEntry, R4MiscCode,"
        " QtyRestrictCode, ProdRestrictCode, R4AccessTime, R4IssueNum, R4NumPerDay, R4NumInvalPins";
    const QString added = "1008|1008|D|01|?||0|0|00|00|00|0|0|0";
    ImportJob job = db.job();
    // The database isn't an R410 system yet: 1008 is new and is added, while 1001 is already there
    // and is only logged.
    EXPECT_EQ(ImportBanks(job, files, progress).errNumber, 0);
    EXPECT_EQ(newCards(fields), added);
    EXPECT_TRUE(db.log().contains("Rc1003.dat, number: 1001"));
    EXPECT_EQ(db.row("SELECT AcctNum, Name, ShortName, StatCode, QtyRestrictCode FROM Account"
                     " JOIN AccountCard USING (AcctNum)"),
              "100200|CITY|100200|01|01");

    // Now the same files also update 1001 and 1002. Card 1008, added by the first run, comes out
    // the same.
    job.R410SystemVersion = true;
    EXPECT_EQ(ImportBanks(job, files, progress).errNumber, 0);
    EXPECT_EQ(newCards(fields),
              "1001|A RIVERA|V|??|100200|9753|1|3|01|02|03|4|5|6\n"
              "1002|J HOLM|S|00|100200||0|0|00|00|00|0|0|0\n" +
                  added);
}

TEST_F(CardImports, RefuseBanksThatAreCutOrGarbled) {
    const QByteArray cards = cardLine("5"), accounts = accountLines("4");
    // In order: a line that breaks off, a character outside of the digits '0' to '?', two lines
    // without a line end between them, a number of lines that four doesn't divide, and 65 accounts
    // where a bank holds 64.
    const std::pair<QByteArray, bool> cases[] = {{cards + cards.left(40), false},
                                                 {cards + cardLine("5A"), false},
                                                 {cards.trimmed() + cards, false},
                                                 {accounts + cards, true},
                                                 {accounts.repeated(65), true}};
    db.write("good.dat", cards);
    for (const auto &[content, holdsAccounts] : cases) {
        // The good bank comes first, so its card is already read when the bad one fails. It must
        // not stay.
        const ImportResult result = ImportBanks(
            db.job(), {{"good.dat", false, 7}, {db.write("bad.dat", content), holdsAccounts, 0}}, progress);
        EXPECT_NE(result.errNumber, 0);
        EXPECT_TRUE(result.errText.contains("bad.dat")) << result.errText.toStdString();
    }
    EXPECT_EQ(newCards("CardNumber"), "");
}

TEST_F(CardImports, TheBankReaderWalksWhatItHasWritten) {
    clsR410FileIO file;
    file.FileName = db.folder() + "/bank.dat ";
    // The file doesn't exist yet. As each call returns false, the chain goes through all three.
    EXPECT_FALSE(file.OpenCardsFile(false) || file.AddNewLine() || file.CloseFile());
    EXPECT_EQ(file.ErrNumber(), ErrorNumber::FileNotFound);
    EXPECT_THROW(file.DateTime(), Error);

    file.WriteMode(true);
    // Each line is added by opening and closing the file anew. The first has 16 zeros before the
    // 5, which puts the card in place 1; the 9 opens the third line and is in place 8.
    for (const QByteArray &line : {cardLine("00000000000000005"), QByteArray(), cardLine("9")}) {
        ASSERT_TRUE(file.OpenCardsFile(false));
        // Without its line end, which AddNewLine puts there itself.
        file.LineToWrite = line.trimmed();
        EXPECT_TRUE(file.AddNewLine() && file.CloseFile());
    }
    // The file is closed, so it has no length.
    EXPECT_EQ(file.length(), -1);

    file.WriteMode(false);
    ASSERT_TRUE(file.OpenCardsFile(false));
    QStringList walk;
    // Opening has already read the first record, so the loop looks before it moves.
    do {
        const R410CardRecord card = file.CurrentCardRecord();
        walk += QString("%1%2:%3:%4")
                    .arg(card.TypeLetter)
                    .arg(card.CardIndex)
                    .arg(file.CurrentLineNumber())
                    .arg(file.CurPos());
    } while (file.MoveToTheNextDefinedCardInFile());
    EXPECT_EQ(walk.join(' '), "0:1:66 S1:1:66 D8:3:134");
    // A blank line isn't passed over any more and now counts as one that is cut short.
    file.SkipEmptyLines = false;
    EXPECT_FALSE(file.OpenCardsFile(true));
    EXPECT_TRUE(file.ErrText().endsWith("line 2 is cut short."));
}

TEST_F(CardImports, TellOfAccountsThatAnOptionKeepsOut) {
    sql("UPDATE SystemSettings SET UseAcctsOnSys = FALSE");
    const QByteArray account = "abc/\r\n0042/00000100/0000/\r\n";
    const OldHalcyonDB old{OldHalcyonDB::Plus, db.folder(), {db.write("a.dta", account)}};
    EXPECT_TRUE(old.ImportOldDB(db.job(), progress).errText.startsWith("Nothing was migrated"));
    // Two records concern accounts: that of 0042 itself and card 7001, which names it. Card 7002
    // has 0000, which is no account.
    EXPECT_EQ(importText(account + "7001/00000000/0042/\n7002/00000000/0000/\n").errNumber, 0);
    // Three of the four cards of this line name an account, the last one doesn't. The loop below
    // finds the 1 of the migration, the 2 of the text file and the 3 of this bank.
    db.write("Rc5003.dat", cardLine(QByteArray("5000000000000007").repeated(3) + '5'));
    EXPECT_EQ(ImportBanks(db.job(), {{"Rc5003.dat", false, 5}}, progress).errNumber, 0);
    for (const int records : {1, 2, 3})
        EXPECT_TRUE(db.log().contains(QString("the accounts of %1 record(s) were passed over").arg(records)));
}

TEST_F(CardImports, TheBankWizardHoldsOutForASiteWithBanks) {
    QStringList told;
    // Answers each message box with Ok, or it would wait for a user, and keeps the beginning of
    // its text for the check at the end.
    const MessageAnswers answers([&](const ShownMessage &message) {
        told += message.text.left(13);
        return QMessageBox::Ok;
    });
    const auto converter = createComponent<Transmute>();
    converter->HFWDBPath = converter->TxtFilePath = db.folder();
    converter->HFWDBName = "HFW.mdb";
    // No bank files are there yet. The second attempt has them but no network number for the site,
    // and ends in the same way.
    EXPECT_EQ(converter->ImportR410CardsAndAccounts(), 8500);
    for (const char *bank : {"RC0004.DAT", "RC7004.DAT"}) db.write(bank, cardLine("5"));
    db.write("RA0004.DAT", accountLines("4"));
    sql("UPDATE SystemSettings SET R410CrdUsedInQul2 = TRUE");
    EXPECT_EQ(converter->ImportR410CardsAndAccounts(), 8500);
    sql("UPDATE Site SET R410NetworkNumber = '1234', DadidevIs10Digits = FALSE");

    // Has to be queued before the call below, which doesn't return while the wizard is open. The
    // event loop of the wizard then runs it.
    QTimer::singleShot(0, [] {
        QWidget *wizard = QApplication::activeModalWidget();
        // Nothing is selected yet, so the wizard has to stay on its page and say so.
        click(wizard, "cmdNext");
        for (const int row : {0, 1})
            wizard->findChild<QTreeWidget *>()->topLevelItem(row)->setCheckState(0, Qt::Checked);
        for (const char *name : {"cmdNext", "chkBanks", "cmdNext"}) click(wizard, name);
        // The network number 1234, two zeros and the four digits of the card, since
        // DadidevIs10Digits is false.
        EXPECT_EQ(wizard->findChild<QPlainTextEdit *>()->toPlainText(),
                  "Selected for Import: \n\n   Banks:\t 0, 7 and A from Site: 004.\n\tCards formated as: "
                  "123400xxxx\n\n");
        // Goes back and changes the selection, so that it isn't the list shown above that counts.
        for (const char *name : {"cmdBack", "chkBanks", "chkBank7", "cmdNext", "cmdFinish"})
            click(wizard, name);
    });
    EXPECT_EQ(converter->ImportR410CardsAndAccounts(), 0);
    EXPECT_EQ(told.join('|'), "No bank files|Configuration|At least one |No bank files|Select at lea");
    // Only the first card of bank 0 has come in. Bank 7 would have added 1234007000.
    EXPECT_EQ(newCards("CardNumber, R410"), "1234000000|1");
}

TEST_F(CardImports, MigrateAnR410InstallationThroughTheWizard) {
    // Three records for the sites 001 to 003. The undefined one is passed over but keeps its
    // place, so the third is 003 and not 002. "Direct connect" is no phone number and leaves the
    // field empty.
    db.write("station.par",
             station("555-1234", "SESAME") + station("undefined") + station("Direct connect", "PW"));
    db.write("ACCOUNT2.DAT", accountLines("4", "FARM"));
    // The last two digits are the account in hexadecimal: 80 is 128, the first account of bank 2
    // (2 * 64 + 0), which the file above defines. The card is the first of bank 5 and becomes 4321
    // + 005000.
    db.write("CARD5.DAT", cardLine("5000000000000080") + '\x1A');
    const auto converter = createComponent<Transmute>();
    converter->HFWDBPath = db.folder();
    converter->HFWDBName = "HFW.mdb";
    QTimer::singleShot(0, [&] {
        QWidget *wizard = QApplication::activeModalWidget();
        wizard->findChild<QLineEdit *>("txtFolder")->setText(db.folder());
        wizard->findChild<QLineEdit *>("txtNetwork")->setText("4321");
        for (const char *name : {"cmdNext", "cmdFinish"}) click(wizard, name);
    });
    EXPECT_EQ(converter->MigrateFromDOS(), 0) << converter->ErrorText.toStdString();
    EXPECT_EQ(db.row("SELECT SiteId, System, R410NetworkNumber, SitePhone, LogInName FROM Site"
                     " JOIN SiteConnectInfo USING (SiteID) WHERE SiteId < '999' ORDER BY SiteId"),
              "001|5|4321|555-1234|SESAME\n003|5|4321||PW");
    EXPECT_EQ(newCards("CardNumber, AcctNum"), "4321005000|0128");
    EXPECT_EQ(readR410Sites(db.open(), true).size(), 3u);
}

TEST_F(CardImports, AMigrationGoesOnAfterABadFileButNotAfterACancel) {
    // A header without any record is a failure too.
    OldHalcyonDB old{OldHalcyonDB::Plus, db.folder(), {db.write("empty.dta", "ab/\r\n")}};
    EXPECT_NE(old.ImportOldDB(db.job(), progress).errNumber, 0);

    // The second record is cut, so card 7001 of the same file must not stay. Card 7003 comes from
    // a file of its own and does.
    db.write("a.dta", "ab/\r\n7001/00000000/\r\n7002/\r\n");
    db.write("BC001", "ab/\r\n7003/00000000/\r\n");
    db.write("z.dta", "no header\r\n");
    old.files = old.availableFiles();
    const ImportResult result = old.ImportOldDB(db.job(), progress);
    EXPECT_EQ(result.errNumber, 8501);
    // The message has to name each file that failed, not just the first or the last.
    EXPECT_TRUE(result.errText.contains("a.dta") && result.errText.contains("z.dta"));
    EXPECT_TRUE(result.errText.endsWith("The other files were migrated."));
    EXPECT_EQ(newCards("CardNumber"), "7003");

    old = {OldHalcyonDB::R410, db.folder(), {db.write("STATION.PAR", station("555"))}};
    // Unlike a bad file, a cancel ends the migration, and no site is made.
    progress.requestCancel();
    EXPECT_EQ(old.ImportOldDB(db.job(), progress).errNumber, 8500);
    EXPECT_EQ(db.row("SELECT count(*) FROM Site WHERE SiteId = '001'"), "0");
}

TEST_F(CardImports, AFailedCommitIsAFailure) {
    // Lets the rows be written and makes only the commit fail, so an import that reports success
    // before the commit would be caught here.
    db.failCommitsAfter("INSERT ON Card");
    // This also writes the CARD5.DAT that ImportBanks reads below.
    const OldHalcyonDB old{OldHalcyonDB::R410, db.folder(), {db.write("CARD5.DAT", cardLine("5"))}};
    EXPECT_EQ(importText("ab/\n7001/00000000/\n").errNumber, 3201);
    EXPECT_EQ(ImportBanks(db.job(), {{"CARD5.DAT", false, 5}}, progress).errNumber, 3201);
    // Spelled as in the log; with the usual spelling the check could never fail.
    EXPECT_FALSE(db.log().contains("succesful"));
    EXPECT_EQ(old.ImportOldDB(db.job(), progress).errNumber, 3201);
    EXPECT_EQ(newCards("CardNumber"), "");
}
