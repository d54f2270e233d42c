#pragma once

#include "platform/database/database.h"

namespace converter {

/// Finds the row of a delivery in SiteTankDeliveries, whichever way the gauge reported it: a plain one is
/// dated by its end, a reconciled one by its start, and both have the time of the end.
struct DeliveryKey {
    QString siteId, tankId;
    Moment start, end;

    bool isIn(const Database &db) const { return isIn(db, start) || isIn(db, end); }
    bool isIn(const Database &db, const Moment &dated) const {
        constexpr auto find =
            "SELECT 1 FROM SiteTankDeliveries"
            " WHERE SiteID = ? AND TankID = ? AND DeliveryDate = ? AND DeliveryTime = ?";
        return !db.value(find, siteId, tankId, dated, end.time).isNull();
    }
};

}  // namespace converter
