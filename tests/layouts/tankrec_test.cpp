/*
 * Tests the tank reconciliation by filling a small database, making the report and comparing what
 * it leaves behind. The fixture's short methods write tanks, pumps, readings, sales and
 * deliveries; makeReport() then fills the table SiteReconciliation, which table() reads back as
 * text. Other checks look at the lines on the pages or at the error log. Tests often change the
 * data and make the report again, so later expectations build on the rows added before them.
 */
#include "platform/system/files.h"
#include "reportfleet.h"

#include <gtest/gtest.h>
#include <QFile>

using namespace runner;

namespace {
constexpr auto noon = "2026-03-02 12:00:00", midnight = "2026-03-03", evening = "2026-03-03 18:00:00";

// The test framework makes a new object for each test, and with it a new folder and database.
class Reconciliation : public testing::Test, public ReportFolder {
protected:
    // Site 002 gets no tanks or readings; it serves to show that its sales stay out of the figures
    // of 001.
    Reconciliation() { add("rows Site SiteId\n    001\n    002"); }

    // In these tests Ttype 0 is a plain tank, 1 and 2 are the primary and secondary tank of a
    // blend, 7 is the blend itself, 3 a manifold's master and 4 a slave that names its master as
    // PrimaryTankId. Rows add to those already there.
    void tanks(const QString &rows) {
        add("rows SiteTanks SiteID | TankID | Ttype | PrimaryTankId | SecondaryTankId | "
            "PrimBlendPercentage\n" +
            rows);
    }
    // The hose columns hold tank numbers. A sale at "021" is thus pump 02, hose 1, and belongs to
    // the tank named in Hose1.
    void pumps(const QString &rows) { add("rows SitePumps SiteId | Pump | Hose1 | Hose2\n" + rows); }
    // Gross is 10 more than net, so a result shows which of the two was used. A reading with used
    // = false is stored but should not open or close a period.
    void reading(const char *tank, const char *at, double net, bool used = true) {
        open(file).execute(
            "INSERT INTO SiteTankInventory (SiteID, TankID, InventoryDate, InventoryNet,"
            " InventoryGross, UseInRec) VALUES ('001', ?1, ?2, ?3, ?3 + 10, ?4)",
            tank, at, net, used);
    }
    // Quantity is a Value so that a test can pass null. The counter gives each sale its own
    // TransNum.
    void sale(const char *pump, const char *at, Value quantity, bool leftOut = false,
              const char *site = "001") {
        open(file).execute(
            "INSERT INTO Transactions (SiteID, TransNum, Date, Pump, Qty, DontIncludeInRec)"
            " VALUES (?, ?, ?, ?, ?, ?)",
            site, ++m_sales, at, pump, quantity, leftOut);
    }
    // The gross quantity is 1 more than the net. Parameters are numbered because the net one is
    // used twice.
    void delivery(const char *start, const char *end, double net, bool corrected = false,
                  const char *tank = "01") {
        open(file).execute(
            "INSERT INTO SiteTankDeliveries (SiteID, TankID, StartTime, DeliveryDate, DeliveredNet,"
            " Delivered, ChangedOrRecGauge) VALUES ('001', ?5, ?1, ?2, ?3, ?3 + 1, ?4)",
            start, end, net, corrected, tank);
    }
    // The common start: one period from 1000 down to 900, with hose 1 of pump 02 on tank 01 and no
    // tank on hose 2.
    void oneTank() {
        tanks("    001 | 01 | 0 | | |");
        pumps("    001 | 02 | 01 |");
        reading("01", noon, 1000);
        reading("01", midnight, 900);
    }

    // Nulls become "-", so that they show in the expected text and differ from an empty value.
    QStringList read(const QString &sql, const QString &from = "HFW.mdb") {
        QStringList rows;
        for (const Row &row : open(from).read(sql)) {
            QStringList fields;
            for (int i = 0; i < row.size(); ++i) fields << (row.isNull(i) ? "-" : row[i].toString());
            rows << fields.join(' ');
        }
        return rows;
    }
    QStringList table() {
        return read(
            "SELECT TankID, OpenVolume, CalcDelivery, MeteredSales, BlendedSales, PolledInventory, Comment"
            " FROM SiteReconciliation ORDER BY TankID, OpenDate");
    }
    QStringList logged() {
        return read("SELECT ErrorNum, ErrorType, Description FROM Errors", "Tallixerr.mdb");
    }
    // The report must run first, because it is what writes the table.
    QStringList reconciled() {
        makeReport(run);
        return table();
    }
    // Returns an empty text if nothing is thrown, so that a comparison with the expected message
    // fails.
    QString failure() {
        try {
            makeReport(run);
        } catch (const Error &error) {
            EXPECT_EQ(error.number(), ERR_RECONCILE);
            return error.text();
        }
        return {};
    }

