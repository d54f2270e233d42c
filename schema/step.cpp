/*
 * Turns descriptions of database work into Change objects. Calling these functions touches no
 * database: each returns a lambda that holds copies of its arguments, and the work is done when
 * that lambda gets an open database. A wrong table or field name therefore shows only when the
 * step runs.
 */
#include "step.h"

namespace schema {

Change execute(const QString &sql) {
    return [=](Database &db) { db.execute(sql); };
}

Change insert(const QString &table, const QStringList &fields, const std::vector<std::vector<Value>> &rows) {
    QStringList names;
    for (const QString &field : fields) names += quotedName(field);
    // One placeholder for each field, so three fields give "?, ?, ?". Each row must hold its
    // values in the order of the fields.
    const QString places = QStringList(fields.size(), "?").join(", ");
    const QString sql =
        QString("INSERT INTO %1 (%2) VALUES (%3)").arg(quotedName(table), names.join(", "), places);
    return [=](Database &db) {
        for (const auto &row : rows) db.executeWith(sql, row);
    };
}

Change addReport(const QString &name, const QString &menu, const QString &dialog) {
    // An empty dialog is stored as null. Act starts as false, even for names that begin with
    // Activity.
    return insert("CannedControl", {"RptName", "MenuItem", "GuiLink", "ReportRemoved", "Act"},
                  {{name, menu, dialog.isEmpty() ? Value() : Value(dialog), false, false}});
}

Change addField(const QString &table, const FieldDef &field, int position) {
    return [=](Database &db) { Schema(db).addField(table, field, position); };
}

Change changeField(const QString &table, const QString &name, const std::function<void(FieldDef &)> &change) {
    return [=](Database &db) {
        // The present definition is read first, so that whatever the callback leaves alone is
        // written back as it was.
        Schema schema(db);
        FieldDef field = schema.field(table, name);
        change(field);
        schema.changeField(table, field);
    };
}

Change renameField(const QString &table, const QString &name, const QString &newName) {
    return [=](Database &db) { Schema(db).renameField(table, name, newName); };
}

Change createTable(const TableDef &table) {
    return [=](Database &db) { Schema(db).createTable(table); };
}

Change dropTable(const QString &name) {
    return [=](Database &db) { Schema(db).dropTable(name); };
}

Change createIndex(const QString &table, const IndexDef &index) {
    return [=](Database &db) { Schema(db).createIndex(table, index); };
}

Change dropIndex(const QString &table, const QString &name) {
    return [=](Database &db) { Schema(db).dropIndex(table, name); };
}

Change createRelation(const QString &name, const QString &table, const QString &foreignTable,
                      const QStringList &fields) {
    return [=](Database &db) {
        RelationDef relation{name, table, foreignTable, fields};
        relation.updateCascade = relation.deleteCascade = true;
        Schema(db).createRelation(relation);
    };
}

Change dropRelation(const QString &name) {
    return [=](Database &db) { Schema(db).dropRelation(name); };
}

}  // namespace schema
