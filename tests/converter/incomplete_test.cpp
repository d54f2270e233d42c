/*
 * Tests the second attempt at transactions that an earlier import had to set aside in
 * TransIncomplete. A record that has become valid moves to Transactions; the others stay, usually
 * with a new reason. The tests fill the table through a real import or by direct inserts, change
 * the cards or the record itself, run importAgain() and look at both tables. They also cover
 * duplicates, errors that stop the run and days whose archive cannot be reached.
 */
#include "fleetdatabase.h"

#include <gtest/gtest.h>

namespace {
const QString lastSummary =
    "SELECT ImportType, NumRecords, Successful, Unsuccessful, Duplicates FROM TransProcessed ORDER BY rowid "
    "DESC LIMIT 1";

// The job names no file, since the input is the table of incomplete transactions.
ImportResult importAgain(const FleetDatabase &db) {
    Progress progress;
    return ImportIncomplete(db.job(), progress);
}
}  // namespace

TEST(IncompleteImport, MovesWhatHasBecomeValid) {
    const FleetDatabase db;
    EXPECT_EQ(importAgain(db).errNumber, 0);
    // A run that finds nothing to do still adds a summary row, filled with zeros.
    EXPECT_EQ(db.row(lastSummary), "0|0|0|0|0");

    Progress progress;
    ImportTransactions(db.job(db.write("r7300.trn", sample("r7300.trn"))), progress);
    // Three records of the sample wait for card 1077, and adding it is all they need. The stored
    // rows carry account 100200, not the 100300 of this new card.
    db.open().execute("INSERT INTO Card (CardNumber, CardType, AcctNum) VALUES ('1077', 'D', '100300')");
    EXPECT_EQ(importAgain(db).errText, "");
    EXPECT_EQ(db.row(lastSummary), "0|3|3|0|0");
    EXPECT_EQ(db.row("SELECT SiteID, Pump, Qty, TransTotal, AcctNum, ImportSource, Odometer FROM Transactions"
                     " WHERE Card1 = '1077' ORDER BY SiteID"),
              "007|102|20.085|77.51|100200|IS|10662\n"
              "012|102|7.739|25.53|100200|IS|45566\n"
              "021|106|18.864|62.23|100200|IS|122723");
    EXPECT_EQ(db.row("SELECT count(*) FROM TransIncomplete"), "0");
    EXPECT_EQ(db.row("SELECT LastDate FROM Card WHERE CardNumber = '1077'"), "2026-03-12");
}

TEST(IncompleteImport, GivesTheOthersAFreshReason) {
    // Each case spoils one thing in a record that would otherwise pass, so the reason found can
    // only stem from that change.
    const struct {
        const char *change;  // to a record that would be valid
        const char *reason;
    } cases[] = {
        {"Time = NULL", "Missing 'Date/Time' Field"},
        {"TransNum = ''", "Missing 'Transaction Number' Field"},
        {"Card1 = NULL", "Missing 'Card 1' Field"},
        {"ProdId = ''", "Missing 'Product Id' Field"},
        {"Qty = NULL", "Missing 'Quantity' Field"},
        {"SiteID = '088'", "Unknown Site: 088"},
        {"Card1 = '77'", "Unknown Card 1: 77"},
        {"Card2 = '88'", "Unknown Card 2: 88"},
        {"TransNum = '1'", "Would create duplicated record"},
        {"TransNum = '0'", "Would create duplicated record"},  // in the archive
        {"Qty = 0", "old"},
    };
    for (const auto &[change, reason] : cases) {
        const FleetDatabase db;
        const QString insert =
            "INSERT INTO %1 (SiteID, TransNum, Date, Time, Card1, ProdId, Qty, PPG, Reason)"
            " VALUES ('007', '%2', '2026-03-12 08:15:00', '08:15:00', '1001', '01', 12.5, 3.859, 'old')";
        // The order matters: transaction 0 is archived before 1 is added, so 0 is known only to
        // the archive and 1 only to the live table. Number 2 is the record under test and collides
        // with neither until a case renames it.
        db.open().execute(insert.arg("Transactions", "0"));
        db.archive("Transactions");
        db.open().execute(insert.arg("Transactions", "1"));
        db.open().execute(insert.arg("TransIncomplete", "2"));
        db.open().execute(QString("UPDATE TransIncomplete SET ") + change);
        EXPECT_EQ(importAgain(db).errText, "");
        // The inserted reason is 'old', so a replaced text is visible. A quantity of 0 keeps the
        // record back too, but leaves the reason as it was.
        EXPECT_EQ(db.row("SELECT Reason FROM TransIncomplete"), reason);
    }
}

