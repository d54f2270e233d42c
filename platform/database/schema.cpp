/*
 * Reads and changes the tables, fields, indexes, saved queries and properties of a database. A
 * TableDef is put together from SQLite's catalogue, the checks in the CREATE text and the
 * Properties table. Changes to fields and indexes compare such a definition, `before`, with an
 * edited copy, `after`, and bring the database from one to the other. Changing methods open a
 * Transaction first and commit last, so the commit is reached only when no step has failed.
 * Renames release the relations concerned first and keep them again under the new names.
 */
#include "schema.h"

#include "relations.h"
#include "schemaedit.h"
#include "schemasql.h"

namespace {
// Turns an SQL literal into plain text: 'It''s' becomes It's. What doesn't start with a quote,
// such as a number or an expression, stays as it is.
QString defaultFromSql(FieldType type, const QString &sql) {
    if (type == FieldType::YesNo && sql == "0") return {};  // as without a default
    if (!sql.startsWith('\'')) return sql;
    return sql.mid(1, sql.size() - 2).replace(QLatin1String("''"), QLatin1String("'"));
}

// The condition goes into the SQL as it stands, so callers must quote names in it. EXISTS stops at
// the first match and gives 0 for an empty table.
bool anyRow(const Database &db, const QString &table, const QString &condition) {
    return db.value("SELECT EXISTS (SELECT 1 FROM " + quotedName(table) + " WHERE " + condition + ')')
        .toBool();
}

// SQLite ignores case in names, and tables and views share one set of them, so one lookup serves
// both. Indexes and triggers stand in the same catalogue and count as well.
void requireFreeName(const Database &db, const QString &name, int number) {
    if (!db.value("SELECT 1 FROM sqlite_schema WHERE name = ? COLLATE NOCASE", name).isNull())
        fail(number, "The database already has a table or query %1.", name);
}

/// Fails where a stored row breaks a rule that the field gets.
void checkRows(const Database &db, const TableDef &table, const FieldDef &before, const FieldDef &after) {
    const QString name = quotedName(before.name);
    // A Text field without a size counts as 255. Going from 50 to 20 looks for texts longer than
    // 20; going from 50 to no size needs no search.
    const int size = after.size ? after.size : 255;
    if (after.type == FieldType::Text && size < before.size &&
        anyRow(db, table.name, "length(" + name + ") > " + QString::number(size)))
        fail(ErrorNumber::TextTooLong, "Table %1 has longer texts in field %2.", table.name, before.name);
    if (before.allowEmpty && !after.allowEmpty && anyRow(db, table.name, name + " = ''"))
        fail(ErrorNumber::EmptyNotAllowed, "Table %1 has empty texts in field %2.", table.name, before.name);
    // The rule continues an expression that begins with the field: "> 0" is tested as NOT ("Price"
    // > 0). Where that yields null the row passes, as it does with a CHECK in SQLite.
    if (!after.rule.isEmpty() && before.rule != after.rule &&
        anyRow(db, table.name, "NOT (" + name + ' ' + after.rule + ')'))
        fail(ErrorNumber::RuleBroken, "Table %1 has records that break the new rule of field %2.", table.name,
             before.name);
    // Only a field that becomes required is searched for nulls; dropping the requirement costs no
    // scan.
    if (!before.required && after.required && anyRow(db, table.name, name + " IS NULL"))
        fail(ErrorNumber::ValueRequired, "Table %1 has records without a value in field %2.", table.name,
             before.name);
}

/// Rows stored before a field was added read its default from its definition. Before that changes,
/// they get the old one for good.
void storeDefault(Database &db, const TableDef &table, const FieldDef &before, const FieldDef &after) {
    const auto defaultOf = [](const FieldDef &field) {
        // An empty default and the word Null both mean that there is none, so changing one into
        // the other rewrites nothing.
        const bool none = field.defaultValue.isEmpty() || same(field.defaultValue, "Null");
        return none ? Value() : converted(field.defaultValue, field.type);
    };
    if (defaultOf(before) == defaultOf(after)) return;
    const QString name = quotedName(before.name);
    // Setting the field to itself makes SQLite write the row in full, with the default it has only
    // been reading. If a field was added with default 5 and now gets 9, older rows keep 5; without
    // this they would turn to 9. IS finds null as well, which = would not.
    db.execute(
        "UPDATE " + quotedName(table.name) + " SET " + name + " = " + name + " WHERE " + name + " IS ?",
        defaultOf(before));
}

// Properties of the database, and of fields, stand in a table of their own.

bool hasProperties(const Database &db) {
    return !db.value("SELECT 1 FROM sqlite_schema WHERE name = 'Properties'").isNull();
}

void writeProperty(Database &db, const QString &table, const QString &field, const QString &name,
                   const Value &value) {
    // The table is made at the first write, which is why readers ask hasProperties before they use
    // it.
    db.execute(R"(CREATE TABLE IF NOT EXISTS "Properties" (
    "Table" TEXT NOT NULL COLLATE NOCASE,
    "Field" TEXT NOT NULL COLLATE NOCASE,
    "Name" TEXT NOT NULL COLLATE NOCASE,
    "Value",
    PRIMARY KEY ("Table", "Field", "Name")
))");
    // A second write under the same key replaces the value instead of failing. The key ignores
    // case, so "title" and "Title" are one property.
    db.execute(R"(INSERT INTO "Properties" VALUES (?, ?, ?, ?)
                  ON CONFLICT DO UPDATE SET "Value" = excluded."Value")",
               table, field, name, value);
}

