/*
 * Checks what an import of tank gauge polls leaves in the database: which rows are stored, how
 * repeated entries are counted and when a whole file is refused. The tests build files from three
 * sample entries, or read a sample file, pass them through import() and compare the result, the
 * tables, the newest summary row or the log. Expected rows are text with | between fields and a
 * line break between rows, so an unwanted extra row also fails a comparison. Imports into the same
 * FleetDatabase build on each other, so their order matters.
 */
#include "fleetdatabase.h"
#include "platform/database/schema.h"

#include <gtest/gtest.h>

namespace {
// The highest rowid belongs to the latest import, so this has to be queried before the next import
// runs.
const QString lastSummary =
    "SELECT ImportType, NumRecords, Duplicates, InventoryRecs, DeliveryRecs, DeliveryDups"
    " FROM TransProcessed ORDER BY rowid DESC LIMIT 1";
const QString stored =
    "SELECT (SELECT count(*) FROM SiteTankInventory), (SELECT count(*) FROM SiteTankDeliveries)";

// After the entry code come date and time as yymmddhhmm, the tank at positions 14 and 15 counted
// from 0, and seven values of eight characters each: 16 + 7 * 8 = 72. The tests cut and patch
// entries by these positions.
const QByteArray reading = "i201260312081502 1000.50  998.25 2000.00   40.12    0.00  15.678    0.00\r\n";
// Behind the tank stand the start, 08:00, and the end, 08:30. The amount has to be computed from
// the values: 4200.250 - 1000.125 = 3200.125, and the water likewise: 0.50 - 0.00.
const QByteArray delivery =
    "i202260312081501260312080026031208301000.125 1000.00    0.00        4200.250 4000.00    0.50\r\n";
// The same delivery with its amount given outright. 3200.12 against the computed 3200.125 lets a
// test tell which of the two entries a stored amount came from.
const QByteArray reconciled = "i20B26031208150126031208002603120830                 3200.12 3100.00\r\n";

ImportResult import(const FleetDatabase &db, const QByteArray &content) {
    Progress progress;
    return ImportGauge(db.job(db.write("Gauge.dat", content)), progress);
}

// Makes one complete poll of site 012. Entries without a line end of their own run into the end
// mark, which the table of unreadable files relies on.
QByteArray block(const QByteArray &entries) {
    return "012\r\n" + entries + "***END***\r\n";
}
}  // namespace

TEST(GaugeImport, StoresADayOfReadingsAndDeliveriesOnce) {
    const FleetDatabase db;
    EXPECT_EQ(import(db, sample("gauge.dat")).errText, "");
    EXPECT_EQ(db.row(lastSummary), "3|63|0|60|3|0");
    EXPECT_EQ(db.row("SELECT TankID, count(*) FROM SiteTankInventory WHERE SiteID = '012' GROUP BY 1"),
              "1|12\n2|12\n3|12");
    EXPECT_EQ(import(db, sample("gauge.dat")).errText, "");
    // The second time, all 60 readings are duplicates but only 2 of the 3 deliveries. The third
    // appears in neither delivery column, just as an updated reconciled delivery does further
    // down.
    EXPECT_EQ(db.row(lastSummary), "3|63|60|0|0|2");
    EXPECT_EQ(db.row(stored), "60|3");
}

TEST(GaugeImport, ReadsTheFieldsOfEachEntry) {
    const FleetDatabase db;
    // The entry i203 is passed over with a line in the log. It must not fail the import or cost
    // the entries before it.
    EXPECT_EQ(import(db, block(reading + delivery + "i203\r\n")).errText, "");
    EXPECT_EQ(db.row("SELECT TankID, InventoryDate, InventoryTime, InventoryGross, ProductHeight, "
                     "Temperature, UseInRec FROM SiteTankInventory"),
              "2|2026-03-12 08:15:00|08:15:00|1000.5|40.12|15.7|1");
    // A plain delivery is dated by its end, 08:30. A reconciled one is dated by its start, which
    // is why the two need special care to meet in one row.
    EXPECT_EQ(db.row("SELECT TankID, DeliveryDate, StartTime, DeliveryTime, Delivered, DeliveredWater FROM "
                     "SiteTankDeliveries"),
              "1|2026-03-12 08:30:00|2026-03-12 08:00:00|08:30:00|3200.125|0.5");
    EXPECT_TRUE(db.log().contains("Unknown Entry in Tank Gauge Data File.  Entry is skipped"));
}

