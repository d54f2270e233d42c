#pragma once

#include "platform/database/database.h"

namespace converter {

/// Finds a delivery in SiteTankDeliveries by its end, which stays when the gauge adjusts the start. A plain
/// one is dated by its end, a reconciled one by its start, and both have the time of the end.
struct DeliveryKey {
    QString siteId, tankId;
    Moment start, end;

    bool isIn(const Database &db) const { return !dateIn(db).isNull(); }
    Value dateIn(const Database &db) const {  // Null where it isn't there
        constexpr auto find =
            "SELECT DeliveryDate FROM SiteTankDeliveries WHERE SiteID = ? AND TankID = ?"
            " AND DeliveryDate > ? AND DeliveryDate <= ? AND DeliveryTime = ?";
        const Moment dayBefore{end.date.addDays(-1), end.time};
        return db.value(find, siteId, tankId, dayBefore, end, end.time);
    }
};

}  // namespace converter