// An empty description removes the stored one, but doesn't create the Properties table just to
// record that there is none.
void describe(Database &db, const QString &table, const FieldDef &field) {
    if (!field.description.isEmpty())
        writeProperty(db, table, field.name, "Description", field.description);
    else if (hasProperties(db))
        db.execute(R"(DELETE FROM "Properties" WHERE "Table" = ? AND "Field" = ?)", table, field.name);
}
}  // namespace

// ---- Tables ----

QStringList Schema::tables() const {
    // Properties and SQLite's own tables are left out, so hasTable denies them too, while table()
    // can still read them by name.
    QStringList tables;
    for (const Row &row :
         m_db.read("SELECT name FROM sqlite_schema WHERE type = 'table' AND name <> 'Properties' "
                   "AND name NOT LIKE 'sqlite%' ORDER BY name COLLATE NOCASE"))
        tables << row[0].toString();
    return tables;
}

bool Schema::hasTable(const QString &name) const {
    return tables().contains(name, Qt::CaseInsensitive);
}

TableDef Schema::table(const QString &name) const {
    TableDef table;
    QString sql;
    for (const Row &row : m_db.read(
             "SELECT name, sql FROM sqlite_schema WHERE type = 'table' AND name = ? COLLATE NOCASE", name)) {
        // The caller's spelling may differ in case; from here on the name as stored is used.
        table.name = row[0].toString();
        sql = row[1].toString();
    }
    if (sql.isEmpty()) fail(ErrorNumber::TableNotFound, "The database has no table %1.", name);

    QStringList key;
    for (const Row &row :
         m_db.read(R"(SELECT name, type, "notnull", dflt_value, pk FROM pragma_table_info(?))", table.name)) {
        const QString declared = row[1].toString();
        FieldDef field{row[0].toString(), fieldType(declared.toUtf8())};
        // Only a primary key column can stand for the row id. The same declared type without a key
        // is an ordinary Long.
        if (field.type == FieldType::Counter && !row[4].toBool()) field.type = FieldType::Long;
        // From "TEXT(50)" the first section leaves "50)" and the second "50". Without brackets the
        // size is 0, which makes the field a Memo in the next step.
        if (field.type == FieldType::Text) field.size = declared.section('(', 1).section(')', 0, 0).toInt();
        if (field.type == FieldType::Text && !field.size) field.type = FieldType::Memo;
        field.required = row[2].toBool() && field.type != FieldType::YesNo;
        field.defaultValue = defaultFromSql(field.type, row[3].toString());
        field.allowEmpty = !hasCheck(sql, field.name, "_empty");
        field.rule = ruleOf(sql, field.name);
        // The key fields are collected here only to recognise the primary index among the indexes
        // further down.
        if (hasCheck(sql, field.name, "_key")) key << field.name;
        table.fields.push_back(field);
    }
    if (hasProperties(m_db))
        for (const Row &row :
             m_db.read(R"(SELECT "Field", "Value" FROM "Properties" WHERE "Table" = ?)", table.name)) {
            const auto field = findNamed(table.fields, row[0].toString());
            if (field != table.fields.end()) field->description = row[1].toString();
        }

    // Index names are unique in the whole database, so they carry the table's name: "Orders.Date"
    // is reported as "Date". An index without the prefix keeps its full name.
    const QString prefix = table.name + '.';
    // Origin 'c' takes only indexes made by CREATE INDEX, not those SQLite adds for a UNIQUE or
    // PRIMARY KEY clause.
    for (const Row &row :
         m_db.read(R"(SELECT name, "unique" FROM pragma_index_list(?) WHERE origin = 'c' ORDER BY seq DESC)",
                   table.name)) {
        IndexDef index{row[0].toString(), {}, row[1].toBool()};
        for (const Row &field : m_db.read("SELECT name FROM pragma_index_info(?)", index.name))
            index.fields << field[0].toString();
        // An index is primary when it is unique and covers exactly the key fields, in whatever
        // order: a key of A and B matches an index on B and A.
        index.primary = index.unique && index.fields.size() == key.size() &&
                        std::all_of(key.begin(), key.end(),
                                    [&](const QString &field) { return index.fields.contains(field); });
        if (index.name.startsWith(prefix)) index.name.remove(0, prefix.size());
        table.indexes.push_back(index);
    }
    return table;
}