TEST(GaugeImport, GivesEachSiteItsReadingsAfterAPollThatBrokeOff) {
    const FleetDatabase db;
    db.open().execute("INSERT INTO Site (SiteId) VALUES ('000')");
    db.open().execute("INSERT INTO SiteTanks (SiteID, TankID) VALUES ('000', '2')");
    // The first two blocks have no end mark; the next site line ends them. The three readings
    // agree in tank and time, so only the site keeps them apart.
    EXPECT_EQ(import(db, "012\r\n" + reading + "000 03/13/26\r\n" + reading + "003 03/13/26\r\n" + reading +
                             "***END***\r\n")
                  .errText,
              "");
    EXPECT_EQ(db.row("SELECT SiteID FROM SiteTankInventory ORDER BY SiteID"), "000\n003\n012");
}

TEST(GaugeImport, RefusesALineThatWasCutWithTheNextPollBehindIt) {
    const FleetDatabase db;
    // Joins each line, cut after every possible character, to the site line of the next poll. The
    // longest cut, size() - 2, keeps the whole text and loses only the line end. The good reading
    // in front must not be stored either, which the count 0|0 below confirms for all rounds
    // together.
    for (const QByteArray &line : {reading, delivery, reconciled, QByteArray("***END***\r\n")})
        for (qsizetype cut = 1; cut <= line.size() - 2; ++cut) {
            const QByteArray next = "003 03/13/26 02:15\r\n" + reading + "***END***\r\n";
            EXPECT_NE(import(db, "012\r\n" + reading + line.left(cut) + next).errNumber, 0)
                << line.left(cut).constData();
        }
    // Here the site line itself is cut. It has 18 characters, so the last round runs two complete
    // site lines together, and that is refused as well.
    for (const QByteArray &siteLine : {QByteArray("003 03/13/26 02:15"), QByteArray("003")})
        for (qsizetype cut = 1; cut <= 18; ++cut) {
            const QByteArray merged = QByteArray("012 03/13/26 02:14").left(cut) + siteLine + "\r\n";
            EXPECT_EQ(import(db, merged + reading + "***END***\r\n").errNumber, 8501) << merged.constData();
        }
    EXPECT_NE(import(db, block(reading + "***EN003\r\n" + reading)).errNumber, 0);
    // 64 characters end right behind the temperature, so the last value has 2 characters instead
    // of 8 and might be the start of a longer number. The same 12 filled up with blanks is
    // accepted below.
    EXPECT_NE(import(db, block(reading.left(64) + "12\r\n")).errNumber, 0);
    EXPECT_EQ(db.row(stored), "0|0");
    EXPECT_EQ(import(db, block(reading.left(64) + "12      \r\n")).errText, "");
}

TEST(GaugeImport, UpdatesAReconciledDeliveryThatComesAgain) {
    const FleetDatabase db;
    import(db, block(reconciled));
    EXPECT_EQ(import(db, block(QByteArray(reconciled).replace("3200.12", "3300.00"))).errText, "");
    EXPECT_EQ(db.row("SELECT DeliveryDate, Delivered, ChangedOrRecGauge FROM SiteTankDeliveries"),
              "2026-03-12 08:00:00|3300|1");
    // An update counts as a record read, but neither as a new delivery nor as a duplicate.
    EXPECT_EQ(db.row(lastSummary), "3|1|0|0|0|0");
}

