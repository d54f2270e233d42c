/*
 * Checks how distance and miles per gallon are worked out from stored fuellings. A test fills
 * Transactions from short tuples, runs the calculation through the component or through the clear
 * and calculate functions, and compares one line of text for all rows. ODReason steers it: NULL
 * marks a fuelling that still waits, 0 one that is done, and -1 one whose product doesn't count.
 * In the results, 6 marks a reading that went backwards and 5 an economy outside the card's
 * estimate.
 */
#include "converter/export/fueleconomy.h"

#include "converter/transmute.h"
#include "domain/archive.h"
#include "fleetdatabase.h"
#include "platform/system/component.h"

#include <gtest/gtest.h>

using namespace converter;

namespace {
// GoogleTest makes a new fixture, and so a new database, for each test. The cases in a loop share
// one, where fill() renews the transactions but leaves settings and cards as they are.
class FuelEconomy : public testing::Test {
protected:
    /// Each fuelling is "day of March, Card1, Card2, Odometer, Qty, BadOd, ODReason".
    void fill(const QString &fuellings) {
        db.open().execute("DELETE FROM Transactions");
        // SQLite names the columns of VALUES column1, column2 and so on. The dates carry no time,
        // so two fuellings of one day are at the same moment, and row_number() keeps their
        // TransNum distinct.
        db.open().execute(
            "INSERT INTO Transactions (SiteID, TransNum, Date, Card1, Card2, Odometer, Qty, BadOd, ODReason)"
            " SELECT '003', row_number() OVER (), printf('2026-03-%02d', column1), column2, column3, column4,"
            " column5, column6, column7 FROM (VALUES " +
            fuellings + ')');
    }
    /// "MPG/distance/reason" for each, with "!" where it is a bad odometer.
    QString results() const {
        // Rows come in the order in which they were listed, not by date. NULL prints as nothing,
        // so "//-1" has neither economy nor distance, while "/0/6!" has a distance of 0 and is
        // flagged.
        return db
            .rows(
                "SELECT printf('%s/%s/%s%s', round(MPG, 2), MilesTraveled, ODReason, iif(BadOd, '!', '')) "
                "FROM Transactions ORDER BY rowid")
            .join(' ');
    }
    // Takes the component's way, where a failure comes back as an error number and 0 means
    // success.
    int calculate(const QString &name = "HFW.mdb") const {
        const auto converter = createComponent<Transmute>();
        converter->HFWDBPath = db.folder();
        converter->HFWDBName = name;
        converter->ShowFormRequested = false;
        return converter->CalculateMPG();
    }

    // Clearing comes first, as the calculation passes over fuellings that are already done. Errors
    // arrive here as exceptions.
    QString recalculate(const std::optional<Period> &period = {}) const {
        Progress progress;
        ClearMPGFields(db.job().database(), period);
        CalculateMPGFields(db.job().database(), period, progress);
        return results();
    }
    /// With none but the fuellings of the days between the two.
    static Period between(int before, int after) {
        // Fuellings stand at midnight, so between(2, 5) takes in days 3 and 4: noon is past day 2,
        // and the end itself doesn't count.
        return {{QDate(2026, 3, before), QTime(12, 0)}, {QDate(2026, 3, after), QTime(0, 0)}};
    }

    const FleetDatabase db;
};

// The cards bring their own quotes so that they can also be NULL. fuelling(1, "1000", 9) gives
// "(1, '1001', '2001', '1000', 9, 0, NULL)", a fuelling that waits for its calculation.
QString fuelling(int day, const char *odometer, int quantity, const char *rest = "0, NULL",
                 const char *cards = "'1001', '2001'") {
    return QString("(%1, %2, '%3', %4, %5)").arg(day).arg(cards, odometer).arg(quantity).arg(rest);
}
}  // namespace

