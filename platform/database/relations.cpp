/*
 * Keeps relations between tables as triggers. relationSql() turns a definition into four CREATE
 * TRIGGER statements and writes the definition into each as an SQL comment, from which relations()
 * reads it back. createRelation() checks keys, indexes and existing rows before it sets the
 * triggers up in one transaction. For a rename, releaseRelations() drops the triggers and hands
 * out their definitions, and keepRelation() has to put them back.
 */
#include "relations.h"

#include "schemaedit.h"
#include "schemasql.h"
#include "schematext.h"

#include <algorithm>

namespace {
/// "a" = NEW."b" AND …
QString matching(const QStringList &fields, const char *row, const QStringList &rowFields,
                 const char *separator = " AND ") {
    QStringList terms;
    for (int i = 0; i < fields.size(); ++i)
        terms << quotedName(fields[i]) + " = " + QLatin1String(row) + '.' + quotedName(rowFields[i]);
    return terms.join(QLatin1String(separator));
}

// RAISE(ABORT) undoes the statement but leaves the transaction open. An apostrophe in a table's
// name is doubled, or it would end the literal: Men's becomes Men''s.
QString refuse(int number, QString text) {
    return "SELECT RAISE(ABORT, '" + QString::number(number) + ' ' + text.replace('\'', QLatin1String("''")) +
           "')";
}

// SQLite stores a trigger's text with its comments, so this both opens the body and marks the
// definition. With another mark, relations already stored in databases could not be read.
const QString definitionMark = "BEGIN  -- relation ";

/// The triggers of a relation between the records of one table and those in another that belong to them.
QStringList relationSql(const RelationDef &relation) {
    const QStringList &keys = relation.fields, &foreignKeys = relation.foreignFields;
    const QString owners = quotedName(relation.table), members = quotedName(relation.foreignTable);
    const auto ownerExists = [&](const char *row, const QStringList &rowFields) {
        return "EXISTS (SELECT 1 FROM " + owners + " WHERE " + matching(keys, row, rowFields) + ')';
    };
    QStringList hasKey, keyChanges;
    // A member with a null in one of its key fields belongs to no owner and is let through.
    for (const QString &key : foreignKeys) hasKey << "NEW." + quotedName(key) + " IS NOT NULL";
    // IS NOT also notices a change from or to null, and BINARY one of case alone, such as ab to
    // AB, so that a cascade passes it on.
    for (const QString &key : keys)
        keyChanges << "OLD." + quotedName(key) + " IS NOT NEW." + quotedName(key) + " COLLATE BINARY";

    const QString whereOwned = " WHERE " + matching(foreignKeys, "OLD", keys);
    const QString hasMembers = "EXISTS (SELECT 1 FROM " + members + whereOwned + ')';
    const QString isOrphan = hasKey.join(" AND ") + " AND NOT " + ownerExists("NEW", foreignKeys);
    const QString refuseOrphan =
        refuse(ErrorNumber::RelatedRecordMissing, "Table " + relation.table +
                                                      " lacks the record that this one in table " +
                                                      relation.foreignTable + " belongs to.");
    const QString refuseOwner =
        refuse(ErrorNumber::RelatedRecords,
               "The record can't be deleted or get another key while records in table " +
                   relation.foreignTable + " belong to it.");

    const auto trigger = [&](const char *name, const QString &event, const QString &condition,
                             const QString &action) {
        // The line break after the definition ends the SQL comment, so the definition itself must
        // stay on one line.
        return "CREATE TRIGGER " + quotedName(relation.name + QLatin1String(name)) + " AFTER " + event +
               (condition.isEmpty() ? QString() : "\nWHEN " + condition) + '\n' + definitionMark +
               toText(relation) + "\n    " + action + ";\nEND";
    };
    const QString insertion = "INSERT ON " + members, deletion = "DELETE ON " + owners;
    const QString keyUpdate = "UPDATE OF " + quotedNames(keys) + " ON " + owners;
    const QString foreignKeyUpdate = "UPDATE OF " + quotedNames(foreignKeys) + " ON " + members;
    // AFTER triggers see the new state: when a cascade gives members their new key, their own
    // update trigger already finds the owner under it. Without a cascade, a key change is refused
    // only when no owner has the old key any more: setting 5 to 5 passes, 5 to 6 fails while
    // members hold 5.
    return {
        trigger(".insert", insertion, isOrphan, refuseOrphan),
        trigger(".update", foreignKeyUpdate, isOrphan, refuseOrphan),
        relation.deleteCascade ? trigger(".delete", deletion, {}, "DELETE FROM " + members + whereOwned)
                               : trigger(".delete", deletion, hasMembers, refuseOwner),
        relation.updateCascade
            ? trigger(".key", keyUpdate, keyChanges.join(" OR "),
                      "UPDATE " + members + " SET " + matching(foreignKeys, "NEW", keys, ", ") + whereOwned)
            : trigger(".key", keyUpdate, "NOT " + ownerExists("OLD", keys) + " AND " + hasMembers,
                      refuseOwner),
    };
}

RelationDef relationFromSql(const QString &sql) {
    return relationFromText(sql.section(definitionMark, 1).section('\n', 0, 0));
}

void dropTriggers(Database &db, const QString &relation) {
    for (const char *trigger : {".insert", ".update", ".delete", ".key"})
        db.execute("DROP TRIGGER " + quotedName(relation + QLatin1String(trigger)));
}

bool startsWith(const QStringList &names, const QStringList &start) {
    return names.size() >= start.size() && std::equal(start.begin(), start.end(), names.begin(), same);
}

/// Some of the keys that the members have and no owner; Null where there are none.
Value missingKeys(const Database &db, const RelationDef &relation) {
    QStringList hasKey, sameKey, key;
    for (int i = 0; i < relation.fields.size(); ++i) {
        key << "member." + quotedName(relation.foreignFields[i]);
        sameKey << "owner." + quotedName(relation.fields[i]) + " = " + key.last();
        hasKey << key.last() + " IS NOT NULL";
    }
    const QString owners =
        "SELECT 1 FROM " + quotedName(relation.table) + " AS owner WHERE " + sameKey.join(" AND ");
    const QString keys =
        QString("SELECT DISTINCT %1 AS key FROM %2 AS member WHERE %3 AND NOT EXISTS (%4) LIMIT 5")
            .arg(key.join(" || ' ' || "), quotedName(relation.foreignTable), hasKey.join(" AND "), owners);
    // Over no rows group_concat gives null, which tells the caller that nothing is missing. Keys
    // of two fields come out as "1 2, 7 8".
    return db.value("SELECT group_concat(key, ', ') FROM (" + keys + ')');
}
}  // namespace