TEST(GaugeImport, KeepsOneRowForADeliveryThatComesPlainAndAdjusted) {
    // Moves the start to 23:50 on the 11th and the end to 00:20 on the 12th. Dated by end and by
    // start, the two forms of the delivery then fall on different days and must still be
    // recognised as one.
    const auto overMidnight = [](QByteArray entry) {
        return entry.replace("26031208002603120830", "26031123502603120020");
    };
    const QString amounts = "SELECT Delivered FROM SiteTankDeliveries";
    for (const auto &[plain, adjusted] :
         {std::pair(delivery, reconciled), {overMidnight(delivery), overMidnight(reconciled)}})
        for (const auto &[first, second] : {std::pair(plain, adjusted), {adjusted, plain}}) {
            const FleetDatabase db, archived;
            // The adjusted amount wins in either order, and a plain entry that comes last does not
            // bring back 3200.125.
            for (const QByteArray &entry : {first, second, first}) import(db, block(entry));
            EXPECT_EQ(db.row(amounts), "3200.12");

            import(archived, block(reading + first));
            for (const char *table : {"SiteTankInventory", "SiteTankDeliveries"}) archived.archive(table);
            // With the rows archived, the reading is 1 duplicate and the two forms of the delivery
            // are 2 more. Nothing counts as new.
            EXPECT_EQ(import(archived, block(reading + first + second)).errText, "");
            EXPECT_EQ(archived.row(lastSummary), "3|3|1|0|0|2");
        }

    const FleetDatabase db;
    import(db, block(delivery));
    db.open().execute("UPDATE SiteTankDeliveries SET Delivered = 3150, ChangedOrRecGauge = TRUE");
    import(db, block(reconciled));
    EXPECT_EQ(db.row(amounts), "3150") << "as the operator has corrected it";
}

TEST(GaugeImport, KeepsOneRowForADeliveryWhoseStartIsAdjusted) {
    // Both variants keep the end, 08:30, and move only the start: to 08:10 and to 23:50 of the day
    // before. The end is what still ties them to the plain delivery.
    const QByteArray adjusted = QByteArray(reconciled).replace("2603120800", "2603120810");
    const QByteArray again = QByteArray(reconciled).replace("2603120800", "2603112350");
    // The empty name stands for the round in which nothing is archived.
    for (const char *archived : {"", "SiteTankDeliveries"}) {
        const FleetDatabase db;
        import(db, block(delivery));
        import(db, block(adjusted));
        EXPECT_EQ(db.row("SELECT DeliveryDate, StartTime FROM SiteTankDeliveries"),
                  "2026-03-12 08:10:00|08:10:00");
        if (*archived) db.archive(archived);
        for (const QByteArray &entry : {delivery, again, delivery}) import(db, block(entry));
        // The last reconciled start stays although the plain entry arrives once more. If the row
        // was archived, none of the forms may reappear as a new delivery.
        EXPECT_EQ(db.row("SELECT DeliveryDate, DeliveryTime FROM SiteTankDeliveries"),
                  *archived ? "" : "2026-03-11 23:50:00|08:30:00");
    }
}

TEST(GaugeImport, TakesADeliveryThatIsPolledAfterItsDayWasArchived) {
    const FleetDatabase db;
    import(db, block(delivery));
    db.archive("SiteTankDeliveries");
    // The archive date now lies behind the 12th, yet that alone must not drop the late delivery of
    // that day. Only the entry that is itself in the archive is a duplicate: 3 records, 2 new, 1
    // repeated.
    Schema(db.open()).setProperty("LastArchiveDate", QDate(2026, 3, 13));
    const QByteArray late = QByteArray(delivery).replace("2603120830", "2603121030");
    const QByteArray nextDay = QByteArray(delivery).replace("260312", "260313");
    EXPECT_EQ(import(db, block(delivery + late + nextDay)).errText, "");
    EXPECT_EQ(db.row("SELECT DeliveryDate FROM SiteTankDeliveries"),
              "2026-03-12 10:30:00\n2026-03-13 08:30:00");
    EXPECT_EQ(db.row(lastSummary), "3|3|0|0|2|1");
}

