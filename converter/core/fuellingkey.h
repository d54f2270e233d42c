#pragma once

#include "platform/database/database.h"

namespace converter {

/// Finds a polled fuelling in Transactions. Some controllers count anew, so that an incomplete one can have
/// the number of another: it stands there only with its quantity, or where the operator has corrected that.
/// The text that it was polled as finds it under a new number too; it begins with the site's id of that time.
struct FuellingKey {
    Value siteId, date, transNum;
    Value quantity = {};  // of an incomplete one
    Value textRec = {};

    bool isIn(const Database &db) const {
        constexpr auto find =
            "SELECT 1 FROM Transactions WHERE SiteID = ?1 AND Date = ?2"
            " AND (substr(TextRec, 4) = substr(?5, 4)"
            " OR (TransNum = ?3 AND (?4 IS NULL OR Qty = ?4 OR ManualFix)))";
        return !db.value(find, siteId, date, transNum, quantity, textRec).isNull();
    }
};

}  // namespace converter
