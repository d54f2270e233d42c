#include "step.h"
#include "tanktables.h"

namespace {
constexpr int FieldExists = ErrorNumber::FieldExists, ObjectExists = ErrorNumber::ObjectExists,
              TableExists = ErrorNumber::TableExists, ItemNotFound = ErrorNumber::ItemNotFound;

TableDef siteGauge() {
    return {"SiteGauge",
            {textField("SiteID", 3), field("GaugeType", FieldType::Integer),
             field("ConnectMethod", FieldType::Integer), textField("SwitchStr", 20),
             field("QueryAfterPoll", FieldType::YesNo), textField("Port", 3), textField("Baud", 6),
             textField("Parity", 2), textField("Length", 2), textField("StopBits", 3),
             textField("GaugePhone", 25), textField("SecCode", 10), field("SupportsRec", FieldType::YesNo)},
            {{"PrimaryKey", {"SiteID"}, true, true}}};
}

TableDef sitePumps() {
    return {"SitePumps",
            {textField("SiteId", 3), textField("Pump", 2), textField("Hose1", 2), textField("Hose2", 2),
             textField("Hose3", 2), textField("Hose4", 2)},
            {{"PrimaryKey", {"SiteId", "Pump"}, true, true}}};
}

TableDef gaugeTypes() {
    return {"GaugeTypes",
            {field("GID", FieldType::Counter), textField("Gauge", 50)},
            {{"PrimaryKey", {"GID"}, true, true}}};
}

Change listInActivityReports(const QString &report) {
    return [=](Database &db) { db.execute("UPDATE CannedControl SET Act = TRUE WHERE RptName = ?", report); };
}

Change renameTable(const QString &name, const QString &newName) {
    return [=](Database &db) { Schema(db).renameTable(name, newName); };
}

Change dropField(const QString &table, const QString &name) {
    return [=](Database &db) { Schema(db).dropField(table, name); };
}
}  // namespace

/// Brings in tank gauges: the products of a site become its tanks.
Step stepTo7() {
    return {
        9070,
        {{9048,
          {addField("Products",
                    field("AffectsMPG", FieldType::YesNo, "Can the product be used for calculating MPGs?"))},
          {FieldExists, ObjectExists}},
         {9050,
          {changeField("TransIncomplete", "BasicAcctNum", [](FieldDef &f) { f.allowEmpty = true; }),
           execute("UPDATE Products SET AffectsMPG = TRUE")}},
         {9047, {listInActivityReports("Activity Sum By Acct For Prod")}},
         {9045, {listInActivityReports("Activity Det By Acct For Single Cards")}},
         {9046, {listInActivityReports("Activity Sum By Acct For Single Cards")}},
         {9049, {insert("ODReason", {"ODReason", "ReasonText"}, {{-1, "Not an MPG based product"}})}},
         {9071, {addReport("Tank Deliveries", "S", "05")}},
         {9072, {addReport("Tank Inventory", "S", "05")}},
         {9073, {addReport("Tank Reconciliation", "S", "08")}},
         {9062, {addField("SitePollLog", textField("GaugePoll", 10), 3)}},
         {9051,
          {dropRelation("SiteProductsSiteTanks"), dropRelation("SiteSiteTankRec"),
           dropRelation("SiteSiteTanks"), dropTable("SiteProdTtls4nonPCFTrans"),
           dropTable("SiteProdTtls4nonPCFTransHistory"), dropTable("SiteTanks"), dropTable("SiteTankRec"),
           dropTable("SiteTankDeliveries"), dropTable("SitePumps"),
           renameField("TransIncomplete", "Reconcilied", "Reconciled"),
           renameField("Transactions", "Reconcilied", "Reconciled")}},
         {9066, {execute("UPDATE Transactions SET Reconciled = TRUE")}},
         {9068,
          {renameTable("SiteProducts", "SiteTanks"),
           renameField("SiteTanks", "PrimaryProdId", "PrimaryTankId"),
           renameField("SiteTanks", "SecondaryProdId", "SecondaryTankId"), dropField("SiteTanks", "Blended"),
           addField("SiteTanks", field("Ttype", FieldType::Integer,
                                       "What type of tank is it? i.e. Blended, Manifolded..."))}},
         {9052, {createTable(siteTankDeliveries())}, {TableExists}},
         {9053, {createTable(siteTankInventory())}, {TableExists}},
         {9065, {createTable(siteReconciliation())}, {TableExists}},
         {9060, {createTable(siteGauge())}},
         {9069, {createTable(sitePumps())}},
         {9054,
          {dropIndex("SiteTankDeliveries", "PrimaryKey"),
           createIndex("SiteTankDeliveries", siteTankDeliveries().indexes.front())}},
         {9061, {createRelation("SiteSiteGauge", "Site", "SiteGauge", {"SiteID"})}},
         {9059, {createRelation("SiteSiteTanks", "Site", "SiteTanks", {"SiteID"})}},
         {9055,
          {createRelation("SiteTanksSiteTankInventory", "SiteTanks", "SiteTankInventory",
                          {"SiteID", "TankID"})}},
         {9056,
          {createRelation("SiteTanksSiteTankDeliveries", "SiteTanks", "SiteTankDeliveries",
                          {"SiteID", "TankID"})}},
         {9057, {createTable(gaugeTypes())}},
         {9058,
          {insert("GaugeTypes", {"Gauge"},
                  {{"EECO 1500"},
                   {"EECO 2000"},
                   {"EECO Galaxy"},
                   {"Levelguard 1"},
                   {"Levelguard 2"},
                   {"Levelguard 3"},
                   {"Veeder-Root TLS-350"},
                   {"TLS-350 Compatible"}})}},
         {9064,
          {addField("TransProcessed", field("InventoryRecs", FieldType::Long)),
           addField("TransProcessed", field("DeliveryRecs", FieldType::Long)),
           addField("TransProcessed", field("DeliveryDups", FieldType::Long))}},
         {9063,
          {addField("Events", field("PollATGAfterSiteController", FieldType::YesNo,
                                    "Should the Tank Gauge be polled after the DRU is polled?"))},
          {FieldExists, ObjectExists},
          File::Scheduler},
         {9067, {renameField("Transactions", "Reconcilied", "Reconciled")}, {ItemNotFound}, File::Archive},
         {9052, {createTable(siteTankDeliveries())}, {TableExists}, File::Archive},
         {9053, {createTable(siteTankInventory())}, {TableExists}, File::Archive}}};
}
