/*
 * Builds throwaway databases with known contents for the report tests, and turns finished pages
 * into lists of text that a test can compare. A database is made once from the shipped template,
 * brought up to date and then copied into the folder of each ReportFolder. ReportFleet fills its
 * copy in a fixed order: the written rows, then the generated fuelings, then gauge readings
 * computed from the tanks and sales already stored. What was generated is also kept in memory, so
 * expected figures can be worked out without the SQL under test. The page functions at the end
 * depend on none of this data.
 */
#include "reportfleet.h"

#include "platform/database/schematext.h"
#include "platform/reports/page.h"
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "schema/dbupdater.h"
#include "shared/logging.h"

#include <QFile>
#include <QRandomGenerator>
#include <QRectF>

namespace {
// A "rows" line names a table and its columns, and the indented lines below it hold the values in
// that order. Some rows are there for their edge cases: card 3003 stands only under CardDeleted,
// card 3004 has an account that does not exist, and the account written Parks here is PARKS in the
// fuelings, so the two match only if case is ignored.
constexpr auto fleet = R"(
rows FuelProviders FuelProvId | Name | Address1 | City | State | ZipCode | ContactName | Phone1 | Fax | Email | Prod1 | Prod2
    1 | Bayside Petroleum | 18 Wharf Road | Alder Bay | OR | 97001 | Dana Whitfield | 555-010-4400 | 555-010-4401 | orders@bayside.example | Diesel | Unleaded
rows Site SiteId | Name | Address1 | City | State | ZipCode | Phone1 | System | FuelProvId
    001 | North Yard | 400 Quarry Lane | Mill Valley | OR | 97010 | 555-010-2001 | 5 | 1
    002 | Harbor Depot | 7 Pier Street | Alder Bay | OR | 97001 | 555-010-2002 | 3 |
rows SiteConnectInfo SiteID | Password1 | Password2
    001 | SECRET1 | SECRET2
rows SiteGauge SiteID | GaugeType | SecCode
    001 | 4 | SECRET3
rows SiteEmps SiteId | EmpID | FirstName | LastName | SSN | Phone | HireDate | Manager | MainCont
    001 | E-17 | Maria | Lindqvist | SECRET4 | 555-010-7001 | 2019-04-01 | 1 | 1
    001 | E-31 | Owen | Baptiste | SECRET4 | 555-010-7002 | 2023-09-18 | 0 | 0
    002 | E-08 | Ruth | Adeyemi | SECRET4 | 555-010-7003 | 2016-01-11 | 1 | 0
rows SiteTanks SiteID | TankID | ProdId | Ttype
    001 | 01 | 01 | 0
    001 | 02 | 04 | 0
    002 | 01 | 01 | 0
rows SitePumps SiteId | Pump | Hose1 | Hose2
    001 | 01 | 01 |
    001 | 04 | 02 | 02
    002 | 01 | 01 |
rows Account AcctNum | Name | ContName | Address1 | Address2 | City | State | ZipCode | Phone | EMail | LastDate | Deleted
    100 | Public Works | Alice Rivera | 12 Civic Plaza | Suite 300 | Mill Valley | OR | 97010 | 555-010-1100 | works@millvalley.example | 2026-03-28 | 0
    1005 | Fire and Rescue | Jonas Holm | 1 Station Road | | Mill Valley | OR | 97010 | 555-010-1200 | fire@millvalley.example | 2026-03-30 | 0
    200 | Société des Transports Scolaires de la Vallée Nord | Léa Dubois | 88 Rue des Écoles | | Alder Bay | OR | 97001 | 555-010-1300 | | 2026-03-29 | 0
    Parks | Parks and Recreation | | 5 Meadow Way | | Mill Valley | OR | 97010 | | | 2026-03-27 | 0
    900 | Closed Account | | | | | | | | | | 1
rows Card CardNumber | CardType | AcctNum | Name | ShortName | Pin | StatCode | ProdRestrictCode | QtyRestrictCode | ExpDate | LastDate | Odometer
    1001 | D | 100 | Alice Rivera | A RIVERA | SECRET | 00 | 00 | 00 | 2026-02-28 | 2026-03-28 |
    1002 | D | 1005 | Jonas Holm | J HOLM | SECRET | 02 | 03 | 06 | 2026-03-31 | 2026-03-30 |
    2001 | V | 100 | Dump Truck 12 | TRUCK 12 | | 00 | 03 | 07 | 2026-03-01 | 2026-03-28 | 84211
    7083050012345678901 | V | 1005 | Ladder Engine 3 | ENGINE 3 | | 00 | 00 | 00 | 2027-01-31 | 2026-03-30 | 40118
    2003 | V | 200 | School Bus 41 | BUS 41 | | 00 | 00 | 00 | | 2026-03-29 | 120455
    3001 | S | Parks | Mika Berg | M BERG | SECRET | 00 | 01 | 03 | | 2026-03-27 | 22019
    3002 | S | | Workshop | WORKSHOP | SECRET | 00 | 00 | 00 | | |
    3004 | S | ? | 3004 | 3004 | SECRET | 00 | 00 | 00 | | |
rows CardDeleted CardNumber | CardType | AcctNum
    3003 | S | 200
rows Prompts PromptId | Prompt | Type | Length
    P | ENTER PIN | N | 6
rows TransIncomplete SiteID | TransNum | Date | Card1 | Card2 | AcctNum | ProdId | Qty | TransTotal | Reason
    001 | 0907 | 2026-03-02 09:15:00 | 1099 | 2001 | 100 | 04 | 31.25 | 121.84 | Unknown Card1: 1099
    002 | 0912 | 2026-03-04 | 1001 | 2099 | 100 | 01 | 10.105 | 33.33 | Unknown Card2: 2099
rows TransProcessed Date | ImportType | NumRecords | Successful | Unsuccessful | Duplicates | Discarded | InventoryRecs | DeliveryRecs | DeliveryDups
    2026-03-02 23:10:00 | 2 | 59 | 54 | 1 | 0 | 4 | 0 | 0 | 0
    2026-03-03 23:12:00 | 3 | 4 | 0 | 0 | 0 | 0 | 3 | 1 | 0
rows SitePollLog SiteID | Date | TransPoll | GaugePoll | Update | Memo
    001 | 2026-03-02 | P | P | P |
    001 | 2026-03-03 | F | | | No carrier after three tries.
    002 | 2026-03-02 | P | | P |
)";