void Schema::createTable(const TableDef &table) {
    Transaction change(m_db);
    requireFreeName(m_db, table.name, ErrorNumber::TableExists);
    m_db.execute(tableSql(table));
    // indexSql refers to the table by name, so the table has to be created before its indexes.
    for (const IndexDef &index : table.indexes) m_db.execute(indexSql(table.name, index));
    for (const FieldDef &field : table.fields) describe(m_db, table.name, field);
    change.commit();
}

void Schema::dropTable(const QString &name) {
    Transaction change(m_db);
    const TableDef table = this->table(name);
    // The table may be on either side of a relation; both keep it from being deleted.
    for (const RelationDef &relation : relations())
        if (same(relation.table, name) || same(relation.foreignTable, name))
            fail(ErrorNumber::ItemInUse, "Table %1 can't be deleted while it belongs to relation %2.",
                 table.name, relation.name);
    m_db.execute("DROP TABLE " + quotedName(table.name));
    // DROP TABLE removes the indexes, but not these rows. A later table of the same name would
    // inherit the old descriptions.
    if (hasProperties(m_db)) m_db.execute(R"(DELETE FROM "Properties" WHERE "Table" = ?)", table.name);
    change.commit();
}

void Schema::renameTable(const QString &name, const QString &newName) {
    Transaction change(m_db);
    const TableDef table = this->table(name);
    // A change of case only is let through, as the search would find the table itself and call the
    // name taken.
    if (!same(name, newName)) requireFreeName(m_db, newName, ErrorNumber::TableExists);
    std::vector<RelationDef> relations = releaseRelations(m_db, table.name);
    {
        SchemaEdit edit(m_db);
        m_db.execute("ALTER TABLE " + quotedName(table.name) + " RENAME TO " + quotedName(newName));
        // ALTER TABLE leaves index names alone, so "Orders.Date" has to become "Bills.Date" here.
        // Otherwise table() would no longer find the prefix, and dropIndex would look for a name
        // that doesn't exist.
        for (const IndexDef &index : table.indexes)
            edit.replace("index", table.name + '.' + index.name, newName + '.' + index.name,
                         indexSql(newName, index));
    }
    if (hasProperties(m_db))
        m_db.execute(R"(UPDATE "Properties" SET "Table" = ? WHERE "Table" = ?)", newName, table.name);
    for (RelationDef &relation : relations) {
        // Both sides are looked at, since a relation may join the table to itself.
        for (QString *side : {&relation.table, &relation.foreignTable})
            if (same(*side, name)) *side = newName;
        keepRelation(m_db, relation);
    }
    change.commit();
}

// ---- Fields ----

FieldDef Schema::field(const QString &table, const QString &name) const {
    TableDef definition = this->table(table);
    return fieldOf(definition, name);
}

