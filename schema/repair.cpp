#include "repair.h"

#include "migration.h"

#include "platform/system/files.h"

#include <QTemporaryDir>

namespace schema {

namespace {
/// Its rows are those that the programs can't work without and that nobody can enter again: the settings, the
/// site of other fuelings, and the lists of codes.
Database makeNew(Workspace &workspace, const QString &folder, int version) {
    const QString path = joinPath(folder, QString::number(version));
    compactDatabase(moduleFolder(reinterpret_cast<const void *>(&repairMainDatabase)) + "hfwtmplt.dat", path);
    Database db = workspace.open(path);
    Migration(workspace, db).run(4, version);
    return db;
}

/// Whether the tables that are left can be of this version.
bool agree(const Schema &remains, const Schema &version) {
    const auto keyOf = [](const TableDef &table) {
        for (const IndexDef &index : table.indexes)
            if (index.primary) return index.fields;
        return QStringList();
    };
    for (const QString &name : remains.tables()) {
        if (!version.hasTable(name)) continue;
        const TableDef table = remains.table(name), model = version.table(name);
        const QStringList key = keyOf(table);
        if (!hasFieldsOf(table, model) || (!key.isEmpty() && key != keyOf(model))) return false;
    }
    return true;
}
}  // namespace

Repair repairMainDatabase(const QString &path) {
    const QTemporaryDir folder;
    Workspace workspace;
    return repairDatabase(path, [&](const Database &remains) {
        if (const auto version = Migration::storedVersion(remains))
            return makeNew(workspace, folder.path(), *version);
        for (int version = Migration::CurrentVersion; version > 0; --version)
            if (const Database db = makeNew(workspace, folder.path(), version);
                agree(Schema(remains), Schema(db)))
                return db;
        return makeNew(workspace, folder.path(), 0);
    });
}

}  // namespace schema
