/*
 * Moves old rows of three tables from the main database into its archive, slice by slice.
 * ExecuteArchive makes the archive from a template if there is none, and ArchiveRun then brings
 * its tables up to date, counts the slices and moves each in a transaction of its own. Between
 * slices it can be cancelled and leaves time for other writers.
 */
#include "archive.h"

#include "platform/database/bulk.h"
#include "platform/database/maintenance.h"
#include "platform/database/schema.h"
#include "platform/system/files.h"
#include "slices.h"
#include "texts/console/config.h"

#include <QThread>

namespace console {

namespace {
constexpr int PauseForOthers = 12;  // milliseconds; who waits to write tries again within ten

struct ArchivedTable {
    const char *name;
    const char *dateField;
    TextEntry copying, removing;
};
constexpr ArchivedTable Tables[] = {
    {"Transactions", "Date", Text::ArchivingTransactions, Text::RemovingTransactions},
    {"SiteTankDeliveries", "DeliveryDate", Text::ArchivingDeliveries, Text::RemovingDeliveries},
    {"SiteTankInventory", "InventoryDate", Text::ArchivingInventory, Text::RemovingInventory},
};

/// An older archive may lack fields, or a whole table.
void addWhatIsMissing(const TableDef &table, Schema archive) {
    if (!archive.hasTable(table.name)) return archive.createTable(table);
    QStringList present;
    for (const FieldDef &field : archive.table(table.name).fields) present << field.name;
    // SQLite ignores case in field names, so adding one that differs only in case would fail.
    // Fields are compared by name alone; one that exists keeps its type and size.
    for (const FieldDef &field : table.fields)
        if (!present.contains(field.name, Qt::CaseInsensitive))
            archive.addField(table.name, {field.name, field.type, field.size});
}

class ArchiveRun {
public:
    ArchiveRun(const QString &mainPath, Progress &progress)
        : m_main(m_workspace.open(mainPath)),
          m_archive(m_workspace.open(archivePath(mainPath))),
          m_progress(progress) {}

    ArchiveResult run(QDate through) {
        std::vector<Slices> slices;
        // The slices of all tables are counted before the first move, so that the progress has its
        // total: 3, 2 and 0 slices make 5 steps.
        qint64 all = 0;
        for (const ArchivedTable &table : Tables) {
            addWhatIsMissing(Schema(m_main).table(table.name), Schema(m_archive));
            all += slices.emplace_back(m_main, table.name, table.dateField, QDate(), through).count();
        }
        m_progress.start(all);
        for (size_t table = 0; table < slices.size(); ++table) {
            for (qint64 slice = 0; slice < slices[table].count(); ++slice) {
                // Cancelling takes effect between slices, so none is left half moved. The archive
                // date isn't set then, as rows up to that day may remain.
                if (m_progress.cancelRequested()) return {m_result.moved, m_result.stayed, true};
                move(Tables[table], slices[table].condition(), slices[table].values(slice));
                m_progress.advance(m_progress.value() + 1);
                QThread::msleep(PauseForOthers);
            }
        }
        setLastArchiveDate(m_main, through);
        return m_result;
    }

private:
    void move(const ArchivedTable &table, const QString &condition, std::vector<Value> values) {
        Transaction moving(m_workspace);  // in which the archive commits first
        m_progress.setFromTo(text(table.copying));
        const std::vector<qint64> refused = copyRows(m_main, m_archive, table.name, condition, values);

        m_progress.setFromTo(text(table.removing));
        // The refused rows go in as one list, for the last placeholder, behind the values of the
        // condition. They are excluded from the deletion because the archive didn't take them.
        values.push_back(listValue({refused.begin(), refused.end()}));
        const qint64 moved = m_main.executeWith(
            QString("DELETE FROM %1 WHERE %2 AND rowid NOT IN (SELECT value FROM json_each(?))")
                .arg(table.name, condition),
            values);
        moving.commit();
        // Counted after the commit, so that a slice that failed isn't reported as moved.
        m_result.moved += moved;
        m_result.stayed += qint64(refused.size());
    }

    // Must stay the first member, as both databases are opened from it during construction.
    Workspace m_workspace{"TransArchive"};
    Database m_main, m_archive;
    Progress &m_progress;
    ArchiveResult m_result;
};
}  // namespace

ArchiveResult ExecuteArchive(const QString &mainPath, QDate through, Progress &progress) {
    if (!fileExists(archivePath(mainPath)))
        compactDatabase(programFolder() + "archTmpl.dat", archivePath(mainPath));
    return ArchiveRun(mainPath, progress).run(through);
}

}  // namespace console