void Schema::addField(const QString &tableName, const FieldDef &field, int position) {
    Transaction change(m_db);
    const TableDef before = table(tableName);
    if (findNamed(before.fields, field.name) != before.fields.end())
        fail(ErrorNumber::FieldExists, "Table %1 already has a field %2.", before.name, field.name);
    // Existing rows would have no value for the new field. An empty table needs no default.
    if (field.required && field.defaultValue.isEmpty() && anyRow(m_db, before.name, "TRUE"))
        fail(ErrorNumber::ValueRequired, "Table %1 has records, for which field %2 needs a default.",
             before.name, field.name);

    // With three fields, position 1 makes the new field the second one; -1, 3 or more puts it at
    // the end.
    const bool last = position < 0 || position >= int(before.fields.size());
    TableDef after = before;
    after.fields.insert(last ? after.fields.end() : after.fields.begin() + position, field);
    // SQLite's ADD COLUMN only appends and accepts no primary key, so a field in between, or a
    // counter, takes the way through rebuild.
    if (last && field.type != FieldType::Counter)
        reshape(m_db, before, after);
    else
        rebuild(m_db, before, after);
    describe(m_db, before.name, field);
    change.commit();
}

void Schema::changeField(const QString &tableName, const FieldDef &field) {
    Transaction change(m_db);
    const TableDef before = table(tableName);
    TableDef after = before;
    FieldDef &changed = fieldOf(after, field.name);
    // A copy, because `changed` refers into `after` and is overwritten below, while the checks
    // need the old definition.
    const FieldDef old = changed;
    if (field.type != old.type)
        fail(ErrorNumber::WrongType, "Field %2 of table %1 can't get another type.", before.name, old.name);
    changed = field;
    // The stored spelling of the name stays; renaming is left to renameField, which also takes
    // care of indexes, relations and properties.
    changed.name = old.name;

    // The order matters: the rows are checked before anything is written, and the old default is
    // stored while the old definition still supplies it. Only then does the definition change.
    checkRows(m_db, before, old, changed);
    storeDefault(m_db, before, old, changed);
    reshape(m_db, before, after);
    describe(m_db, before.name, changed);
    change.commit();
}

void Schema::renameField(const QString &tableName, const QString &name, const QString &newName) {
    Transaction change(m_db);
    const TableDef before = table(tableName);
    TableDef after = before;
    FieldDef &field = fieldOf(after, name);
    // A new spelling that differs only in case would find the field itself, so it is not searched
    // for.
    if (!same(name, newName) && findNamed(before.fields, newName) != before.fields.end())
        fail(ErrorNumber::FieldExists, "Table %1 already has a field %2.", before.name, newName);
    const auto rename = [&](QStringList &names) {
        for (QString &candidate : names)
            if (same(candidate, name)) candidate = newName;
    };
    for (IndexDef &index : after.indexes) rename(index.fields);

    std::vector<RelationDef> relations = releaseRelations(m_db, before.name);
    // Asked before the ALTER, while the table still is what `before` describes.
    const bool own = isOwnTable(m_db, before);
    {
        SchemaEdit edit(m_db);
        m_db.execute("ALTER TABLE " + quotedName(before.name) + " RENAME COLUMN " + quotedName(field.name) +
                     " TO " + quotedName(newName));
        // `field` refers into `after`, so this must follow the ALTER, which needs the old name,
        // and precede tableSql(after), which needs the new one.
        field.name = newName;
        // table() looks up checks by the field's name, so the CREATE text is written anew to match
        // the new one.
        if (own) edit.replace("table", before.name, before.name, tableSql(after));
    }
    if (hasProperties(m_db))
        m_db.execute(R"(UPDATE "Properties" SET "Field" = ? WHERE "Table" = ? AND "Field" = ?)", newName,
                     before.name, name);
    for (RelationDef &relation : relations) {
        // In a relation of the table with itself both lists are renamed, hence two separate tests.
        if (same(relation.table, before.name)) rename(relation.fields);
        if (same(relation.foreignTable, before.name)) rename(relation.foreignFields);
        keepRelation(m_db, relation);
    }
    change.commit();
}

