/*
 * Builds the three steps from version 7 to 10: a report, then more hoses and tidier delivery
 * times, then more products and a fixed order for the system types. They must stay in this order,
 * as the list returned at the end is taken from front to back.
 */
#include "step.h"
#include "texts/schema/updater.h"

namespace schema {

namespace {
/// The date on which the delivery ended with the hour and minute at which it started.
const char *const startTimes =
    "UPDATE SiteTankDeliveries"
    " SET StartTime = date(DeliveryDate) || replace(strftime(' %H:%M:00', StartTime), ' 00:00:00', '')";

Change addProducts() {
    std::vector<std::vector<Value>> products;
    // Number 17 gives "17", "Product 17" and "Pd17". From 17 on the numbers have two digits, so
    // ProdId needs no leading zero.
    for (int number = 17; number <= 32; ++number)
        products.push_back(
            {QString::number(number), QString("Product %1").arg(number), QString("Pd%1").arg(number), true});
    return insert("Products", {"ProdId", "Description", "Short", "AffectsMPG"}, products);
}

/// The ten types that came first have their places in the list; later ones follow them.
void orderSystemTypes(Database &db) {
    // Holds each place from 1 to 10 once, because ListOrder becomes a unique key afterwards. The
    // first row gets 2 and the second 10; the eleventh, at position 10, gets 11.
    static constexpr int places[] = {2, 10, 5, 6, 1, 8, 7, 9, 3, 4};
    Recordset types = db.edit("SystemTypes");
    for (; !types.eof(); types.moveNext()) {
        const auto position = types.position();
        types["ListOrder"] = position < qint64(std::size(places)) ? places[position] : position + 1;
        types.update();
    }
}

Step to8() {
    return {Text::GoingTo8, {{Text::AddingPollLogReport, {addReport("Poll Log", "S", "06")}}}};
}

// A delivery dated 2001-03-05 that started at 14:05 gets the start time "2001-03-05 14:05:00"; one
// that started at midnight gets the date alone.
Step to9() {
    return {Text::GoingTo9,
            {{Text::UpdatingStartTimes, {execute(startTimes)}},
             {Text::AddingHoses,
              {addField("SitePumps", textField("Hose5", 2)), addField("SitePumps", textField("Hose6", 2)),
               addField("SitePumps", textField("Hose7", 2)), addField("SitePumps", textField("Hose8", 2))}},
             {Text::AddingTankGroup, {addField("SiteTanks", textField("LGGrp", 2))}}}};
}

// The rule on ProdId is widened before products 17 to 32 go in. The key of SystemTypes is dropped
// before rows without a ListOrder are added, and created on that field once all are numbered.
Step to10() {
    return {Text::GoingTo10,
            {{Text::AddingPumpsReport, {addReport("Site Pumps", "S", "01")}},
             {Text::AddingProducts,
              {changeField("Products", "ProdId", [](FieldDef &f) { f.rule = "BETWEEN '01' AND '32'"; }),
               addProducts()}},
             {Text::DroppingSystemTypesKey, {dropIndex("SystemTypes", "PrimaryKey")}},
             {Text::AddingSystemTypes,
              {insert("SystemTypes", {"SysCode", "Description"},
                      {{"11", "ELM System DRU5600, Proprietary Cards Only - Ver: 1.XXx"},
                       {"12", "ELM System DRU5600, w/network(s) enabled - Ver: 1.XXx"}})}},
             {Text::OrderingSystemTypes, {orderSystemTypes}},
             {Text::CreatingSystemTypesKey,
              {createIndex("SystemTypes", {"PrimaryKey", {"ListOrder"}, true, true})}}}};
}
}  // namespace

std::vector<Step> stepsTo10() {
    return {to8(), to9(), to10()};
}

}  // namespace schema
