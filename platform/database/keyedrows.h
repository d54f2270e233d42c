#pragma once

#include "resultrows.h"
#include "selectparts.h"

#include <deque>

/// Rows made of records of one or several tables. Only the row ids are kept; what the records hold is
/// read when it is asked for, and can be written.
class KeyedRows : public ResultRows {
public:
    static bool suits(const Database &db, const SelectParts &parts);
    KeyedRows(const Database &db, const SelectParts &parts, const std::vector<Value> &args);

    qint64 count() const override { return qint64(m_keys.size() / m_tables.size()); }
    std::optional<Record> read(qint64 position) override;
    QByteArray bookmark(qint64 position) const override;
    qint64 find(const QByteArray &bookmark, qint64 guess) const override;
    qint64 find(const QString &condition, const std::vector<Value> &args, qint64 from) override;

    bool isWritable(int column) const override { return m_tableOf[size_t(column)] >= 0; }
    Record defaults() override;
    void insert(const Record &record, const Given &given) override;
    void forgetInserted() override { m_keys.resize(m_keys.size() - m_tables.size()); }
    void update(qint64 position, const Record &record, const Given &given, Record &before) override;
    void remove(qint64 position) override;

private:
    using Key = std::vector<qint64>;  // a row id for each table
    struct Table {
        QString name;
        QString id;                // the SQL for its row id
        std::vector<int> columns;  // that show its fields
        Given given;               // for which the following was made
        QString insertSql;
    };

    void collect(const SelectParts &parts);
    qint64 idAt(const Statement &statement, size_t table) const;
    Key key(qint64 position) const;
    std::vector<Value> withKey(std::vector<Value> args, const Key &key) const;
    QString isKey(size_t firstParameter) const;
    QString select(const QString &condition) const;
    std::vector<Key> keysWhere(const QString &condition, const std::vector<Value> &args) const;
    bool joinAnew(qint64 position);
    std::vector<int> givenOf(const Table &table, const Given &given) const;
    qint64 insertInto(Table &table, const Record &record, const Given &given);

    Database m_db;
    std::vector<Value> m_args;
    QString m_columnsSql, m_from, m_readSql;
    std::vector<Table> m_tables;
    std::vector<int> m_tableOf;  // for each column; -1: computed
    std::deque<qint64> m_keys;   // the keys of all rows, one after the other
    std::optional<Record> m_defaults;
};
