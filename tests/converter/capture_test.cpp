/*
 * Runs poll files through ImportTransactions and compares what then stands in the database, as
 * text, with what should. A FleetDatabase is set up for a test, the content is written to its
 * folder as a file, and the import turns it into rows of Transactions or TransIncomplete, one
 * summary row in TransProcessed and new readings in Card. The checks query these tables, with
 * columns parted by "|" and rows by line feeds. Importing twice into the same database is how
 * duplicates are tested, so whether a test keeps its database or takes a new one matters.
 */
#include "domain/archive.h"
#include "domain/exchangefiles.h"
#include "domain/odometercard.h"
#include "fleetdatabase.h"
#include "platform/database/bulk.h"
#include "platform/system/files.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QThread>
#include <thread>

namespace {
// %1 takes the name of the table. The rounding keeps binary sums of decimals comparable as text,
// and the order makes the rows come out the same way each time.
const QString bySite =
    "SELECT SiteID, count(*), round(sum(Qty), 3), round(sum(TransTotal), 2) FROM %1 GROUP BY 1 ORDER BY 1";
// The highest rowid is the latest import. The last four columns add up to NumRecords: in
// "1|82|73|3|0|6", 73 + 3 + 0 + 6 = 82.
const QString lastSummary =
    "SELECT ImportType, NumRecords, Successful, Unsuccessful, Duplicates, Discarded FROM TransProcessed"
    " ORDER BY rowid DESC LIMIT 1";

// Content of both formats goes into a file of the same name, r7300.trn, so the ImportType of the
// summary (1 or 2) has to come from the content. Each call has its own Progress, and nothing of
// one import carries over to the next but the database.
ImportResult import(const FleetDatabase &db, const QByteArray &content) {
    Progress progress;
    return ImportTransactions(db.job(db.write("r7300.trn", content)), progress);
}

// UNION ALL keeps equal rows, so a fuelling that was booked twice, or into both tables, shows up
// twice. A plain UNION would hide it.
const QString fuellings =
    "SELECT SiteID, TransNum, Date, Qty, PPG, TransTotal FROM Transactions"
    " UNION ALL SELECT SiteID, TransNum, Date, Qty, PPG, TransTotal FROM TransIncomplete";
}  // namespace

