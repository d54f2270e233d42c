/*
 * Runs SQL through SQLite handles that can be exchanged beneath an open connection. A Statement
 * asks its Connection for a session, takes a prepared statement out of that session's idle store,
 * binds, steps and gives it back at the end. The Connection counts the transaction levels asked
 * for apart from those that SQLite has begun, and starts the missing ones when a session is next
 * requested. The sessions that hold a lock are listed per thread, so that a wait which this thread
 * itself would block ends at once.
 */
#include "connection.h"

#include "databaseerror.h"
#include "lockwait.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <QDir>
#include <QRandomGenerator>
#include <QStringEncoder>
#include <QThread>

// ---- Columns ----

namespace {
bool same(const QByteArray &name, const char *other) {
    return qstricmp(name.constData(), other) == 0;
}

// When the lookup fails, the flag stays 0 and the column counts as no key.
bool isKey(sqlite3_stmt *statement, const Column &column) {
    int isKey = 0;
    sqlite3_table_column_metadata(sqlite3_db_handle(statement), nullptr, column.table, column.field, nullptr,
                                  nullptr, nullptr, &isKey, nullptr);
    return isKey;
}
}  // namespace

Columns::Columns(sqlite3_stmt *statement) {
    for (int i = 0; i < sqlite3_column_count(statement); ++i) {
        Column column;
        column.name = sqlite3_column_name(statement, i);
        column.table = sqlite3_column_table_name(statement, i);
        column.field = sqlite3_column_origin_name(statement, i);
        if (const char *declared = sqlite3_column_decltype(statement, i)) column.type = fieldType(declared);
        // Only a key really counts up; a Counter field outside the key is read as a plain Long.
        if (column.type == FieldType::Counter && !isKey(statement, column)) column.type = FieldType::Long;
        column.repeated = std::any_of(m_columns.begin(), m_columns.end(),
                                      [&](const Column &other) { return same(other.name, column.name); });
        m_columns.push_back(column);
    }
}

// Tries the column after the last one found, so that reading the fields in order costs one
// comparison each. A column with a repeated name is left to the scan, which stops at the first of
// that name.
int Columns::find(const char *name) const {
    if (m_next < size() && !m_columns[m_next].repeated && std::strcmp(m_columns[m_next].name, name) == 0)
        return m_next++;
    const char *dot = std::strchr(name, '.');
    for (int i = 0; i < size(); ++i) {
        const Column &column = m_columns[i];
        // For "Orders.Id" the dot stands at 6, so the column must be called Id and come from a
        // table whose 6 letters are Orders.
        const bool found = same(column.name, name) ||
                           (dot && same(column.name, dot + 1) && column.table.size() == dot - name &&
                            qstrnicmp(column.table.constData(), name, size_t(dot - name)) == 0);
        if (!found) continue;
        m_next = i + 1;
        return i;
    }
    return -1;
}

int Columns::require(const char *name) const {
    const int index = find(name);
    if (index < 0)
        throw Error(ErrorNumber::ItemNotFound,
                    QStringLiteral("There is no field %1.").arg(QString::fromUtf8(name)));
    return index;
}

// ---- Session ----