TEST_F(FuelEconomy, ReachesBackToTheLastUsableReading) {
    const QString start = fuelling(1, "1000", 9);
    // The distance runs from the last usable reading, and the fuel of the fuellings passed over on
    // the way is added. With 1200 entered twice, the later one gets 200 / (10 + 15) = 8 and the
    // earlier one 0. A lower reading such as 900 is flagged but still serves as the next start,
    // whereas 0 does not: 1400 then counts from 1000, 400 / (10 + 10) = 20. A fuelling with reason
    // -1 adds no fuel.
    const std::tuple<const char *, QStringList, const char *> cases[] = {
        {"by date, not as stored", {fuelling(2, "1200", 10), start}, "20.0/200/0 /0/0"},
        {"the same reading twice",
         {start, fuelling(2, "1200", 10), fuelling(3, "1200", 15), fuelling(4, "1300", 10)},
         "/0/0 /0/0 8.0/200/0 10.0/100/0"},
        {"the same reading twice, with no entry between",
         {start, fuelling(2, "1200", 10), fuelling(3, "", 10), fuelling(4, "1200", 5)},
         "/0/0 /0/0 /0/0 8.0/200/0"},
        {"the same reading at the same moment",
         {start, fuelling(2, "1200", 10), fuelling(2, "1200", 15), fuelling(4, "1300", 10)},
         "/0/0 /0/0 8.0/200/0 10.0/100/0"},
        {"the same moment",
         {start, fuelling(2, "1200", 10), fuelling(2, "1300", 10)},
         "/0/0 20.0/200/0 30.0/300/0"},
        {"no entry at the same moment, before and behind",
         {start, fuelling(2, "", 10), fuelling(2, "1200", 10), fuelling(2, "", 5), fuelling(3, "1300", 5)},
         "/0/0 /0/0 10.0/200/0 /0/0 10.0/100/0"},
        {"no entry between two of the same moment",
         {start, fuelling(2, "1200", 10), fuelling(2, "", 10), fuelling(2, "1300", 5),
          fuelling(3, "1400", 5)},
         "/0/0 20.0/200/0 /0/0 20.0/300/0 20.0/100/0"},
        {"backwards", {start, fuelling(2, "900", 10), fuelling(3, "950", 10)}, "/0/0 /0/6! 5.0/50/0"},
        {"no entry, and a doubted one",
         {start, fuelling(2, "", 5), fuelling(3, "1111", 5, "1, 3"), fuelling(4, "1400", 10)},
         "/0/0 /0/0 //3! 20.0/400/0"},
        {"0, as nobody knew it",
         {start, fuelling(2, "0", 10), fuelling(3, "1400", 10)},
         "/0/0 /0/6! 20.0/400/0"},
        {"not a fuel",
         {start, fuelling(2, "1100", 5, "0, -1"), fuelling(3, "1200", 10)},
         "/0/0 //-1 20.0/200/0"},
        {"a single card sees its fuellings with vehicles",
         {start, fuelling(2, "1200", 10, "0, NULL", "'1001', NULL"),
          fuelling(3, "1500", 10, "0, NULL", "NULL, NULL")},
         "/0/0 20.0/200/0 /0/0"},
        {"no quantity, and too far",
         {start, fuelling(2, "1200", 0), fuelling(3, "99999999999", 10)},
         "/0/0 /200/0 /0/0"},
    };
    for (const auto &[name, fuellings, expected] : cases) {
        fill(fuellings.join(','));
        EXPECT_EQ(calculate(), 0) << name;
        EXPECT_EQ(results(), expected) << name;
    }
    // A database that isn't there must be reported by its number, not thrown.
    EXPECT_EQ(calculate("missing.mdb"), ErrorNumber::FileNotFound);
}

