#include "importsummary.h"

void ImportSummary::count(Kind kind, qint64 records) {
    counts[Other] += records;
    if (kind != Other) counts[kind] += records;
}

void ImportSummary::write(Database &db) const {
    db.execute(
        "INSERT INTO TransProcessed (Date, ImportType, NumRecords, Successful, Unsuccessful, Duplicates,"
        " Discarded, InventoryRecs, DeliveryRecs, DeliveryDups) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
        QDateTime::currentDateTime(), int(type), counts[Other], counts[Successful], counts[Unsuccessful],
        counts[Duplicate], counts[Discarded], counts[InventoryRec], counts[DeliveryRec], counts[DeliveryDup]);
}