/// The totals were added up by hand, so to speak: outside of this program and in decimals.
TEST(CaptureImport, BringsInADayOfEverySite) {
    const FleetDatabase db;
    EXPECT_EQ(import(db, sample("r7300.trn")).errText, "");
    EXPECT_EQ(db.row(lastSummary), "1|82|73|3|0|6");
    EXPECT_EQ(import(db, sample("r410.trn")).errText, "");
    EXPECT_EQ(db.row(lastSummary), "2|59|55|2|0|2");
    // The two files together: 26 + 29 + 23 + 31 + 19 = 128 rows, which are the 73 and 55
    // successful records of the two summaries. The five incomplete ones below are their 3 + 2.
    EXPECT_EQ(db.row(bySite.arg("Transactions")),
              "003|26|620.441|2302.05\n"
              "004|29|867.937|3242.55\n"
              "007|23|661.526|2464.55\n"
              "012|31|744.017|2758.07\n"
              "021|19|316.218|1128.85");
    EXPECT_EQ(db.row(bySite.arg("TransIncomplete")),
              "003|1|20.76|80.11\n"
              "004|1|17.288|66.71\n"
              "007|1|20.085|77.51\n"
              "012|1|7.739|25.53\n"
              "021|1|18.864|62.23");
    EXPECT_EQ(db.row("SELECT min(Odometer), max(LastDate) FROM Card WHERE CardNumber = '2001'"),
              "186576|2026-03-12");

    // Once more, as after a crash behind the last step: nothing stands twice.
    EXPECT_EQ(import(db, sample("r7300.trn")).errNumber, 0);
    // The 76 duplicates are the 73 complete and the 3 incomplete fuellings of the first run. The 6
    // discarded records left no row behind and are discarded again.
    EXPECT_EQ(db.row(lastSummary), "1|82|0|0|76|6");
    EXPECT_EQ(db.row("SELECT (SELECT count(*) FROM Transactions), (SELECT count(*) FROM TransIncomplete)"),
              "128|5");

    // The records move in 10,000 at a time.
    EXPECT_EQ(import(db, longPoll(10'001)).errText, "");
    // One record more than a full batch, so the count is right only if the last batch, of a single
    // record, is booked too.
    EXPECT_EQ(db.row(lastSummary), "2|10001|10001|0|0|0");
}

TEST(CaptureImport, CountsWhatIsArchivedAsDuplicates) {
    const FleetDatabase db;
    import(db, sample("r410.trn"));
    // Deleted before the archiving, so this fuelling is in neither place and is the one that the
    // next import has to bring back.
    db.open().execute("DELETE FROM Transactions WHERE TransNum = '1441'");
    db.archive("Transactions", "Time < '14:00'");
    db.open().execute("DELETE FROM Card WHERE CardNumber = '1004'");  // its fuellings would be incomplete
    EXPECT_EQ(import(db, sample("r410.trn")).errText, "");
    // 55 - 1 fuellings from Transactions and the archive plus the 2 incomplete ones make 56
    // duplicates.
    EXPECT_EQ(db.row(lastSummary), "2|59|1|0|56|2");
    EXPECT_EQ(db.row("SELECT TransNum FROM Transactions WHERE Time < '14:00'"), "1441");

    // These 4096 bytes are no database. The import has to name the file that it couldn't read
    // instead of taking the archive for empty.
    db.write("Arch Of HFW.mdb", QByteArray(4096, 'x'));
    EXPECT_TRUE(import(db, sample("r410.trn")).errText.contains("Arch Of HFW.mdb"));
}

TEST(CaptureImport, LeavesAFileOfArchivedDaysAloneWhileTheArchiveIsMissing) {
    const FleetDatabase db;
    db.loseArchive(QDate(2026, 3, 12));
    // Without the archive nobody can tell whether these records are duplicates, so the import
    // stops before it books one. The poll below still comes in: a missing archive alone doesn't
    // hold up every file.
    EXPECT_EQ(import(db, sample("r410.trn")).errNumber, ErrorNumber::DatabaseNotFound);
    EXPECT_EQ(db.rows(fuellings), QStringList());
    EXPECT_EQ(import(db, longPoll(3)).errText, "");
    EXPECT_EQ(db.rows(fuellings).size(), 3);
}

/// A controller that is replaced counts anew.
TEST(CaptureImport, TellsAnIncompleteFuellingFromAnotherOfItsNumber) {
    // The letters in the second line say which fields a record has, in their order: b stands for
    // two, date and time, then c the number, d the card, f the product and h the quantity in
    // thousandths.
    const auto poll = [](const char *card, const char *quantity) {
        return QByteArray("7\r\n/bcdfh\r\n1/I/03122026/0815/41/") + card + "/01/" + quantity + "/x\r\n";
    };
    // Each case is a change to the stored fuelling, the quantity of the second poll and the number
    // of rows that then wait. Another card with the same quantity is still the same fuelling;
    // another quantity makes it a new one, unless the stored row is marked ManualFix or holds the
    // same record text. That text begins with the site, 007, and the last case shows that it is
    // recognized even with another site in front and another TransNum.
    for (const auto &[change, quantity, waiting] :
         {std::tuple("Qty = Qty", "12500", "0"),
          {"Qty = Qty", "20000", "1"},
          {"ManualFix = TRUE", "20000", "0"},
          {"TextRec = '0071/I/03122026/0815/41/77/01/20000/x'", "20000", "0"},
          {"TransNum = '42', TextRec = '0021/I/03122026/0815/41/77/01/20000/x'", "20000", "0"}})
        for (const bool isArchived : {false, true}) {
            // A new database for each combination, and the same answer is expected whether the
            // first fuelling is still in Transactions or in the archive.
            const FleetDatabase db;
            import(db, poll("1001", "12500"));
            db.open().execute(QString("UPDATE Transactions SET ") + change);
            if (isArchived) db.archive("Transactions");
            // Card 77 is unknown, so a record that isn't taken for a duplicate ends up in
            // TransIncomplete, where it is counted.
            EXPECT_EQ(import(db, poll("77", quantity)).errText, "");
            EXPECT_EQ(db.row("SELECT count(*) FROM TransIncomplete"), waiting) << change << isArchived;
        }

    const FleetDatabase db;
    // Both wait under number 41. The quantity keeps them apart here too.
    for (const char *quantity : {"12500", "20000"}) import(db, poll("77", quantity));
    EXPECT_EQ(db.row("SELECT Qty FROM TransIncomplete"), "12.5\n20");
}

// The fuelling waits for card 0555, somebody edits the waiting row, and then the card is added.
// The same record would now be complete, but booking it would leave the fuelling in both tables.
TEST(CaptureImport, LeavesAWaitingFuellingToTheImportOfIncompleteOnes) {
    const QByteArray r7300 = "7\r\n/bcdfh\r\n1/I/03122026/0815/41/0555/01/12500/x\r\n",
                     r410 = "26031208150041010005552001005000??????????010100012500385900000003\r\n";
    for (const auto &[poll, mended] :
         {std::pair(r7300, "Qty = 13, TransNum = '42'"), {r410, "ManualFix = TRUE"}}) {
        const FleetDatabase db;
        db.open().execute("UPDATE SystemSettings SET R410CrdUsedInQul2 = TRUE");
        // With these settings an unknown R410 card is stored with the network number in front,
        // while a card on file keeps its own number. Card 0555 goes from the one kind to the other
        // between the two imports.
        db.open().execute("UPDATE Site SET R410NetworkNumber = '4321'");
        import(db, poll);
        db.open().execute(QString("UPDATE TransIncomplete SET ") + mended);
        db.open().execute("INSERT INTO Card (CardNumber, AcctNum) VALUES ('0555', '100200')");
        EXPECT_EQ(import(db, poll).errText, "");
        // The first column is cut off because it differs between the two formats. What remains is
        // one record, counted as a duplicate.
        EXPECT_EQ(db.row(lastSummary).section('|', 1), "1|0|0|1|0");
        EXPECT_EQ(db.rows(fuellings).size(), 1);
    }
}

// An import that looked for the archive before it got the lock would find none, and would book the
// three moved fuellings again.
TEST(CaptureImport, SeesWhatIsArchivedWhileItWaitsForTheDatabase) {
    const FleetDatabase db;
    import(db, longPoll(3));
    Workspace workspace;
    Transaction moving(workspace);
    Database main = workspace.open(db.job().database());
    main.value("SELECT 1");  // takes the lock
    std::thread importing([&] { import(db, longPoll(4)); });
    // Gives the import time to reach the lock. If it starts later than that, it simply finds the
    // archive finished: the test then proves less but doesn't fail.
    QThread::msleep(300);
    // QFile::copy doesn't overwrite, so this counts on there being no archive yet.
    QFile::copy(programFolder() + "archTmpl.dat", archivePath(main.path()));
    copyRows(main, workspace.open(archivePath(main.path())), "Transactions", "TRUE", {});
    main.execute("DELETE FROM Transactions");
    moving.commit();
    // The thread uses db by reference and has to end before db goes, and before its summary is
    // read.
    importing.join();
    // The three moved fuellings are duplicates and the fourth is new.
    EXPECT_EQ(db.row(lastSummary), "2|4|1|0|3|0");
}

// The select list in fields runs against both Transactions and TransIncomplete, so it may only
// name columns that both have.
struct RecordCase {
    const char *what;
    QByteArray content;
    const char *fields;    // of the one row that the record becomes
    const char *expected;  // "" where it becomes none
};

TEST(CaptureImport, DecidesWhatBecomesOfARecord) {
    // The header stands for date and time, number, card 1, card 2, product, quantity, price and
    // odometer. A case that leaves out a letter has to leave out its fields in the record as well.
    const QByteArray full = "7\r\n/bcdefhik\r\n", tail = "/x\r\n***END***\r\n";
    // Amounts come in thousandths: 12500 and 3859 are 12.5 and 3.859, and the product 48.2375 is
    // booked as 48.24. The half cent is there because 1.005 is a little less in binary and would
    // round down to 1.00. A "?" before the odometer marks the reading as bad but keeps its number.
    // A slash in the keyboard entry is put back into it when the fields behind it can still be
    // told apart.
    const RecordCase cases[] = {
        {"complete", full + "1/I/03122026/0815/1234/1001/2001/01/12500/3859/5000" + tail,
         "SiteID, Date, Qty, PPG, TransTotal, AcctNum, Odometer, BadOd, ImportSource",
         "007|2026-03-12 08:15:00|12.5|3.859|48.24|100200|5000|0|S"},
        {"midnight", full + "1/I/03122026/0000/1234/1001/2001/01/12500/3859/5000" + tail, "Date, Time",
         "2026-03-12|00:00:00"},
        {"a half cent", full + "1/I/03122026/0815/1234/1001/2001/01/1000/1005/5000" + tail, "TransTotal",
         "1.01"},
        {"lower-case type", full + "1/i/" + tail, "*", ""},
        {"no quantity", full + "1/I/03122026/0815/1234/1001/2001/01/000000/3859/5000" + tail, "*", ""},
        {"unknown card 1", full + "1/I/03122026/0815/1234/77/2001/01/12500/3859/5000" + tail, "Reason",
         "Unknown Card 1: 77"},
        {"unknown card 2", full + "1/I/03122026/0815/1234/1001/88/01/12500/3859/5000" + tail, "Reason",
         "Unknown Card 2: 88"},
        {"no quantity field", "7\r\n/bcdf\r\n1/I/03122026/0815/1234/1001/01" + tail, "Reason, Qty, TextRec",
         "Missing 'Quantity' Field|0|0071/I/03122026/0815/1234/1001/01/x"},
        {"no date field", "7\r\n/cdfh\r\n1/I/1234/1001/01/12500" + tail, "Reason, Date",
         "Missing 'Date/Time' Field|"},
        {"doubtful odometer", full + "1/I/03122026/0815/1234/1001/2001/01/12500/3859/?0042" + tail,
         "Odometer, BadOd, ODReason", "42|1|1"},
        {"network card", "7\r\n/abcdfhk\r\n1/I/ACME/N:VISA/TRUCK/03122026/0815/1234/4999/01/12500/123" + tail,
         "NetworkTrans, AcctNum, Odometer, DrvrName", "1|||N:VISA"},
        {"a slash in the keyboard entry",
         "7\r\n/bcdfhmk\r\n1/I/03122026/0815/1234/1001/01/12500/PO 12 / 3/5000" + tail, "MiscKB, Odometer",
         "PO 12 / 3|5000"},
        {"user id", "21\r\n/bcdefh\r\n1/I/03122026/0815/1234/3001/12/01/12500" + tail,
         "FltLkUserID, Card2, DrvrName", "12||M BERG"},
    };
    for (const RecordCase &c : cases) {
        SCOPED_TRACE(c.what);
        // Most cases use number 1234 on the same day, so in a shared database later ones could
        // pass for duplicates.
        const FleetDatabase db;
        const ImportResult result = import(db, c.content);
        EXPECT_EQ(result.errText, "");
        const QString select = QString("SELECT %1 FROM ").arg(c.fields);
        // Both tables are read, so a record that was booked into the wrong one, or into both,
        // doesn't go unnoticed.
        EXPECT_EQ((db.rows(select + "Transactions") + db.rows(select + "TransIncomplete")).join('\n'),
                  c.expected);
    }
}

TEST(CaptureImport, GivesR410CardsTheirNetworkNumber) {
    const auto line = [](const char *card) {
        return QByteArray("260312081512340100") + card + "2001005000??????????010100012500385900000003\r\n";
    };
    // With DadidevIs10Digits false the card is filled up to six digits, 4321 + 000555; with true
    // it is appended as it is, 4321 + 0555. Card 1001 is on file under its own number and gets no
    // prefix.
    for (const auto &[tenDigits, card, expected] :
         {std::tuple(false, "0555", "4321000555"), {true, "0555", "43210555"}, {false, "1001", "1001"}}) {
        const FleetDatabase db;
        db.open().execute("UPDATE SystemSettings SET R410CrdUsedInQul2 = TRUE");
        db.open().execute("UPDATE Site SET R410NetworkNumber = '4321', DadidevIs10Digits = ?", tenDigits);
        // Card 2001, the second card of the line, in both spellings: 4321 + 002001 and 4321 +
        // 2001.
        db.open().execute("INSERT INTO Card (CardNumber) VALUES ('4321002001'), ('43212001')");
        EXPECT_EQ(import(db, line(card)).errText, "");
        EXPECT_EQ(db.row("SELECT Card1 FROM Transactions UNION SELECT Card1 FROM TransIncomplete"), expected);
    }
}

// Most cases begin with a good record, so there is something that a failing import could wrongly
// leave behind.
TEST(CaptureImport, LeavesNothingOfAFileThatItCantRead) {
    const QByteArray good = "7\r\n/bcdfh\r\n1/I/03122026/0815/1234/1001/01/12500/x\r\n";
    const QByteArray r410 = "26031208150312010010012001005000??????????010100012500385900000003";
    const QByteArray merged =
        "Incorrect text file format, Unrecognized Line: " + r410.left(60) + r410;  // a poll broke off
    // The site 3 is given as 003 and is unknown here although R410 records are booked to it, since
    // the block is in the other format. 02302026 is a 30th of February, and the 11 digits of
    // 12345678901 are too many for TransNum.
    const struct {
        QByteArray content;
        int number;
        const char *text;
    } cases[] = {
        {good + "2/I/03122026/0816/1235/1001/01/125", 8501,
         "Incorrect text file format, Unrecognized Line: 2/I/03122026/0816/1235/1001/01/125"},
        {good + "***END***\r\n88\r\n/bcdfh\r\n", 8502, "Data from unknown Site in text file, SiteId: 088"},
        {good + "***END***\r\n3\r\n/bcdfh\r\n", 8502, "Data from unknown Site in text file, SiteId: 003"},
        {good + "***END***\r\n7", 8503, "Unexpected end of file!"},
        {good + "2/I/03122026/0816/1235/1001/01/12500/12\r\nHALCYON/012/bcdfh\r\n", 8501,
         "Incorrect text file format, Unrecognized Line: HALCYON/012/bcdfh"},
        {"012\r\nH/bcdefgh007\r\nH/bcdefghikn\r\n1/I/03122026/0815/1234/1001//01/01/12500/3859/100/0/x\r\n",
         8501, "Incorrect text file format, Unrecognized Line: H/bcdefgh007"},
        {good + "2/012\r\nH/012/bcdhf\r\n", 8501, "Incorrect text file format, Unrecognized Line: 2/012"},
        {good + "***END***\r\nwhat is this?\r\n", 8501,
         "Incorrect text file format, Unrecognized Line: what is this?"},
        {r410.left(60) + r410, 8501, merged.constData()},
        {good + "2/I/02302026/0816/1235/1001/01/12500/x", ErrorNumber::TypeMismatch,
         "Not a date and time: 02302026 0816"},
        {good + "2/I/03122026/0816/1235/1001/01/12#00/x", ErrorNumber::TypeMismatch, "Not a number: 12#00"},
        {good + "2/I/03122026/0816/1235/1001/99/12500/x", ErrorNumber::TypeMismatch,
         "The product 99 is none of the products 01 to 32."},
        {good + "2/I/03122026/0816/12345678901/1001/01/12500/x", ErrorNumber::TextTooLong,
         "The text for TransNum is too long."},
        {"7\r\n/bcdfhmop\r\n1/I/03122026/0815/1234/1001/01/12500/PO 12/3/0200/||||||||////", 8748,
         "A \"/\" in the keyboard entry leaves the fields behind it uncertain. Transaction 1234"},
        {good + QByteArray(100'000, 'x'), ErrorNumber::Overflow, "Line 4 is too long"},
    };
    // One database for all cases: what any of them left behind is found by the queries at the end.
    const FleetDatabase db;
    for (const auto &c : cases) {
        const ImportResult result = import(db, c.content);
        EXPECT_EQ(result.errNumber, c.number);
        // Only the first line is compared; the lines behind it tell the place in the file, which
        // is checked below.
        EXPECT_EQ(result.errText.section('\n', 0, 0), c.text);
        EXPECT_TRUE(db.log().contains(
            QString("Error during Transactions Import: %1, %2 when").arg(c.number).arg(c.text)));
    }
    EXPECT_TRUE(import(db, cases[1].content).errText.contains("r7300.trn, line 5, site 088:\n88\n"));
    // The second line differs from the first at positions 44 and 45, where 01 becomes 00. The
    // message has to point to it and not to the good line before it.
    EXPECT_TRUE(import(db, r410 + "\r\n" + r410.left(44) + "00" + r410.mid(46))
                    .errText.contains("r7300.trn, line 2, site 003:\n2603"));
    // The six constants only match the number of columns. A failed import leaves no row in any of
    // the three tables, not even a summary.
    EXPECT_EQ(db.rows(fuellings + " UNION ALL SELECT 1, 1, 1, 1, 1, 1 FROM TransProcessed"), QStringList());
    EXPECT_EQ(db.rows("SELECT * FROM Card WHERE LastDate IS NOT NULL"), QStringList());
}

TEST(CaptureImport, EndsABlockWithoutAnEndLineWhereTheNextBegins) {
    const QByteArray block = "/bcdfh\r\n1/I/03122026/0815/1234/1001/01/12500/x\r\n";
    const FleetDatabase db;
    // Site 021 is followed at once by 012 and gets nothing. The last line is in the R410 format,
    // which may follow blocks of the other one in the same file.
    EXPECT_EQ(import(db, "7\r\n" + block + "021\r\n012\r\n" + block +
                             "26031208150312010010012001005000??????????010100012500385900000003\r\n")
                  .errText,
              "");
    EXPECT_EQ(db.row("SELECT SiteID FROM Transactions ORDER BY 1"), "003\n007\n012");
}

TEST(CaptureImport, LetsNoDuplicateChangeItsCard) {
    const QByteArray header = "7\r\n/bcdfhk\r\n", morning = "1/I/03122026/0815/1/3001/01/12500/50100/x\r\n",
                     evening = "2/I/03122026/1815/2/3001/01/12500/50400/x\r\n",
                     corrected = "3/I/03122026/1915/3/3001/01/12500/50390/x\r\n",
                     mistyped = "4/I/03122026/0800/4/3001/01/12500/850120/x\r\n";
    const FleetDatabase db;
    // The database is kept over all passes, so the second and the fourth bring nothing but
    // duplicates. In the third, 50390 replaces the higher 50400 because it is later. In the
    // fourth, the mistyped 850120 must not get onto the card, although it comes first in the file.
    for (const auto &[records, odometer] :
         {std::pair<QByteArray, const char *>(morning + evening + morning, "50400"),
          {morning, "50400"},
          {mistyped + corrected, "50390"},
          {mistyped + corrected, "50390"}}) {
        EXPECT_EQ(import(db, header + records).errText, "");
        EXPECT_EQ(db.row("SELECT Odometer FROM Card WHERE CardNumber = '3001'"), odometer);
    }
    // The card starts without a reading. The morning record is already booked, so it must fill in
    // neither the odometer nor the date.
    db.open().execute("UPDATE Card SET Odometer = NULL, LastDate = NULL");  // given to another vehicle
    import(db, header + morning);
    EXPECT_EQ(db.row("SELECT Odometer, LastDate FROM Card WHERE CardNumber = '3001'"), "|");
}

TEST(CaptureImport, TakesAReadingForTheCardUnlessALaterFuellingHasOne) {
    const FleetDatabase db;
    int number = 0;
    // The number goes up with each call and serves as line and transaction number, so no call
    // makes a duplicate. The first arg fills both places of %1; date, which holds date and time
    // with a slash between them, and reading go in together after that.
    const auto odometerAfter = [&](const char *date, const char *reading) {
        import(db, QString("7\r\n/bcdfhk\r\n%1/I/%2/%1/3001/01/12500/%3/x\r\n")
                       .arg(++number)
                       .arg(date, reading)
                       .toLatin1());
        return db.row("SELECT Odometer FROM Card WHERE CardNumber = '3001'");
    };
    EXPECT_EQ(odometerAfter("03122026/1815", "50400"), "50400");
    EXPECT_EQ(odometerAfter("03122026/0815", "50100"), "50400") << "of another site";
    EXPECT_EQ(odometerAfter("03142026/1200", ""), "50400");
    EXPECT_EQ(odometerAfter("03132026/0815", "50500"), "50500") << "the later one has none";
    // A date in 2098 is accepted, but the next line shows that it doesn't block the readings of
    // the years before it.
    EXPECT_EQ(odometerAfter("03122098/0815", "50600"), "50600");
    EXPECT_EQ(odometerAfter("03152026/0815", "50700"), "50700") << "the clock of a site was wrong";

    db.archive("Transactions");
    setLastArchiveDate(db.open(), QDate(2026, 3, 15));
    // One minute before the archived fuelling of 08:15, which still counts as the later one.
    EXPECT_EQ(odometerAfter("03152026/0814", "50690"), "50700") << "the later one is archived";

    db.open().execute("UPDATE Card SET Odometer = '5'");
    // Typed at 14:00:30, so the reading of 13:00 is out of date, while that of 15:00 counts
    // although 15 is far below the earlier readings.
    setOdometerTypedAt(db.open(), "3001", {QDate(2026, 3, 16), QTime(14, 0, 30)});
    EXPECT_EQ(odometerAfter("03162026/1300", "50900"), "5") << "as an operator has typed it meanwhile";
    EXPECT_EQ(odometerAfter("03162026/1500", "15"), "15");
}

/// Whatever is left of a file gives the same amounts as the whole of it, or nothing.
TEST(CaptureImport, ReadsNoWrongAmountFromAFileCutShort) {
    for (const char *name : {"r7300.trn", "r410.trn"}) {
        const QByteArray whole = sample(name);
        FleetDatabase complete;
        import(complete, whole);
        const QStringList expected = complete.rows(fuellings);
        const FleetDatabase db;
        // Takes 1 to 73 bytes off the end in steps of 3, which is enough to cut through a whole
        // R410 record of 66 characters and its line end.
        for (qsizetype size = whole.size() - 1; size > whole.size() - 75; size -= 3) {
            // Both tables are emptied, or the records of the last pass would make those of this
            // one duplicates and no row would be compared.
            db.open().execute("DELETE FROM Transactions");
            db.open().execute("DELETE FROM TransIncomplete");
            import(db, whole.left(size));
            // The import may fail or succeed here. What counts is that a shortened number never
            // becomes an amount that the whole file doesn't have.
            for (const QString &row : db.rows(fuellings))
                EXPECT_TRUE(expected.contains(row)) << size << ": " << row.toStdString();
        }
    }
}

TEST(CaptureImport, TellsACutRecordFromAWholeOneThatLooksLikeIt) {
    const QByteArray r410 = "26031208150312010010012001005000??????????0101", header = "7\r\n/bcdfhp\r\n",
                     record = "1/I/03122026/0815/1/1001/01/12500/||||||||///SERVICE";
    // The long line has 72 characters, the other two have 66. The first 66 characters of a long
    // one are therefore as long as a whole short one, and length alone can't tell them apart.
    const QByteArray longLine = r410 + "00100000038590000038590003\r\n",
                     withoutTotal = r410 + "00025000038500000003", preset = r410 + "00025000385901000003";
    // In the other format a record whose last field has no slash behind it may have lost part of
    // that field. It counts as whole if the end line follows directly, but not at the end of the
    // file or before another header.
    const std::pair<QByteArray, bool> cases[] = {
        {longLine + longLine.left(66), false},
        {longLine + withoutTotal + "\r\n", true},
        {longLine + preset + "\r\n" + longLine, true},
        {withoutTotal, true},
        {header + record, false},
        {header + record + "\r\n" + header + "***END***\r\n", false},
        {header + record + "\r\n***END***\r\n", true},
        {header + record + '/', true},
    };
    for (const auto &[content, isWhole] : cases) {
        const FleetDatabase db;
        EXPECT_EQ(import(db, content).errNumber, isWhole ? 0 : 8501) << content.constData();
    }
}

TEST(CaptureImport, BooksNothingToASiteThatIsRenumberedMeanwhile) {
    const FleetDatabase db;
    // With 50,000 records the import is still busy when the other thread renumbers the site.
    const ImportJob job = db.job(db.write("r410.trn", longPoll(50'000)));
    Progress progress;
    // Waits until the import has moved its progress, so the change falls into the middle of the
    // work and not before it.
    std::thread console([&] {
        while (progress.value() == 0) std::this_thread::yield();
        db.open().execute("UPDATE Site SET SiteId = '050' WHERE SiteId = '003'");
    });
    const ImportResult result = ImportTransactions(job, progress);
    console.join();
    EXPECT_TRUE(result.errText.contains("003")) << result.errText.toStdString();
    // Either the whole file is booked or nothing, so the records read before the change are gone
    // as well.
    EXPECT_EQ(db.row("SELECT count(*) FROM Transactions"), "0");
}

TEST(CaptureImport, PassesOverAMillionBlankLines) {
    const FleetDatabase db;
    EXPECT_EQ(import(db, QByteArray("\r\n").repeated(1'000'000) + sample("r410.trn")).errNumber, 0);
    // The same summary as without the blank lines, which aren't counted as records.
    EXPECT_EQ(db.row(lastSummary), "2|59|55|2|0|2");
}

TEST(CaptureImport, RecordsThatThereWasNothingToImport) {
    const FleetDatabase db;
    Progress progress;
    // No file was written, so here the ImportType comes from the kind of file that the job asks
    // for. The import succeeds and still leaves a summary, with nothing but zeros behind the type.
    for (const auto &[file, summary] :
         {std::pair(ExchangeFile::R410Capture, "2|0|0|0|0|0"), {ExchangeFile::R7300Capture, "1|0|0|0|0|0"}}) {
        EXPECT_EQ(ImportTransactions(db.job(file), progress).errNumber, 0);
        EXPECT_EQ(db.row(lastSummary), summary);
    }
    EXPECT_TRUE(db.log().contains("OK, but... nothing to import, file does not exist!"));
}
