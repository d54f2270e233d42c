/*
 * Counts the outcomes of an import run and stores them as one row of TransProcessed. The counters
 * are addressed by Kind, and the same index picks the column name for both the log text and the
 * INSERT.
 */
#include "importsummary.h"

namespace converter {

namespace {
// The order must follow ImportSummary::Kind, as both index the same counters.
constexpr const char *fields[] = {"NumRecords", "Successful",    "Unsuccessful", "Duplicates",
                                  "Discarded",  "InventoryRecs", "DeliveryRecs", "DeliveryDups"};
}  // namespace

void ImportSummary::count(Kind kind, qint64 records) {
    // The total grows for each kind, so count(Other) adds to NumRecords alone.
    counts[Other] += records;
    if (kind != Other) counts[kind] += records;
}

QString ImportSummary::text() const {
    QStringList parts;
    for (size_t i = 0; i < counts.size(); ++i)
        if (counts[i] > 0) parts << QString("%1 %2").arg(fields[i]).arg(counts[i]);
    return parts.join(", ");
}

void ImportSummary::write(Database &db) const {
    QString names = "Date, ImportType", marks = "?, ?";
    // The type is stored as its number, so reordering the enum would change what existing rows
    // mean.
    std::vector<Value> values = {QDateTime::currentDateTime(), int(type)};
    for (size_t i = 0; i < counts.size(); ++i) {
        names += QString(", ") + fields[i];
        marks += ", ?";
        values.push_back(counts[i]);
    }
    db.executeWith("INSERT INTO TransProcessed (" + names + ") VALUES (" + marks + ')', values);
}

void purgeSummaries(Database db) {
    db.execute("DELETE FROM TransProcessed");
}

}  // namespace converter
