/*
 * Turns table and index definitions into SQL, and reads checks and rules back out of that SQL.
 * tableSql() puts one field on a line, built by fieldSql(), and constraint() gives the checks the
 * names by which hasCheck() and ruleOf() find them again. Writing and reading therefore depend on
 * the same layout and must change together.
 */
#include "schemasql.h"

namespace {
QString quotedText(QString text) {
    return '\'' + text.replace('\'', QLatin1String("''")) + '\'';
}

QString constraint(const QString &field, const char *check) {
    return " CONSTRAINT " + quotedName(field + QLatin1String(check)) + " CHECK ";
}

bool isText(FieldType type) {
    return type == FieldType::Text || type == FieldType::Memo;
}

QString defaultSql(const FieldDef &field) {
    // A YesNo field is NOT NULL, so without a default of its own it gets 0.
    if (field.defaultValue.isEmpty()) return field.type == FieldType::YesNo ? " DEFAULT 0" : "";
    // The word Null in any case means no value, for a Text field too.
    if (field.defaultValue.compare(u"Null", Qt::CaseInsensitive) == 0) return " DEFAULT NULL";
    const Value value = converted(field.defaultValue, field.type);
    if (field.type == FieldType::YesNo) return value.toBool() ? " DEFAULT 1" : " DEFAULT 0";
    const bool quoted = isText(field.type) || field.type == FieldType::DateTime;
    return " DEFAULT " + (quoted ? quotedText(value.toString()) : value.toString());
}

QString fieldSql(const FieldDef &field, bool inPrimaryKey) {
    const QString name = quotedName(field.name);
    QString sql = name + ' ' + declaredType(field.type, field.size);
    if (field.type == FieldType::Counter) sql += " PRIMARY KEY AUTOINCREMENT";
    if (isText(field.type)) sql += " COLLATE NOCASE";
    if (field.required || field.type == FieldType::YesNo) sql += " NOT NULL";
    sql += defaultSql(field);
    // The primary key is made as a unique index, which in SQLite admits several Nulls; this check
    // keeps them out.
    if (inPrimaryKey) sql += constraint(field.name, "_key") + '(' + name + " IS NOT NULL)";
    if (!field.allowEmpty) sql += constraint(field.name, "_empty") + '(' + name + " <> '')";
    // SQLite doesn't enforce a declared length, so the check does. A Null passes it.
    if (field.type == FieldType::Text)
        sql += constraint(field.name, "_size") + "(length(" + name +
               ") <= " + QString::number(field.size ? field.size : 255) + ')';
    // The rule must stay last on the line, since ruleOf() takes what stands before the line's last
    // bracket.
    if (!field.rule.isEmpty()) sql += constraint(field.name, "_rule") + '(' + name + ' ' + field.rule + ')';
    return sql;
}

}  // namespace

QString quotedName(const QString &name) {
    return '"' + QString(name).replace('"', QLatin1String("\"\"")) + '"';
}

QString quotedNames(const QStringList &names) {
    QStringList quoted;
    for (const QString &name : names) quoted << quotedName(name);
    return quoted.join(", ");
}

// isOwnTable() compares this text exactly, so a change to the layout sends existing tables through
// rebuild() instead of an edit in place.
QString tableSql(const TableDef &table) {
    const auto inPrimaryKey = [&](const FieldDef &field) {
        return std::any_of(table.indexes.begin(), table.indexes.end(), [&](const IndexDef &index) {
            return index.primary && index.fields.contains(field.name, Qt::CaseInsensitive);
        });
    };
    QStringList lines;
    for (const FieldDef &field : table.fields) lines << "    " + fieldSql(field, inPrimaryKey(field));
    return "CREATE TABLE " + quotedName(table.name) + " (\n" + lines.join(",\n") + "\n)";
}

bool hasCheck(const QString &tableSql, const QString &field, const char *check) {
    return tableSql.contains(constraint(field, check), Qt::CaseInsensitive);
}

QString ruleOf(const QString &tableSql, const QString &field) {
    // From CHECK ("State" IN (1, 2)), this leaves IN (1, 2)), and the cut at the last bracket
    // gives IN (1, 2). Without a rule the result is empty.
    const QString line =
        tableSql.section(constraint(field, "_rule") + '(' + quotedName(field) + ' ', 1).section('\n', 0, 0);
    return line.left(line.lastIndexOf(')'));
}

QString indexSql(const QString &table, const IndexDef &index) {
    // Index names are shared by the whole database in SQLite, so the table's name in front lets
    // two tables each have a PrimaryKey.
    return (index.unique || index.primary ? "CREATE UNIQUE INDEX " : "CREATE INDEX ") +
           quotedName(table + '.' + index.name) + " ON " + quotedName(table) + " (" +
           quotedNames(index.fields) + ')';
}

bool hasFieldsOf(const TableDef &table, const TableDef &other) {
    return std::all_of(other.fields.begin(), other.fields.end(), [&](const FieldDef &field) {
        return findNamed(table.fields, field.name) != table.fields.end();
    });
}

// The reference points into table.fields and is good until that vector grows or shrinks.
FieldDef &fieldOf(TableDef &table, const QString &name) {
    const auto field = findNamed(table.fields, name);
    if (field == table.fields.end())
        fail(ErrorNumber::ItemNotFound, "Table %1 has no field %2.", table.name, name);
    return *field;
}