    // Tells reading(), sale() and delivery() where to write. tanks() and pumps() write to the main
    // database regardless.
    QString file = "HFW.mdb";
    ReportOrder run = order("cTank Reconciliation", {.from = QDateTime({2026, 3, 1}, {0, 0}),
                                                     .to = QDateTime({2026, 3, 31}, {23, 59, 59})});

private:
    int m_sales = 0;
};
}  // namespace

// A period excludes its opening moment and includes its closing one. The sale of 1 at noon is
// therefore left out, and that of 0.2 at midnight belongs to the first period.
TEST_F(Reconciliation, WhatHappensAtAReadingCountsOnceInThePeriodThatItCloses) {
    oneTank();
    reading("01", "2026-03-03 06:00:00", 5, false);
    reading("01", evening, 1380.5);
    reading("01", "2026-04-01", 7);
    sale("021", noon, 1);
    sale("021", "2026-03-02 12:00:01", 0.1);
    sale("021", midnight, 0.2);
    sale("021", "2026-03-03 07:00:00", 20);
    sale("021", "2026-03-03 07:01:00", 40, true);
    sale("021", "2026-03-03 07:02:00", 80, false, "002");
    sale("022", "2026-03-03 07:03:00", 160);
    // The sale at midnight falls within this delivery but isn't added to it, as the delivery is
    // marked as corrected: the result is 300, not 300.2.
    delivery("2026-03-02 23:00:00", midnight, 300, true);
    delivery("2026-03-03 17:00:00", "2026-03-03 17:30:00", 500);
    // Ends one second after the last reading and so belongs to no period.
    delivery("2026-03-03 17:45:00", "2026-03-03 18:00:01", 700);

    EXPECT_EQ(reconciled(), QStringList({"01 1000 300 0.3 0 900 -", "01 900 500 20 0 1380.5 -"}));
    // The first period should close at 1000 + 300 - 0.3 = 1299.7 and is 399.7 short; the second
    // should close at 1380 and is 0.5 over. Together that is -399.2, or -1,966.50% of the 20.3
    // sold.
    EXPECT_TRUE(linesOf(makeReport(run)).contains("Grand total|800.000|20.300|0.000|-399.200|-1,966.50"));
    run.criteria.net = false;
    EXPECT_EQ(reconciled(), QStringList({"01 1010 301 0.3 0 910 -", "01 910 501 20 0 1390.5 -"}));

    // No reading lies in this range, which leaves no pages and also clears the rows of the run
    // before.
    run.criteria.from = QDateTime({2026, 3, 20}, {0, 0});
    EXPECT_EQ(makeReport(run).count(), 0);
    EXPECT_EQ(table(), QStringList());
}

// Sales during a delivery are added to what was delivered. Those of 10 and 2 count, the first once
// although both deliveries cover it: 100 + 200 + 12 = 312. The sale at 11:30 precedes the opening
// reading, and the one at 15:00:01 is just too late to be added but still counts as sold.
TEST_F(Reconciliation, ASaleDuringOverlappingDeliveriesIsAddedOnce) {
    oneTank();
    delivery("2026-03-02 11:00:00", "2026-03-02 14:30:00", 100);
    delivery("2026-03-02 14:00:00", "2026-03-02 15:00:00", 200);
    sale("021", "2026-03-02 11:30:00", 1);
    sale("021", "2026-03-02 14:10:00", 10);
    sale("021", "2026-03-02 15:00:00", 2);
    sale("021", "2026-03-02 15:00:01", 5);
    EXPECT_EQ(reconciled(), QStringList{"01 1000 312 17 0 900 Delivery Calculated"});
}

