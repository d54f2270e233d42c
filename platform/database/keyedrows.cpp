/*
 * Keeps the rows of a query as a list of row ids gathered at opening, and reads, finds and writes
 * each record by its id. The constructor works out the columns, then the key fields, then the SQL
 * that uses both, and last collects the ids; later calls go by position in that list. SQLite can
 * give the id of a deleted row to a new one, so a hash of each record's key is noted in m_keys and
 * compared before an id is believed. Inserting appends a position and removing closes one.
 */
#include "keyedrows.h"

#include "schema.h"

#include <algorithm>
#include <cstring>
#include <QSet>

namespace {
// Stands in m_ids for a listed record whose id an inserted one has taken over. The old row keeps
// its place, so the positions after it don't shift.
constexpr qint64 noRecord = std::numeric_limits<qint64>::min();
constexpr qint64 newest = 2000;  // the keys of this many newest records are noted at opening

// The bytes of a bookmark. The key tells the record from a later one with the same id.
struct Mark {
    qint64 id;
    size_t key;
};

/// The table with the shown fields, under its own name. SQLite works out only those that are asked for.
QString sourceOf(const Database &db, const Query &query) {
    // The subselect bears the table's own name, so conditions written as Table.Field still work,
    // and it names _rowid_ because * leaves it out.
    const QString table = quotedName(query.table);
    if (query.shown.empty()) return table;
    QString fields = "_rowid_ AS _rowid_, *";
    for (const auto &[name, sql] : query.shown) {
        // Fails for aggregate and window functions, which a row that is read alone would get wrong.
        db.value("SELECT 1 FROM " + table + " WHERE (" + sql + ") LIMIT 0");
        fields += ", (" + sql + ") AS " + quotedName(name);
    }
    return "(SELECT " + fields + " FROM " + table + ") AS " + table;
}

[[noreturn]] void throwDeleted() {
    throw Error(ErrorNumber::RecordDeleted, "The record has been deleted.");
}

[[noreturn]] void throwChanged() {
    throw Error(ErrorNumber::RecordChanged, "Another task has changed this record meanwhile.");
}
}  // namespace

// Columns stand in a fixed order: the table's own, then the shown ones, then, in m_readSql only,
// the key fields. isSame() and the writing methods count on the first group, keyIn() on the last.
KeyedRows::KeyedRows(const Database &db, const Query &query, const std::vector<Value> &args)
    : m_db(db), m_table(quotedName(query.table)), m_source(sourceOf(db, query)) {
    QStringList fields;
    {
        // Returns no rows; it serves to turn query.fields, which may be *, into column names.
        Statement own(m_db.connection(), "SELECT " + query.fields + " FROM " + m_table + " LIMIT 0");
        own.step();
        m_ownColumns = own.columns().size();
        for (int i = 0; i < m_ownColumns; ++i) fields << quotedName(QString::fromUtf8(own.columns()[i].name));
    }
    for (const Query::Shown &shown : query.shown) fields << quotedName(shown.name);
    m_columns = Statement(m_db.connection(), "SELECT " + fields.join(", ") + " FROM " + m_source).columns();

    findKeyFields(query.table);
    m_readSql = "SELECT " + (fields + m_keyFields).join(", ") + " FROM " + m_source + " WHERE _rowid_ = ?";
    // Ends with the same key fields in the same order as m_readSql, so keyIn() gives the same hash
    // for either.
    m_keySql = "SELECT " + m_keyFields.join(", ") + " FROM " + m_table + " WHERE _rowid_ = ?";
    collect(query, args);
}

/// The fields of the primary key; in a table without one, those of its first index.
void KeyedRows::findKeyFields(const QString &table) {
    // Everything here goes by _rowid_. Asking for it fails for a view, a table WITHOUT ROWID and
    // an unknown name.
    if (sqlite3_table_column_metadata(m_db.connection().handle(), nullptr, table.toUtf8(), "_rowid_", nullptr,
                                      nullptr, nullptr, nullptr, nullptr) != SQLITE_OK)
        throw Error(ErrorNumber::StatementFailed, table + " is not a table.");
    for (const Row &field : m_db.read(R"(
            SELECT field.name, "unique" FROM (
                SELECT name, "unique" FROM pragma_index_list(?)
                ORDER BY origin = 'pk' OR name LIKE '%.PrimaryKey' DESC, "unique" DESC, seq DESC LIMIT 1
            ) AS best, pragma_index_info(best.name) AS field WHERE field.name IS NOT NULL)",
                                      table)) {
        m_keyFields << quotedName(field[0].toString());
        m_isKeyUnique = field[1].toBool();
    }
    // With a constant as key all records have the same hash, so comparing keys tells only whether
    // the id exists.
    if (m_keyFields.isEmpty()) m_keyFields << "NULL";
}