// The triggers hold the definition, so once they are dropped the result is all that is left of it.
// The caller must adapt the names and pass each relation to keepRelation().
std::vector<RelationDef> releaseRelations(Database &db, const QString &table) {
    std::vector<RelationDef> relations = Schema(db).relations();
    std::erase_if(relations, [&](const RelationDef &relation) {
        return !same(relation.table, table) && !same(relation.foreignTable, table);
    });
    for (const RelationDef &relation : relations) dropTriggers(db, relation.name);
    return relations;
}

void keepRelation(Database &db, const RelationDef &relation) {
    for (const QString &sql : relationSql(relation)) db.execute(sql);
}

std::vector<RelationDef> Schema::relations() const {
    std::vector<RelationDef> relations;
    for (const Row &row : m_db.read(
             "SELECT sql FROM sqlite_schema WHERE type = 'trigger' AND name LIKE '%.insert' ORDER BY name"))
        relations.push_back(relationFromSql(row[0].toString()));
    return relations;
}

void Schema::createRelation(const RelationDef &definition) {
    Transaction change(m_db);
    RelationDef relation = definition;
    if (relation.foreignFields.isEmpty()) relation.foreignFields = relation.fields;
    const std::vector<RelationDef> relations = this->relations();
    if (findNamed(relations, relation.name) != relations.end())
        fail(ErrorNumber::ObjectExists, "The database already has a relation %1.", relation.name);

    TableDef owners = table(relation.table), members = table(relation.foreignTable);
    for (const QString &field : relation.fields) fieldOf(owners, field);
    for (const QString &field : relation.foreignFields) fieldOf(members, field);
    // The index must have exactly these fields in this order: one on A and B together would still
    // let two owners share the same A.
    const auto isKey = [&](const IndexDef &index) {
        return index.unique && index.fields.size() == relation.fields.size() &&
               startsWith(index.fields, relation.fields);
    };
    if (std::none_of(owners.indexes.begin(), owners.indexes.end(), isKey))
        fail(ErrorNumber::ItemNotFound, "Table %1 has no unique index on %2.", owners.name,
             relation.fields.join(", "));
    const auto findsMembers = [&](const IndexDef &index) {
        return startsWith(index.fields, relation.foreignFields);
    };

    // Without an index that begins with these fields, a delete or key change of an owner would
    // search the whole member table. The new one gets the relation's name, by which dropRelation()
    // finds it.
    if (std::none_of(members.indexes.begin(), members.indexes.end(), findsMembers))
        createIndex(members.name, {relation.name, relation.foreignFields});
    // The triggers look only at later changes, so rows already there are checked first.
    if (const Value missing = missingKeys(m_db, relation); !missing.isNull())
        fail(ErrorNumber::RelatedRecordMissing,
             "Table %1 has records that belong to none in table %2, which lacks %3 %4.", members.name,
             owners.name, relation.fields.join(' '), missing.toString());
    keepRelation(m_db, relation);
    change.commit();
}

void Schema::dropRelation(const QString &name) {
    Transaction change(m_db);
    const std::vector<RelationDef> relations = this->relations();
    const auto relation = findNamed(relations, name);
    if (relation == relations.end())
        fail(ErrorNumber::ItemNotFound, "The database has no relation %1.", name);
    dropTriggers(m_db, relation->name);
    const TableDef members = table(relation->foreignTable);
    // Only an index named like the relation goes; one that served it under another name stays.
    if (findNamed(members.indexes, name) != members.indexes.end()) dropIndex(members.name, name);
    change.commit();
}