/// The cards of a fueling as they were read, and whose they are.
constexpr struct {
    // An empty string means that there is none. The first card need not be the driver's: 2003 is
    // read first and is the vehicle. The first digit of card1 also matters, because addFuelings()
    // takes '3' for a single card and '4' for a network card.
    const char *card1, *name1, *card2, *name2, *account, *driver, *vehicle;
} customers[] = {
    {"1001", "A RIVERA", "2001", "TRUCK 12", "100", "1001", "2001"},
    {"1002", "J HOLM", "7083050012345678901", "ENGINE 3", "1005", "1002", "7083050012345678901"},
    {"1001", "A RIVERA", "2003", "BUS 41", "200", "1001", "2003"},
    {"2003", "BUS 41", "", "", "200", "", "2003"},
    {"3001", "M BERG", "", "", "PARKS", "3001", ""},
    {"3002", "WORKSHOP", "", "", "", "3002", ""},
    {"3003", "K SATO", "", "", "200", "3003", ""},
    {"4SECRET000001234", "V:VISA", "", "", "", "", ""},
};

// Lets a missing card, name or account be stored as null, which SQL tells apart from an empty
// text.
Value textOrNull(const QString &text) {
    return text.isEmpty() ? Value() : Value(text);
}

QString currentDatabase() {
    static const QTemporaryDir folder;
    const QString path = folder.filePath("HFW.mdb");
    // QFile::copy doesn't overwrite, so the copy succeeds on the first call and the update runs
    // then. Later calls find the file in the static folder and go straight to its path.
    if (QFile::copy(programFolder() + "hfwtmplt.dat", path)) {
        const auto updater = createComponent<DBUpdater>();
        updater->HFWDBPath = folder.path();
        updater->HFWDBName = "HFW.mdb";
        updater->HFWVersion = 4;
        if (updater->Go()) throw Error(updater->ErrorNumber, updater->ErrorText);
    }
    return path;
}
}  // namespace

// A copy of its own lets a test change the database without touching that of another test.
ReportFolder::ReportFolder() {
    QFile::copy(currentDatabase(), path());
}

void ReportFolder::add(const QString &rows, const QString &file) const {
    build(open(file), rows);
}

runner::ReportOrder ReportFolder::order(const QString &layout, const runner::ReportCriteria &criteria) const {
    // The first letter of the layout picks the database: "cTank Reconciliation" reads the main
    // one, a name that starts with 'e' reads the log. Errors go to the log in both cases.
    return {.layout = programFolder() + layout + ".vsr",
            .database = layout.startsWith('e') ? path("Tallixerr.mdb") : path(),
            .criteria = criteria,
            .errorLog = path("Tallixerr.mdb"),
            .paper = QPageSize(QPageSize::Letter)};
}

