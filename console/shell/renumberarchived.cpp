/*
 * Applies one UPDATE to those of the given tables that the archive has, and does nothing where
 * openArchive() yields no archive.
 */
#include "renumberarchived.h"

#include "domain/archive.h"
#include "platform/database/schema.h"
#include "texts/console/databases.h"

namespace console {

void renumberArchived(Workspace &workspace, const Database &main, const QStringList &tables,
                      const QString &change, const std::vector<Value> &values) {
    std::optional<Database> archive = openArchive(workspace, main);
    if (!archive) return;
    try {
        for (const QString &table : tables)
            if (Schema(*archive).hasTable(table))
                archive->executeWith("UPDATE " + table + ' ' + change, values);
    } catch (const Error &error) {
        // Only a duplicate number gets its own wording, with the error number kept. Other errors
        // pass on unchanged.
        if (error.number() != ErrorNumber::DuplicateKey) throw;
        throw Error(error.number(), text(Text::NumberIsInArchive));
    }
}

}  // namespace console