TEST(GaugeImport, StoresAManifoldGroupForItsMaster) {
    // In 034 the tank of type 3 receives the data and in 064 the one of type 6, while 634 shows
    // that 3 goes before 6. A group with neither is refused, and so is 354 although it has a 3.
    const struct {
        const char *types;  // of the tanks 1 to 3, which all carry group 1
        const char *stored;
    } cases[] = {{"034", "2"}, {"064", "2"}, {"634", "2"}, {"354", ""}, {"004", ""}};
    for (const auto &[types, stored] : cases) {
        const FleetDatabase db;
        // substr counts from 1, so tank 1 gets the first character of types.
        db.open().execute("UPDATE SiteTanks SET LGGrp = '1', Ttype = substr(?, TankID, 1)", types);
        for (const QByteArray &entry : {reading, delivery, reconciled}) {
            // Overwrites the tank number: 51 addresses group 1 instead of a single tank.
            const QByteArray ofGroup = QByteArray(entry).replace(14, 2, "51");
            EXPECT_EQ(import(db, block(ofGroup)).errNumber, *stored ? 0 : 9999) << types;
        }
        // The join yields a line for each pair of rows, so a single 2 also proves that the plain
        // and the reconciled delivery share one row.
        EXPECT_EQ(db.row("SELECT TankID FROM SiteTankInventory JOIN SiteTankDeliveries USING (TankID)"),
                  stored)
            << types;
    }
}

TEST(GaugeImport, LeavesOutArchivedDaysWhileTheArchiveIsMissing) {
    const auto nextDay = [](QByteArray entry) { return entry.replace("260312", "260313"); };
    const FleetDatabase db;
    db.loseArchive(QDate(2026, 3, 12));
    EXPECT_EQ(
        import(db, block(reading + delivery + reconciled + nextDay(reading) + nextDay(delivery))).errText,
        "");
    // Without a join condition, one line comes out only if each table holds exactly one row, here
    // that of the 13th.
    EXPECT_EQ(db.row("SELECT InventoryDate, DeliveryDate FROM SiteTankInventory, SiteTankDeliveries"),
              "2026-03-13 08:15:00|2026-03-13 08:30:00");
    EXPECT_TRUE(db.log().contains("site 012, tank 2, 2026-03-12 08:15"));
    EXPECT_TRUE(db.log().contains("site 012, tank 1, 2026-03-12 08:00"));
}

TEST(GaugeImport, LeavesNothingOfAFileThatItCantRead) {
    // Each content has a good reading before its fault, so the empty tables checked afterwards
    // show that a failure takes back what was already read.
    const struct {
        // The reading cut to 60 characters has no line end, so the end mark follows directly and
        // the columns of the temperature hold "  15***E", which is no number.
        QByteArray content;
        int number;
        // Line numbers in the messages count the site line as 1, the good reading as 2 and the
        // faulty entry as 3.
        const char *logged;
    } cases[] = {
        {block(reading) + "abc\r\n", 8501, "Error in Site ID"},
        {"012\r\n" + reading, 8503, "Unexpected end of file"},
        {block(reading) + "012", 8503, "Unexpected end of file"},
        {block(reading + reading.left(60)), ErrorNumber::TypeMismatch,
         "Exception occurred in TxtConverter.ParseInventory. (@Line: 3)  System Reports ID: 13;"},
        {block(reading + "i202260312081509" + delivery.mid(16)), ErrorNumber::RelatedRecordMissing,
         "Exception occurred in TxtConverter.ParseDelivery. (@Line: 3) System Reports ID: 3201;"},
        {block(reading + QByteArray(reading).replace("081502", "081659")), 9999,
         "(@Line: 3) No tanks configured for manifold group 59"},
    };
    const FleetDatabase db;
    for (const auto &c : cases) {
        EXPECT_EQ(import(db, c.content).errNumber, c.number) << c.logged;
        EXPECT_TRUE(db.log().contains(c.logged)) << c.logged;
    }
    EXPECT_TRUE(import(db, cases[3].content).errText.contains("Gauge.dat, line 3, site 012:\ni201"));
    EXPECT_TRUE(import(db, cases[4].content).errText.startsWith("Tank 9 has not been entered"));
    EXPECT_TRUE(import(db, "088\r\n" + reading).errText.startsWith("Data from unknown Site"));
    EXPECT_EQ(db.row(stored), "0|0");
    EXPECT_EQ(db.rows("SELECT * FROM TransProcessed"), QStringList());

    // The file holds just a reading, but the import needs the table of deliveries all the same.
    db.open().execute("DROP TABLE SiteTankDeliveries");
    EXPECT_EQ(import(db, block(reading)).errNumber, ErrorNumber::TableNotFound);
    EXPECT_TRUE(db.log().contains("Error opening Table. System Reports ID: "));
}
