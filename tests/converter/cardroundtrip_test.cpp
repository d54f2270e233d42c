/*
 * Carries cards and accounts between a simulated site and the database and compares the rows. The
 * first test fetches the banks of an R410 with command 106 and imports them. The second writes an
 * update file, sends it with 107, fetches the backup with 106 and imports that into a second
 * database, whose rows must equal those of the first. Logging on comes before the commands, and
 * sending before fetching, as the simulated R7300 starts out empty.
 */
#include "converter/cards/cardupdate.h"
#include "converter/cards/r410sites.h"
#include "converter/cards/textimport.h"
#include "tests/commserver/sitecall.h"

namespace {
using CardRoundTrip = SiteCall;

// Takes the sample rows away, so that what a test finds afterwards can only have come from its
// import.
void empty(const FleetDatabase &db) {
    for (const char *statement :
         {"DELETE FROM Card", "DELETE FROM Account", "UPDATE SystemSettings SET UseAcctsOnSys = TRUE"})
        db.open().execute(statement);
}
}  // namespace

TEST_F(CardRoundTrip, WhatAnR410HoldsComesIntoTheDatabase) {
    using simsite::Card;
    simsite::Setup setup = setupOf(simsite::Setup::R410);
    // Account 250 and card 4999 are set up with false, which must arrive as StatCode 01. Account
    // numbers are padded to four digits: 250 becomes 0250.
    setup.accounts = {{1, "CITY WORKS", "1 MAIN ST", "SPRINGFIELD"}, {250, "FARM", "", "", false}};
    setup.cards = {{"0001", Card::Single, "", 1, "0042"},
                   {"4999", Card::Driver, "", 250, "", 0, false, 3, 15},
                   {"9999", Card::Vehicle}};
    simsite::Site site(setup);
    logOn(requestFor(setup, site.listen()));
    R410ImportSites sites = readR410Sites(db.open(), true);
    sites[0].Selected = true;
    sites[0].BankMask = "YNNNYNNNNYYNNY";
    ASSERT_EQ(run("106;" + db.folder() + ';' + sites[0].BankMask), "511");

    empty(db);
    Progress progress;
    ASSERT_EQ(ImportBanks(db.job(), chosenFiles(sites), progress).errNumber, 0);
    EXPECT_EQ(db.row("SELECT CardNumber, CardType, AcctNum, Pin, StatCode, ProdRestrictCode, QtyRestrictCode"
                     " FROM Card ORDER BY 1"),
              "0001|S|0001|0042|00|00|00\n4999|D|0250||01|03|15\n9999|V|||00|00|00");
    EXPECT_EQ(db.row("SELECT Qul2Acct, Name, Address1, Address2, StatCode, NumberOfCards FROM Account"
                     " JOIN AccountCard USING (AcctNum) ORDER BY 1"),
              "0001|CITY WORKS|1 MAIN ST|SPRINGFIELD|00|1\n0250|FARM|||01|1");
}

TEST_F(CardRoundTrip, WhatAnR7300WasSentComesBackFromItsBackup) {
    simsite::Setup setup = setupOf(simsite::Setup::R7300);
    setup.cards = {};
    setup.accounts = {};
    simsite::Site site(setup);
    logOn(requestFor(setup, site.listen()));
    // Values derived from rowid or the card number differ between cards, so a field that slips to
    // another card shows up.
    for (const char *statement :
         {"UPDATE SystemSettings SET UseAcctsOnSys = TRUE", "UPDATE Account SET ShortName = 'N' || AcctNum",
          "INSERT INTO AccountCard (AcctNum, StatCode, DailyAlloc) SELECT AcctNum, '00', 900 FROM Account",
          "UPDATE Card SET StatCode = iif(rowid % 2, '00', '02'), Pin = CardNumber, MiscEntry = rowid % 2,"
          " ExpDate = '2031-02-03', MonthAlloc = rowid, Odometer = 100000 + rowid, ProdRestrictCode = '02',"
          " CKWarningOdom = 200000, CKLowerOdom = 11, CKUpperOdom = 12, CKMethod = 3, Verify1LetterCode = "
          "'O',"
          " Verify1Data = rowid, PromptSeq = 'AB'"})
        db.open().execute(statement);

    const std::pair<const char *, QString> layouts[] = {
        {"7", "CKWarningOdom, CKLowerOdom, CKUpperOdom, CKMethod"},
        {"3", "Verify1LetterCode, Verify1Data, PromptSeq"}};
    for (const auto &[system, ownFields] : layouts) {
        Progress progress;
        db.open().execute("UPDATE Site SET System = ? WHERE SiteId = '012'", system);
        // A successful build clears the flags, so each layout has to set them again.
        db.open().execute("UPDATE Card SET \"Update\" = TRUE");
        db.open().execute("UPDATE AccountCard SET \"Update\" = TRUE");
        ASSERT_EQ(CreateCardUpdate(db.job(), {}, progress).errNumber, 0);
        ASSERT_EQ(run("107;" + path("CU012")), "511");
        ASSERT_EQ(run("106;" + path("bc012")), "511");

        const FleetDatabase other;
        empty(other);
        ASSERT_EQ(
            ImportCardsAndAccounts(other.job(other.write("bc012", content("bc012"))), progress).errNumber, 0);
        // Each column of ownFields gets the prefix c., the first from the text before it and the
        // others from replace. PromptSeq would be ambiguous without it, as AccountCard has one
        // too.
        const QString all =
            "SELECT CardNumber, CardType, c.ShortName, c.StatCode, Pin, MiscEntry, c.ExpDate, c.MonthAlloc, "
            "Odometer,"
            " c.ProdRestrictCode, Qul2Acct, a.ShortName, ac.StatCode, ac.DailyAlloc, c." +
            QString(ownFields).replace(", ", ", c.") +
            " FROM Card c JOIN Account a USING (AcctNum) JOIN AccountCard ac USING (AcctNum) ORDER BY 1";
        // The count keeps two empty results from passing as equal.
        EXPECT_EQ(other.rows(all).size(), 15);
        EXPECT_EQ(other.row(all), db.row(all));
    }
}
