#include "archive.h"

#include "platform/database/schema.h"
#include "platform/system/files.h"
#include "texts/domain/folder.h"

#include <QFileInfo>

constexpr char LastArchiveDate[] = "LastArchiveDate";

QString archivePath(const QString &mainDatabase) {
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
    const Value through = Moment{lastDay.isValid() ? std::min(lastDay, archived) : archived, QTime(23, 59)};
    return !main.value(
                    "SELECT 1 FROM Transactions WHERE Date BETWEEN ?1 AND ?2"
                    " UNION ALL SELECT 1 FROM SiteTankDeliveries WHERE DeliveryDate BETWEEN ?1 AND ?2"
                    " UNION ALL SELECT 1 FROM SiteTankInventory WHERE InventoryDate BETWEEN ?1 AND ?2",
                    from, through)
                .isNull();
}

std::optional<Database> openArchive(Workspace &workspace, const Database &main, Workspace::Access access) {
    const QString path = archivePath(main.path());
    if (fileExists(path)) return workspace.open(path, access);
    const QDate archived = lastArchiveDate(main);
    if (!archived.isValid()) return {};
    throw Error(ErrorNumber::DatabaseNotFound,
                text(domain::Text::ArchiveIsMissing).arg(archived.toString("MM/dd/yyyy"), path));
}