ReportFleet::ReportFleet() {
    // Has to come first, since addGaugeReports() makes its rows from SiteTanks. The text is
    // decoded as UTF-8 for the accented names of account 200.
    add(QString::fromUtf8(fleet));
    open().execute("UPDATE UserStrings SET CompanyName = 'City of Mill Valley'");
    addFuelings();
    addGaugeReports();
    const QString log = path("Tallixerr.mdb");
    LogError(3024, "There is no file /srv/fuel/r410.trn.\r\n\nThe import was not started.", "R", log,
             "frmMain/ImportTransactions");
    LogAppError("Skt_HFWCom", "201", 912, "The site doesn't answer.", "002", log);
    LogDebug("Skt_HFWCom", "103", "103;OFFICE;SECRET1;SECRET2", log);
    LogDebug("Skt_HFWCom", "201", "201;/srv/fuel/r410.trn;1", log);
}

/// From the end of 2025 to April 2026, every fifth of them at midnight.
void ReportFleet::addFuelings() {
    // The fixed seed gives the same fuelings on each run. A draw that is added, removed or moved
    // changes the values of those after it.
    QRandomGenerator random(17);
    Workspace workspace;
    Database db = workspace.open(path());
    Transaction transaction(workspace);
    for (int n = 0; n < 240; ++n) {
        const auto &customer = customers[random.bounded(int(std::size(customers)))];
        // In thousandths, from 2899 to 4089 in steps of 10, so a price always ends in 9, such as
        // 2.899.
        const int price = 2899 + 10 * random.bounded(120);
        // Remainders of n spread the special cases evenly. Site 002 gets n = 0, 3, 6 and so on,
        // and thus no product 04, for which it has no tank. The test for product 14 comes first,
        // so n = 7 is 14 although 7 % 3 is 1. Random times start at second 1, which keeps them off
        // midnight.
        Fueling f{.site = n % 3 ? "001" : "002",
                  .account = customer.account,
                  .driver = customer.driver,
                  .vehicle = customer.vehicle,
                  .product = n % 23 == 7  ? "14"
                             : n % 3 == 1 ? "04"
                                          : "01",
                  .at = QDateTime(QDate(2025, 12, 17).addDays(n / 2),
                                  QTime(0, 0).addSecs(n % 5 ? random.bounded(1, 86400) : 0)),
                  .thousandths = random.bounded(2000, 90000),
                  .cents = 0,
                  .single = customer.card1[0] == '3',
                  .network = customer.card1[0] == '4',
                  .byHand = n % 19 == 3,
                  .badOdometer = n % 17 == 4,
                  .answered = n % 11 == 0,
                  .miles = random.bounded(100, 500)};
        // Thousandths times thousandths are millionths, and 10000 of these make a cent; adding
        // 5000 rounds half up. 2000 at 2899 is 5798000, with 5000 added 5803000, which gives 580
        // cents for 5.798.
        f.cents = (f.thousandths * price + 5000) / 10000;
        // Amounts are bound as integers and divided by 1e3 or 1e2 in SQL, where the real divisor
        // keeps the fraction. Fuelings by hand alternate: n = 3 is a ManualEntry, n = 22 a
        // ManualFix. MPG is null where the odometer is bad or the product is 14.
        db.execute(
            "INSERT INTO Transactions (SiteID, TransNum, Date, Card1, DrvrName, Card2, VehcName, AcctNum, "
            "Pump,"
            " ProdId, Qty, PPG, TransTotal, NetworkTrans, ManualEntry, ManualFix, BadOd, ODReason, Odometer,"
            " MilesTraveled, MPG) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ? / 1e3, ? / 1e3, ? / 1e2, ?, ?, ?, "
            "?, ?,"
            " ?, ?, ?)",
            f.site, QString::asprintf("%04d", n + 1), f.at, customer.card1, customer.name1,
            textOrNull(customer.card2), textOrNull(customer.name2), textOrNull(f.account), '1' + f.product,
            f.product, f.thousandths, price, f.cents, f.network, f.byHand && n % 2, f.byHand && !(n % 2),
            f.badOdometer, f.badOdometer ? 5 : 0, f.network ? Value() : Value(20000 + 311 * n), f.miles,
            f.badOdometer || f.product == "14" ? Value() : Value(f.miles * 1000.0 / double(f.thousandths)));
        // Must follow the insert on the same connection, because last_insert_rowid() finds the
        // row; the updates don't change it. For n = 11 the second entry is J-201.
        for (int entry = 1; f.answered && entry <= 9; ++entry)
            db.execute(QString("UPDATE Transactions SET UserEntry%1 = ? WHERE rowid = last_insert_rowid()")
                           .arg(entry),
                       n % 3 ? QString("J-%1").arg(100 * entry + n % 2) : "P-SECRET");
        // Keeps the account even for those rows whose AcctNum is moved to BasicAcctNum below.
        m_fuelings.push_back(f);
    }
    // As an import that checks no cards and accounts stores them.
    db.execute("UPDATE Transactions SET BasicAcctNum = AcctNum, AcctNum = NULL WHERE rowid % 4 = 0");
    db.execute("UPDATE Products SET AffectsMPG = FALSE WHERE ProdId = '14'");
    transaction.commit();
}

