#include "keyedrows.h"

#include "schema.h"

#include <algorithm>
#include <QRegularExpression>

namespace {
constexpr qint64 noRecord = std::numeric_limits<qint64>::min();  // an outer join found none

bool isTable(sqlite3 *db, const QString &name) {
    return sqlite3_table_column_metadata(db, nullptr, name.toUtf8(), "_rowid_", nullptr, nullptr, nullptr,
                                         nullptr, nullptr) == SQLITE_OK;
}
}  // namespace

bool KeyedRows::suits(const Database &db, const SelectParts &parts) {
    return std::all_of(parts.sources.begin(), parts.sources.end(),
                       [&](const auto &source) { return isTable(db.connection().handle(), source.table); });
}

KeyedRows::KeyedRows(const Database &db, const SelectParts &parts, const std::vector<Value> &args)
    : m_db(db), m_args(args), m_columnsSql(parts.columns), m_from(parts.from) {
    Statement none(m_db.connection(), "SELECT " + m_columnsSql + " FROM " + m_from + " LIMIT 0", m_args);
    none.step();
    m_columns = none.columns();
    for (const auto &source : parts.sources)
        m_tables.push_back({source.table, quotedName(source.name) + "._rowid_", {}, {}, {}});
    for (int i = 0; i < m_columns.size(); ++i) {
        const QString name = QString::fromUtf8(m_columns[i].table);
        const auto isOwner = [&](const Table &table) {
            return table.name.compare(name, Qt::CaseInsensitive) == 0;
        };
        const auto table = std::find_if(m_tables.begin(), m_tables.end(), isOwner);
        // A table that is joined with itself doesn't tell which of its records a column shows.
        const bool known = std::count_if(m_tables.begin(), m_tables.end(), isOwner) == 1;
        m_tableOf.push_back(known ? int(table - m_tables.begin()) : -1);
        if (known) table->columns.push_back(i);
    }
    m_readSql = select(isKey(m_args.size() + 1));
    collect(parts);
}

void KeyedRows::collect(const SelectParts &parts) {
    // ORDER BY may name columns of the result. Where it can't, they are left out, which is much faster.
    static const QRegularExpression byNumber(R"((^BY|,)\s*\d)", QRegularExpression::CaseInsensitiveOption);
    bool plain = !parts.order.contains(byNumber);
    for (int i = 0; i < m_columns.size(); ++i) plain = plain && m_columns[i].name == m_columns[i].field;

    QStringList ids;
    for (const Table &table : m_tables) ids << table.id;
    QString rest = ids.join(", ") + " FROM " + m_from;
    if (!parts.where.isEmpty()) rest += " WHERE " + parts.where;
    rest += " ORDER " + (parts.order.isEmpty() ? "BY " + ids[0] : parts.order);
    if (!parts.limit.isEmpty()) rest += " LIMIT " + parts.limit;

    const auto run = [&](const QString &sql) {
        Statement statement(m_db.connection(), sql, m_args);
        while (statement.step())
            for (size_t i = 0; i < m_tables.size(); ++i) m_keys.push_back(idAt(statement, i));
    };
    if (plain) {
        try {
            return run("SELECT " + rest);
        } catch (const Error &) {
            m_keys.clear();  // a name in the order may be clear only among the columns
        }
    }
    run("SELECT " + m_columnsSql + ", " + rest);
}

// ---- Keys ----

/// The ids are the last columns.
qint64 KeyedRows::idAt(const Statement &statement, size_t table) const {
    const int column = statement.columns().size() - int(m_tables.size() - table);
    const bool none = sqlite3_column_type(statement.handle(), column) == SQLITE_NULL;
    return none ? noRecord : sqlite3_column_int64(statement.handle(), column);
}

KeyedRows::Key KeyedRows::key(qint64 position) const {
    const auto start = m_keys.begin() + position * qint64(m_tables.size());
    return Key(start, start + qint64(m_tables.size()));
}

