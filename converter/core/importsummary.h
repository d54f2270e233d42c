#pragma once

#include "platform/database/database.h"

#include <array>

namespace converter {

/// What became of the records of an import run: a row of the table TransProcessed.
struct ImportSummary {
    enum Type { FromIncomplete, LetterCoded, R410, Gauge };
    enum Kind {
        Other,
        Successful,
        Unsuccessful,
        Duplicate,
        Discarded,
        InventoryRec,
        DeliveryRec,
        DeliveryDup
    };

    Type type = FromIncomplete;
    std::array<qint64, 8> counts{};  // by kind; in the place of Other, all records

    void count(Kind kind, qint64 records = 1);
    qint64 records() const { return counts[Other]; }
    QString text() const;  // "NumRecords 59, Successful 55, Discarded 4"
    void write(Database &db) const;
};

void purgeSummaries(Database db);

}  // namespace converter
