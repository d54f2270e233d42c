#pragma once

#include "connection.h"
#include "schema.h"

// The changes to tables for which SQLite has no statement, or only one that reads or copies every row.
// They belong inside a Transaction.

/// While it lives, SQLite's own table of tables can be written, and saved queries that don't work any
/// more are no obstacle to renaming.
class SchemaEdit {
public:
    explicit SchemaEdit(Database &db);
    ~SchemaEdit();
    SchemaEdit(const SchemaEdit &) = delete;
    SchemaEdit &operator=(const SchemaEdit &) = delete;

    void replace(const char *type, const QString &name, const QString &newName, const QString &sql);

private:
    void run(const QByteArray &pragma);

    Database &m_db;
    sqlite3 *m_handle;
};

/// Whether the table still has the very text that tableSql() gives.
bool isOwnTable(const Database &db, const TableDef &table);

/// Gives a table other rules or further fields at its end, which the stored rows must suit.
void reshape(Database &db, const TableDef &before, const TableDef &after);

/// Gives a table any other shape by copying its rows.
void rebuild(Database &db, const TableDef &before, const TableDef &after);
