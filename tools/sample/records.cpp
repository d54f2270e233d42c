/*
 * Writes the sample's sites, accounts and cards from the roster, with the console's own functions
 * for card defaults, card counts and system settings. writeSites and writeCards each work in one
 * transaction, so an exception leaves none of their rows half done. Sites come first, because
 * writeCards reads the system settings that writeSites has brought up to date. The entriesOf
 * overloads hold what differs between drivers and vehicles, and writeCard does the rest for both.
 */
#include "records.h"

#include "addrow.h"
#include "console/accounts/accountrecords.h"
#include "console/cards/cardrecords.h"
#include "console/sites/siterecords.h"
#include "domain/connectrequest.h"
#include "domain/systemsettings.h"
#include "platform/database/schematext.h"

namespace sample {

namespace {
// The first line names the table and its columns; the values follow in the same order. The key 1
// is the one that writeSite gives as FuelProvId.
constexpr auto provider = R"(
rows FuelProviders FuelProvId | Name | Address1 | City | State | ZipCode | ContactName | Phone1 | Email | Prod1 | Prod2
    1 | Bayside Petroleum | 18 Wharf Road | Alder Bay | OR | 97001 | Dana Whitfield | 541-555-0140 | orders@bayside.example | Regular Unleaded | Diesel No. 2
)";
constexpr auto employees = R"(
rows SiteEmps SiteId | EmpID | FirstName | LastName | Phone | HireDate | Manager | MainCont
    001 | E-17 | Maria | Lindqvist | 541-555-0171 | 2019-04-01 | 1 | 1
    001 | E-31 | Owen | Baptiste | 541-555-0172 | 2023-09-18 | 0 | 0
    002 | E-08 | Hana | Novak | 541-555-0173 | 2016-01-11 | 1 | 1
    003 | E-22 | Victor | Amado | 541-555-0174 | 2021-06-07 | 1 | 0
    003 | E-40 | Joy | Mbeki | 541-555-0175 | 2024-02-26 | 0 | 1
)";

void writeSite(Database &db, const Station &station) {
    const Depot &depot = station.depot;
    addRow(db, "Site",
           {{"SiteId", station.id},
            {"Name", depot.name},
            {"Address1", depot.address},
            {"City", depot.city},
            {"State", "OR"},
            {"ZipCode", depot.zipCode},
            {"Phone1", "541-555-012" + QString::number(depot.id)},
            {"System", QString::number(depot.system)},
            {"FuelProvId", 1}});
    addRow(db, "SiteConnectInfo",
           {{"SiteID", station.id}, {"SitePhone", station.phone}, {"LogInName", station.setup.passwords[0]}});
    // An R410 depot has its gauge on a phone line of its own, while the gauge of the other kind is
    // reached through the controller's line. The type is looked up by name, so the key may differ
    // from database to database.
    addRow(db, "SiteGauge",
           {{"SiteID", station.id},
            {"GaugeType", db.value("SELECT GID FROM GaugeTypes WHERE Gauge = 'TLS-350 Compatible'")},
            {"ConnectMethod", int(depot.isR410() ? ConnectRequest::OwnPhone : ConnectRequest::Passthrough)},
            {"GaugePhone", station.gaugePhone},
            {"Port", "1"},
            {"Baud", "9600"},
            {"Parity", "N"},
            {"Length", "8"},
            {"StopBits", "1"}});
    for (const simsite::Tank &tank : station.setup.tanks)
        addRow(db, "SiteTanks",
               {{"SiteId", station.id},
                {"TankId", QString::number(tank.number)},
                {"ProdId", padded(tank.product, 2)},
                {"Ttype", 0},
                {"LGGrp", "1"}});
    for (const simsite::Pump &pump : station.setup.pumps)
        addRow(db, "SitePumps",
               {{"SiteId", station.id},
                {"Pump", padded(pump.number, 2)},
                {"Hose1", QString::number(pump.tank)}});
}