void Schema::dropField(const QString &tableName, const QString &name) {
    Transaction change(m_db);
    const TableDef before = table(tableName);
    TableDef after = before;
    // Copied in its stored spelling: the erase below would invalidate a reference, and contains()
    // in the index check minds case.
    const QString field = fieldOf(after, name).name;
    // SQLite refuses to drop an indexed column anyway; testing first gives an error that names the
    // index.
    for (const IndexDef &index : before.indexes)
        if (index.fields.contains(field))
            fail(ErrorNumber::ItemInUse,
                 "Field %2 of table %1 can't be deleted while it belongs to index %3.", before.name, field,
                 index.name);
    after.fields.erase(findNamed(after.fields, field));

    const bool own = isOwnTable(m_db, before);
    {
        SchemaEdit edit(m_db);
        m_db.execute("ALTER TABLE " + quotedName(before.name) + " DROP COLUMN " + quotedName(field));
        if (own) edit.replace("table", before.name, before.name, tableSql(after));
    }
    if (hasProperties(m_db))
        m_db.execute(R"(DELETE FROM "Properties" WHERE "Table" = ? AND "Field" = ?)", before.name, field);
    change.commit();
}

// ---- Indexes ----

void Schema::createIndex(const QString &tableName, const IndexDef &index) {
    Transaction change(m_db);
    const TableDef before = table(tableName);
    TableDef after = before;
    for (const QString &field : index.fields) fieldOf(after, field);
    // A second primary index is refused as well, whatever its name, and the error names the one
    // that is there.
    for (const IndexDef &other : before.indexes)
        if (same(other.name, index.name) || (other.primary && index.primary))
            fail(ErrorNumber::ObjectExists, "Table %1 already has the index %2.", before.name, other.name);
    after.indexes.push_back(index);

    if (index.primary) {
        // A unique index in SQLite admits any number of nulls, so it wouldn't keep them out of the
        // key by itself.
        for (const QString &field : index.fields)
            if (anyRow(m_db, before.name, quotedName(field) + " IS NULL"))
                fail(ErrorNumber::ValueRequired, "Table %1 has records without a value in field %2.",
                     before.name, field);
        // The key is also recorded in the table's definition, and table() needs both that and the
        // unique index to report it as primary.
        reshape(m_db, before, after);
    }
    m_db.execute(indexSql(before.name, index));
    change.commit();
}

void Schema::dropIndex(const QString &tableName, const QString &name) {
    Transaction change(m_db);
    const TableDef before = table(tableName);
    TableDef after = before;
    const auto index = findNamed(after.indexes, name);
    if (index == after.indexes.end())
        fail(ErrorNumber::ItemNotFound, "Table %1 has no index %2.", before.name, name);
    // Copied before the erase, which ends the iterator; the stored name and the primary flag are
    // still needed.
    const IndexDef dropped = *index;
    after.indexes.erase(index);

    m_db.execute("DROP INDEX " + quotedName(before.name + '.' + dropped.name));
    // Takes the key out of the definition too. If it stayed, another unique index on the same
    // fields would pass for the primary one.
    if (dropped.primary) reshape(m_db, before, after);
    change.commit();
}

// ---- Saved queries and properties ----

QStringList Schema::queries() const {
    QStringList queries;
    for (const Row &row :
         m_db.read("SELECT name FROM sqlite_schema WHERE type = 'view' ORDER BY name COLLATE NOCASE"))
        queries << row[0].toString();
    return queries;
}

void Schema::saveQuery(const QString &name, const QString &select) {
    Transaction change(m_db);
    requireFreeName(m_db, name, ErrorNumber::ObjectExists);
    m_db.execute("CREATE VIEW " + quotedName(name) + " AS " + select);
    // CREATE VIEW accepts a SELECT on tables that don't exist; names are resolved only when the
    // view is used. LIMIT 0 does that without fetching rows.
    m_db.value("SELECT 1 FROM " + quotedName(name) + " LIMIT 0");  // fails where the query doesn't work
    change.commit();
}

// Gives nullopt where the property, or the whole Properties table, is missing. That differs from a
// property whose stored value is null, which is returned as such.
std::optional<Value> Schema::findProperty(const QString &name) const {
    if (hasProperties(m_db))
        for (const Row &row :
             m_db.read(R"(SELECT "Value" FROM "Properties" WHERE "Table" = '' AND "Name" = ?)", name))
            return row[0];
    return std::nullopt;
}

Value Schema::property(const QString &name) const {
    if (const auto value = findProperty(name)) return *value;
    fail(ErrorNumber::PropertyNotFound, "The database has no property %1.", name);
}

void Schema::setProperty(const QString &name, const Value &value) {
    Transaction change(m_db);
    writeProperty(m_db, {}, {}, name, value);
    change.commit();
}
