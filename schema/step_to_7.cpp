/*
 * Builds the step from version 6 to 7 as one long list of stages: first the main database, then
 * one stage for the scheduler and three for the archive. The order carries meaning, since later
 * stages use tables, fields and names that earlier ones have made or freed. The helpers here add
 * the few changes that only this step needs, and the tables shared with the archive come from
 * tanktables.h.
 */
#include "step.h"
#include "tanktables.h"
#include "texts/schema/updater.h"

namespace schema {

namespace {
// Failure numbers that a stage may list as accepted. FieldExists, ObjectExists and TableExists
// stand for something added before; ItemNotFound serves the archive's rename, where the field with
// the old spelling may be gone already.
constexpr int FieldExists = ErrorNumber::FieldExists, ObjectExists = ErrorNumber::ObjectExists,
              TableExists = ErrorNumber::TableExists, ItemNotFound = ErrorNumber::ItemNotFound;

// The key is SiteID alone, so a site has at most one gauge row. The relation SiteSiteGauge, made
// later in this step, uses the same field and deletes that row together with its site.
TableDef siteGauge() {
    return {"SiteGauge",
            {textField("SiteID", 3), field("GaugeType", FieldType::Integer),
             field("ConnectMethod", FieldType::Integer), textField("SwitchStr", 20),
             field("QueryAfterPoll", FieldType::YesNo), textField("Port", 3), textField("Baud", 6),
             textField("Parity", 2), textField("Length", 2), textField("StopBits", 3),
             textField("GaugePhone", 25), textField("SecCode", 10), field("SupportsRec", FieldType::YesNo)},
            {{"PrimaryKey", {"SiteID"}, true, true}}};
}

// One row for each pump of a site. It has to stay at four hoses: the step to 9 adds Hose5 to Hose8
// and accepts no failure, so a table that had them already would stop that step.
TableDef sitePumps() {
    return {"SitePumps",
            {textField("SiteId", 3), textField("Pump", 2), textField("Hose1", 2), textField("Hose2", 2),
             textField("Hose3", 2), textField("Hose4", 2)},
            {{"PrimaryKey", {"SiteId", "Pump"}, true, true}}};
}

// The step fills in Gauge only and leaves GID to the counter. The names are inserted in the order
// of their list, so a new name belongs at the end if the numbers of the others are to stay the
// same.
TableDef gaugeTypes() {
    return {"GaugeTypes",
            {field("GID", FieldType::Counter), textField("Gauge", 50)},
            {{"PrimaryKey", {"GID"}, true, true}}};
}

// Needed because addReport() stores Act as false: the three reports switched on here were added
// that way by the step to 6, after the step to 3 had set Act for the Activity reports of its time.
// A name that matches no row changes nothing and is no failure.
Change listInActivityReports(const QString &report) {
    return [=](Database &db) { db.execute("UPDATE CannedControl SET Act = TRUE WHERE RptName = ?", report); };
}

// Used to turn SiteProducts into SiteTanks. The changes after it in the same stage must use the
// new name, and the old SiteTanks must have been dropped before, or the name would still be taken.
Change renameTable(const QString &name, const QString &newName) {
    return [=](Database &db) { Schema(db).renameTable(name, newName); };
}

Change dropField(const QString &table, const QString &name) {
    return [=](Database &db) { Schema(db).dropField(table, name); };
}
}  // namespace

/// Brings in tank gauges: the products of a site become its tanks.
Step stepTo7() {
    // Relations are dropped before the tables they join, and new ones are created after their
    // tables. SitePumps is dropped and later created anew with another layout. Reconcilied is
    // renamed before the update that sets Reconciled. A SiteTankDeliveries table that exists
    // already is accepted as it is, so its primary key is then dropped and built again from the
    // current definition.
    return {
        Text::GoingTo7,
        {{Text::AddingAffectsMpg,
          {addField("Products",
                    field("AffectsMPG", FieldType::YesNo, "Can the product be used for calculating MPGs?"))},
          {FieldExists, ObjectExists}},
         {Text::AllowingEmptyAccount,
          {changeField("TransIncomplete", "BasicAcctNum", [](FieldDef &f) { f.allowEmpty = true; }),
           execute("UPDATE Products SET AffectsMPG = TRUE")}},
         {Text::UpdatingProductSummary, {listInActivityReports("Activity Sum By Acct For Prod")}},
         {Text::UpdatingSingleCardDetail, {listInActivityReports("Activity Det By Acct For Single Cards")}},
         {Text::UpdatingSingleCardSummary, {listInActivityReports("Activity Sum By Acct For Single Cards")}},
         {Text::AddingProductReason,
          {insert("ODReason", {"ODReason", "ReasonText"}, {{-1, "Not an MPG based product"}})}},
         {Text::AddingDeliveriesReport, {addReport("Tank Deliveries", "S", "05")}},
         {Text::AddingInventoryReport, {addReport("Tank Inventory", "S", "05")}},
         {Text::AddingReconciliationReport, {addReport("Tank Reconciliation", "S", "08")}},
         {Text::AddingGaugePoll, {addField("SitePollLog", textField("GaugePoll", 10), 3)}},
         {Text::DroppingUnusedTables,
          {dropRelation("SiteProductsSiteTanks"), dropRelation("SiteSiteTankRec"),
           dropRelation("SiteSiteTanks"), dropTable("SiteProdTtls4nonPCFTrans"),
           dropTable("SiteProdTtls4nonPCFTransHistory"), dropTable("SiteTanks"), dropTable("SiteTankRec"),
           dropTable("SiteTankDeliveries"), dropTable("SitePumps"),
           renameField("TransIncomplete", "Reconcilied", "Reconciled"),
           renameField("Transactions", "Reconcilied", "Reconciled")}},
         {Text::SettingReconciled, {execute("UPDATE Transactions SET Reconciled = TRUE")}},
         {Text::RenamingSiteProducts,
          {renameTable("SiteProducts", "SiteTanks"),
           renameField("SiteTanks", "PrimaryProdId", "PrimaryTankId"),
           renameField("SiteTanks", "SecondaryProdId", "SecondaryTankId"), dropField("SiteTanks", "Blended"),
           addField("SiteTanks", field("Ttype", FieldType::Integer,
                                       "What type of tank is it? i.e. Blended, Manifolded..."))}},
         {Text::CreatingDeliveries, {createTable(siteTankDeliveries())}, {TableExists}},
         {Text::CreatingInventory, {createTable(siteTankInventory())}, {TableExists}},
         {Text::CreatingReconciliation, {createTable(siteReconciliation())}, {TableExists}},
         {Text::CreatingSiteGauge, {createTable(siteGauge())}},
         {Text::CreatingPumps, {createTable(sitePumps())}},
         {Text::ChangingDeliveriesKey,
          {dropIndex("SiteTankDeliveries", "PrimaryKey"),
           createIndex("SiteTankDeliveries", siteTankDeliveries().indexes.front())}},
         {Text::RelatingSiteGauge, {createRelation("SiteSiteGauge", "Site", "SiteGauge", {"SiteID"})}},
         {Text::RelatingTanks, {createRelation("SiteSiteTanks", "Site", "SiteTanks", {"SiteID"})}},
         {Text::RelatingInventory,
          {createRelation("SiteTanksSiteTankInventory", "SiteTanks", "SiteTankInventory",
                          {"SiteID", "TankID"})}},
         {Text::RelatingDeliveries,
          {createRelation("SiteTanksSiteTankDeliveries", "SiteTanks", "SiteTankDeliveries",
                          {"SiteID", "TankID"})}},
         {Text::CreatingGaugeTypes, {createTable(gaugeTypes())}},
         {Text::FillingGaugeTypes,
          {insert("GaugeTypes", {"Gauge"},
                  {{"EECO 1500"},
                   {"EECO 2000"},
                   {"EECO Galaxy"},
                   {"Levelguard 1"},
                   {"Levelguard 2"},
                   {"Levelguard 3"},
                   {"Veeder-Root TLS-350"},
                   {"TLS-350 Compatible"}})}},
         {Text::AddingSummaryCounts,
          {addField("TransProcessed", field("InventoryRecs", FieldType::Long)),
           addField("TransProcessed", field("DeliveryRecs", FieldType::Long)),
           addField("TransProcessed", field("DeliveryDups", FieldType::Long))}},
         {Text::AddingGaugeAfterPoll,
          {addField("Events", field("PollATGAfterSiteController", FieldType::YesNo,
                                    "Should the Tank Gauge be polled after the DRU is polled?"))},
          {FieldExists, ObjectExists},
          File::Scheduler},
         {Text::RenamingReconciled,
          {renameField("Transactions", "Reconcilied", "Reconciled")},
          {ItemNotFound},
          File::Archive},
         {Text::CreatingDeliveries, {createTable(siteTankDeliveries())}, {TableExists}, File::Archive},
         {Text::CreatingInventory, {createTable(siteTankInventory())}, {TableExists}, File::Archive}}};
}

}  // namespace schema
