#pragma once

#include "database.h"
#include "fieldtype.h"

#include <optional>

struct FieldDef {
    QString name;
    FieldType type = FieldType::Text;
    int size = 0;               // of a Text field, in characters; 0 is 255
    QString defaultValue = {};  // empty: none
    QString description = {};
    bool required = false;
    bool allowEmpty = true;  // an empty text may be stored
    QString rule = {};       // what a stored value must meet, such as "BETWEEN '01' AND '32'"; empty: none

    bool operator==(const FieldDef &) const = default;
};

struct IndexDef {
    QString name;
    QStringList fields;
    bool unique = false;
    bool primary = false;

    bool operator==(const IndexDef &) const = default;
};

struct TableDef {
    QString name;
    std::vector<FieldDef> fields;
    std::vector<IndexDef> indexes = {};

    bool operator==(const TableDef &) const = default;
};

/// Rows of `foreignTable` belong to the row of `table` with the same key. Without a cascade the
/// owner can't be deleted, or its key changed, while it has such rows.
struct RelationDef {
    QString name;
    QString table;
    QString foreignTable;
    QStringList fields;              // of the table
    QStringList foreignFields = {};  // empty: the same names
    bool updateCascade = false;
    bool deleteCascade = false;

    bool operator==(const RelationDef &) const = default;
};

/// The tables, fields, indexes, relations, saved queries and properties of a database. Names are
/// matched without regard to case. Every change stands wholly or not at all.
class Schema {
public:
    explicit Schema(const Database &db) : m_db(db) {}

    QStringList tables() const;
    bool hasTable(const QString &name) const;
    TableDef table(const QString &name) const;  // TableNotFound
    void createTable(const TableDef &table);    // TableExists
    void dropTable(const QString &name);
    void renameTable(const QString &name, const QString &newName);

    FieldDef field(const QString &table, const QString &name) const;  // ItemNotFound
    /// Adds it as the last field, or at a position from 0. Stored rows get its default. FieldExists
    void addField(const QString &table, const FieldDef &field, int position = -1);
    void changeField(const QString &table, const FieldDef &field);  // size, default, rules, description
    void renameField(const QString &table, const QString &name, const QString &newName);
    void dropField(const QString &table, const QString &name);

    void createIndex(const QString &table, const IndexDef &index);
    void dropIndex(const QString &table, const QString &name);

    std::vector<RelationDef> relations() const;
    void createRelation(const RelationDef &relation);
    void dropRelation(const QString &name);

    QStringList queries() const;
    void saveQuery(const QString &name, const QString &select);  // ObjectExists

    std::optional<Value> findProperty(const QString &name) const;
    Value property(const QString &name) const;                  // PropertyNotFound
    void setProperty(const QString &name, const Value &value);  // made where there is none

private:
    Database m_db;
};

/// Whether a table has every field of another one.
bool hasFieldsOf(const TableDef &table, const TableDef &other);

/// A name from outside, quoted for SQL.
QString quotedName(const QString &name);
