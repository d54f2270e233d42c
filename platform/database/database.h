#pragma once

#include "platform/system/error.h"
#include "query.h"
#include "value.h"

#include <memory>
#include <QStringList>
#include <vector>

class Connection;  // one open SQLite file
class Recordset;
class Rows;
class Statement;

/// A main, logging, scheduler or archive database: one SQLite file, opened through a Workspace.
/// Copies are handles on the same open file. SQL is SQLite's own; values always go in as
/// parameters. Text fields compare without regard to the case of A to Z, and folded(text) is the same
/// in any case of any letter. Yes/No fields hold 0 and 1.
class Database {
public:
    Database() = default;

    bool isOpen() const { return m_connection != nullptr; }
    QString path() const;
    void close() { m_connection.reset(); }

    /// Runs a statement that returns no rows and tells how many rows it changed.
    template <class... Args>
    qint64 execute(const QString &sql, const Args &...args) {
        return executeWith(sql, {Value(args)...});
    }
    /// Reads forward through a result, in constant memory: for (const Row &row : db.read("SELECT …")).
    template <class... Args>
    Rows read(const QString &sql, const Args &...args) const;
    /// The first field of the first row; Null when there is none.
    template <class... Args>
    Value value(const QString &sql, const Args &...args) const {
        return valueWith(sql, {Value(args)...});
    }
    /// Records of one table, editable and scrollable. The text is the table's name or
    /// "SELECT * FROM Table WHERE … ORDER BY …"; a Query can show fields of other tables too.
    template <class... Args>
    Recordset edit(const QString &sql, const Args &...args) const;
    template <class... Args>
    Recordset edit(const Query &query, const Args &...args) const;

    qint64 executeWith(const QString &sql, const std::vector<Value> &args);
    Value valueWith(const QString &sql, const std::vector<Value> &args) const;

    Connection &connection() const;  // for the other files of this layer

private:
    friend class Workspace;
    explicit Database(std::shared_ptr<Connection> connection) : m_connection(std::move(connection)) {}
    std::shared_ptr<Connection> m_connection;
};

/// Databases that share their transactions. A workspace has one connection for each file, so a
/// transaction begun on it covers every handle opened through it, before or after the begin;
/// nested transactions are savepoints. Other workspaces commit on their own. While a transaction has
/// used a file, others wait to write there for up to ten seconds; within the same thread, where
/// waiting can't help, they fail at once with Locked. A workspace belongs to one thread.
class Workspace {
public:
    enum Access { ReadWrite, ReadOnly, Exclusive };

    explicit Workspace(const QString &name = {});
    ~Workspace();  // rolls back what is not committed
    Workspace(const Workspace &) = delete;
    Workspace &operator=(const Workspace &) = delete;

    QString name() const { return m_name; }
    Database open(const QString &path, Access access = ReadWrite);  // never creates a file

    void begin();
    void commit();  // files that lost rows commit last, so that a row moved between files is never lost
    void rollback();
    bool inTransaction() const { return m_depth > 0; }

private:
    QString m_name;
    int m_depth = 0;
    std::vector<std::weak_ptr<Connection>> m_connections;
    std::vector<std::shared_ptr<Connection>> m_held;  // files stay open until the transaction ends
};

/// A transaction for the length of a scope: rolls back unless committed.
class Transaction {
public:
    explicit Transaction(Workspace &workspace) : m_workspace(&workspace) { workspace.begin(); }
    explicit Transaction(const Database &db);  // on this one file
    ~Transaction();
    Transaction(const Transaction &) = delete;
    Transaction &operator=(const Transaction &) = delete;
    void commit();

private:
    Workspace *m_workspace = nullptr;
    Database m_db;
    bool m_open = true;
};

/// The current row of a forward read.
class Row {
public:
    Value operator[](const char *field) const;
    Value operator[](const QString &field) const;
    Value operator[](int index) const;
    int size() const;
    QString name(int index) const;
    /// What stands in the database, without a copy; the text is valid until the next row.
    QUtf8StringView text(int index) const;
    double number(int index) const;
    bool isNull(int index) const;

private:
    friend class Rows;
    std::shared_ptr<Statement> m_statement;
};

/// A forward read through a result, for a range-based for loop or next(). Outside a transaction it
/// shows the file as it was at the start, whatever the loop writes. Within one, read with edit()
/// where the loop changes what the result is chosen or sorted by.
class Rows {
public:
    Rows(const Database &db, const QString &sql, const std::vector<Value> &args);

    bool next();
    const Row &row() const { return m_row; }
    Value operator[](const char *field) const { return m_row[field]; }

    class Iterator {
    public:
        explicit Iterator(Rows *rows) : m_rows(rows) {}
        const Row &operator*() const { return m_rows->row(); }
        Iterator &operator++() {
            if (!m_rows->next()) m_rows = nullptr;
            return *this;
        }
        bool operator!=(const Iterator &other) const { return m_rows != other.m_rows; }

    private:
        Rows *m_rows;
    };
    Iterator begin() { return Iterator(next() ? this : nullptr); }
    Iterator end() { return Iterator(nullptr); }

private:
    Row m_row;
};

template <class... Args>
Rows Database::read(const QString &sql, const Args &...args) const {
    return Rows(*this, sql, {Value(args)...});
}

#include "recordset.h"