// DeliveryTime decides the end, even where DeliveryDate holds the start. The first delivery thus
// ends at 12:30 and counts, though its date equals the opening reading. The third runs past
// midnight to 00:20 on the next day, after the closing reading, which leaves 100 + 40.
TEST_F(Reconciliation, ADeliveryEndsWhereItsGaugeSaysSo) {
    oneTank();
    add("rows SiteTankDeliveries SiteID | TankID | DeliveryDate | StartTime | DeliveryTime | DeliveredNet | "
        "ChangedOrRecGauge\n"
        "    001 | 01 | 2026-03-02 12:00:00 | 12:00:00            | 12:30:00 | 100 | 1\n"
        "    001 | 01 | 2026-03-02 13:30:00 | 2026-03-02 13:00:00 | 13:30:00 | 40  | 0\n"
        "    001 | 01 | 2026-03-02 23:50:00 | 2026-03-02 23:50:00 | 00:20:00 | 7   | 1");
    EXPECT_EQ(reconciled(), QStringList{"01 1000 140 0 0 900 -"});

    run.layout = order("cTank Deliveries").layout;
    const QStringList lines = linesOf(makeReport(run)).filter("|03/0");
    EXPECT_EQ(lines, QStringList({"03/02/2026  12:00|03/02/2026  12:30|Yes|100.00",
                                  "03/02/2026  13:00|03/02/2026  13:30|40.00",
                                  "03/02/2026  23:50|03/03/2026  00:20|Yes|7.00"}));
}

TEST_F(Reconciliation, APumpWithoutHoseIsItsFirstHoseOrThatOfAnR410sProduct) {
    oneTank();
    tanks("    001 | 05 | 0 | | |");
    open().execute("UPDATE SiteTanks SET ProdId = TankID");
    pumps("    001 | 10 | 05 | 05\n    001 | 03 | 01 |\n    001 | 04 | 01 | 05");
    // "102" is pump 02 if it comes from an R410, otherwise hose 2 of pump 10. "103" can't be a
    // hose 3 of pump 10, so it is pump 03. For an R410 the product picks the hose of pump 04: 05
    // leads to tank 05, while 07 fits neither hose and falls back on the first. A hose that is
    // given, as in "041", outweighs the product.
    const struct {
        const char *pump;
        bool fromR410, isOfTheTank;
        const char *product = "01";
    } cases[] = {{"102", true, true},        {"110", true, false},      {"021", true, true},
                 {"102", false, false},      {"103", false, true},      {"02", false, true},
                 {"2", false, true},         {"10", false, false},      {"104", true, true},
                 {"104", true, false, "05"}, {"104", true, true, "07"}, {"041", true, true, "05"},
                 {"104", false, true, "05"}, {"04", false, true, "05"}};
    for (const auto &[pump, fromR410, isOfTheTank, product] : cases) {
        open().execute("DELETE FROM Transactions");
        sale(pump, "2026-03-02 13:00:00", 7);
        // Sets what sale() leaves out; the delete above makes sure that this is the one row.
        open().execute("UPDATE Transactions SET R410Trans = ?, ProdId = ?", fromR410, product);
        EXPECT_EQ(reconciled(), QStringList{isOfTheTank ? "01 1000 0 7 0 900 -" : "01 1000 0 0 0 900 -"})
            << pump;
        EXPECT_EQ(linesOf(makeReport(run)).filter("no tank"), QStringList()) << pump;
    }
}

// Hose 2 of pump 02 has no tank, pump 03 names a tank 09 that doesn't exist, and one sale has no
// pump: 1000 + 200 + 0.5. The other three are marked to be left out, at another site, or after the
// last reading.
TEST_F(Reconciliation, ThePageTellsOfSalesThatBelongToNoTank) {
    oneTank();
    pumps("    001 | 03 | 09 |");
    sale("022", "2026-03-02 13:00:00", 1000);
    sale("031", "2026-03-02 14:00:00", 200);
    sale("", midnight, 0.5);
    sale("022", "2026-03-02 15:00:00", 1, true);
    sale("022", "2026-03-02 15:00:00", 2, false, "002");  // where nothing is reconciled
    sale("022", evening, 4);
    EXPECT_EQ(
        linesOf(makeReport(run)).filter("no tank"),
        QStringList("Site 001: 3 sales of 1,200.500 gallons in all belong to no tank and are not counted."
                    " Check the site's pumps and hoses."));
}