void KeyedRows::collect(const Query &query, const std::vector<Value> &args) {
    // While this statement is open, ids and keys come from one snapshot.
    Statement moment(m_db.connection(), "SELECT max(_rowid_) FROM " + m_table);
    moment.step();

    // Has no ORDER BY, because belongsHere() appends " AND _rowid_ = ?". The brackets keep a
    // condition such as "a OR b" whole when that happens.
    m_listSql =
        "SELECT _rowid_ FROM " + m_source + " WHERE (" + (query.where.isEmpty() ? "1" : query.where) + ')';
    m_args = args;
    const QString sql = m_listSql + " ORDER BY " + (query.order.isEmpty() ? "_rowid_" : query.order);
    for (Statement ids(m_db.connection(), sql, args); ids.step();) {
        m_ids.push_back(sqlite3_column_int64(ids.handle(), 0));
        m_highestId = std::max(m_highestId, m_ids.back());
    }
    // Stays as it was at opening, while m_highestId grows with insert(). Ids above it can only
    // come from insert().
    m_newestListed = m_highestId;
    if (count() <= newest) {
        for (const qint64 id : m_ids) noteKey(id, storedKey(id));
        return;
    }
    // With 10000 as the highest id these are 8001 to 10000. The range includes m_newestListed,
    // whose key belongsHere() needs; the other records are noted when first read.
    const Value range[] = {m_highestId - newest + 1, m_highestId};
    const QString keysSql =
        "SELECT _rowid_, " + m_keyFields.join(", ") + " FROM " + m_table + " WHERE _rowid_ BETWEEN ? AND ?";
    m_keys.reserve(newest);
    for (Statement keys(m_db.connection(), keysSql, range); keys.step();)
        noteKey(sqlite3_column_int64(keys.handle(), 0), keyIn(keys));
}

// ---- Which record a row is ----

/// The key's fields are the last columns.
size_t KeyedRows::keyIn(const Statement &statement) const {
    size_t hash = 0;
    const int end = statement.columns().size();
    for (int i = end - int(m_keyFields.size()); i < end; ++i) {
        // The text must be asked for before its length, since that call may convert the value.
        const unsigned char *text = sqlite3_column_text(statement.handle(), i);
        // The hash so far seeds the next one, so the order of the fields counts. Null and an empty
        // text have no bytes and hash alike.
        hash = qHash(QByteArrayView(text, sqlite3_column_bytes(statement.handle(), i)), hash + 1);
    }
    return hash;
}

// Empty when the id has no row, which differs from a hash of 0.
std::optional<size_t> KeyedRows::storedKey(qint64 id) const {
    const Value args[] = {id};
    Statement statement(m_db.connection(), m_keySql, args);
    return statement.step() ? std::optional(keyIn(statement)) : std::nullopt;
}

bool KeyedRows::lacksKey(qint64 id) const {
    return !m_isKeyUnique && m_db.value(m_keySql, id).isEmpty();
}

void KeyedRows::noteKey(qint64 id, std::optional<size_t> key) {
    // Both places get the same key; update() alone puts the former one in the second. A missing
    // key is noted as 0, and the id then counts as known, so belongsHere() is not asked again.
    m_keys.insert(id, {key.value_or(0), key.value_or(0)});
}

/// For a record that is read for the first time. SQLite reuses no id while a higher one is in use. Where it
/// may have, the record is taken only if opening the rows now would list it too.
bool KeyedRows::belongsHere(qint64 id) const {
    const std::optional<size_t> witness = storedKey(m_newestListed);
    // While the newest listed record, say 900, stands with its noted key, SQLite gives a new
    // record 901 or more and not a freed 40.
    if (witness && m_keys.value(m_newestListed).is(*witness)) return true;
    std::vector<Value> args = m_args;
    args.push_back(id);
    return Statement(m_db.connection(), m_listSql + " AND _rowid_ = ?", args).step();
}