namespace {
/// The sessions of this thread that hold a lock on their file.
thread_local std::vector<const Session *> lockHolders;
thread_local std::function<std::shared_ptr<void>()> makeWaitSign;

/// Called by SQLite while another session holds the lock; 0 gives up.
int waitForLock(void *context, int tries) {
    // Returning 0 makes the waiting call fail as busy. The timer starts at the first try of each
    // wait, and the session's patience is measured from there.
    auto *session = static_cast<Session *>(context);
    // What this thread has locked itself can't become free while the thread waits here.
    for (const Session *holder : lockHolders)
        if (holder != session && holder->path == session->path) return 0;
    if (tries == 0) session->waiting.start();
    if (session->waiting.elapsed() > session->patience) return 0;
    if (makeWaitSign && !session->waitSign) session->waitSign = makeWaitSign();
    // A pause of 1 to 10 ms; being random, it keeps two waiting programs from retrying in step.
    QThread::msleep(1 + QRandomGenerator::global()->bounded(10));
    return 1;
}

/// Called by SQLite for everything that a statement does, while it is prepared.
int noteAction(void *context, int action, const char *name, const char *detail, const char *, const char *) {
    // This only takes notes and permits everything. Outside take() "preparing" is null, so the
    // session's own commands and statements that SQLite prepares anew leave no notes.
    auto *session = static_cast<Session *>(context);
    Prepared *prepared = session->preparing;
    if (!prepared) return SQLITE_OK;
    switch (action) {
        case SQLITE_DELETE:
            prepared->deletes = true;
            break;
        case SQLITE_PRAGMA: {
            const QByteArrayView pragma(name);
            const bool asks = !detail || pragma.endsWith("_info") || pragma.endsWith("_xinfo") ||
                              pragma.endsWith("_list") || pragma.endsWith("_check");
            if (!asks) session->special = true;
            break;
        }
        case SQLITE_ATTACH:
        case SQLITE_CREATE_TEMP_TABLE:
        case SQLITE_CREATE_TEMP_VIEW:
        case SQLITE_CREATE_TEMP_TRIGGER:
            session->special = true;
            break;
    }
    return SQLITE_OK;
}

// A null argument leaves the result unset, which SQLite takes as null. SQLITE_TRANSIENT makes
// SQLite copy the text, as "folded" ends with the call.
void foldCase(sqlite3_context *context, int, sqlite3_value **args) {
    const auto *text = reinterpret_cast<const char *>(sqlite3_value_text(args[0]));
    if (!text) return;
    const QByteArray folded = QString::fromUtf8(text).toCaseFolded().toUtf8();
    sqlite3_result_text(context, folded.constData(), int(folded.size()), SQLITE_TRANSIENT);
}
}  // namespace

void showLockWaits(std::function<std::shared_ptr<void>()> makeSign) {
    makeWaitSign = std::move(makeSign);
}

