/*
 * Offers queries, transactions and rows on top of connections that a workspace shares between its
 * users. Opening a file returns a living connection that fits, or makes one and brings it to the
 * current transaction depth. From the first begin to the last commit or rollback the workspace
 * holds its connections itself, so none vanishes with unsaved work. Rows steps a single statement,
 * and its Row reads whatever that statement currently stands on.
 */
#include "database.h"

#include "connection.h"
#include "platform/system/files.h"

#include <algorithm>
#include <QDir>
#include <QFileInfo>

// ---- Database ----

Connection &Database::connection() const {
    if (!m_connection) throw Error(ErrorNumber::DatabaseNotFound, "No database is open.");
    return *m_connection;
}

QString Database::path() const {
    return m_connection ? m_connection->path() : QString();
}

qint64 Database::executeWith(const QString &sql, const std::vector<Value> &args) {
    Connection &file = connection();
    Statement statement(file, sql, args);
    // The handle comes from the statement, since a write may have moved to another session.
    sqlite3 *db = sqlite3_db_handle(statement.handle());
    const qint64 before = sqlite3_total_changes64(db);
    while (statement.step()) {
    }
    // SQLite keeps the last count when a statement changes no rows. After an update of 5 rows, a
    // CREATE TABLE would report 5 again; the unchanged total turns that into 0.
    return sqlite3_total_changes64(db) == before ? 0 : sqlite3_changes64(db);
}

Value Database::valueWith(const QString &sql, const std::vector<Value> &args) const {
    Statement statement(connection(), sql, args);
    // No row and a null in the first column give the same answer.
    return statement.step() ? statement.value(0) : Value();
}

// ---- Workspace ----

QString existingFile(const QString &path) {
    const QString name = QDir::toNativeSeparators(path);
    const QFileInfo file(actualPath(path));
    if (path.isEmpty() || !file.dir().exists() || file.isDir())
        throw Error(ErrorNumber::InvalidPath, QStringLiteral("\"%1\" is not a valid path.").arg(name));
    if (!file.exists())
        throw Error(ErrorNumber::DatabaseNotFound, QStringLiteral("There is no file %1.").arg(name));
    // SQLite would take it for a new database.
    if (file.size() == 0) throw Error(ErrorNumber::NotADatabase, QStringLiteral("%1 is empty.").arg(name));
    // A file gets a single spelling here, because open() and the lock check compare paths as text.
    return file.canonicalFilePath();
}

Workspace::Workspace(const QString &name) : m_name(name) {}

Workspace::~Workspace() {
    while (inTransaction()) rollback();
}

Database Workspace::open(const QString &path, Access access) {
    const QString file = existingFile(path);
    // With the expired entries gone, lock() can't return null in the loop below.
    std::erase_if(m_connections, [](const auto &connection) { return connection.expired(); });
    for (const auto &known : m_connections) {
        const auto connection = known.lock();
        if (connection->path() == file && connection->serves(access)) return Database(connection);
    }

    const auto connection = std::make_shared<Connection>(file, access);
    m_connections.push_back(connection);
    if (inTransaction()) m_held.push_back(connection);
    // A file opened at depth 2 gets two levels, so that later commits and rollbacks count down
    // evenly in all files.
    for (int level = 0; level < m_depth; ++level) connection->begin();
    return Database(connection);
}

void Workspace::begin() {
    if (!inTransaction())
        for (const auto &known : m_connections)
            if (const auto connection = known.lock()) m_held.push_back(connection);
    for (const auto &connection : m_held) connection->begin();
    ++m_depth;
}

void Workspace::commit() {
    if (!inTransaction()) return;
    // The file that was opened first commits last: it is the one whose state says that the work is done.
    std::vector files(m_held.rbegin(), m_held.rend());
    // Files that lost no rows go first. If A, B and C were opened in this order and C lost rows,
    // the order is B, A, C. When work stops between two commits, rows moved out of C then stand in
    // both files instead of in neither.
    std::stable_partition(files.begin(), files.end(), [](const auto &file) { return !file->lostRows(); });
    // "next" moves on before commit() runs. A file whose commit fails has rolled itself back, so
    // only those after it are rolled back; those before it stay committed.
    auto next = files.begin();
    try {
        while (next != files.end()) (*next++)->commit();
    } catch (const Error &) {
        while (next != files.end()) (*next++)->rollback();
        if (--m_depth == 0) m_held.clear();
        throw;
    }
    if (--m_depth == 0) m_held.clear();
}

void Workspace::rollback() {
    if (!inTransaction()) return;
    for (const auto &connection : m_held) connection->rollback();
    if (--m_depth == 0) m_held.clear();
}

// ---- Transaction ----

Transaction::Transaction(const Database &db) : m_db(db) {
    m_db.connection().begin();
}

Transaction::~Transaction() {
    // Without a commit() the work is undone, also when an exception ends the block.
    if (!m_open) return;
    if (m_workspace)
        m_workspace->rollback();
    else
        m_db.connection().rollback();
}

void Transaction::commit() {
    // Cleared first, because a commit that fails has already rolled back and the destructor must
    // not do so again.
    m_open = false;
    if (m_workspace)
        m_workspace->commit();
    else
        m_db.connection().commit();
}

// ---- Row and Rows ----

Value Row::operator[](const char *field) const {
    return m_statement->value(m_statement->columns().require(field));
}
Value Row::operator[](const QString &field) const {
    return (*this)[field.toUtf8().constData()];
}
Value Row::operator[](int index) const {
    return m_statement->value(index);
}
int Row::size() const {
    return m_statement->columns().size();
}
QString Row::name(int index) const {
    return QString::fromUtf8(m_statement->columns()[index].name);
}

QUtf8StringView Row::text(int index) const {
    // The view points into SQLite's memory and holds only until the next step.
    sqlite3_value *value = sqlite3_column_value(m_statement->handle(), index);  // looked up once for both
    const unsigned char *text = sqlite3_value_text(value);
    return {reinterpret_cast<const char *>(text), sqlite3_value_bytes(value)};
}

double Row::number(int index) const {
    // A null reads as 0 here; isNull() tells the two apart.
    return sqlite3_column_double(m_statement->handle(), index);
}

bool Row::isNull(int index) const {
    return sqlite3_column_type(m_statement->handle(), index) == SQLITE_NULL;
}

Rows::Rows(const Database &db, const QString &sql, const std::vector<Value> &args) {
    // Nothing is fetched yet: the first next() moves to the first row. Copies of the row share the
    // statement and move along with it.
    m_row.m_statement = std::make_shared<Statement>(db.connection(), sql, args);
}

bool Rows::next() {
    return m_row.m_statement->step();
}