/// Whether the id still leads to the record that it led to when it was first read.
bool KeyedRows::isSameRecord(qint64 id, std::optional<size_t> key) {
    // An id from insert() above m_newestListed is taken as it is; a listed one must pass
    // belongsHere().
    if (!m_keys.contains(id)) noteKey(id, id > m_newestListed || belongsHere(id) ? key : std::nullopt);
    return key && m_keys[id].is(*key);
}

bool KeyedRows::isSame(const Record &one, const Record &other) const {
    // Shown fields are left out: a change in another table is no change of this record.
    return std::equal(one.begin(), one.begin() + m_ownColumns, other.begin());
}

// ---- Reading and finding ----

std::optional<Record> KeyedRows::read(qint64 position) {
    const qint64 id = m_ids[size_t(position)];
    const Value args[] = {id};
    Statement statement(m_db.connection(), m_readSql, args);
    // Empty for a record that is gone as well as for another one under its id. The position must
    // be within the list.
    if (!isSameRecord(id, statement.step() ? std::optional(keyIn(statement)) : std::nullopt)) return {};
    Record record;
    record.reserve(size_t(m_columns.size()));
    for (int i = 0; i < m_columns.size(); ++i) record.push_back(statement.value(i));
    return record;
}

QByteArray KeyedRows::bookmark(qint64 position) {
    const qint64 id = m_ids[size_t(position)];
    // For a record that is gone the noted key is used, so that the bookmark doesn't fit whatever
    // has its id now.
    const Mark mark{id, isSameRecord(id) ? storedKey(id).value_or(0) : m_keys[id].present};
    return QByteArray(reinterpret_cast<const char *>(&mark), sizeof mark);
}

qint64 KeyedRows::find(const QByteArray &bookmark, qint64 guess) {
    Mark mark;
    if (bookmark.size() != sizeof mark) return -1;
    std::memcpy(&mark, bookmark.constData(), sizeof mark);
    // A right guess saves the walk through the list. If the id isn't listed, guess becomes count()
    // and the result is -1.
    if (guess < 0 || guess >= count() || m_ids[size_t(guess)] != mark.id)
        guess = std::find(m_ids.begin(), m_ids.end(), mark.id) - m_ids.begin();
    return guess < count() && isSameRecord(mark.id) && m_keys[mark.id].is(mark.key) ? guess : -1;
}

/// A match is often near. Beyond that, one pass over the table is faster than asking for its rows by id.
qint64 KeyedRows::find(const QString &condition, std::vector<Value> args, qint64 from) {
    constexpr qint64 near = 500;
    const qint64 end = std::min(from + near, count());
    const QString sql = "SELECT _rowid_ FROM " + m_source + " WHERE (" + condition + ')';
    // SQL tells which ids match, the list tells which of them comes first. Matches whose id now
    // leads to another record are passed over.
    const auto search = [&](const QString &matching, qint64 first, qint64 last) -> qint64 {
        QSet<qint64> matches;
        for (Statement statement(m_db.connection(), matching, args); statement.step();)
            matches << sqlite3_column_int64(statement.handle(), 0);
        for (qint64 i = first; i < last; ++i)
            if (const qint64 id = m_ids[size_t(i)]; matches.contains(id) && isSameRecord(id)) return i;
        return -1;
    };

    QStringList ids;
    for (qint64 i = from; i < end; ++i) ids << QString::number(m_ids[size_t(i)]);
    // The ids go in as one parameter, such as "[12,7,30]", after those of the condition.
    args.push_back('[' + ids.join(',') + ']');
    const qint64 found = search(sql + " AND _rowid_ IN (SELECT value FROM json_each(?))", from, end);
    // The second search has one parameter less. With from 100 and 3000 rows, the first covers
    // positions 100 to 599, the second 600 to 2999.
    args.pop_back();
    return found >= 0 || end >= count() ? found : search(sql, end, count());
}

// ---- Writing ----

QString KeyedRows::fieldName(int column) const {
    return QString::fromUtf8(m_columns[column].name);
}