TEST_F(FuelEconomy, TakesAgainWhatFollowsALateOrMendedFuelling) {
    const QString start = fuelling(1, "1000", 9, "0, 0"), late = fuelling(2, "1100", 10);
    // Marked as done but without figures, so "//0" in the results shows that a fuelling was left
    // alone.
    const auto done = [](int day, const char *odometer) { return fuelling(day, odometer, 10, "0, 0"); };
    // A new fuelling changes the ones whose distance or fuel it takes part in, and no others. In
    // the second case the entry without a reading and both at 1400 are taken again, the last with
    // 300 / (10 + 10 + 10) = 10, but 1500 keeps its "//0" because its start is still 1400.
    const std::tuple<const char *, QStringList, const char *> cases[] = {
        {"only the next one of its vehicle",
         {start, late, fuelling(3, "70", 10, "0, 0", "'1001', '2002'"), done(4, "1300"), done(5, "1400")},
         "//0 10.0/100/0 //0 20.0/200/0 //0"},
        {"past no entry, and the same reading twice",
         {start, late, done(3, ""), done(4, "1400"), done(5, "1400"), done(6, "1500")},
         "//0 10.0/100/0 /0/0 /0/0 10.0/300/0 //0"},
        {"at the moment and the reading of another",
         {start, done(3, "1300"), done(4, "1400"), fuelling(3, "1300", 5)},
         "//0 /0/0 10.0/100/0 20.0/300/0"},
        {"between two at the same reading, which part",
         {start, done(2, "1200"), done(4, "1200"), fuelling(3, "1150", 10)},
         "//0 20.0/200/0 5.0/50/0 /0/6!"},
        {"behind one that the import doubts",
         {start, done(3, "1300"), done(4, "1400"), fuelling(2, "1111", 5, "1, 3")},
         "//0 20.0/300/0 //0 //3!"},
        {"no longer backwards", {start, late, fuelling(3, "1300", 10, "1, 6")}, "//0 10.0/100/0 20.0/200/0"},
    };
    for (const auto &[name, fuellings, expected] : cases) {
        fill(fuellings.join(','));
        EXPECT_EQ(calculate(), 0) << name;
        EXPECT_EQ(results(), expected) << name;
    }
}

TEST_F(FuelEconomy, FollowsTheVehicleWhereverItsCardStands) {
    db.open().execute("DELETE FROM Card");
    db.open().execute(
        "INSERT INTO Card (CardNumber, CardType, ShortName, EstMPG, MPGRange)"
        " VALUES ('1001', 'D', 'RIVERA', 5, 1), ('2001', 'V', 'TRUCK', 20, 1)");
    db.open().execute("UPDATE SystemSettings SET BadOd_EstMPG = TRUE");
    const auto with = [](const char *cards, int day, const char *odometer) {
        return fuelling(day, odometer, 10, "0, NULL", cards);
    };
    // The vehicle's card stands second, first, alone and second again on days 1 to 4, and each
    // step still gives 200 / 10 = 20. The reading of 70 on day 5 begins a series of its own, so it
    // isn't taken as a step back from 1600.
    fill(QStringList{fuelling(1, "1000", 9), with("'2001', '1001'", 2, "1200"),
                     with("'2001', NULL", 3, "1400"), fuelling(4, "1600", 10),
                     with("'gone', '1001'", 5, "70"), with("'1001', 'gone'", 6, "120"),
                     with("'gone', NULL", 7, "170")}
             .join(','));
    // Has to follow fill(), which replaces the rows.
    db.open().execute("UPDATE Transactions SET VehcName = 'RIVERA' WHERE Card2 = '1001'");
    EXPECT_EQ(calculate(), 0);
    EXPECT_EQ(results(), "/0/0 20.0/200/0 20.0/200/0 20.0/200/0 /0/0 5.0/50/0 /50/5!");
}

