#pragma once

#include <QString>
#include <vector>

/// Which records of one table a recordset holds, in which order, and what it shows beside them:
///   {.table = "Card", .where = "AcctNum = ?", .order = "CardNumber",
///    .shown = {{"Owner", "SELECT Name FROM Account WHERE AcctNum = Card.AcctNum"}}}
/// Other tables come in through subselects, so that each row is one record and only that is written.
struct Query {
    /// A further field, only to be read. The condition, the order and a search may name it.
    struct Shown {
        QString name;
        QString sql;  // an expression or a SELECT of one value, without parameters
    };

    QString table;
    QString where = {};  // empty: all records
    QString order = {};  // empty: as they were added
    std::vector<Shown> shown = {};
    QString fields = "*";  // or the names of some of the table's, with commas

    /// Of a table's name, or of "SELECT fields FROM table [WHERE …] [ORDER BY …]". StatementFailed for
    /// any other SELECT: read that with Database::read().
    static Query of(const QString &text);
};