// Much is derived from the number: department 10 gets account 0010, a phone number ending in 0111
// and an opening date ten months ago. The phone number keeps its length just for numbers from 9 to
// 98.
void writeAccount(Database &db, const SystemSettings &settings, const Department &department) {
    const QString number = padded(department.number, 4);
    addRow(db, "Account",
           {{"AcctNum", number},
            {"Qul2Acct", number},
            {"Name", department.name},
            {"ContName", department.contact},
            {"Address1", department.address},
            {"City", "Mill Valley"},
            {"State", "OR"},
            {"ZipCode", "97010"},
            {"Phone", "541-555-01" + QString::number(department.number + 1)},
            {"EMail", QString(department.shortName).toLower() + "@millvalley.example"},
            {"OpenDate", QDate::currentDate().addMonths(-department.number)}});
    console::addAccountCard(db, number, settings);
}

using Entries = std::vector<std::pair<const char *, Value>>;

Entries entriesOf(const Driver &driver) {
    return {{"Pin", pinOf(driver.card)}, {"StatCode", driver.status}};
}

Entries entriesOf(const Vehicle &vehicle) {
    // MPGRange is a third of the mileage, rounded up by the 2 that is added: 17 gives 19 / 3 = 6,
    // and 0 stays 0.
    Entries entries = {{"ProdRestrictCode", vehicle.product == Diesel ? "03" : "01"},
                       {"OdomEntry", vehicle.odometer > 0},
                       {"Odometer", QString::number(vehicle.odometer)},
                       {"EstMPG", vehicle.mpg},
                       {"MPGRange", (vehicle.mpg + 2) / 3}};
    // A single card is used alone and needs its own PIN; with a paired vehicle card the driver's
    // card has it.
    if (vehicle.type == Single) entries.emplace_back("Pin", pinOf(vehicle.card));
    // Depot numbers start at 1, the array at 0.
    if (depots[vehicle.depot - 1].isR410()) return entries;

    // No window sets these: they came with the R7300's card file.
    const QDate month = QDate::currentDate().addMonths(QString(vehicle.card).toInt() % 8 * 3);
    entries.emplace_back("ExpDate", month.addDays(month.daysInMonth() - month.day()));
    if (*vehicle.prompts) entries.emplace_back("PromptSeq", vehicle.prompts);
    return entries;
}

template <class Holder>
void writeCard(Database &db, const SystemSettings &settings, const Holder &holder, const char *type) {
    // Account 0 means none and gives a null string. The filter's account is still set, which
    // countNewCard below relies on.
    const console::CardFilter filter{holder.account ? padded(holder.account, 4) : QString(), type};
    Recordset card = console::openCards(db, filter);
    card.add();
    // The defaults must come before the holder's own fields, or they would overwrite them. Nothing
    // is stored until update.
    console::cardTabLoadCardDefault(db, card, filter, settings);
    card["CardNumber"] = holder.card;
    card["Name"] = holder.name;
    card["ShortName"] = holder.shortName;
    for (const auto &[field, value] : entriesOf(holder)) card[field] = value;
    console::countNewCard(db, *filter.account);
    card.update();
}
}  // namespace

void writeSites(Database db, const Fleet &fleet) {
    Transaction transaction(db);
    db.execute("UPDATE UserStrings SET CompanyName = 'City of Mill Valley'");
    // The provider comes before the sites that refer to it, and the employees after the sites
    // whose numbers they carry.
    build(db, provider);
    for (const Station &station : fleet.stations) writeSite(db, station);
    build(db, employees);
    // Read after the sites are written, so that the update starts from the present state.
    SystemSettings settings = GetSystemSettings(db);
    console::SiteUpdateSysSettings(db, settings);
    transaction.commit();
}

void writeCards(Database db) {
    Transaction transaction(db);
    const SystemSettings settings = GetSystemSettings(db);
    // Accounts go first, because the cards carry their numbers and are counted for them.
    for (const Department &department : departments) writeAccount(db, settings, department);
    for (const Driver &driver : drivers) writeCard(db, settings, driver, "D");
    for (const Vehicle &vehicle : vehicles)
        writeCard(db, settings, vehicle, vehicle.type == Single ? "S" : "V");
    transaction.commit();
}

}  // namespace sample
