/*
 * Ties a backup to its database through a stored property made of the database's path, a line
 * break and a fresh UUID.
 */
#include "lineage.h"

#include "schema.h"

#include <QUuid>

namespace {
QString storedMark(const Database &db) {
    const auto mark = Schema(db).findProperty(LineageProperty);
    return mark ? mark->toString() : QString();
}

/// The mark begins with the place for which it was given.
bool isMarked(const Database &db) {
    // The line break ends the path, so /data/a doesn't match a mark that was given for /data/ab.
    return storedMark(db).startsWith(db.path() + '\n');
}
}  // namespace

void markLineage(const QString &database) {
    const Database db = Workspace().open(database);
    if (!isMarked(db))
        Schema(db).setProperty(LineageProperty, db.path() + '\n' + QUuid::createUuid().toString());
}

bool descendsFrom(const QString &database, const QString &backup) {
    try {
        Workspace workspace;
        const Database db = workspace.open(database, Workspace::ReadOnly);
        // Compares the whole mark, so a new UUID breaks the tie even at the same path.
        return isMarked(db) &&
               storedMark(workspace.open(backup, Workspace::ReadOnly)) == LineageOfBackup + storedMark(db);
    } catch (const Error &) {
        return false;
    }
}
