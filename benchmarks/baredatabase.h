#pragma once

#include <sqlite3.h>
#include <memory>
#include <QString>

using BareStatement = std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt *)>;

/// SQLite with nothing of ours around it. It is opened as ours is: without its mutex, and a commit is on
/// the disk when it returns. A failure is thrown, since work that wasn't done would look fast.
class BareDatabase {
public:
    explicit BareDatabase(const QString &path);

    sqlite3 *handle() const { return m_db.get(); }
    void run(const QByteArray &sql);
    BareStatement prepare(const QByteArray &sql);
    /// To the next row. At the end the statement is ready to run again.
    bool step(const BareStatement &statement);
    /// Takes every field of every row, and tells how many rows there were.
    qint64 read(const QByteArray &sql);

private:
    std::unique_ptr<sqlite3, int (*)(sqlite3 *)> m_db{nullptr, sqlite3_close};
};

/// The seconds that a prepared statement takes to insert rows in one transaction. Fetching them from the
/// source takes no part in the time.
double bareInsertionTime(const QString &source, const QString &target, const QByteArray &table,
                         const QByteArray &condition);
