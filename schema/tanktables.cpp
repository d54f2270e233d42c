/*
 * Defines the three tables that hold tank gauge data: deliveries, inventory readings and
 * reconciliation periods. All start with SiteID and TankID and get their key from tankKey(). The
 * step to 7 creates them, the first two in the archive as well. Databases past that step don't see
 * a change made here, so a new field needs a later step of its own.
 */
#include "tanktables.h"

#include "step.h"

namespace schema {

namespace {
constexpr FieldType Double = FieldType::Double, DateTime = FieldType::DateTime, YesNo = FieldType::YesNo;

// The moment completes the key: a tank can have many rows, but no two with the same moment. Two
// deliveries to one tank with equal DeliveryDate would clash.
IndexDef tankKey(const QString &moment) {
    return {"PrimaryKey", {"SiteID", "TankID", moment}, true, true};
}
}  // namespace

// The step to 7 takes the first index from here to rebuild the key, so the primary key must stay
// in front.
TableDef siteTankDeliveries() {
    return {"SiteTankDeliveries",
            {textField("SiteID", 3), textField("TankID", 2),
             field("DeliveryDate", DateTime, "Date and Time at which Delivery Ended!"),
             field("DeliveryTime", DateTime, "Time at which Delivery ended"),
             field("Delivered", Double, "Gross amount of fuel delievered"),
             field("DeliveredNet", Double, "Calculated Temperature Compensated Delievery Value."),
             field("DeliveredWater", Double, "Calculated Water Delievered. (Ending - Starting)"),
             field("StartTime", DateTime, "Time at which Delivery Started. Needed to add metered sales."),
             field("ChangedOrRecGauge", YesNo,
                   "Did the User modify this delievery or is it from a Rec'd gauge?")},
            {tankKey("DeliveryDate")}};
}

TableDef siteTankInventory() {
    return {"SiteTankInventory",
            {textField("SiteID", 3), textField("TankID", 2),
             field("InventoryDate", DateTime, "Date and Time at which inventory was taken."),
             field("InventoryTime", DateTime), field("InventoryGross", Double, "Gross inventory of fuel"),
             field("InventoryNet", Double, "Temp. Compensated, Inventory"), field("ProductHeight", Double),
             field("Ullage", Double), field("WaterHeight", Double), field("WaterVolume", Double),
             field("Temperature", Double), field("UseInRec", YesNo)},
            {tankKey("InventoryDate")}};
}

// Keyed by the opening of the period, so a tank has one row for each OpenDate. The step to 7 ties
// deliveries and inventory to SiteTanks, but creates no relation for this table.
TableDef siteReconciliation() {
    return {"SiteReconciliation",
            {textField("SiteID", 3), textField("TankID", 2),
             field("OpenDate", DateTime, "Date/Time Of Inventory rec used to open period"),
             textField("ProductID", 2), field("OpenVolume", Double, "Previous Days Inventory"),
             field("CalcDelivery", Double,
                   "Calculated Delivery: Gauge Inventory + Metered Sales that occured during delivery"),
             field("MeteredSales", Double, "All sales after Prev Day Inventory value to current inventory"),
             field("PolledInventory", Double, "Inventory read from gauge"), field("WaterHeight", Double),
             field("WaterVol", Double),
             field("BlendedSales", Double, "Sales gotten from a blended product on the tank."),
             field("CloseDate", DateTime, "Date/Time Of Inventory rec used to close period"),
             textField("Comment", 50)},
            {tankKey("OpenDate")}};
}

}  // namespace schema
