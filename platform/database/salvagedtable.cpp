/*
 * Fills a table of a new database with rows from a damaged one and judges whether stray pages
 * belong to it. Rows go in under their old row ids, and claim weighs a page against the field
 * definitions, the rows already stored and the entries of an index. That index counts only once
 * learn has read it, and each row added can change later claims, since they look into the table
 * itself.
 */
#include "salvagedtable.h"

#include <algorithm>
#include <QHash>

namespace {
// Each hash seeds the next, so the order of the values counts. Index entries and the rows compared
// with them must both pass through here.
size_t hashOf(const std::vector<Value> &values) {
    size_t hash = 0;
    for (const Value &value : values) hash = qHash(value.toString(), hash);
    return hash;
}

/// Whether the field can have stored the value. One without a declared type counts as a Memo.
bool fits(const Value &value, const FieldDef &field) {
    // Schema::table never reports a YesNo field as required, so its type has to rule out null
    // here.
    if (value.isNull()) return !field.required && field.type != FieldType::YesNo;
    const bool isText = std::holds_alternative<QString>(value.data());
    switch (field.type) {
        case FieldType::Memo:
            return true;
        case FieldType::Text:
            // Counts code points, as SQLite's length() does; a character outside the basic plane
            // is one, not two as in QString::size().
            return isText && value.toString().toUcs4().size() <= field.size;
        case FieldType::DateTime:
            return isText && Moment::fromIso(value.toString().toUtf8());
        case FieldType::YesNo:
            return value == 0 || value == 1;
        case FieldType::Binary:
            return std::holds_alternative<QByteArray>(value.data());
        default:
            return !isText;
    }
}
}  // namespace

SalvagedTable::SalvagedTable(const Database &db, const QString &name)
    : name(name), m_db(db), m_definition(Schema(db).table(name)), m_quotedName(quotedName(name)) {
    // Inserts into other tables may have put counters here, under row ids that the salvaged ones
    // need; OR IGNORE would then drop the salvaged ones.
    if (name == "sqlite_sequence") m_db.execute("DELETE FROM sqlite_sequence");
    const auto &fields = m_definition.fields;
    for (int i = 0; i < int(fields.size()); ++i)
        if (fields[i].type == FieldType::Counter) m_counter = i;
}

void SalvagedTable::add(const std::vector<PageReader::Row> &rows) {
    for (PageReader::Row row : rows) {
        const int count = int(row.values.size());
        if (count > int(m_definition.fields.size())) {
            isHarmed = true;
            continue;
        }
        // Rows stored before a field was added hold fewer values, so the INSERT is built anew
        // whenever the number changes.
        if (count != m_count) prepare(count);
        // SQLite stores null for a column that is the row id, so the id is put in its place.
        // Without such a column it goes last, where prepare names rowid.
        if (m_hasCounter)
            row.values[size_t(m_counter)] = row.id;
        else
            row.values.push_back(row.id);
        // OR IGNORE passes over a row whose id or key is taken or that breaks a constraint; the 0
        // rows changed reveal it.
        if (m_db.executeWith(m_insert, row.values) == 0) isHarmed = true;
    }
}

void SalvagedTable::prepare(int count) {
    m_count = count;
    m_hasCounter = m_counter >= 0 && m_counter < count;
    QStringList fields;
    for (int i = 0; i < count; ++i) fields << quotedName(m_definition.fields[i].name);
    if (!m_hasCounter) fields << "rowid";
    // Fields A and B without a counter give the columns A, B, rowid and ", ?, ?, ?", from which
    // mid(2) cuts the leading comma and blank.
    m_insert = "INSERT OR IGNORE INTO " + m_quotedName + " (" + fields.join(", ") + ") VALUES (" +
               QString(", ?").repeated(fields.size()).mid(2) + ')';
}

qint64 SalvagedTable::count() const {
    return m_db.value("SELECT count(*) FROM " + m_quotedName).toLongLong();
}

// The first index that can be read whole is kept and later calls return at once. One that breaks
// off leaves no trace, since its missing entries would speak against genuine rows.
void SalvagedTable::learn(const PageReader &pages, const QString &index, quint32 firstPage) {
    std::vector<size_t> entries;
    if (!m_indexed.empty() || !pages.readIndex(firstPage, [&](const std::vector<Value> &values) {
            entries.push_back(hashOf(values));
        }))
        return;
    std::sort(entries.begin(), entries.end());
    m_entries = std::move(entries);
    for (const Row &field : m_db.read("SELECT cid FROM pragma_index_info(?)", index))
        m_indexed.push_back(field[0].toInt());
}

// The rows must not be empty, as the last line looks at the first one. A single row that doesn't
// fit the fields rules out the whole page.
int SalvagedTable::claim(const std::vector<PageReader::Row> &rows) const {
    const auto &fields = m_definition.fields;
    int present = 0, missing = 0;  // of those that the index knows: already in the table, or not yet
    bool isPossible = true;
    for (const PageReader::Row &row : rows) {
        if (row.values.size() > fields.size() ||
            !std::equal(row.values.begin(), row.values.end(), fields.begin(), fits))
            return 0;
        const bool isNew = name == "sqlite_sequence" || !hasRow(row.id);  // SQLite itself writes those
        const Evidence evidence = evidenceFor(row);
        if (evidence == Evidence::Proof) ++(isNew ? missing : present);
        if (evidence == Evidence::Against || !isNew) isPossible = false;
    }
    // Of three rows known to the index, two of them missing, the claim is 4; if all three are
    // there already, it is 2.
    if (present > 0 || missing > 0) return 2 + missing;
    // Without proof, a page starting at id 41 is possible if row 40 is stored or the table is
    // harmed.
    return isPossible && (isHarmed || hasRow(rows.front().id - 1));
}

bool SalvagedTable::hasRow(qint64 id) const {
    return !m_db.value("SELECT 1 FROM " + m_quotedName + " WHERE rowid = ?", id).isNull();
}

SalvagedTable::Evidence SalvagedTable::evidenceFor(const PageReader::Row &row) const {
    if (m_indexed.empty()) return Evidence::None;
    std::vector<Value> entry;
    bool isTelling = false;  // one of nothing but the row id could be that of many tables
    for (const int field : m_indexed) {
        const bool isCounter = field == m_counter, isStored = field < int(row.values.size());
        entry.push_back(isCounter ? Value(row.id) : isStored ? row.values[size_t(field)] : Value());
        if (!isCounter && !entry.back().isNull()) isTelling = true;
    }
    // An index entry ends with the row id, so the rebuilt one must as well to give the same hash.
    entry.push_back(row.id);
    if (!std::binary_search(m_entries.begin(), m_entries.end(), hashOf(entry))) return Evidence::Against;
    return isTelling ? Evidence::Proof : Evidence::None;
}
