#include "archive.h"

#include "platform/database/schema.h"
#include "platform/system/files.h"

#include <QFileInfo>

constexpr char LastArchiveDate[] = "LastArchiveDate";

QString archivePath(const QString &mainDatabase) {
    const QFileInfo file(mainDatabase);
    return actualPath(joinPath(file.path(), "Arch Of " + file.fileName()));
}

QDate lastArchiveDate(const Database &main) {
    try {
        return Schema(main).property(LastArchiveDate).toDate();
    } catch (const Error &error) {
        if (error.number() != ErrorNumber::PropertyNotFound) throw;
        return {};
    }
}

void setLastArchiveDate(const Database &main, QDate day) {
    Schema(main).setProperty(LastArchiveDate, day);
}
