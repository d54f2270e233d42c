#pragma once

#include "deliverykey.h"
#include "fuellingkey.h"
#include "importjob.h"

namespace converter {

/// The archive is missing that may have a row of that date.
struct MissingArchive : Error {
    MissingArchive(const Error &error, const Moment &date) : Error(error), date(date) {}

    Moment date;
};

/// What has moved from a main database into its archive, and must not be imported again.
///
/// It lives within a transaction on the main database, whose lock it takes before it looks at the archive.
/// An archiving needs that lock to remove a row and commits the archive first, so each row is found in
/// one of the two. Where the archive is missing, asking for a row of an archived day is a MissingArchive.
class ArchivedRows {
public:
    ArchivedRows(const ImportJob &job, const Database &main);  // an archive that can't be read is an Error

    Value lastFuellingDate() const;  // Null without any
    bool hasFuelling(const FuellingKey &fuelling) const;
    bool hasReading(const QString &siteId, const QString &tankId, const Moment &date) const;
    bool hasDelivery(const DeliveryKey &delivery) const;

private:
    void requireFor(const Moment &date) const;

    std::optional<Error> m_missing;
    QDate m_lastMissingDay;
    Database m_archive;
    std::optional<Transaction> m_reading;  // one transaction for all look-ups is much quicker
    bool m_hasFuellings = false, m_hasReadings = false, m_hasDeliveries = false;  // older ones lack tables
};

}  // namespace converter
