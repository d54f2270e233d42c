/*
 * Moves rows between databases and lends SQL a C++ calculation, both on raw SQLite values. For
 * each source row an insert is tried first, and a lookup runs only when nothing was written, to
 * tell an equal row from a conflict. A registered calculation is reached through a pointer into
 * its SqlFunction, which also holds on to the session that knows it.
 */
#include "bulk.h"

#include "connection.h"
#include "databaseerror.h"
#include "schema.h"

#include <cmath>
#include <QVarLengthArray>

namespace {
/// A statement whose parameters are the first fields of another one's current row.
class RowStatement {
public:
    RowStatement(const Database &db, const QString &sql, int fields)
        : m_statement(db.connection(), sql, std::vector<Value>(fields)), m_fields(fields) {}

    // The reset comes before the return because SQLite refuses new bindings on a statement that is
    // still running.
    bool run(const Statement &row) {  // True: it has a result
        sqlite3_stmt *own = m_statement.handle();
        for (int i = 0; i < m_fields; ++i) bind(own, i + 1, sqlite3_column_value(row.handle(), i));
        const int result = sqlite3_step(own);
        if (result != SQLITE_ROW && result != SQLITE_DONE) throwDatabaseError(sqlite3_db_handle(own), result);
        sqlite3_reset(own);
        return result == SQLITE_ROW;
    }
    bool hasWritten() const { return sqlite3_changes(sqlite3_db_handle(m_statement.handle())) > 0; }

private:
    static void bind(sqlite3_stmt *statement, int index, sqlite3_value *value) {
        // sqlite3_bind_value() would copy a text. bindText() only points into the source row,
        // which stays put until the source statement steps again, and by then this run is over.
        if (sqlite3_value_type(value) != SQLITE_TEXT)
            return void(sqlite3_bind_value(statement, index, value));
        const auto *text = reinterpret_cast<const char *>(sqlite3_value_text(value));
        bindText(statement, index, {text, sqlite3_value_bytes(value)});
    }

    Statement m_statement;
    const int m_fields;
};

// Exceptions end here, since they must not pass through SQLite's C code. A NaN result reaches the
// statement as null.
void calculate(sqlite3_context *call, int count, sqlite3_value **values) {
    QVarLengthArray<double, 4> numbers;
    for (sqlite3_value *value : std::span(values, count))
        numbers.append(sqlite3_value_type(value) == SQLITE_NULL ? NAN : sqlite3_value_double(value));
    try {
        const auto &calculation = *static_cast<SqlFunction::Calculation *>(sqlite3_user_data(call));
        sqlite3_result_double(call, calculation({numbers.constData(), size_t(count)}));
    } catch (const std::exception &error) {
        sqlite3_result_error(call, error.what(), -1);
    }
}
}  // namespace

std::vector<qint64> copyRows(const Database &from, const Database &to, const QString &table,
                             const QString &condition, const std::vector<Value> &args) {
    // The places are numbered, so "same" can name ?1 twice while it is bound once. IS, unlike =,
    // also finds null equal to null.
    QStringList names, places, same;
    for (const FieldDef &field : Schema(from).table(table).fields) {
        names << quotedName(field.name);
        places << '?' + QString::number(names.size());
        // The first comparison lets the key's index find the row; the second is case-sensitive.
        same << QString("%1 IS %2 AND %1 IS %2 COLLATE BINARY").arg(names.last(), places.last());
    }
    const QString name = quotedName(table), fields = names.join(", ");
    const int count = int(names.size());
    RowStatement add(
        to, QString("INSERT OR IGNORE INTO %1 (%2) VALUES (%3)").arg(name, fields, places.join(", ")), count);
    RowStatement find(to, QString("SELECT 1 FROM %1 WHERE %2").arg(name, same.join(" AND ")), count);
    // The rowid follows the fields: with 3 fields it is column 3, which is "count".
    Statement rows(from.connection(),
                   QString("SELECT %1, rowid FROM %2 WHERE %3").arg(fields, name, condition), args);

    std::vector<qint64> refused;
    while (rows.step()) {
        add.run(rows);
        if (!add.hasWritten() && !find.run(rows)) refused.push_back(rows.value(count).toLongLong());
    }
    return refused;
}

// SQLite keeps the address of m_calculation, so the object must stay where it is. Inside a
// transaction session(true) starts the levels, after which later statements remain on this same
// session.
SqlFunction::SqlFunction(const Database &db, const char *name, Calculation calculation)
    : m_session(db.connection().session(true)), m_name(name), m_calculation(std::move(calculation)) {
    sqlite3 *handle = m_session->db.get();
    const int result = sqlite3_create_function(handle, name, -1, SQLITE_UTF8 | SQLITE_DIRECTONLY,
                                               &m_calculation, calculate, nullptr, nullptr);
    if (result != SQLITE_OK) throwDatabaseError(handle, result);
}

SqlFunction::~SqlFunction() {
    // Null callbacks remove the function before the calculation that it points to is destroyed.
    sqlite3_create_function(m_session->db.get(), m_name, -1, SQLITE_UTF8, nullptr, nullptr, nullptr, nullptr);
}