// The same limits hold as for sales: the transaction at the opening noon is ignored, the one at
// the closing midnight is counted.
TEST_F(Reconciliation, ThePageTellsOfIncompleteTransactions) {
    oneTank();
    const auto remark = [&] { return linesOf(makeReport(run)).filter("incomplete").join('\n'); };
    EXPECT_EQ(remark(), "");
    add("rows TransIncomplete SiteID | TransNum | Date | Qty\n"
        "    001 | 1 | 2026-03-02 12:00:00 | 50\n"
        "    001 | 2 | 2026-03-02 13:00:00 | 1200.5\n"
        "    002 | 3 | 2026-03-02 13:00:00 | 50");
    EXPECT_EQ(
        remark(),
        "Site 001: 1 incomplete transaction of 1,200.500 gallons is not counted. Complete and import it.");
    add("rows TransIncomplete SiteID | TransNum | Date | Qty\n    001 | 4 | 2026-03-03 | 1");
    EXPECT_EQ(remark(),
              "Site 001: 2 incomplete transactions of 1,201.500 gallons in all are not counted. Complete and "
              "import them.");
}

// Tank 03 takes a quarter from tank 01 and the rest from tank 02, so 10.01 splits into 2.5 and
// 7.51. The sale of 100 has no tank until 04 is defined; then 95 and 5 are added to the shares.
TEST_F(Reconciliation, ATankHasItsShareOfEveryBlendThatItFeeds) {
    tanks("    001 | 01 | 1 | | |\n    001 | 02 | 2 | | |\n    001 | 03 | 7 | 01 | 02 | 0.25");
    pumps("    001 | 01 | 01 | 02\n    001 | 02 | 03 | 04");
    for (const char *tank : {"01", "02"})
        for (const char *at : {noon, midnight}) reading(tank, at, 50);
    sale("021", "2026-03-02 13:00:00", 10.01);
    sale("022", "2026-03-02 14:00:00", 100);
    EXPECT_EQ(reconciled(), QStringList({"01 50 0 0 2.5 50 Primary Blend: 25.0%",
                                         "02 50 0 0 7.51 50 Secondary Blend: 75.0%"}));
    // The book volume is 50 - 2.5 = 47.5, and the reading is 2.5 above it, which is 100% of the
    // sales.
    EXPECT_EQ(linesOf(makeReport(run)).filter("Primary").value(0).section('|', 2, 9),
              "50.000|0.000|0.000|2.500|47.500|50.000|2.500|100.00");
    tanks("    001 | 04 | 7 | 01 | 02 | 0.95");
    EXPECT_EQ(reconciled(), QStringList({"01 50 0 0 97.5 50 Primary Blend: 25.0%, 95.0%",
                                         "02 50 0 0 12.51 50 Secondary Blend: 75.0%, 05.0%"}));

    // One that the Tanks window would refuse now.
    tanks("    001 | 05 | 7 | 01 | 02 | 1.5");
    pumps("    001 | 03 | 05 |");
    sale("031", "2026-03-02 15:00:00", 1000);
    // The sale of 1000 from the impossible blend changes neither share.
    EXPECT_EQ(reconciled(), QStringList({"01 50 0 0 97.5 50 Primary Blend: 25.0%, 95.0%",
                                         "02 50 0 0 12.51 50 Secondary Blend: 75.0%, 05.0%"}));
    EXPECT_EQ(linesOf(makeReport(run)).filter("blended tank"),
              QStringList("Site 001: blended tank 05 is set to 150.0% of its primary tank and is not counted."
                          " Correct it in Tanks."));
    open().execute("DELETE FROM SiteTanks WHERE TankID IN ('03', '04')");
    EXPECT_EQ(reconciled(), QStringList({"01 50 0 0 0 50 -", "02 50 0 0 0 50 -"}));
}

TEST_F(Reconciliation, AManifoldIsReconciledUnderItsMaster) {
    oneTank();
    open().execute("UPDATE SiteTanks SET Ttype = 3");
    // A master without slaves is still reconciled by itself, with a remark in the table and an
    // entry in the log.
    EXPECT_EQ(reconciled(), QStringList{"01 1000 0 0 0 900 No Manifold Slaves Defined!"});
    EXPECT_EQ(
        logged(),
        QStringList{"947 U Error: A Manifold Master Tank exists with NO defined children under site: 001"});

    tanks("    001 | 02 | 4 | 01 | |\n    001 | 03 | 4 | 01 | |");
    EXPECT_EQ(reconciled(), QStringList{"01 1000 0 0 0 900 -"}) << "its gauge reports it as one tank";
    for (const char *at : {noon, midnight}) {
        reading("02", at, 70);
        reading("03", at, 5);
    }
    sale("021", "2026-03-02 13:15:00", 10);
    delivery("2026-03-02 13:00:00", "2026-03-02 13:30:00", 200, false, "02");
    delivery("2026-03-02 13:10:00", "2026-03-02 13:40:00", 300);
    // Readings are summed over the three tanks: 1000 + 70 + 5 and 900 + 70 + 5. The sale at 13:15
    // falls within both deliveries but is added once: 200 + 300 + 10.
    EXPECT_EQ(reconciled(), QStringList{"01 1075 510 10 0 975 Delivery Calculated"});
}