/// The SQL condition that a row has the key whose ids are bound from that parameter on.
QString KeyedRows::isKey(size_t firstParameter) const {
    QStringList terms;
    for (size_t i = 0; i < m_tables.size(); ++i)
        terms << m_tables[i].id + (i ? " IS ?" : " = ?") + QString::number(firstParameter + i);
    return terms.join(" AND ");
}

std::vector<Value> KeyedRows::withKey(std::vector<Value> args, const Key &key) const {
    for (const qint64 id : key) args.push_back(id == noRecord ? Value() : Value(id));
    return args;
}

/// All columns, then the row ids.
QString KeyedRows::select(const QString &condition) const {
    QString sql = "SELECT " + m_columnsSql;
    for (const Table &table : m_tables) sql += ", " + table.id;
    return sql + " FROM " + m_from + " WHERE " + condition;
}

std::vector<KeyedRows::Key> KeyedRows::keysWhere(const QString &condition,
                                                 const std::vector<Value> &args) const {
    std::vector<Key> keys;
    Statement statement(m_db.connection(), select(condition), args);
    while (statement.step()) {
        Key key;
        for (size_t i = 0; i < m_tables.size(); ++i) key.push_back(idAt(statement, i));
        keys.push_back(std::move(key));
    }
    return keys;
}

// ---- Reading and finding ----

std::optional<Record> KeyedRows::read(qint64 position) {
    {
        Statement statement(m_db.connection(), m_readSql, withKey(m_args, key(position)));
        if (statement.step()) return recordOf(statement);
    }
    if (m_tables.size() > 1 && joinAnew(position)) return read(position);
    return {};
}

/// A record may have come to join another one since its row was read.
bool KeyedRows::joinAnew(qint64 position) {
    const QString isRecord = m_tables[0].id + " = ?" + QString::number(m_args.size() + 1);
    const std::vector<Key> keys = keysWhere(isRecord, withKey(m_args, {key(position)[0]}));
    if (keys.size() != 1) return false;
    const auto start = m_keys.begin() + position * qint64(m_tables.size());
    for (qint64 other = 0; other < count(); ++other)
        if (key(other) == keys[0]) return false;
    std::copy(keys[0].begin(), keys[0].end(), start);
    return true;
}

QByteArray KeyedRows::bookmark(qint64 position) const {
    const Key ids = key(position);
    return QByteArray(reinterpret_cast<const char *>(ids.data()), qsizetype(ids.size() * sizeof(qint64)));
}

qint64 KeyedRows::find(const QByteArray &bookmark, qint64 guess) const {
    Key ids(m_tables.size());
    if (bookmark.size() != qsizetype(ids.size() * sizeof(qint64))) return -1;
    std::memcpy(ids.data(), bookmark.constData(), size_t(bookmark.size()));
    if (guess >= 0 && guess < count() && key(guess) == ids) return guess;
    for (auto at = m_keys.begin(); at != m_keys.end(); at += qint64(ids.size()))
        if (*at == ids[0] && std::equal(ids.begin(), ids.end(), at))
            return (at - m_keys.begin()) / qint64(ids.size());
    return -1;
}

qint64 KeyedRows::find(const QString &condition, const std::vector<Value> &args, qint64 from) {
    std::vector<Value> all = m_args;
    all.insert(all.end(), args.begin(), args.end());
    std::vector<Key> matches =
        keysWhere('(' + withNumberedParameters(condition, int(m_args.size()) + 1) + ')', all);
    std::sort(matches.begin(), matches.end());
    for (qint64 position = from; !matches.empty() && position < count(); ++position)
        if (std::binary_search(matches.begin(), matches.end(), key(position))) return position;
    return -1;
}

// ---- Writing ----

