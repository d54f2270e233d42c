/*
 * Plays the sample's past into the database day by day. On each day the fleet fuels, some odd
 * fuellings are added, and at 23:30 the sites that answer are polled and their gauges read. A
 * fuelling passes through the converter's rules, which decide whether it is stored as complete or
 * incomplete. All days share one History and one transaction, because the owners' data grows from
 * fuelling to fuelling and is saved after the last day. Fuel economy and the error log follow
 * after the commit.
 */
#include "addrow.h"
#include "converter/core/fleet.h"
#include "converter/core/fuelling.h"
#include "converter/core/importsummary.h"
#include "converter/export/fueleconomy.h"
#include "domain/reservedsite.h"
#include "domain/sale.h"
#include "records.h"
#include "shared/logging.h"

#include <cmath>
#include <QFileInfo>

namespace sample {

namespace {
using converter::ImportSummary;

constexpr double compensation = 0.9975, tankHeight = 96;  // as the simulated gauge has them
constexpr char unknownCard[] = "1099", bankCard[] = "4111111111111111";

/// The days as the office has kept them. The converter's own rules decide about each fuelling.
class History {
public:
    History(const Database &db, Fleet &fleet) : m_db(db), m_fleet(fleet) {}

    void live(QDate day, int daysLeft);
    void finish() { m_owners.save(); }

private:
    void poll(Station &station, ImportSummary &summary);
    void readGauge(Station &station, ImportSummary &summary);
    void enterByHand(const Vehicle &vehicle, const QDateTime &moment);
    bool keep(const QString &siteId, const simsite::Fuelling &sold, const QString &source);  // it is complete
    void answerPrompts(converter::Fuelling &fuelling);
    void keep(const ImportSummary &summary);