TEST_F(FuelEconomy, ReachesBackIntoTheArchive) {
    const QString all =
        QStringList{fuelling(1, "1000", 9), fuelling(2, "", 10), fuelling(3, "", 10), fuelling(4, "1600", 10)}
            .join(',');
    fill(all);
    db.archive("Transactions", "Date < '2026-03-04'");
    fill(all);  // the third stands in both, as after an archiving that was interrupted
    // Leaves days 3 and 4 here, with days 1 to 3 in the archive. Day 3 must count once: 600 / (10
    // + 10 + 10) = 20, where counting it twice would give 15.
    db.open().execute("DELETE FROM Transactions WHERE Date < '2026-03-03'");
    EXPECT_EQ(calculate(), 0);
    EXPECT_EQ(results(), "/0/0 20.0/600/0");

    db.loseArchive(QDate(2026, 3, 3));
    // The exception must come before anything is cleared, as the unchanged results below show.
    EXPECT_THROW(ClearMPGFields(db.job().database(), std::nullopt), Error);
    EXPECT_EQ(results(), "/0/0 20.0/600/0");
    // Puts day 3 back among the waiting. Without the archive its calculation fails, and its reason
    // stays NULL so that a later run can take it up.
    db.open().execute("UPDATE Transactions SET ODReason = NULL WHERE Odometer = ''");
    EXPECT_EQ(calculate(), ErrorNumber::DatabaseNotFound);
    EXPECT_EQ(results(), "/0/ 20.0/600/0");
}

TEST_F(FuelEconomy, RecalculatesAPeriodAgainstTheCardsEstimate) {
    fill(QStringList{fuelling(1, "1000", 9), fuelling(2, "1100", 10), fuelling(3, "1200", 10),
                     fuelling(4, "1400", 10), fuelling(5, "1500", 10)}
             .join(','));
    calculate();
    db.open().execute("UPDATE SystemSettings SET BadOd_EstMPG = TRUE");
    // Allows 16 to 20. Day 3 with 10 loses its economy and is flagged, but its reading still
    // serves day 4, whose 200 / 10 = 20 just fits. Days 2 and 5 lie outside the period and keep
    // their 10.
    db.open().execute("UPDATE Card SET EstMPG = 18, MPGRange = 2");
    EXPECT_EQ(recalculate(between(2, 5)), "/0/0 10.0/100/0 /100/5! 20.0/200/0 10.0/100/0");
    // Now 8 to 12 fit, so over the whole table day 4 is the one flagged.
    db.open().execute("UPDATE Card SET EstMPG = 10");
    EXPECT_EQ(recalculate(), "/0/0 10.0/100/0 10.0/100/0 /200/5! 10.0/100/0");
}

TEST_F(FuelEconomy, FlagsNoUnfitEconomyOfAFuellingThatHandsItsDistanceOn) {
    db.open().execute("UPDATE SystemSettings SET BadOd_EstMPG = TRUE");
    db.open().execute("UPDATE Card SET EstMPG = 8, MPGRange = 2");
    // Alone, the first one would have 400 / 20 = 20, outside the 6 to 10 allowed, and "flagged" is
    // how it looks after such a run. Once the second one shares its reading, the distance moves
    // there, 400 / (20 + 30) = 8, and the flag must go.
    const QString start = fuelling(1, "10000", 50, "0, 0"), first = fuelling(2, "10400", 20),
                  flagged = fuelling(2, "10400", 20, "1, 5"), second = fuelling(2, "10400", 30);
    const std::tuple<const char *, QStringList, const char *> cases[] = {
        {"together", {start, first, second}, "//0 /0/0 8.0/400/0"},
        {"the second one later", {start, flagged, second}, "//0 /0/0 8.0/400/0"},
        {"three",
         {start, first, fuelling(2, "10400", 18), fuelling(2, "10400", 12)},
         "//0 /0/0 /0/0 8.0/400/0"},
        {"the last one doesn't fit either", {start, flagged, fuelling(2, "10400", 10)}, "//0 /0/0 /400/5!"},
        {"lower than the last reading",
         {start, fuelling(2, "900", 9, "1, 6"), fuelling(2, "900", 9)},
         "//0 /0/6! /0/6!"},
    };
    for (const auto &[name, fuellings, expected] : cases) {
        fill(fuellings.join(','));
        EXPECT_EQ(calculate(), 0) << name;
        EXPECT_EQ(results(), expected) << name;
    }
}

