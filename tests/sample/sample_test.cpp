/*
 * Makes a sample folder and checks that its data is worth showing: each report layout yields
 * pages, the tank sums balance, and the vehicles' fuel economy is plausible. The last test runs
 * the sample program itself as a separate process.
 */
#include "platform/system/files.h"
#include "reports/runner/makereport.h"
#include "tools/sample/records.h"

#include <gtest/gtest.h>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

namespace {
class Sample : public testing::Test {
protected:
    // Layouts whose names start with e read HFWErr.mdb, the others the main database. The period
    // reaches from four months back to two months ahead.
    Pages report(const QString &layout) const {
        const QDateTime now = QDateTime::currentDateTime();
        return runner::makeReport(
            {.layout = programFolder() + layout,
             .database = layout.startsWith('e') ? folder.filePath("HFWErr.mdb") : db.path(),
             .criteria = {.from = now.addMonths(-4), .to = now.addMonths(2), .net = false}});
    }

    const QTemporaryDir folder;
    sample::Fleet fleet;
    // Built from folder and fleet, so it has to be declared after both.
    const Database db = Workspace().open(sample::makeSampleFolder(folder.path(), fleet));
};
}  // namespace

TEST_F(Sample, EveryReportHasSomethingToShowAndEverySiteSomethingToPoll) {
    const QStringList layouts = QDir(programFolder()).entryList({"*.vsr"});
    ASSERT_FALSE(layouts.isEmpty());
    for (const QString &layout : layouts) EXPECT_GT(report(layout).count(), 0) << qPrintable(layout);
    for (const sample::Station &station : fleet.stations) EXPECT_FALSE(station.site.unconfirmed().empty());
}

TEST_F(Sample, TheTanksLackOnlyWhatIsIncompleteAndTheVehiclesKeepTheirEconomy) {
    // The pages are not needed; the report is run before SiteReconciliation is read below.
    report("cTank Reconciliation.vsr");
    int tanks = 0;
    for (const Row &tank : db.read(
             "SELECT total(CalcDelivery), total(OpenVolume + CalcDelivery - MeteredSales - PolledInventory),"
             " (SELECT total(Qty) FROM TransIncomplete WHERE SiteID = r.SiteID AND ProdId = r.ProductID)"
             " FROM SiteReconciliation AS r GROUP BY SiteID, TankID")) {
        ++tanks;
        EXPECT_GT(tank.number(0), 0);
        // What is missing from a tank must equal its incomplete transactions, within 1. Opening
        // 1000, delivered 500, sold 300 and measured 1180 leave 20, so 20 must be found there.
        EXPECT_NEAR(tank.number(1), tank.number(2), 1);
    }
    EXPECT_EQ(tanks, 6);

    for (const Row &card : db.read("SELECT EstMPG, (SELECT avg(MPG) FROM Transactions WHERE CardNumber ="
                                   " ifnull(Card2, Card1)) FROM Card WHERE EstMPG > 0"))
        EXPECT_NEAR(card.number(1), card.number(0), card.number(0) / 10);
}

TEST(SampleProgram, LeavesAFolderInUseAndTheDefaultOneAlone) {
    const QTemporaryDir home;
    QDir(home.path()).mkpath("used/own");
    // The third name is the second one spelled differently. HOME is moved to a temporary folder,
    // so the default folder lies there too.
    for (const QString name : {"used", "Halcyon", "used/../Halcyon/"}) {
        EXPECT_EQ(QProcess::execute("env", {"HOME=" + home.path(), "timeout", "100",
                                            programFolder() + "sample", "--no-console", home.filePath(name)}),
                  1);
        EXPECT_FALSE(QFile::exists(home.filePath(name + "/HFW.mdb")));
    }
}
