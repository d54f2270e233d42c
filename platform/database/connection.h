#pragma once

#include "database.h"
#include "fieldtype.h"

#include <sqlite3.h>
#include <QElapsedTimer>
#include <QHash>
#include <span>

/// What lies between the database classes and SQLite. Only files of this layer include it.

/// The database file itself, however its path is written; an Error where there is none.
QString existingFile(const QString &path);

/// Binds a text that a zero byte follows, without a copy. It has to last as long as the statement runs.
void bindText(sqlite3_stmt *statement, int index, QByteArrayView utf8);

/// A column of a result.
struct Column {
    QByteArray name;
    QByteArray table;  // the table and field that it shows; empty for a computed column
    QByteArray field;
    std::optional<FieldType> type;
    bool repeated = false;  // an earlier column has the same name
};

class Columns {
public:
    Columns() = default;
    explicit Columns(sqlite3_stmt *statement);

    int size() const { return int(m_columns.size()); }
    const Column &operator[](int index) const { return m_columns[index]; }
    /// "Name" or "Table.Name", whatever the letter case; -1 when there is none.
    int find(const char *name) const;
    int require(const char *name) const;  // ItemNotFound

private:
    std::vector<Column> m_columns;
    mutable int m_next = 0;  // fields are mostly asked for in their order
};

/// A statement that SQLite has prepared, with what is known of it.
struct Prepared {
    explicit Prepared(sqlite3_stmt *statement = nullptr) : statement(statement) {}
    ~Prepared() { sqlite3_finalize(statement); }
    Prepared(const Prepared &) = delete;
    Prepared &operator=(const Prepared &) = delete;

    sqlite3_stmt *statement;
    Columns columns;
    int preparations = 0;  // how often SQLite had prepared it anew when the columns were read
    QByteArray texts;      // what is bound, as long as the statement runs
    bool deletes = false;
};

/// One SQLite handle on a file, with the statements that wait there to be used again.
struct Session {
    Session(const QString &path, Workspace::Access access);

    std::shared_ptr<Prepared> take(const QString &sql);
    void giveBack(const QString &sql, std::shared_ptr<Prepared> prepared);
    void run(const char *sql);

    QString path;
    std::unique_ptr<sqlite3, int (*)(sqlite3 *)> db{nullptr, sqlite3_close_v2};
    QHash<QString, std::shared_ptr<Prepared>> idle;
    int reading = 0;       // results that are being read
    bool special = false;  // has temporary tables, attached files or settings of its own
    Prepared *preparing = nullptr;
    int patience;  // milliseconds to wait for a lock
    QElapsedTimer waiting;
    std::shared_ptr<void> waitSign;  // see showLockWaits()
};

/// An open file of a workspace. A result that is being read outside a transaction keeps its session
/// to itself once something is written: it goes on showing the file as it was, and the write doesn't
/// fail because of it when another program has written meanwhile.
class Connection {
public:
    Connection(const QString &path, Workspace::Access access);
    ~Connection();

    const QString &path() const { return m_path; }
    bool serves(Workspace::Access access) const;
    sqlite3 *handle() { return session(false)->db.get(); }

    /// The session to run the next statement on.
    const std::shared_ptr<Session> &session(bool writes);

    /// The levels of a transaction. A level costs nothing and locks nothing before its first use.
    void begin() { ++m_levels; }
    void commit();
    void rollback();
    bool inTransaction() const { return m_levels > 0; }
    /// Grows with every change that this process makes in any database.
    static quint64 changes();

    bool lostRows() const { return m_lostRows; }
    void noteLostRows() { m_lostRows = true; }

private:
    bool undone() const;      // SQLite itself has rolled back after a grave failure
    bool isFileGone() const;  // removed or replaced while it is open
    void requireFile() const;
    void startLevels();
    void useIdleSession();
    void endLevel();

    QString m_path;
    Workspace::Access m_access;
    std::shared_ptr<Session> m_session;
    int m_levels = 0;
    int m_started = 0;
    bool m_lostRows = false;
};

/// One run of a statement.
class Statement {
public:
    Statement(Connection &connection, const QString &sql, std::span<const Value> args = {});
    ~Statement();
    Statement(const Statement &) = delete;
    Statement &operator=(const Statement &) = delete;

    bool step();  // to the next row; false at the end
    const Columns &columns() const { return m_prepared->columns; }
    Value value(int index) const;
    sqlite3_stmt *handle() const { return m_prepared->statement; }

private:
    void bind(std::span<const Value> args);
    void stop();

    QString m_sql;
    std::shared_ptr<Session> m_session;
    std::shared_ptr<Prepared> m_prepared;
    bool m_reading = false;
    bool m_done = false;
};
