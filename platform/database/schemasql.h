#pragma once

#include "schema.h"

#include <algorithm>

/// The SQL that makes tables and indexes. What SQLite has no words for stands in constraint names: a
/// field "Name" has the checks "Name_size", "Name_empty", "Name_rule" and, in the primary key, "Name_key".

QString tableSql(const TableDef &table);                        // one field to a line
QString indexSql(const QString &table, const IndexDef &index);  // the index is named "Table.Index"
QString quotedNames(const QStringList &names);

/// Whether a table's SQL has such a check on the field.
bool hasCheck(const QString &tableSql, const QString &field, const char *check);
QString ruleOf(const QString &tableSql, const QString &field);

// Names are matched without regard to case.

inline bool same(const QString &name, const QString &other) {
    return name.compare(other, Qt::CaseInsensitive) == 0;
}

template <class Items>
auto findNamed(Items &items, const QString &name) {
    return std::find_if(items.begin(), items.end(), [&](const auto &item) { return same(item.name, name); });
}

FieldDef &fieldOf(TableDef &table, const QString &name);  // ItemNotFound

template <class... Names>
[[noreturn]] void fail(int number, const char *text, const Names &...names) {
    QString filled = QString::fromUtf8(text);
    if constexpr (sizeof...(names) > 0) filled = filled.arg(names...);
    throw Error(number, filled);
}