// Tank 02 has no usable reading at midnight, so the two periods that touch midnight can't be
// summed. The last one can: 800 + 50 to 700 + 70, which is the -80 of the grand total.
TEST_F(Reconciliation, AManifoldWithoutAllItsReadingsIsPassedOver) {
    oneTank();
    tanks("    001 | 02 | 4 | 01 | |");
    open().execute("UPDATE SiteTanks SET Ttype = 3 WHERE TankID = '01'");
    reading("01", evening, 800);
    reading("01", "2026-03-04", 700);
    for (const char *at : {noon, "2026-03-04"}) reading("02", at, 70);
    reading("02", midnight, 60, false);
    reading("02", evening, 50);
    const QString passedOver = "- - - - - Passed over: tank 02 lacks a reading";
    EXPECT_EQ(reconciled(), QStringList({"01 " + passedOver, "01 " + passedOver, "01 850 0 0 0 770 -"}));
    EXPECT_TRUE(linesOf(makeReport(run)).contains("Grand total|0.000|0.000|0.000|-80.000"));

    // Once the master's reading at midnight is out of use as well, noon to evening becomes a
    // single period that both tanks can close.
    open().execute("UPDATE SiteTankInventory SET UseInRec = FALSE WHERE InventoryDate = ?", midnight);
    EXPECT_EQ(reconciled(), QStringList({"01 1070 0 0 0 850 -", "01 850 0 0 0 770 -"}));
}

// The steps build on each other: the sale without a quantity is deleted before the tank is made
// part of a missing blend, and the missing pumps are then reported ahead of that blend.
TEST_F(Reconciliation, AFailureIsToldAndLoggedAndLeavesTheTableAsItWas) {
    oneTank();
    const QStringList before = reconciled();
    sale("021", "2026-03-02 13:00:00", nullptr);
    EXPECT_EQ(failure(),
              "Error: 3314\r\nThe quantity of a transaction from tank 01 is missing.\r\n\nReport aborted!");
    open().execute("DELETE FROM Transactions");
    open().execute("UPDATE SiteTanks SET Ttype = 1");
    EXPECT_TRUE(failure().startsWith("Error: A referenced 'Blended' tank not found!"));
    open().execute("DELETE FROM SitePumps");
    EXPECT_EQ(failure(),
              "Error: No Pumps configured for a defined tank under site: 001, tank 01\r\n\nReport aborted!");

    EXPECT_EQ(read("SELECT ErrorNum, ErrorType FROM Errors", "Tallixerr.mdb"),
              QStringList({"947 R", "947 R", "947 U"}));
    // The rows of the last successful run have to survive all three failures.
    EXPECT_EQ(table(), before);
}

TEST_F(Reconciliation, TheArchiveIsReconciledWithTheTanksOfTheMainDatabase) {
    oneTank();
    sale("021", "2026-03-02 13:00:00", 1);
    // From here on readings and sales go to the archive. The readings and the sale that the main
    // database already holds must not show in the result.
    file = "Arch Of HFW.mdb";
    QFile::copy(programFolder() + "archTmpl.dat", path(file));
    reading("01", noon, 30);
    reading("01", evening, 28);
    sale("021", "2026-03-02 13:00:00", 2);
    // The main database has no tank 02, so its readings can't be used; the page says so once, not
    // for each reading.
    for (const char *at : {noon, midnight, evening}) reading("02", at, 5);
    run.archive = true;
    EXPECT_EQ(reconciled(), QStringList{"01 30 0 2 0 28 -"});
    EXPECT_EQ(linesOf(makeReport(run)).filter("passed over"),
              QStringList("Site 001 no longer has a tank 02. Its readings are passed over."));
}
