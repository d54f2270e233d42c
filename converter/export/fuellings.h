#pragma once

#include "platform/database/database.h"

namespace converter {

/// The fuellings of the database and of its archive together, in the order of their dates, without those
/// of products that don't count.
class Fuellings {
public:
    /// What stands in each row: Columns, then two that its file adds.
    enum Cell { Date, Card1, Card2, Name1, Name2, Odometer, Qty, BadOd, ODReason, OdomMod, Miles, Id, IsDue };
    static constexpr char Columns[] =
        "Date, Card1, Card2, DrvrName, VehcName, Odometer, Qty, BadOd, ODReason, OdomMod, MilesTraveled";

    Fuellings(const QString &database, const QString &isDue, const std::vector<Value> &bounds);

    const Row *next();  // nullptr at the end

private:
    enum { SiteID = IsDue + 1, TransNum };
    bool isAlsoInDatabase(const Row &archived) const;

    const Database m_db;
    Rows m_current;
    std::optional<Rows> m_archived;
    bool m_hasCurrent, m_hasArchived = false;
    const Row *m_given = nullptr;
};

/// What a later fuelling needs to know of an earlier one.
struct Reading {
    qint64 id = 0;   // 0 in the archive
    int minute = 0;  // counts the different dates
    double odometer = 0;
    double quantity = 0;
    bool sound = false;    // it has an odometer entry but 0, and the import found nothing wrong with it
    bool isFinal = false;  // its distance stands in the archive, where nothing changes any more
};

/// Makes the readings of rows that come in the order of their dates.
class Readings {
public:
    Reading of(const Row &row);

private:
    QByteArray m_date;
    int m_minute = 0;
};

}  // namespace converter
