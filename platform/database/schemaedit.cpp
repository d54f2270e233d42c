/*
 * Gives an existing table another shape, either by rewriting its text in sqlite_schema or by
 * copying its rows into a new table. reshape() takes the first way while the stored text is still
 * what tableSql() gives, and otherwise falls back on rebuild(). Both work through a SchemaEdit,
 * whose lifetime bounds the time in which the schema is writable.
 */
#include "schemaedit.h"

#include "schemasql.h"

SchemaEdit::SchemaEdit(Database &db) : m_db(db), m_handle(db.connection().handle()) {
    run("PRAGMA writable_schema = ON");
}

SchemaEdit::~SchemaEdit() {
    run("PRAGMA writable_schema = RESET");
}

void SchemaEdit::replace(const char *type, const QString &name, const QString &newName, const QString &sql) {
    m_db.execute("UPDATE sqlite_schema SET name = ?, sql = ? WHERE type = ? AND name = ?", newName, sql, type,
                 name);
    // SQLite notices a changed schema by this number, so raising it makes other connections read
    // the new text.
    const int version = m_db.value("PRAGMA schema_version").toInt();
    run("PRAGMA schema_version = " + QByteArray::number(version + 1));
}

void SchemaEdit::run(const QByteArray &pragma) {
    sqlite3_exec(m_handle, pragma, nullptr, nullptr, nullptr);
}

bool isOwnTable(const Database &db, const TableDef &table) {
    const Value sql = db.value("SELECT sql FROM sqlite_schema WHERE type = 'table' AND name = ?", table.name);
    return sql.toString() == tableSql(table);
}

void reshape(Database &db, const TableDef &before, const TableDef &after) {
    if (isOwnTable(db, before))
        SchemaEdit(db).replace("table", before.name, before.name, tableSql(after));
    else
        rebuild(db, before, after);
}

void rebuild(Database &db, const TableDef &before, const TableDef &after) {
    QStringList belongings;  // the indexes and triggers, which go with the old table
    for (const Row &row :
         db.read("SELECT sql FROM sqlite_schema WHERE tbl_name = ? AND type <> 'table' AND sql <> ''",
                 before.name))
        belongings << row[0].toString();

    TableDef copy = after;
    copy.name = before.name + " (new)";
    QStringList fields{"rowid"};
    bool hasCounter = false;
    for (const FieldDef &field : before.fields) {
        if (field.type == FieldType::Counter)
            hasCounter = true;  // the same as the row id
        else
            fields << quotedName(field.name);
    }
    // One list serves both sides of the copy, so `after` needs the fields of `before` under the
    // same names, counters aside.
    const QString list = fields.join(", "), name = quotedName(before.name), copyName = quotedName(copy.name);
    db.execute(tableSql(copy));
    db.execute("INSERT INTO " + copyName + " (" + list + ") SELECT " + list + " FROM " + name);
    if (hasCounter) {
        // The old count replaces the copy's own before DROP TABLE would delete it, so numbers of
        // deleted rows aren't given out again.
        db.execute("DELETE FROM sqlite_sequence WHERE name = ?", copy.name);
        db.execute("UPDATE sqlite_sequence SET name = ? WHERE name = ?", copy.name, before.name);
    }
    db.execute("DROP TABLE " + name);
    {
        // Between the drop and the renaming, saved queries on this table refer to nothing, which
        // would otherwise stop the renaming.
        SchemaEdit edit(db);
        db.execute("ALTER TABLE " + copyName + " RENAME TO " + name);
    }
    for (const QString &sql : belongings) db.execute(sql);
}