Record KeyedRows::defaults() {
    if (m_defaults) return *m_defaults;
    Record record(size_t(m_columns.size()));
    for (int column = 0; column < m_ownColumns; ++column) {
        // The schema holds the default as SQL text, quotes included, so SQLite has to work it out
        // before it can be converted to the field's type.
        const Value expression =
            m_db.value("SELECT dflt_value FROM pragma_table_info(?) WHERE name = ? COLLATE NOCASE",
                       QString::fromUtf8(m_columns[column].table), fieldName(column));
        if (expression.isNull()) continue;
        const Value value = m_db.value("SELECT " + expression.toString());
        record[size_t(column)] = converted(value, m_columns[column].type.value_or(FieldType::Memo));
    }
    m_defaults = record;
    return record;
}

void KeyedRows::insert(const Record &record, const Given &given) {
    // The SQL is built anew only when other fields are given than last time. Fields not given get
    // the table's defaults.
    if (m_inserted != given) {
        QStringList fields;
        for (int column = 0; column < m_ownColumns; ++column)
            if (given[size_t(column)]) fields << quotedName(fieldName(column));
        // Three fields give ", ?, ?, ?", and mid(2) drops the first comma and space.
        const QString marks = QString(", ?").repeated(fields.size()).mid(2);
        m_insertSql =
            "INSERT INTO " + m_table +
            (fields.isEmpty() ? " DEFAULT VALUES" : " (" + fields.join(", ") + ") VALUES (" + marks + ')');
        m_inserted = given;
    }
    std::vector<Value> args;
    args.reserve(record.size());
    // Runs over the shown fields too, for which the SQL has no mark, so given must be false for
    // them.
    for (size_t column = 0; column < record.size(); ++column)
        if (given[column]) args.push_back(record[column]);
    Statement statement(m_db.connection(), m_insertSql, args);
    statement.step();

    const qint64 id = sqlite3_last_insert_rowid(sqlite3_db_handle(statement.handle()));
    if (id <= m_highestId) {  // a deleted row may have had it
        // The listed record with this id is gone. The key of the new one replaces its noted key,
        // or isSameRecord() would take the new record for a deleted one.
        std::replace(m_ids.begin(), m_ids.end(), id, noRecord);
        noteKey(id, storedKey(id));
    }
    m_highestId = std::max(m_highestId, id);
    m_ids.push_back(id);
}

Record KeyedRows::readAgain(qint64 position, const Record &before) {
    const std::optional<Record> now = read(position);
    // Without a key, a changed row may as well be another record that got the same id.
    if (!now || (!isSame(*now, before) && lacksKey(m_ids[size_t(position)]))) throwDeleted();
    return *now;
}

// Reading, comparing and writing share one transaction, so no change by another connection can
// slip in between. before is what the caller last saw.
void KeyedRows::update(qint64 position, const Record &record, const Given &given, Record &before) {
    Transaction change(m_db);
    const Record now = readAgain(position, before);
    QStringList settings;
    std::vector<Value> args;
    for (int column = 0; column < m_ownColumns; ++column) {
        if (!given[size_t(column)]) continue;
        settings << quotedName(fieldName(column)) + " = ?";
        args.push_back(record[size_t(column)]);
    }
    // With nothing to write, a deleted record has still been reported by readAgain().
    if (settings.isEmpty()) return;
    if (!isSame(now, before)) {
        // The caller gets the present record before the throw, so a second try is compared with
        // that.
        before = now;
        throwChanged();
    }

    const qint64 id = m_ids[size_t(position)];
    args.push_back(id);
    const size_t former = storedKey(id).value_or(0);
    m_db.executeWith("UPDATE " + m_table + " SET " + settings.join(", ") + " WHERE _rowid_ = ?", args);
    // The key is read back after the update, as stored. The former one stays beside it for
    // bookmarks taken before the change, which carry it.
    m_keys[id] = {storedKey(id).value_or(0), former};
    change.commit();
}

void KeyedRows::remove(qint64 position, const Record *seen) {
    Transaction change(m_db);
    // A record that is already gone is no error; its row just leaves the list.
    if (const std::optional<Record> now = read(position)) {
        // A unique key proves that this is the record meant, whatever else has changed in it.
        // Without one its fields must equal those seen; a null seen skips the check.
        if (!m_isKeyUnique && seen && !isSame(*now, *seen)) throwChanged();
        m_db.execute("DELETE FROM " + m_table + " WHERE _rowid_ = ?", m_ids[size_t(position)]);
    }
    change.commit();
    // Comes after the commit, so a failed delete leaves the list as it was. Later rows move down
    // by one position.
    m_ids.erase(m_ids.begin() + position);
}
