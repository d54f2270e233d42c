#include "archive.h"

#include "platform/database/schema.h"
#include "platform/system/files.h"

#include <QFileInfo>

QString archivePathOf(const QString &mainDatabase) {
    const QFileInfo file(mainDatabase);
    return actualPath(joinPath(file.path(), "Arch Of " + file.fileName()));
}

QDate lastArchiveDate(const Database &main) {
    try {
        return Schema(main).property("LastArchiveDate").toDate();
    } catch (const Error &error) {
        if (error.number() != ErrorNumber::PropertyNotFound) throw;
        return {};
    }
}
