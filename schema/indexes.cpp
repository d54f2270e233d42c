#include "indexes.h"

#include "platform/database/schema.h"

#include <algorithm>

namespace schema {

namespace {
struct Wanted {
    const char *table;
    IndexDef index;  // takes the place of another one of its name
};

// NetworkTrans lets the lists be read from the index alone; it stands last so that no query searches by it.
const Wanted wanted[] = {
    {"Transactions", {"BySite", {"SiteID", "Date", "Time", "NetworkTrans"}}},
    {"Transactions", {"ByDate", {"Date", "Time", "NetworkTrans"}}},
    {"Transactions", {"ByBadOdometer", {"BadOd"}}},
};

std::optional<IndexDef> namesake(const Database &db, const Wanted &entry) {
    for (const IndexDef &index : Schema(db).table(entry.table).indexes)
        if (index.name == entry.index.name) return index;
    return {};
}
}  // namespace

bool lacksIndexes(const Database &db) {
    return std::any_of(std::begin(wanted), std::end(wanted),
                       [&](const Wanted &entry) { return namesake(db, entry) != entry.index; });
}

void addIndexes(const Database &db) {
    for (const Wanted &entry : wanted) {
        Transaction change(db);  // one for each index, since other programs wait meanwhile
        const std::optional<IndexDef> present = namesake(db, entry);
        if (present == entry.index) continue;
        if (present) Schema(db).dropIndex(entry.table, present->name);
        Schema(db).createIndex(entry.table, entry.index);
        change.commit();
    }
}

}  // namespace schema
