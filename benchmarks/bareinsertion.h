/*
 * Copies the rows that a condition picks from a table of one database into the same table of
 * another, and adds up the time of the writing side. Rows are fetched in batches of up to a
 * thousand, held as copies and inserted by one statement in one transaction. Fetching and freeing
 * them stay outside the time.
 */
#pragma once

#include "benchmark.h"

#include <sqlite3.h>
#include <QString>

/// The seconds that it takes to insert rows of one database into another, with nothing around them but a
/// prepared statement and a transaction.
inline double bareInsertionTime(const QString &source, const QString &target, const QByteArray &table,
                                const QByteArray &condition) {
    sqlite3 *from, *to;
    sqlite3_open(source.toUtf8(), &from);
    sqlite3_open(target.toUtf8(), &to);
    sqlite3_exec(to, "PRAGMA synchronous = FULL", nullptr, nullptr, nullptr);
    sqlite3_stmt *read, *write;
    sqlite3_prepare_v2(from, "SELECT * FROM " + table + " WHERE " + condition, -1, &read, nullptr);
    const int fields = sqlite3_column_count(read);
    const QByteArray insert =
        "INSERT INTO " + table + " VALUES (?" + QByteArray(", ?").repeated(fields - 1) + ')';
    sqlite3_prepare_v2(to, insert, -1, &write, nullptr);

    double time = seconds([&] { sqlite3_exec(to, "BEGIN IMMEDIATE", nullptr, nullptr, nullptr); });
    std::vector<sqlite3_value *> values;
    for (bool more = true; more;) {
        // The limit comes first, so a full batch doesn't step to a row that it would drop. After
        // exactly 2000 rows a third round finds none and ends.
        for (int row = 0; row < 1000 && (more = sqlite3_step(read) == SQLITE_ROW); ++row)
            for (int i = 0; i < fields; ++i)
                values.push_back(sqlite3_value_dup(sqlite3_column_value(read, i)));
        time += seconds([&] {
            for (size_t row = 0; row < values.size(); row += fields) {
                for (int i = 0; i < fields; ++i) sqlite3_bind_value(write, i + 1, values[row + i]);
                if (sqlite3_step(write) != SQLITE_DONE) qFatal("%s", sqlite3_errmsg(to));
                // A statement that was stepped takes no new bindings until it is reset.
                sqlite3_reset(write);
            }
        });
        for (sqlite3_value *value : values) sqlite3_value_free(value);
        values.clear();
    }
    time += seconds([&] { sqlite3_exec(to, "COMMIT", nullptr, nullptr, nullptr); });
    // Statements go before their connections, as sqlite3_close refuses one that still has some.
    sqlite3_finalize(read);
    sqlite3_finalize(write);
    sqlite3_close(from);
    sqlite3_close(to);
    return time;
}
