/*
 * Wraps a plain SQLite connection and times insertion through it, to give the figures that others
 * are held against. Statements come from prepare, move on with step and finalize themselves when
 * their owner goes, so an owner is declared after its database: sqlite3_close refuses a connection
 * that still has statements. Errors while running, preparing or stepping become exceptions with
 * SQLite's message. bareInsertionTime joins two such databases and moves rows between them in
 * batches, adding up the parts that work on the target.
 */
#include "baredatabase.h"

#include "benchmark.h"

#include <stdexcept>

BareDatabase::BareDatabase(const QString &path) {
    sqlite3 *db = nullptr;
    sqlite3_open_v2(path.toUtf8(), &db, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX,
                    nullptr);
    // SQLite gives out a handle even where opening fails, so it gets its owner before run can
    // throw.
    m_db.reset(db);
    run("PRAGMA synchronous = FULL");
}

void BareDatabase::run(const QByteArray &sql) {
    if (sqlite3_exec(handle(), sql, nullptr, nullptr, nullptr) != SQLITE_OK)
        throw std::runtime_error(sqlite3_errmsg(handle()));
}

BareStatement BareDatabase::prepare(const QByteArray &sql) {
    sqlite3_stmt *statement = nullptr;
    if (sqlite3_prepare_v2(handle(), sql, -1, &statement, nullptr) != SQLITE_OK)
        throw std::runtime_error(sqlite3_errmsg(handle()));
    return {statement, sqlite3_finalize};
}

bool BareDatabase::step(const BareStatement &statement) {
    if (sqlite3_step(statement.get()) == SQLITE_ROW) return true;
    // sqlite3_reset returns the error of the step before it. One call thus tells a normal end from
    // a failure and readies the statement for new bindings.
    if (sqlite3_reset(statement.get()) != SQLITE_OK) throw std::runtime_error(sqlite3_errmsg(handle()));
    return false;
}

qint64 BareDatabase::read(const QByteArray &sql) {
    const BareStatement statement = prepare(sql);
    const int fields = sqlite3_column_count(statement.get());
    qint64 rows = 0;
    for (; step(statement); ++rows)
        for (int i = 0; i < fields; ++i) {
            sqlite3_value *value = sqlite3_column_value(statement.get(), i);
            if (sqlite3_value_type(value) == SQLITE_TEXT)
                sqlite3_value_text(value);
            else
                sqlite3_value_double(value);
        }
    return rows;
}

namespace {
void bindWithoutCopy(sqlite3_stmt *statement, int index, sqlite3_value *value) {
    if (sqlite3_value_type(value) == SQLITE_TEXT) {
        const auto *text = reinterpret_cast<const char *>(sqlite3_value_text(value));
        // SQLITE_STATIC makes SQLite keep the pointer instead of copying, so the value must live
        // unchanged until the step is over.
        sqlite3_bind_text(statement, index, text, -1, SQLITE_STATIC);
    } else {
        sqlite3_bind_value(statement, index, value);
    }
}
}  // namespace

double bareInsertionTime(const QString &source, const QString &target, const QByteArray &table,
                         const QByteArray &condition) {
    constexpr int batch = 100;
    BareDatabase from(source), to(target);
    const BareStatement read = from.prepare("SELECT * FROM " + table + " WHERE " + condition);
    const int fields = sqlite3_column_count(read.get());
    // Three fields give "(?, ?, ?)". No columns are named, so both tables need the same ones in
    // the same order.
    const BareStatement write =
        to.prepare("INSERT INTO " + table + " VALUES (?" + QByteArray(", ?").repeated(fields - 1) + ')');

    double time = seconds([&] { to.run("BEGIN IMMEDIATE"); });
    for (bool more = true; more;) {
        std::vector<sqlite3_value *> values;
        // The limit is tested before the step, or a full batch would fetch a row and lose it. With
        // exactly 200 rows, a third round finds none and ends the loop.
        for (int row = 0; row < batch && (more = from.step(read)); ++row)
            for (int i = 0; i < fields; ++i) {
                // A column's value is valid only until the next step, hence the copy.
                values.push_back(sqlite3_value_dup(sqlite3_column_value(read.get(), i)));
                if (sqlite3_value_type(values.back()) == SQLITE_TEXT)
                    sqlite3_value_text(values.back());  // adds the closing zero, outside the time
            }
        time += seconds([&] {
            for (size_t row = 0; row < values.size(); row += fields) {
                for (int i = 0; i < fields; ++i) bindWithoutCopy(write.get(), i + 1, values[row + i]);
                to.step(write);
            }
        });
        for (sqlite3_value *value : values) sqlite3_value_free(value);
    }
    return time + seconds([&] { to.run("COMMIT"); });
}