TEST_F(FuelEconomy, CountsADistanceOnceWhereARecalculationOrTheArchiveEndsBetweenEqualReadings) {
    const QString start = fuelling(1, "1000", 9), first = fuelling(2, "1200", 10),
                  second = fuelling(3, "1200", 15), next = fuelling(4, "1300", 5);
    fill(QStringList{start, first, second}.join(','));
    calculate();
    // Takes in day 2 alone. Its 200 miles already stand with day 3, outside the period, so it must
    // stay at 0.
    EXPECT_EQ(recalculate(between(1, 3)), "/0/0 /0/0 8.0/200/0");

    fill(QStringList{start, first}.join(','));
    // Has to run before the archiving, so that the archived fuelling already holds the 200 miles.
    // Day 3 then gets 0, and day 4 gets 100 / (15 + 5) = 5.
    calculate();
    db.archive("Transactions");
    fill(QStringList{second, next}.join(','));
    EXPECT_EQ(calculate(), 0);
    EXPECT_EQ(results(), "/0/0 5.0/100/0") << "the second one's fuel counts for the next";
}

TEST_F(FuelEconomy, FlagsNoEntryThatTheOperatorHasConfirmed) {
    fill(QStringList{fuelling(1, "1000", 9), fuelling(2, "900", 10), fuelling(3, "950", 10)}.join(','));
    // Once confirmed, 900 is no longer flagged as backwards, and 950 counts from it.
    db.open().execute("UPDATE Transactions SET OdomMod = TRUE WHERE Odometer = '900'");
    EXPECT_EQ(calculate(), 0);
    EXPECT_EQ(results(), "/0/0 /0/0 5.0/50/0");
}

TEST_F(FuelEconomy, RecalculatesByThePresentSettingOfEachProduct) {
    fill(QStringList{fuelling(1, "1000", 9), fuelling(2, "1100", 10), fuelling(3, "1111", 10),
                     fuelling(4, "1200", 10), fuelling(5, "1300", 10)}
             .join(','));
    // Day 2 gets product 02, days 3 and 4 get 03, and the others 01. As 03 is marked with -1
    // below, day 5 counts from day 2: 200 / 10 = 20.
    db.open().execute(
        "UPDATE Transactions SET ProdId = CASE Odometer WHEN '1100' THEN '02' WHEN '1111' THEN '03'"
        " WHEN '1200' THEN '03' ELSE '01' END");
    db.open().execute("UPDATE Transactions SET ODReason = -1 WHERE ProdId = '03'");
    db.open().execute("UPDATE SystemSettings SET BadOd_SameSeq = TRUE");
    calculate();
    EXPECT_EQ(results(), "/0/0 10.0/100/0 //-1 //-1 20.0/200/0");

    // Swaps the roles: 02 stops counting and 03 starts to. Fuellings already done keep their
    // figures until they are cleared.
    db.open().execute("UPDATE Products SET AffectsMPG = (ProdId <> '02')");
    calculate();
    EXPECT_EQ(results(), "/0/0 10.0/100/0 //-1 //-1 20.0/200/0") << "before anybody asks for it";
    // Covers days 2 to 4. The reading 1111 is now examined and flagged with 3, and day 4 counts
    // from day 1: 200 / (10 + 10) = 10. Day 5 keeps its old figures but loses its reason, as its
    // start has changed, and the next run gives it 100 / 10 = 10.
    EXPECT_EQ(recalculate(between(1, 5)), "/0/0 //-1 //3! 10.0/200/0 20.0/200/");
    calculate();
    EXPECT_EQ(results(), "/0/0 //-1 //3! 10.0/200/0 10.0/100/0") << "the one behind the period waited";
}
