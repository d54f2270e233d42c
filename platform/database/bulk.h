#pragma once

#include "database.h"

#include <functional>
#include <span>

/// Work on very many rows, done without making a Value of each field. All of it belongs inside a
/// transaction.

/// Copies the rows that meet a condition into the table of the same name in another database, field by
/// field of the same name. A row that stands there already, the same in every field, is not added again.
/// The answer has the rowids of those that can't stand there: another row has their key, or they break a
/// rule.
std::vector<qint64> copyRows(const Database &from, const Database &to, const QString &table,
                             const QString &condition, const std::vector<Value> &args);

/// A calculation that the statements on a database can call by name, for as long as the object lives.
/// Null comes in as NaN. An Error that it throws fails the statement with that text.
class SqlFunction {
public:
    using Calculation = std::function<double(std::span<const double>)>;

    SqlFunction(const Database &db, const char *name, Calculation calculation);
    ~SqlFunction();
    SqlFunction(const SqlFunction &) = delete;
    SqlFunction &operator=(const SqlFunction &) = delete;

private:
    std::shared_ptr<struct Session> m_session;
    const char *m_name;
    Calculation m_calculation;
};
