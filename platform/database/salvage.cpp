#include "salvage.h"

#include "bulk.h"
#include "salvagedtable.h"
#include "schemasql.h"

#include <sqlite3.h>
#include <algorithm>

namespace {
/// A table, index, query or trigger.
struct Item {
    QString type;
    QString name;
    QString table;
    quint32 firstPage;  // in the damaged file; 0 where it is not known
    QString sql;
};

struct Contents {
    std::vector<Item> items;
    bool isWhole = true;
};

Contents readContents(PageReader &pages) {
    Contents contents;
    std::vector<Item> &items = contents.items;
    const auto take = [&](const std::vector<PageReader::Row> &rows) {
        const size_t before = items.size();
        for (const auto &[id, values] : rows)
            if (values.size() == 5 && values[4].toString().startsWith("CREATE "))
                items.push_back({values[0].toString(), values[1].toString(), values[2].toString(),
                                 quint32(values[3].toLongLong()), values[4].toString()});
        return items.size() > before;
    };
    contents.isWhole = pages.readTable(1, take);
    if (!contents.isWhole) pages.readStrayLeaves(take);
    // The last values of counters are written along with the rows; what was stored of them comes later.
    std::stable_partition(items.begin(), items.end(),
                          [](const Item &item) { return item.name != "sqlite_sequence"; });
    return contents;
}

bool exists(const Database &db, const QString &name) {
    return !db.value("SELECT 1 FROM sqlite_schema WHERE name = ?", name).isNull();
}

void make(Database &db, const std::vector<Item> &items, const char *type) {
    for (const Item &item : items) {
        if (item.type != QLatin1String(type) || exists(db, item.name)) continue;
        try {
            db.execute(item.sql);
        } catch (const Error &) {  // belongs to something that is lost, or SQLite makes it itself
        }
    }
}

/// Adds what only the model has. A table that lacks fields there gets its definition: the page with its own
/// one is older than the last update.
void complete(std::vector<Item> &items, Database &saved, const Database &model) {
    for (Item &item : items) {
        if (item.type != "table" || !exists(saved, item.name) || !exists(model, item.name)) continue;
        if (hasFieldsOf(Schema(saved).table(item.name), Schema(model).table(item.name))) continue;
        saved.execute("DROP TABLE " + quotedName(item.name));
        item.sql = model.value("SELECT sql FROM sqlite_schema WHERE name = ?", item.name).toString();
    }
    for (const Row &row :
         model.read("SELECT type, name, tbl_name, sql FROM sqlite_schema WHERE sql IS NOT NULL"))
        items.push_back({row[0].toString(), row[1].toString(), row[2].toString(), 0, row[3].toString()});
}

/// Empty where it has lost nothing. An index that is whole tells how many rows there were.
QString lossOf(const SalvagedTable &table, const std::vector<Item> &items, const PageReader &pages) {
    if (table.name.startsWith("sqlite_")) return {};
    const qint64 saved = table.count();
    qint64 before = -1;
    for (const Item &index : items)
        if (index.type == "index" && index.table == table.name)
            before = std::max(before, pages.count(index.firstPage));
    if (before > saved)
        return QStringLiteral("%1: %L2 of %L3 records are lost.")
            .arg(table.name)
            .arg(before - saved)
            .arg(before);
    if (!table.isHarmed || before == saved) return {};
    return QStringLiteral("%1: records saved: %L2; others may be lost.").arg(table.name).arg(saved);
}

/// Puts the model's rows into an empty table, or into one with a key where that is missing. A counter is no
/// key: the same row may have got another number.
bool restoreRows(const Database &model, const Database &saved, const SalvagedTable &table) {
    if (!exists(model, table.name)) return false;
    const std::vector<FieldDef> fields = Schema(model).table(table.name).fields;
    const bool hasKey =
        !model.value(R"(SELECT 1 FROM pragma_index_list(?) WHERE "unique")", table.name).isNull() &&
        std::none_of(fields.begin(), fields.end(),
                     [](const FieldDef &field) { return field.type == FieldType::Counter; });
    const qint64 before = table.count();
    if (before == 0 || hasKey) copyRows(model, saved, table.name, "TRUE", {});
    return table.count() > before;
}

/// Where an inner page is lost or older than the others, its leaves are still there. Pages that are free are
/// blank. Gives the number of rows whose table can't be told for sure.
qint64 saveStrayRows(PageReader &pages, const std::vector<Item> &items, std::vector<SalvagedTable> &tables) {
    const auto learn = [&] {
        for (const Item &index : items)
            if (const auto table = findNamed(tables, index.table);
                index.type == "index" && table != tables.end())
                table->learn(pages, index.name, index.firstPage);
    };
    const auto ownerOf = [&](const std::vector<PageReader::Row> &rows) {
        SalvagedTable *owner = nullptr;  // none where two tables have the same claim
        int strongest = 0;
        for (SalvagedTable &table : tables) {
            const int claim = table.claim(rows);
            if (claim == 0 || claim < strongest) continue;
            owner = claim > strongest ? &table : nullptr;
            strongest = claim;
        }
        return owner;
    };
    qint64 homeless;
    bool hasLearned = false, isProgress;
    do {  // what one page has settled may tell another one's table
        isProgress = false;
        homeless = 0;
        pages.readStrayLeaves([&](const std::vector<PageReader::Row> &rows) {
            if (rows.empty()) return false;
            if (!std::exchange(hasLearned, true)) learn();
            SalvagedTable *owner = ownerOf(rows);
            if (owner) {
                owner->add(rows);
                isProgress = true;
            } else
                homeless += qint64(rows.size());
            return owner != nullptr;
        });
    } while (isProgress && homeless > 0);
    return homeless;
}
}  // namespace

