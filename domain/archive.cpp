/*
 * Links the main database with its archive: where the archive file lies, up to which day records
 * were archived, and whether older ones remain in the main database. The day is kept as a property
 * of the main database, and an invalid date means that none is recorded. awaitsArchiving() and
 * openArchive() both decide by it.
 */
#include "archive.h"

#include "platform/database/schema.h"
#include "platform/system/files.h"
#include "texts/domain/folder.h"

#include <QFileInfo>

#include <algorithm>

constexpr char LastArchiveDate[] = "LastArchiveDate";

QStringList archivedTables() {
    QStringList names;
    for (const ArchivedTable &table : ArchivedTables) names << table.name;
    return names;
}

// The row must begin with the site, the date and the key, in this order.
bool hasNamesake(const Database &db, const ArchivedTable &table, const Row &row) {
    const QString find = QString("SELECT 1 FROM %1 WHERE SiteID = ? AND %2 = ? AND %3 = ?");
    return !db.value(find.arg(table.name, table.dateField, table.keyField), row[0], row.text(1).toString(),
                     row[2])
                .isNull();
}

QString archivePath(const QString &mainDatabase) {
    // Behind a symbolic link the archive lies beside the real file: a link to /b/HFW.mdb gives
    // "/b/Arch Of HFW.mdb".
    const QFileInfo named(mainDatabase), file(named.isSymLink() ? named.canonicalFilePath() : mainDatabase);
    return actualPath(joinPath(file.path(), "Arch Of " + file.fileName()));
}

QDate lastArchiveDate(const Database &main) {
    const auto date = Schema(main).findProperty(LastArchiveDate);
    return date ? date->toDate() : QDate();
}

void setLastArchiveDate(const Database &main, QDate day) {
    Schema(main).setProperty(LastArchiveDate, day);
}

bool awaitsArchiving(const Database &main, QDate firstDay, QDate lastDay) {
    const QDate archived = lastArchiveDate(main);
    if (!archived.isValid()) return false;
    const Value from = firstDay.isValid() ? Value(firstDay) : Value("");
    // Days after the last archived one don't count: with an archive through March 31 and a last
    // day of April 30, the search ends on March 31 at 23:59.
    const Value through = Moment{lastDay.isValid() ? std::min(lastDay, archived) : archived, QTime(23, 59)};
    return std::ranges::any_of(ArchivedTables, [&](const ArchivedTable &table) {
        const QString find = QString("SELECT 1 FROM %1 WHERE %2 BETWEEN ? AND ? LIMIT 1");
        return !main.value(find.arg(table.name, table.dateField), from, through).isNull();
    });
}

Error archiveIsMissing(const Database &main) {
    const QString lastDay = lastArchiveDate(main).toString("MM/dd/yyyy");
    return Error(ErrorNumber::DatabaseNotFound,
                 text(domain::Text::ArchiveIsMissing).arg(lastDay, archivePath(main.path())));
}

std::optional<Database> openArchive(Workspace &workspace, const Database &main, Workspace::Access access) {
    const QString path = archivePath(main.path());
    if (fileExists(path)) return workspace.open(path, access);
    // No file and no recorded day means there is no archive yet, which is no error. With a
    // recorded day the file must have been lost, and that throws.
    if (!lastArchiveDate(main).isValid()) return {};
    throw archiveIsMissing(main);
}
