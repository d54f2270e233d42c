#include "records.h"

#include "addrow.h"
#include "domain/connectrequest.h"
#include "platform/database/schematext.h"

namespace sample {

namespace {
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
            {"ShortName", depot.shortName},
            {"Address1", depot.address},
            {"City", depot.city},
            {"State", "OR"},
            {"ZipCode", depot.zipCode},
            {"Phone1", "541-555-012" + QString::number(depot.id)},
            {"System", QString::number(depot.system)},
            {"FuelProvId", 1}});
    addRow(db, "SiteConnectInfo",
           {{"SiteID", station.id}, {"SitePhone", station.phone}, {"LogInName", station.setup.passwords[0]}});
    addRow(db, "SiteGauge",
           {{"SiteID", station.id},
            {"GaugeType", db.value("SELECT GID FROM GaugeTypes WHERE Gauge = 'TLS-350 Compatible'")},
            {"ConnectMethod",
             int(depot.gaugeHasOwnLine ? ConnectRequest::OwnPhone : ConnectRequest::Passthrough)},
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
                {"Ttype", 0}});
    for (const simsite::Pump &pump : station.setup.pumps)
        addRow(db, "SitePumps",
               {{"SiteId", station.id},
                {"Pump", padded(pump.number, 2)},
                {"Hose1", QString::number(pump.tank)}});
}

void writeAccount(Database &db, const Department &department) {
    const QString number = padded(department.number, 4);
    addRow(db, "Account",
           {{"AcctNum", number},
            {"Qul2Acct", number},
            {"Name", department.name},
            {"ShortName", department.shortName},
            {"ContName", department.contact},
            {"Address1", department.address},
            {"City", "Mill Valley"},
            {"State", "OR"},
            {"ZipCode", "97010"},
            {"Phone", "541-555-01" + QString::number(department.number + 1)},
            {"EMail", QString(department.shortName).toLower() + "@millvalley.example"},
            {"OpenDate", QDate::currentDate().addMonths(-department.number)}});
    addRow(db, "AccountCard",
           {{"AcctNum", number}, {"StatCode", "00"}, {"ProdRestrictCode", "00"}, {"QtyRestrictCode", "00"}});
}

/// Every card runs out at the end of a month: this one, or one of the next two years.
template <class Holder>
void writeCard(Database &db, const Holder &holder, std::vector<std::pair<QString, Value>> fields) {
    const QDate month = QDate::currentDate().addMonths(QString(holder.card).toInt() * 5 % 24);
    fields.insert(fields.end(), {{"CardNumber", holder.card},
                                 {"Name", holder.name},
                                 {"ShortName", holder.shortName},
                                 {"AcctNum", holder.account ? padded(holder.account, 4) : QString()},
                                 {"ExpDate", month.addDays(month.daysInMonth() - month.day())},
                                 {"QtyRestrictCode", "00"},
                                 {"ReasonCode", "00"},
                                 {"DailyAlloc", "0"},
                                 {"MonthAlloc", "0"},
                                 {"Update", true}});
    addRow(db, "Card", fields);
}
}  // namespace

void writeSites(Database db, const Fleet &fleet) {
    Transaction transaction(db);
    db.execute("UPDATE UserStrings SET CompanyName = 'City of Mill Valley'");
    db.execute("UPDATE SystemSettings SET AnyMulti = TRUE, AnyBank = TRUE");
    build(db, provider);
    for (const Station &station : fleet.stations) writeSite(db, station);
    build(db, employees);
    transaction.commit();
}

void writeCards(Database db) {
    Transaction transaction(db);
    db.execute("UPDATE SystemSettings SET UseAcctsOnSys = FALSE");  // these accounts are known only here
    for (const Department &department : departments) writeAccount(db, department);
    for (const Driver &driver : drivers)
        writeCard(db, driver,
                  {{"CardType", "D"},
                   {"Pin", pinOf(driver.card)},
                   {"StatCode", driver.status},
                   {"ProdRestrictCode", "00"},
                   {"EstMPG", 0},
                   {"MPGRange", 0}});
    for (const Vehicle &vehicle : vehicles)
        writeCard(db, vehicle,
                  {{"CardType", vehicle.type == Single ? "S" : "V"},
                   {"Pin", vehicle.type == Single ? pinOf(vehicle.card) : QString()},
                   {"StatCode", "00"},
                   {"ProdRestrictCode", vehicle.product == Diesel ? "03" : "01"},
                   {"OdomEntry", vehicle.odometer > 0},
                   {"Odometer", QString::number(vehicle.odometer)},
                   {"EstMPG", vehicle.mpg},
                   {"MPGRange", (vehicle.mpg + 2) / 3},
                   {"PromptSeq", vehicle.prompts}});
    db.execute(
        "UPDATE Account SET NumberOfCards = (SELECT count(*) FROM Card WHERE AcctNum = Account.AcctNum)");
    transaction.commit();
}

}  // namespace sample
