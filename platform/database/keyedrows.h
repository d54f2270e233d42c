#pragma once

#include "connection.h"
#include "query.h"

#include <deque>

using Record = std::vector<Value>;  // a value for each column

/// The rows of an open recordset. Only their row ids are kept; what a record holds is read when it is
/// asked for. SQLite gives the ids of the newest records out again once these are deleted, so a record
/// is known by its id together with its key.
class KeyedRows {
public:
    KeyedRows(const Database &db, const Query &query, const std::vector<Value> &args);

    const Columns &columns() const { return m_columns; }
    qint64 count() const { return qint64(m_ids.size()); }
    std::optional<Record> read(qint64 position);  // nullopt: it is deleted
    /// A row that was read `before`; RecordDeleted when it is gone, or changed and without a key.
    Record readAgain(qint64 position, const Record &before);

    QByteArray bookmark(qint64 position);
    /// The row's position, which is likely to be `guess`; -1 when it is not among the rows any more.
    qint64 find(const QByteArray &bookmark, qint64 guess);
    /// The first row from `from` on that meets an SQL condition; -1 when there is none.
    qint64 find(const QString &condition, std::vector<Value> args, qint64 from);

    using Given = std::vector<bool>;  // the columns that have been assigned to
    bool isWritable(int column) const { return column < m_ownColumns; }
    Record defaults();
    void insert(const Record &record, const Given &given);  // as the last row
    void forgetInserted() { m_ids.pop_back(); }             // the transaction around it failed
    /// RecordChanged when the row is not what it was `before`, which then becomes what it is now.
    void update(qint64 position, const Record &record, const Given &given, Record &before);
    /// Where no key tells records apart: RecordChanged when the row is not what was `seen` of it.
    void remove(qint64 position, const Record *seen);

private:
    /// Hashes of a record's key: as it is, and as it was before an update that may yet be rolled back.
    struct Key {
        size_t present, former;
        bool is(size_t key) const { return key == present || key == former; }
    };

    void findKeyFields(const QString &table);
    void collect(const Query &query, const std::vector<Value> &args);
    size_t keyIn(const Statement &statement) const;
    std::optional<size_t> storedKey(qint64 id) const;
    bool lacksKey(qint64 id) const;
    void noteKey(qint64 id, std::optional<size_t> key);  // none: it is gone
    bool belongsHere(qint64 id) const;
    bool isSameRecord(qint64 id, std::optional<size_t> key);  // the key that it has now
    bool isSameRecord(qint64 id) { return isSameRecord(id, storedKey(id)); }
    bool isSame(const Record &one, const Record &other) const;
    QString fieldName(int column) const;

    Database m_db;
    QString m_table, m_source;  // quoted; the source is the table with what is shown beside it
    QString m_listSql, m_readSql, m_keySql;
    std::vector<Value> m_args;  // of the condition
    Columns m_columns;
    int m_ownColumns = 0;  // the first ones are the table's
    QStringList m_keyFields;
    bool m_isKeyUnique = false;

    std::deque<qint64> m_ids;
    qint64 m_highestId = 0;
    qint64 m_newestListed = 0;  // the highest id when the rows were opened
    QHash<qint64, Key> m_keys;  // of the newest records, and of all that have been looked at

    std::optional<Record> m_defaults;
    Given m_inserted;  // the columns that the INSERT below was built for
    QString m_insertSql;
};