    // The order of these members matters: they are initialised from top to bottom, the next ones
    // read m_db, and m_rules is built from the three before it.
    Database m_db;
    Fleet &m_fleet;
    converter::Fleet m_owners{m_db};
    const converter::ProductFlags m_products{m_db};
    const SystemSettings m_settings = GetSystemSettings(m_db);
    const converter::FuellingRules m_rules{m_owners, m_products, m_settings};
    // The moment of the poll. live sets it before anything else, since inventories, import dates
    // and summaries are all dated by it.
    QDateTime m_night;
    int m_receipts = 0;
};

// daysLeft counts down to 0 on the last day, so the odd events below fall at fixed distances from
// the end, whatever the dates are.
void History::live(QDate day, int daysLeft) {
    m_night = QDateTime(day, QTime(23, 30));
    m_fleet.work(day.startOfDay(), m_night);
    const QDateTime evening(day, QTime(18, m_fleet.between(0, 59)));
    const int gallons = m_fleet.between(8'000, 16'000);
    // True 1, 7, 13 and so on days before the end. The fuelling reaches the site before the poll
    // below, so the same night can bring it in.
    if (daysLeft % 6 == 1) m_fleet.stations[2].site.dispense({evening, bankCard, {}, 1, gallons});
    if (daysLeft == 2 || daysLeft == 9)
        m_fleet.stations[1].site.dispense({evening, unknownCard, {}, 2, gallons});
    // True for 3, 14, 25 and so on. As 11 is odd, the two vehicles take turns: 3 gives index 10,
    // the Container Tractor, and 14 gives index 6, the Chief's Car. Both indexes depend on the
    // order of the roster.
    if (daysLeft % 11 == 3) enterByHand(vehicles[daysLeft % 2 ? 10 : 6], evening);

    ImportSummary ofR410{ImportSummary::R410}, ofR7300{ImportSummary::LetterCoded},
        ofGauges{ImportSummary::Gauge};
    for (Station &station : m_fleet.stations) {
        // Site 2 is silent 4, 33 and 62 days before the end. Such a night leaves a failed poll in
        // the log, and nothing is collected or gauged there. writeErrorLog tells of the one at 4.
        const bool answers = daysLeft % 29 != 4 || station.depot.id != 2;
        addRow(m_db, "SitePollLog",
               {{"SiteID", station.id},
                {"Date", day},
                {"TransPoll", answers ? "P" : "F"},
                {"GaugePoll", answers ? "P" : "F"},
                {"Memo", answers ? "" : "The site did not answer."}});
        if (!answers) continue;
        poll(station, station.setup.model == simsite::Setup::R410 ? ofR410 : ofR7300);
        readGauge(station, ofGauges);
    }
    // Kept after the loop because there is one summary for each kind of source and not for each
    // site: both R410 sites count into the same one.
    for (const ImportSummary &summary : {ofR410, ofR7300, ofGauges}) keep(summary);
}

void History::poll(Station &station, ImportSummary &summary) {
    // An incomplete fuelling is stored too; the result of keep just decides how it is counted.
    for (const simsite::Fuelling &sold : station.site.collect())
        summary.count(keep(station.id, sold, summary.type == ImportSummary::R410 ? "R" : "S")
                          ? ImportSummary::Successful
                          : ImportSummary::Unsuccessful);
}

void History::readGauge(Station &station, ImportSummary &summary) {
    const auto tenths = [](double number) { return std::round(10 * number) / 10; };
    for (const simsite::Tank &tank : station.site.tanks()) {
        // The reading strays up to 0.4 from the true volume, and the other figures follow from it.
        // A reading of 6000 in a tank of 10000 gives a net volume of 5985, an ullage of 4000 and a
        // height of 57.6.
        const double volume = tenths(tank.volume + m_fleet.between(-4, 4) / 10.0);
        addRow(m_db, "SiteTankInventory",
               {{"SiteID", station.id},
                {"TankID", QString::number(tank.number)},
                {"InventoryDate", m_night},
                {"InventoryTime", m_night.time()},
                {"InventoryGross", volume},
                {"InventoryNet", tenths(volume * compensation)},
                {"Ullage", tenths(tank.capacity - volume)},
                {"ProductHeight", tenths(tankHeight * volume / tank.capacity)},
                {"WaterHeight", 0.5},
                {"WaterVolume", 3},
                {"Temperature", m_fleet.between(605, 625) / 10.0},
                {"UseInRec", true}});
        summary.count(ImportSummary::InventoryRec);
    }
    // The rows already stored tell how many of the site's deliveries are old. With 3 rows and a
    // list of 5, three count as duplicates and the last two are added. This needs a list that
    // keeps its order and is not shorter than the count, as subspan does not check it.
    const int known =
        m_db.value("SELECT count(*) FROM SiteTankDeliveries WHERE SiteID = ?", station.id).toInt();
    const std::vector<simsite::Delivery> deliveries = station.site.deliveries();
    summary.count(ImportSummary::DeliveryDup, known);
    for (const simsite::Delivery &delivery : std::span(deliveries).subspan(known)) {
        const double volume = std::round(delivery.after - delivery.before);
        addRow(m_db, "SiteTankDeliveries",
               {{"SiteID", station.id},
                {"TankID", QString::number(delivery.tank)},
                {"StartTime", delivery.start},
                {"DeliveryDate", delivery.end},
                {"DeliveryTime", delivery.end.time()},
                {"Delivered", volume},
                {"DeliveredNet", tenths(volume * compensation)},
                {"DeliveredWater", 0}});
        summary.count(ImportSummary::DeliveryRec);
    }
}

/// From the receipt of a filling station on the road.
void History::enterByHand(const Vehicle &vehicle, const QDateTime &moment) {
    // The purchase goes straight to keep and not through a site's dispense, so no poll brings it.
    // The price is that of the vehicle's home site plus 400, and the receipts have their own
    // running number.
    simsite::Fuelling bought = m_fleet.fillUp(vehicle, moment);
    bought.number = ++m_receipts;
    bought.product = vehicle.product;
    bought.price = m_fleet.stationOf(vehicle).site.prices()[vehicle.product] + 400;
    keep(ReservedSite, bought, {});
    // keep has set an import date, which a fuelling entered by hand must not have. Older rows of
    // this site just get the same values again.
    m_db.execute("UPDATE Transactions SET ManualEntry = TRUE, ImportDate = NULL WHERE SiteID = ?",
                 ReservedSite);
}

bool History::keep(const QString &siteId, const simsite::Fuelling &sold, const QString &source) {
    static const converter::CaptureLayout withoutNames("/bcdefghik");
    const Sale sale = saleOf(sold.quantity, sold.price);
    converter::Fuelling fuelling({});
    fuelling.siteId = siteId;
    fuelling.transNum = padded(sold.number, 4);
    fuelling.seqNum = padded(sold.number, 5);
    fuelling.termCode = "I";
    fuelling.moment = {sold.moment.date(), sold.moment.time()};
    fuelling.card1 = sold.card1;
    fuelling.card2 = sold.card2;
    fuelling.drvrName = sold.card1 == bankCard ? "V:VISA" : "";
    fuelling.pump = '1' + padded(sold.pump, 2);
    fuelling.prodId = padded(sold.product, 2);
    fuelling.qty = sale.qty;
    fuelling.ppg = sale.ppg;
    fuelling.transTotal = sale.transTotal;
    // An odometer of 0 stands for none and is stored as empty text, not as "0".
    fuelling.odometer = sold.odometer ? QString::number(sold.odometer) : QString();
    fuelling.r410 = source == "R";
    fuelling.importSource = source;
    fuelling.importDate = {m_night.date(), m_night.time()};
    // An empty source means entry by hand, where no controller has asked anything. The answers
    // must be there before the rules are applied.
    if (!source.isEmpty()) answerPrompts(fuelling);
    m_rules.apply(fuelling, withoutNames, false);

    // The rules give a reason when something is wrong. Without one the fuelling goes to
    // Transactions and is noted for its owners, so later fuellings are judged with it in mind. An
    // odometer that the rules object to is left out of that note. With a reason it goes to
    // TransIncomplete and gets a poll date.
    const bool isComplete = fuelling.reason.isEmpty();
    if (isComplete)
        m_owners.noteUse({fuelling.card1, fuelling.card2, fuelling.acctNum, fuelling.moment,
                          fuelling.odReason ? QString() : fuelling.odometer});
    else
        fuelling.pollDate = fuelling.importDate;
    std::vector<std::pair<QString, Value>> fields;
    for (const auto &[name, value] : converter::fuellingFields()) fields.emplace_back(name, value(fuelling));
    addRow(m_db, isComplete ? "Transactions" : "TransIncomplete", fields);
    return isComplete;
}

void History::answerPrompts(converter::Fuelling &fuelling) {
    static const std::map<char, QStringList> answers = {
        {'E', {"5108", "5112"}},      {'G', {"T204", "T219", "T377"}},
        {'H', {"AM1", "AM2", "PM1"}}, {'I', {"12", "15", "30X"}},
        {'J', {"J7041", "J7102"}},    {'K', {"PO88213", "PO88540"}},
        {'L', {"CARGO", "DOCKS"}},    {'M', {"E274551"}},
        {'N', {"OR", "WA"}}};
    // The vehicle is found by the second card; without a match the entries stay as they are.
    // Letters are answered in their order up to the end of the text: "IH" may give "I-15" and then
    // "H-AM2". A letter that is missing from the table above makes at() throw.
    for (const Vehicle &vehicle : vehicles)
        for (int entry = 0; vehicle.card == fuelling.card2 && vehicle.prompts[entry]; ++entry) {
            const QStringList &usual = answers.at(vehicle.prompts[entry]);
            fuelling.userEntries[entry] =
                QString(vehicle.prompts[entry]) + '-' + usual[m_fleet.between(0, int(usual.size()) - 1)];
        }
}

void History::keep(const ImportSummary &summary) {
    if (summary.records() == 0) return;
    summary.write(m_db);
    // This must directly follow write, since another insert would change last_insert_rowid. The
    // row is dated by the simulated night, moved by as many minutes as the type's number: a type
    // of 2 would give 23:32.
    m_db.execute("UPDATE TransProcessed SET Date = ? WHERE rowid = last_insert_rowid()",
                 m_night.addSecs(60 * summary.type));
}

/// What the console has logged when the operator tried the silent site again in the morning.
void writeErrorLog(const QString &path, QDate day) {
    LogDebug("Skt_HFWCom", "200", "200;Tarnwell", path);
    LogAppError("Skt_HFWCom", "102", 926, "The site did not answer.", "002", path);
    LogError(926, "The poll of site 002 has failed.", "U", path, "frmMain/ComSvrExecutionStatus");
    Database log = Workspace().open(path);
    // All rows of these tables are set to the same morning, whatever time the calls above gave
    // them.
    for (const QString table : {"RadEvavCmds", "RadEvavErrors", "Errors"})
        log.execute("UPDATE " + table + " SET Date = ?, Time = ?", day, QTime(7, 45));
}
}  // namespace

void writeHistory(Database db, Fleet &fleet, QDate first, QDate last) {
    Transaction transaction(db);
    History history(db, fleet);
    for (QDate day = first; day <= last; day = day.addDays(1)) history.live(day, int(day.daysTo(last)));
    // Before the commit, so that the owners' data and the fuellings it comes from are stored
    // together or not at all.
    history.finish();
    transaction.commit();

    Progress progress;
    converter::CalculateMPGFields(db.path(), {}, progress);
    // Three days before the last is the morning after the night with daysLeft 4, when site 2 did
    // not answer.
    writeErrorLog(QFileInfo(db.path()).path() + "/HFWErr.mdb", last.addDays(-3));
}

}  // namespace sample