/// A reading of each tank every week, a little short of the books, and a delivery before every fourth.
void ReportFleet::addGaugeReports() {
    Database db = open();
    // Pairs the three tanks with two dates, which makes six deliveries; column1 and column2 are
    // SQLite's names for the columns of VALUES.
    db.execute(
        "INSERT INTO SiteTankDeliveries (SiteID, TankID, StartTime, DeliveryDate, Delivered, DeliveredNet,"
        " DeliveredWater, ChangedOrRecGauge) SELECT SiteID, TankID, column1 || ' 08:05:00', column1 || ' "
        "11:40:00',"
        " 1012.5, 1000.25, 0, column2 FROM SiteTanks, (VALUES ('2026-01-30', 0), ('2026-02-27', 1))");
    // LIMIT counts the starting row too, so n runs from 0 to 10 and the last reading is on
    // 2026-03-16. The integer division n / 4 adds 1000.25 from n = 4 and again from n = 8, the
    // first readings after the two deliveries. Each week loses another 1.37, which is the shortage
    // that the reports should find. total() gives 0 where sum() would give null for a tank without
    // sales.
    db.execute(
        "WITH RECURSIVE week(n, at) AS (SELECT 0, '2026-01-05 06:00:00'"
        " UNION ALL SELECT n + 1, datetime(at, '+7 days') FROM week LIMIT 11),"
        " level AS (SELECT SiteID, TankID, at, round(6000 - n * 1.37 + n / 4 * 1000.25 - (SELECT total(Qty)"
        "  FROM Transactions WHERE SiteID = t.SiteID AND ProdId = t.ProdId AND Date <= at), 1) AS net"
        "  FROM SiteTanks AS t, week)"
        " INSERT INTO SiteTankInventory (SiteID, TankID, InventoryDate, InventoryGross, InventoryNet, Ullage,"
        " ProductHeight, WaterHeight, WaterVolume, Temperature, UseInRec)"
        " SELECT SiteID, TankID, at, net + 40, net, 9960 - net, net / 104, 0.25, 2.1, 48.5, TRUE FROM level");
}

QStringList linesOf(const Pages &pages, int number) {
    const Page &page = pages.page(number);
    std::map<int, std::map<float, QString>> texts;
    // Heights are rounded to quarters of a unit, so 100.0 and 100.1 fall on one line while 100.2
    // starts another. The maps sort lines from top to bottom and texts from left to right,
    // whatever the order of the marks. Of two texts at the same place the later one stays.
    for (const Page::Mark &mark : page.marks())
        if (!mark.text.isEmpty()) texts[qRound(mark.box.y * 4)][mark.box.x] = QString::fromUtf8(mark.text);
    QStringList lines;
    for (const auto &[y, line] : texts) {
        QStringList cells;
        for (const auto &[x, text] : line) cells << text;
        lines << cells.join('|');
    }
    return lines;
}

QStringList linesOf(const Pages &pages) {
    QStringList lines;
    for (int number = 1; number <= pages.count(); ++number) lines += linesOf(pages, number);
    return lines;
}

// A text can be listed for more than one flaw, and an empty list means that none was found.
QStringList flawsOf(const Pages &pages) {
    const QRectF printable = QRectF({}, pages.size()).adjusted(20, 20, -20, -20);
    std::map<Style, Ruler> rulers;
    QStringList flaws;
    for (int number = 1; number <= pages.count(); ++number) {
        const Page &page = pages.page(number);
        // Starts empty on each page, as texts on different pages can't cover each other.
        std::vector<QRectF> taken;
        for (const Page::Mark &mark : page.marks()) {
            if (mark.text.isEmpty()) continue;
            const QString text = QString::fromUtf8(mark.text);
            // A tenth less on each side keeps neighbours that merely touch from counting as
            // overlapping.
            const QRectF box(mark.box.x + 0.1, mark.box.y + 0.1, mark.box.width - 0.2, mark.box.height - 0.2);
            const Ruler &ruler = rulers.try_emplace(mark.style, mark.style).first->second;
            if (!printable.contains(box)) flaws << "beyond the margin: " + text;
            // Text may be condensed to 70% of its natural width: one 100 wide passes in a box of
            // 71 but not in one of 69.
            if (ruler.width(text) * 0.7 > box.width()) flaws << "squeezed: " + text;
            if (std::ranges::any_of(taken, [&](const QRectF &other) { return other.intersects(box); }))
                flaws << "on top of other text: " + text;
            taken.push_back(box);
        }
    }
    return flaws;
}