// The order matters: the busy handler has to be there before the first access that may wait, and
// the locking mode before the first read. An exclusive opening gives up after 1 second, another
// after 5, and statements later wait up to 10.
Session::Session(const QString &path, Workspace::Access access) : path(path) {
    const bool exclusive = access == Workspace::Exclusive;
    patience = exclusive ? 1000 : 5000;
    const auto check = [&](int result) {
        if (result != SQLITE_OK) throwOpenError(db.get(), result, path, exclusive);
    };
    const auto run = [&](const char *sql) { return sqlite3_exec(db.get(), sql, nullptr, nullptr, nullptr); };

    const int flags = access == Workspace::ReadOnly ? SQLITE_OPEN_READONLY : SQLITE_OPEN_READWRITE;
    sqlite3 *opened = nullptr;
    const int result = sqlite3_open_v2(path.toUtf8(), &opened, flags | SQLITE_OPEN_NOMUTEX, nullptr);
    // SQLite may return a handle even when opening fails. It is taken over before the check, so
    // that the error can be read from it and it is closed in any case.
    db.reset(opened);
    check(result);
    sqlite3_extended_result_codes(opened, 1);
    sqlite3_busy_handler(opened, waitForLock, this);
    // Without these two settings SQLite would take a misspelled name in double quotes for a text.
    sqlite3_db_config(opened, SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
    sqlite3_db_config(opened, SQLITE_DBCONFIG_DQS_DDL, 0, nullptr);
    sqlite3_create_function(opened, "folded", 1, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, foldCase,
                            nullptr, nullptr);

    if (exclusive) check(run("PRAGMA locking_mode = EXCLUSIVE"));
    // Opening doesn't read the file yet, so a file that is no database is noticed here.
    check(run("SELECT 1 FROM sqlite_schema"));
    if (access != Workspace::ReadOnly) {
        // SQLite quietly falls back to reading when the file is write-protected, so the access
        // gained is asked for.
        if (sqlite3_db_readonly(opened, "main")) check(SQLITE_READONLY);
        // A file that another program still uses in its old mode changes over at a later opening.
        const int changed = run("PRAGMA journal_mode = WAL");
        // Extended codes carry the basic code in their low byte, so the mask catches every kind of
        // busy.
        if ((changed & 0xff) != SQLITE_BUSY) check(changed);
    }
    check(run("PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON; PRAGMA journal_size_limit = 33554432"));
    check(run("SELECT 1 FROM sqlite_schema"));  // from now on the file can't be opened exclusively
    sqlite3_set_authorizer(opened, noteAction, this);
    patience = 10000;
    waitSign.reset();
}

// Taking removes the statement from the store, so two runs of the same SQL at one time get two
// statements and can't disturb each other's bindings or position.
std::shared_ptr<Prepared> Session::take(const QString &sql) {
    if (auto waiting = idle.take(sql)) return waiting;
    auto prepared = std::make_shared<Prepared>();
    const QByteArray text = sql.toUtf8();
    const char *rest = nullptr;
    // noteAction() writes its findings into this object while SQLite prepares, so it is set just
    // for that call and cleared before anything can throw.
    preparing = prepared.get();
    const int result = sqlite3_prepare_v3(db.get(), text, int(text.size()) + 1, SQLITE_PREPARE_PERSISTENT,
                                          &prepared->statement, &rest);
    preparing = nullptr;
    waitSign.reset();
    if (result != SQLITE_OK) throwDatabaseError(db.get(), result);
    // Text with nothing but spaces or a comment yields no statement, and a second statement shows
    // up in "rest". Both are refused.
    if (!prepared->statement || !QByteArrayView(rest).trimmed().isEmpty())
        throw Error(ErrorNumber::StatementFailed, "The database takes one statement at a time.");
    prepared->columns = Columns(prepared->statement);
    return prepared;
}

void Session::giveBack(const QString &sql, std::shared_ptr<Prepared> prepared) {
    // The store is emptied as a whole when it is full, which bounds it without any record of use.
    // If the same SQL already waits there, insert() replaces that copy and it is finalized.
    constexpr int most = 100;
    if (idle.size() >= most) idle.clear();
    idle.insert(sql, std::move(prepared));
}

void Session::run(const char *sql) {
    const int result = sqlite3_exec(db.get(), sql, nullptr, nullptr, nullptr);
    waitSign.reset();
    if (result != SQLITE_OK) throwDatabaseError(db.get(), result);
}

// ---- Connection ----

namespace {
[[noreturn]] void throwUndone() {
    throw Error(ErrorNumber::StatementFailed, "A failure has undone all changes since the last save.");
}
}  // namespace

Connection::Connection(const QString &path, Workspace::Access access)
    : m_path(path), m_access(access), m_session(std::make_shared<Session>(path, access)) {
    // An exclusive session holds its lock from opening to closing, not just during a transaction.
    if (access == Workspace::Exclusive) lockHolders.push_back(m_session.get());
}

// Each rollback() lowers m_levels by one, so the loop ends. The list of lock holders has plain
// pointers and belongs to the thread: the entry must go before the session does, on the thread
// that made it.
Connection::~Connection() {
    while (m_levels) rollback();
    if (m_access == Workspace::Exclusive) std::erase(lockHolders, m_session.get());
}

namespace {
std::atomic<quint64> changeCount = 0;
}

quint64 Connection::changes() {
    return changeCount;
}

bool Connection::serves(Workspace::Access access) const {
    if (isFileGone()) return false;
    // A connection also serves weaker wishes: an exclusive one does for reading and writing, a
    // writing one for reading. A read-only one serves no other, and an exclusive wish needs an
    // exclusive connection.
    return access == m_access || (access != Workspace::Exclusive && m_access != Workspace::ReadOnly);
}

// The levels start even for a mere read, so all reads of a transaction see one state. The returned
// session may differ from that of an earlier call, so a caller must not mix statements of the two.
const std::shared_ptr<Session> &Connection::session(bool writes) {
    if (undone()) throwUndone();
    if (m_started < m_levels) startLevels();
    if (writes) ++changeCount;
    if (writes && !m_started) {
        // With autocommit on, the write is final at once and never passes commit(), where the file
        // is checked otherwise.
        if (sqlite3_get_autocommit(m_session->db.get())) requireFile();
        useIdleSession();
    }
    return m_session;
}

bool Connection::isFileGone() const {
    int gone = 0;
    sqlite3_file_control(m_session->db.get(), "main", SQLITE_FCNTL_HAS_MOVED, &gone);
    return gone;
}

/// SQLite would go on writing into a file that nobody can open again.
void Connection::requireFile() const {
    if (isFileGone())
        throw Error(ErrorNumber::DatabaseNotFound,
                    QStringLiteral("%1 has been removed or replaced. Nothing was saved.")
                        .arg(QDir::toNativeSeparators(m_path)));
}

bool Connection::undone() const {
    // SQLite turns autocommit off for the length of a transaction. If it is on although levels
    // have started, SQLite has ended the transaction by itself.
    return m_started && sqlite3_get_autocommit(m_session->db.get());
}

void Connection::useIdleSession() {
    // The old session lives on through the statements that read from it. A special session is kept
    // because a new one would lack its temporary tables or settings, an exclusive one because its
    // lock would shut out a second session.
    if (!m_session->reading || m_session->special || m_access == Workspace::Exclusive) return;
    m_session = std::make_shared<Session>(m_path, m_access);
}

void Connection::startLevels() {
    if (!m_started) {
        useIdleSession();
        // IMMEDIATE takes the write lock at the start, where waiting helps. A transaction that
        // began by reading could fail at its first write because another program had written
        // since.
        m_session->run(m_access == Workspace::ReadOnly ? "BEGIN" : "BEGIN IMMEDIATE");
        if (m_access == Workspace::ReadWrite) lockHolders.push_back(m_session.get());
        m_started = 1;
        m_lostRows = false;
    }
    // With 3 levels asked for and none started, BEGIN makes the first and two savepoints the
    // others. They can share a name, as SQLite means the innermost one by it.
    for (; m_started < m_levels; ++m_started) m_session->run("SAVEPOINT level");
}

// A level that was never used has nothing to end in SQLite and is only counted down. When a
// started one fails, rollback() already lowers both counts, so the error leaves before the line
// that would do it again.
void Connection::commit() {
    if (m_started == m_levels) {
        try {
            if (undone()) throwUndone();
            // Only the outermost commit makes the changes final; an inner level just joins the one
            // around it.
            if (m_started == 1) requireFile();
            m_session->run(m_started == 1 ? "COMMIT" : "RELEASE level");
        } catch (const Error &) {
            rollback();
            throw;
        }
        endLevel();
    }
    --m_levels;
}

void Connection::rollback() {
    if (m_started == m_levels) {
        // ROLLBACK TO undoes the changes but leaves the savepoint standing, so it is released as
        // well.
        const char *sql = m_started == 1 ? "ROLLBACK" : "ROLLBACK TO level; RELEASE level";
        // After SQLite's own rollback there is no transaction left to end. The result is ignored,
        // since destructors come through here too.
        if (!undone()) sqlite3_exec(m_session->db.get(), sql, nullptr, nullptr, nullptr);
        endLevel();
    }
    --m_levels;
}

void Connection::endLevel() {
    // Commits and rollbacks both count, as a rollback changes what was readable inside the
    // transaction.
    ++changeCount;
    if (--m_started == 0 && m_access != Workspace::Exclusive) std::erase(lockHolders, m_session.get());
}

// ---- Statement ----

void bindText(sqlite3_stmt *statement, int index, QByteArrayView utf8) {
    // Given a size, SQLite copies the text to end it with a zero, whenever it checks a field's length.
    const bool holdsZero = qsizetype(std::strlen(utf8.data())) < utf8.size();
    // For "ab" the size is -1. For "a", zero, "b" strlen() finds 1 of 3 bytes, so 3 is passed and
    // nothing is cut off.
    sqlite3_bind_text(statement, index, utf8.data(), holdsZero ? int(utf8.size()) : -1, SQLITE_STATIC);
}

Statement::Statement(Connection &connection, const QString &sql, std::span<const Value> args)
    : m_sql(sql), m_session(connection.session(false)), m_prepared(m_session->take(sql)) {
    // Whether the SQL writes is known only once it is prepared. If writing calls for another
    // session, the prepared statement can't come along, because it belongs to the old handle.
    if (!sqlite3_stmt_readonly(m_prepared->statement)) {
        const auto &session = connection.session(true);
        if (session != m_session) {
            m_session->giveBack(sql, std::move(m_prepared));
            m_session = session;
            m_prepared = m_session->take(sql);
        }
        // The workspace commits files that lost rows after the others.
        if (m_prepared->deletes) connection.noteLostRows();
    }
    bind(args);
}

Statement::~Statement() {
    // The next taker binds at once, which SQLite permits only after a reset.
    stop();
    m_session->giveBack(m_sql, std::move(m_prepared));
}

void Statement::stop() {
    sqlite3_reset(m_prepared->statement);
    // A run counts once in "reading", from its first row until it stops, whether at the end or
    // before.
    if (m_reading) --m_session->reading;
    m_reading = false;
}

void Statement::bind(std::span<const Value> args) {
    sqlite3_stmt *statement = m_prepared->statement;
    // Bindings outlast a reset. As there is a value for every parameter, none can keep that of an
    // earlier run.
    if (sqlite3_bind_parameter_count(statement) > int(args.size()))
        throw Error(ErrorNumber::UnknownName, "Too few values for the statement: " + m_sql);

    // All texts stand in one buffer that lasts as long as the run.
    qsizetype size = 0;
    for (const Value &value : args)
        if (const auto *text = std::get_if<QString>(&value.data()))
            size += 3 * text->size() + 1;
        else if (std::holds_alternative<Moment>(value.data()))
            size += 20;
    if (m_prepared->texts.size() < size) m_prepared->texts.resize(size);
    char *at = m_prepared->texts.data();

    QStringEncoder encoder(QStringEncoder::Utf8, QStringEncoder::Flag::Stateless);
    int index = 0;
    for (const Value &value : args) {
        ++index;
        const Value::Data &data = value.data();
        char *start = at;
        if (const auto *text = std::get_if<QString>(&data)) {
            at = encoder.appendToBuffer(at, *text);
            const QByteArrayView utf8(start, at);
            *at++ = '\0';
            bindText(statement, index, utf8);
        } else if (const auto *number = std::get_if<qint64>(&data)) {
            sqlite3_bind_int64(statement, index, *number);
        } else if (const auto *number = std::get_if<double>(&data)) {
            sqlite3_bind_double(statement, index, *number);
        } else if (const auto *yes = std::get_if<bool>(&data)) {
            sqlite3_bind_int(statement, index, *yes);
        } else if (const auto *moment = std::get_if<Moment>(&data)) {
            at += moment->toIso(at);
            sqlite3_bind_text(statement, index, start, int(at - start), SQLITE_STATIC);
        } else if (const auto *bytes = std::get_if<QByteArray>(&data)) {
            // Bytes don't go into the buffer, so SQLite makes its own copy.
            sqlite3_bind_blob(statement, index, bytes->constData(), int(bytes->size()), SQLITE_TRANSIENT);
        } else {
            sqlite3_bind_null(statement, index);
        }
    }
}

bool Statement::step() {
    // Another sqlite3_step() after the end would run the statement from the start again.
    if (m_done) return false;
    const int result = sqlite3_step(m_prepared->statement);
    m_session->waitSign.reset();
    if (result != SQLITE_ROW && result != SQLITE_DONE)
        throwDatabaseError(m_session->db.get(), result, m_prepared.get());
    // SQLite prepares anew only when a run begins, so later rows skip the check of the columns.
    if (m_reading && result == SQLITE_ROW) return true;

    // SQLite prepares a statement anew when the schema has changed.
    const int preparations = sqlite3_stmt_status(m_prepared->statement, SQLITE_STMTSTATUS_REPREPARE, 0);
    // The counter is never set back. If it was 0 when the columns were read and is 1 now, they may
    // be outdated and are read again.
    if (preparations != std::exchange(m_prepared->preparations, preparations))
        m_prepared->columns = Columns(m_prepared->statement);
    if (result == SQLITE_ROW) {
        m_reading = true;
        ++m_session->reading;
        return true;
    }
    // Resetting at the end, not only in the destructor, lets go of the read state early, so a
    // following write can stay on this session.
    stop();
    m_done = true;
    return false;
}

Value Statement::value(int index) const {
    sqlite3_value *stored = sqlite3_column_value(m_prepared->statement, index);
    const std::optional<FieldType> &type = m_prepared->columns[index].type;
    // The stored type decides, as SQLite lets a field hold other types than it declares. The
    // declared one only refines it: a YesNo number becomes a bool, and a DateTime text that can't
    // be read as a moment stays text.
    switch (sqlite3_value_type(stored)) {
        case SQLITE_INTEGER: {
            const qint64 number = sqlite3_value_int64(stored);
            if (type == FieldType::YesNo) return number != 0;
            return number;
        }
        case SQLITE_FLOAT:
            return sqlite3_value_double(stored);
        case SQLITE_TEXT: {
            // The text is fetched before its size, because fetching may convert it and change the
            // byte count.
            const unsigned char *text = sqlite3_value_text(stored);
            const QByteArrayView bytes(text, sqlite3_value_bytes(stored));
            if (type == FieldType::DateTime)
                if (const auto moment = Moment::fromIso(bytes)) return *moment;
            return QString::fromUtf8(bytes);
        }
        case SQLITE_BLOB:
            return QByteArray(static_cast<const char *>(sqlite3_value_blob(stored)),
                              sqlite3_value_bytes(stored));
        default:
            return {};
    }
}
