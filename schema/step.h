#pragma once

#include "platform/database/schema.h"
#include "platform/system/texts.h"

#include <functional>

namespace schema {

/// The way from one version to the next is data: stages that run in order, each with the
/// text that tells the operator what could not be done.

using Change = std::function<void(Database &db)>;

enum class File { Main, Scheduler, Archive };  // the last two are changed only where they exist

struct Stage {
    TextEntry text;
    std::vector<Change> changes;
    std::vector<int> accepted = {};  // the numbers of failures that mean: this change is there already
    File file = File::Main;
};

struct Step {
    TextEntry text = {};  // follows the stage's text where the stages don't name the versions
    std::vector<Stage> stages;
};

/// The steps to version 6, to 7 and to 10; the first leads away from version 0. Some changes are only
/// for system mode 4.
std::vector<Step> stepsTo6(int systemMode);
Step stepTo7();
std::vector<Step> stepsTo10();

// The changes that stages are made of.
Change execute(const QString &sql);
Change insert(const QString &table, const QStringList &fields, const std::vector<std::vector<Value>> &rows);
Change addReport(const QString &name, const QString &menu,
                 const QString &dialog = {});  // to the Reports menu
Change addField(const QString &table, const FieldDef &field, int position = -1);
Change changeField(const QString &table, const QString &field, const std::function<void(FieldDef &)> &change);
Change renameField(const QString &table, const QString &name, const QString &newName);
Change createTable(const TableDef &table);
Change dropTable(const QString &name);
Change createIndex(const QString &table, const IndexDef &index);
Change dropIndex(const QString &table, const QString &name);
Change createRelation(const QString &name, const QString &table, const QString &foreignTable,
                      const QStringList &fields);  // cascades both updates and deletions
Change dropRelation(const QString &name);

inline FieldDef textField(const QString &name, int size) {
    return {name, FieldType::Text, size};
}
inline FieldDef field(const QString &name, FieldType type, const QString &description = {}) {
    FieldDef field{name, type};
    field.description = description;
    return field;
}

}  // namespace schema