Record KeyedRows::defaults() {
    if (m_defaults) return *m_defaults;
    Record record(size_t(m_columns.size()));
    for (const Table &table : m_tables)
        for (const int column : table.columns) {
            const Value expression = m_db.value("SELECT dflt_value FROM pragma_table_info(?) WHERE name = ?",
                                                table.name, QString::fromUtf8(m_columns[column].field));
            if (expression.isNull()) continue;
            const Value value = m_db.value("SELECT " + expression.toString());
            record[size_t(column)] = converted(value, m_columns[column].type.value_or(FieldType::Memo));
        }
    m_defaults = record;
    return record;
}

std::vector<int> KeyedRows::givenOf(const Table &table, const Given &given) const {
    std::vector<int> columns;
    for (const int column : table.columns)
        if (given[size_t(column)]) columns.push_back(column);
    return columns;
}

qint64 KeyedRows::insertInto(Table &table, const Record &record, const Given &given) {
    if (table.given != given) {
        QStringList fields, marks;
        for (const int column : givenOf(table, given)) {
            fields << quotedName(QString::fromUtf8(m_columns[column].field));
            marks << "?";
        }
        table.given = given;
        table.insertSql =
            "INSERT INTO " + quotedName(table.name) +
            (fields.isEmpty() ? " DEFAULT VALUES"
                              : " (" + fields.join(", ") + ") VALUES (" + marks.join(", ") + ')');
    }
    std::vector<Value> args;
    args.reserve(table.columns.size());
    for (const int column : table.columns)
        if (given[size_t(column)]) args.push_back(record[size_t(column)]);
    Statement statement(m_db.connection(), table.insertSql, args);
    statement.step();
    return sqlite3_last_insert_rowid(sqlite3_db_handle(statement.handle()));
}

void KeyedRows::insert(const Record &record, const Given &given) {
    Key key(m_tables.size(), noRecord);
    if (m_tables.size() == 1) {
        key[0] = insertInto(m_tables[0], record, given);
    } else {
        Change change(m_db);
        size_t last = 0;
        for (size_t i = 0; i < m_tables.size(); ++i) {
            if (givenOf(m_tables[i], given).empty()) continue;
            key[i] = insertInto(m_tables[i], record, given);
            last = i;
        }
        const std::vector<Key> joined = keysWhere(
            m_tables[last].id + " = ?" + QString::number(m_args.size() + 1), withKey(m_args, {key[last]}));
        if (!joined.empty()) key = joined[0];
        change.commit();
    }
    m_keys.insert(m_keys.end(), key.begin(), key.end());
}

void KeyedRows::update(qint64 position, const Record &record, const Given &given, Record &before) {
    Change change(m_db);
    const std::optional<Record> now = read(position);
    if (!now) throw Error(ErrorNumber::RecordDeleted, "The record has been deleted.");
    const Key ids = key(position);
    for (size_t i = 0; i < m_tables.size(); ++i) {
        const Table &table = m_tables[i];
        const std::vector<int> columns = givenOf(table, given);
        if (columns.empty()) continue;
        if (std::any_of(table.columns.begin(), table.columns.end(),
                        [&](int column) { return !((*now)[size_t(column)] == before[size_t(column)]); })) {
            before = *now;
            throw Error(ErrorNumber::RecordChanged, "Another task has changed this record meanwhile.");
        }

        QStringList settings;
        std::vector<Value> args;
        for (const int column : columns) {
            settings << quotedName(QString::fromUtf8(m_columns[column].field)) + " = ?";
            args.push_back(record[size_t(column)]);
        }
        args.push_back(ids[i]);
        Statement statement(
            m_db.connection(),
            "UPDATE " + quotedName(table.name) + " SET " + settings.join(", ") + " WHERE _rowid_ = ?", args);
        statement.step();
    }
    change.commit();
}

void KeyedRows::remove(qint64 position) {
    m_db.execute("DELETE FROM " + quotedName(m_tables[0].name) + " WHERE _rowid_ = ?", key(position)[0]);
    const auto start = m_keys.begin() + position * qint64(m_tables.size());
    m_keys.erase(start, start + qint64(m_tables.size()));
}