QStringList salvage(sqlite3 *damaged, Database &saved, const Model &model) {
    PageReader pages(damaged);
    Contents contents = readContents(pages);
    std::vector<Item> &items = contents.items;
    const auto makeTables = [&] {
        make(saved, items, "table");
        make(saved, items, "index");
    };
    std::vector<SalvagedTable> tables;
    const auto save = [&](const Item &item) {
        if (item.type != "table" || !exists(saved, item.name)) return;
        if (findNamed(tables, item.name) != tables.end()) return;
        SalvagedTable &table = tables.emplace_back(saved, item.name);
        const bool isWhole = pages.readTable(item.firstPage, [&](const auto &rows) { table.add(rows); });
        // What only the model has was never there, unless a part of the schema is lost.
        if (!isWhole && (item.firstPage > 0 || !contents.isWhole)) table.isHarmed = true;
    };

    makeTables();
    Database whole;
    const bool hasSchema = !items.empty();
    if (model) {
        for (const Item &item : items)
            if (item.name == "Properties") save(item);
        whole = model(saved);
        complete(items, saved, whole);
        makeTables();
    }
    for (const Item &item : items) save(item);
    const qint64 homeless = saveStrayRows(pages, items, tables);
    const bool hasRows = homeless > 0 || std::ranges::any_of(tables, &SalvagedTable::count);
    if (!hasSchema && !hasRows)
        throw Error(ErrorNumber::NotADatabase,
                    QStringLiteral("Nothing in %1 can be saved.").arg(sqlite3_db_filename(damaged, "main")));
    make(saved, items, "view");
    make(saved, items, "trigger");

    QStringList losses;
    for (const SalvagedTable &table : tables) {
        QString loss = lossOf(table, items, pages);
        const bool isNeeded = whole.isOpen() && (!loss.isEmpty() || table.count() == 0);
        if (isNeeded && restoreRows(whole, saved, table) && !loss.isEmpty())
            loss += " Those of a new database take their place.";
        losses << loss;
    }
    for (const Item &item : items)
        if (!exists(saved, item.table) && item.type != "view" && !item.table.startsWith("sqlite_"))
            losses << item.table + ": the whole table is lost.";
    if (homeless > 0)
        losses
            << QStringLiteral("%L1 records are left out: which table had them can't be told.").arg(homeless);
    losses.removeAll(QString());
    losses.removeDuplicates();
    return losses;
}

bool hasLostRows(sqlite3 *damaged) {
    PageReader pages(damaged);
    const std::vector<Item> items = readContents(pages).items;
    for (const Item &index : items) {
        const auto table = std::find_if(items.begin(), items.end(), [&](const Item &item) {
            return item.type == "table" && item.name == index.table;
        });
        if (index.type == "index" && table != items.end() &&
            pages.count(index.firstPage) > pages.count(table->firstPage))
            return true;
    }
    return false;
}