TEST(IncompleteImport, NamesTheRecordThatStopsItAndTakesNothingFromADuplicate) {
    const FleetDatabase db;
    const QString insert =
        "INSERT INTO %1 (SiteID, TransNum, Date, Time, Card1, ProdId, Qty, Odometer, ODReason)"
        " VALUES ('007', '41', '2026-03-12 08:15:00', '08:15:00', '3001', '01', 12.5, '50100', 0)";
    // The same transaction stands in both tables, which makes the incomplete one a duplicate.
    for (const char *table : {"Transactions", "TransIncomplete"}) db.open().execute(insert.arg(table));
    // The duplicate brings the odometer reading 50100. If it were taken over before the check for
    // duplicates, a card would no longer show 50400.
    db.open().execute("UPDATE Card SET Odometer = '50400', LastDate = '2026-03-12'");
    EXPECT_EQ(importAgain(db).errText, "");
    EXPECT_EQ(db.row("SELECT DISTINCT Odometer FROM Card"), "50400");

    // Unlike a missing product, which only gives a reason, a number outside 01 to 32 ends the run
    // with an error. The message has to name the record, as there is no file line to point to.
    db.open().execute("UPDATE TransIncomplete SET ProdId = '99'");
    EXPECT_EQ(importAgain(db).errText,
              "The product 99 is none of the products 01 to 32.\n"
              "Incomplete transaction 41 of site 007, 2026-03-12 08:15:00, card 3001");
}

TEST(IncompleteImport, StoresWhatTheFirstImportWouldHave) {
    // The first header has an o and its records carry an account, 0077 and 0200. The second has an
    // a instead, and its record brings three names but no account.
    const QByteArray poll =
        "7\r\n/bcodefh\r\n1/I/03122026/0815/41/0077/1001/2077/01/12500/x\r\n"
        "2/I/03122026/0816/42/0200/1001/2077/01/12500/x\r\n***END***\r\n"
        "7\r\n/abcdefh\r\n3/I/ACME/JO/VAN/03122026/0817/43/1001/2077/01/12500/x\r\n";
    const QString addCard =
        "INSERT INTO Card (CardNumber, CardType, AcctNum, ShortName) VALUES ('2077', 'V', '100400', 'VAN 7')";
    // Both databases get the same card 2077, one before the import and one after it. The detour
    // through TransIncomplete must not change what is finally stored.
    const FleetDatabase atOnce, later;
    for (const FleetDatabase *db : {&atOnce, &later})
        db->open().execute("UPDATE SystemSettings SET UseAcctsOnSys = TRUE");
    atOnce.open().execute(addCard);
    Progress progress;
    for (const FleetDatabase *db : {&atOnce, &later})
        EXPECT_EQ(ImportTransactions(db->job(db->write("r7300.trn", poll)), progress).errText, "");
    later.open().execute(addCard);
    EXPECT_EQ(importAgain(later).errText, "");
    const QString stored = "SELECT AcctNum, AcctName, DrvrName, VehcName FROM Transactions ORDER BY TransNum";
    // Account 0077 is unknown and kept as ?0077, 0200 leads to 100300, and the third record falls
    // back on the card's 100400. Names from the line go before those of the cards.
    EXPECT_EQ(atOnce.row(stored), "?0077||A RIVERA|VAN 7\n100300||A RIVERA|VAN 7\n100400|ACME|JO|VAN");
    EXPECT_EQ(later.row(stored), atOnce.row(stored));
}

TEST(IncompleteImport, LeavesArchivedDaysAloneWhileTheArchiveIsMissing) {
    const FleetDatabase db;
    db.open().execute(
        "INSERT INTO TransIncomplete (SiteID, TransNum, Date, Time, Card1, ProdId, Qty) VALUES"
        " ('007', '41', '2026-03-13 08:15:00', '08:15:00', '1001', '01', 12.5),"
        " ('007', '42', '2026-03-12 08:15:00', '08:15:00', '77', '01', 12.5)");
    // Record 41 lies after the lost archive's last day and can be moved. Number 42 lies on that
    // day but has an unknown card, so this first run needs no archive to turn it down.
    db.loseArchive(QDate(2026, 3, 12));
    EXPECT_EQ(importAgain(db).errText, "");
    EXPECT_EQ(db.row("SELECT TransNum FROM Transactions"), "41");
    // With a valid card, only the search for duplicates is left for 42, and that needs the
    // archive. The run fails and the record stays where it is.
    db.open().execute("UPDATE TransIncomplete SET Card1 = '1001'");
    EXPECT_EQ(importAgain(db).errNumber, ErrorNumber::DatabaseNotFound);
    EXPECT_EQ(db.row("SELECT TransNum FROM TransIncomplete"), "42");
}
