#pragma once

#include "connection.h"

using Record = std::vector<Value>;  // a value for each column

/// The rows of an open recordset: which they are, in which order, and how to read and write them.
class ResultRows {
public:
    static std::unique_ptr<ResultRows> open(const Database &db, const QString &sql,
                                            const std::vector<Value> &args);
    virtual ~ResultRows() = default;

    const Columns &columns() const { return m_columns; }
    virtual qint64 count() const = 0;
    virtual std::optional<Record> read(qint64 position) = 0;  // nullopt: it is deleted

    virtual QByteArray bookmark(qint64 position) const = 0;
    /// The row's position, which is likely to be `guess`; -1 when it doesn't belong to the result.
    virtual qint64 find(const QByteArray &bookmark, qint64 guess) const = 0;
    /// The first row from `from` on that meets an SQL condition; -1 when there is none.
    virtual qint64 find(const QString &condition, const std::vector<Value> &args, qint64 from) = 0;

    using Given = std::vector<bool>;  // the columns that have been assigned to
    virtual bool isWritable(int column) const = 0;
    virtual Record defaults() = 0;
    virtual void insert(const Record &record, const Given &given) = 0;  // as the last row
    virtual void forgetInserted() = 0;                                  // the transaction around it failed
    /// RecordChanged when the row is not what it was `before`, which then becomes what it is now.
    virtual void update(qint64 position, const Record &record, const Given &given, Record &before) = 0;
    virtual void remove(qint64 position) = 0;

protected:
    Record recordOf(const Statement &statement) const;

    Columns m_columns;
};
