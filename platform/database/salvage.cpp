#include "salvage.h"

#include "pagereader.h"
#include "schema.h"

#include <algorithm>

namespace {
/// A table, index, query or trigger of the damaged database.
struct Item {
    QString type;
    QString name;
    QString table;
    quint32 firstPage;
    QString sql;
};

std::vector<Item> readItems(PageReader &pages) {
    std::vector<Item> items;
    const auto take = [&](const std::vector<PageReader::Row> &rows) {
        const size_t before = items.size();
        for (const auto &[id, values] : rows)
            if (values.size() == 5 && values[4].toString().startsWith("CREATE "))
                items.push_back({values[0].toString(), values[1].toString(), values[2].toString(),
                                 quint32(values[3].toLongLong()), values[4].toString()});
        return items.size() > before;
    };
    if (!pages.readTable(1, take).empty()) pages.readStrayLeaves(take);
    // The last values of counters are written along with the rows; what was stored of them comes later.
    std::stable_partition(items.begin(), items.end(),
                          [](const Item &item) { return item.name != "sqlite_sequence"; });
    return items;
}

bool exists(const Database &db, const QString &name) {
    return !db.value("SELECT 1 FROM sqlite_schema WHERE name = ?", name).isNull();
}

void make(Database &db, const std::vector<Item> &items, const char *type) {
    for (const Item &item : items) {
        if (item.type != QLatin1String(type)) continue;
        try {
            db.execute(item.sql);
        } catch (const Error &) {  // belongs to something that is lost, or SQLite makes it itself
        }
    }
}

/// A table whose rows are being saved.
class Table {
public:
    Table(const Database &db, const Item &item) : name(item.name), m_db(db), m_name(quotedName(item.name)) {
        if (item.name == "sqlite_sequence") m_db.execute("DELETE FROM sqlite_sequence");
        for (const FieldDef &field : Schema(db).table(item.name).fields) {
            if (field.type == FieldType::Counter) m_counter = int(m_fields.size());
            m_fields << quotedName(field.name);
        }
    }

    void add(const std::vector<PageReader::Row> &rows) {
        for (PageReader::Row row : rows) {
            const int count = int(row.values.size());
            if (count > m_fields.size()) {
                isHarmed = true;
                continue;
            }
            if (count != m_count) prepare(count);
            if (m_hasCounter)
                row.values[size_t(m_counter)] = row.id;
            else
                row.values.push_back(row.id);
            if (m_db.executeWith(m_insert, row.values) == 0) isHarmed = true;
        }
    }

    /// How many fields more than these rows the table has; -1 when they can't be missing here.
    int distance(const std::vector<PageReader::Row> &rows) const {
        const bool fits = std::any_of(missing.begin(), missing.end(), [&](const PageReader::Range &range) {
            return rows.front().id > range.above && rows.back().id <= range.upTo;
        });
        return fits ? std::max(-1, int(m_fields.size() - qsizetype(rows.front().values.size()))) : -1;
    }

    qint64 count() const { return m_db.value("SELECT count(*) FROM " + m_name).toLongLong(); }

    QString name;
    std::vector<PageReader::Range> missing;
    bool isHarmed = false;  // not all of its rows were read in their place

private:
    /// For rows that have the first fields only.
    void prepare(int count) {
        m_count = count;
        m_hasCounter = m_counter >= 0 && m_counter < count;
        QStringList fields = m_fields.first(count);
        if (!m_hasCounter) fields << "rowid";
        m_insert = "INSERT OR IGNORE INTO " + m_name + " (" + fields.join(", ") + ") VALUES (" +
                   QString(", ?").repeated(fields.size()).mid(2) + ')';
    }

    Database m_db;
    QString m_name;
    QStringList m_fields;
    int m_counter = -1;  // the field that is the row id
    int m_count = -1;
    bool m_hasCounter = false;
    QString m_insert;
};

/// Empty where it has lost nothing. An index that is whole tells how many rows there were.
QString lossOf(const Table &table, const std::vector<Item> &items, const PageReader &pages) {
    if (!table.isHarmed || table.name.startsWith("sqlite_")) return {};
    const qint64 saved = table.count();
    for (const Item &index : items) {
        if (index.type != "index" || index.table != table.name) continue;
        const qint64 before = pages.countIndex(index.firstPage);
        if (before == saved) return {};
        if (before > saved)
            return QStringLiteral("%1: %L2 of %L3 records are lost.")
                .arg(table.name)
                .arg(before - saved)
                .arg(before);
    }
    return QStringLiteral("%1: %L2 records are left; how many are lost is not known.")
        .arg(table.name)
        .arg(saved);
}
}  // namespace

QStringList salvage(sqlite3 *damaged, Database &saved) {
    PageReader pages(damaged);
    const std::vector<Item> items = readItems(pages);
    make(saved, items, "table");
    make(saved, items, "index");

    std::vector<Table> tables;
    for (const Item &item : items) {
        if (item.type != "table" || !exists(saved, item.name)) continue;
        Table &table = tables.emplace_back(saved, item);
        const int spoiled = pages.spoiledRows();
        table.missing = pages.readTable(item.firstPage, [&](const auto &rows) { table.add(rows); });
        if (!table.missing.empty() || pages.spoiledRows() > spoiled) table.isHarmed = true;
    }
    if (tables.empty()) throw Error(ErrorNumber::NotADatabase, "Nothing in the file can be saved.");

    // Where an inner page is lost, its leaves are still there. Pages that are free are blank.
    qint64 homeless = 0;
    pages.readStrayLeaves([&](const std::vector<PageReader::Row> &rows) {
        if (rows.empty()) return false;
        Table *nearest = nullptr;
        for (Table &table : tables) {
            const int distance = table.distance(rows);
            if (distance >= 0 && (!nearest || distance < nearest->distance(rows))) nearest = &table;
        }
        if (nearest)
            nearest->add(rows);
        else
            homeless += qint64(rows.size());
        return nearest != nullptr;
    });
    make(saved, items, "view");
    make(saved, items, "trigger");

    QStringList losses;
    for (const Table &table : tables) losses << lossOf(table, items, pages);
    for (const Item &item : items)
        if (!exists(saved, item.table) && item.type != "view" && !item.table.startsWith("sqlite_"))
            losses << item.table + ": the whole table is lost.";
    if (homeless > 0) losses << QStringLiteral("%L1 records belong to no table that is left.").arg(homeless);
    losses.removeAll(QString());
    losses.removeDuplicates();
    return losses;
}
