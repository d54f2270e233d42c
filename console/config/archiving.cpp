/*
 * Moves old rows of the archived tables into the archive in short turns, and can take up a run
 * that broke off. Each move first writes into the archive which table it works on and where its
 * copies begin, then copies the slice and deletes it from the main database. At the start of the
 * next run takeBackCopies uses that mark to undo a slice that stands in both files. The mark is
 * cleared when the run ends, also when it was cancelled.
 */
#include "archiving.h"

#include "platform/database/bulk.h"
#include "platform/database/maintenance.h"
#include "platform/database/schema.h"
#include "platform/database/turns.h"
#include "platform/system/files.h"
#include "slices.h"
#include "texts/console/config.h"

#include <QFile>

namespace console {

namespace {
/// What the progress says, in the order of `ArchivedTables`.
constexpr TextEntry Copying[] = {Text::ArchivingTransactions, Text::ArchivingDeliveries,
                                 Text::ArchivingInventory};
constexpr TextEntry Removing[] = {Text::RemovingTransactions, Text::RemovingDeliveries,
                                  Text::RemovingInventory};

/// A property of the archive while a run is unfinished: the table of the last slice, and the rowid after
/// which its copies stand.
constexpr char LastSlice[] = "LastSlice";

// The property "Transactions 812" gives the two parts "Transactions" and "812". Without a property
// the list is empty, and its parts match no table.
QStringList lastSlice(const Database &archive) {
    const auto slice = Schema(archive).findProperty(LastSlice);
    return slice ? slice->toString().split(' ') : QStringList();
}

/// An older archive may lack fields, or a whole table.
void addWhatIsMissing(const TableDef &table, Schema archive) {
    if (!archive.hasTable(table.name)) return archive.createTable(table);
    QStringList present;
    for (const FieldDef &field : archive.table(table.name).fields) present << field.name;
    // Fields are compared by name alone and regardless of case, as SQLite does; one that exists
    // keeps its type and size.
    for (const FieldDef &field : table.fields)
        if (!present.contains(field.name, Qt::CaseInsensitive))
            archive.addField(table.name, {field.name, field.type, field.size});
}

Database openOrMakeArchive(Workspace &workspace, const Database &main) {
    const QString path = archivePath(main.path());
    if (fileExists(path)) checkDatabase(path);  // what moves into a damaged one may be lost
    // Without an archive to open, a new one is made from the template.
    if (const auto archive = openArchive(workspace, main)) return *archive;
    compactDatabase(programFolder() + "archTmpl.dat", path);
    QFile::setPermissions(path, QFile::permissions(main.path()));  // it gets the same records
    return workspace.open(path);
}

class ArchiveRun {
public:
    ArchiveRun(const QString &mainPath, Progress &progress)
        : m_main(m_workspace.open(mainPath)),
          m_archive(openOrMakeArchive(m_workspace, m_main)),
          m_progress(progress) {}

    ArchiveResult run(QDate through) {
        try {
            moveAll(through);
        } catch (const Error &error) {
            // If nothing has moved yet, the error passes unchanged. Otherwise the message also
            // says how many rows are in the archive already.
            if (m_result.moved == 0) throw;
            const QString why = error.text().remove(" Nothing was saved.");  // true only of the last slice
            throw Error(error.number(), text(Text::ArchiveStopped).arg(m_result.moved).arg(why));
        }
        return m_result;
    }

private:
    void moveAll(QDate through) {
        std::vector<Slices> slices;
        qint64 all = 0;
        for (const ArchivedTable &table : ArchivedTables) {
            // The archive's tables are completed before any copying, which needs every field of
            // the main table.
            addWhatIsMissing(Schema(m_main).table(table.name), Schema(m_archive));
            all += slices.emplace_back(m_main, table.name, table.dateField, QDate(), through).count();
        }
        m_progress.start(all);
        Turns turns(m_workspace);  // in each turn the archive commits first
        // Leftovers go before the first new slice, because move overwrites the mark that tells
        // where they stand.
        for (const ArchivedTable &table : ArchivedTables) takeBackCopies(table);
        turns.next();
        for (size_t table = 0; table < slices.size(); ++table) {
            for (qint64 slice = 0; slice < slices[table].count(); ++slice) {
                m_result.cancelled = m_progress.cancelRequested();
                // This leaves the inner loop only. The next table asks again before its first
                // slice and stops there too while the request stands.
                if (m_result.cancelled) break;
                const qint64 moved = move(table, slices[table].condition(), slices[table].values(slice));
                turns.next();
                // Added after the turn has ended, so that the message about a stopped run counts
                // committed rows only.
                m_result.moved += moved;
                m_progress.advance(m_progress.value() + 1);
            }
        }
        // Only a complete run has archived everything through the chosen day. A cancelled one
        // keeps the dates that move noted on the way.
        if (!m_result.cancelled) noteArchived(through);
        Schema(m_archive).setProperty(LastSlice, {});
        turns.finish();
    }

    /// A run that stopped between its two commits has left a slice in both files. The main database may have
    /// changed those rows since, as an export does, and then the stale copies would keep them from moving.
    void takeBackCopies(const ArchivedTable &table) {
        const QStringList slice = lastSlice(m_archive);
        if (slice.value(0) != table.name) return;
        const QString copies = QString("SELECT SiteID, %2, %3, rowid FROM %1 WHERE rowid > ?")
                                   .arg(table.name, table.dateField, table.keyField);
        QVariantList doubled;
        // With the mark "Transactions 812" the copies from rowid 813 on are examined. One whose
        // row still stands in the main database is deleted here, and the row moves again as it is
        // now. One without such a row is the sole copy left and stays.
        for (const Row &row : m_archive.read(copies, slice.value(1).toLongLong()))
            if (hasNamesake(m_main, table, row)) doubled << row[3].toLongLong();
        m_archive.execute(
            QString("DELETE FROM %1 WHERE rowid IN (SELECT value FROM json_each(?))").arg(table.name),
            listValue(doubled));
    }

    qint64 move(size_t index, const QString &condition, std::vector<Value> values) {
        const ArchivedTable &table = ArchivedTables[index];
        // Read before copying: the new copies get higher rowids, which is how takeBackCopies tells
        // them from older rows. The mark is set in the same turn as the copies, so they reach the
        // archive together.
        const qint64 lastRow =
            m_archive.value(QString("SELECT max(rowid) FROM %1").arg(table.name)).toLongLong();
        Schema(m_archive).setProperty(LastSlice, QString("%1 %2").arg(table.name).arg(lastRow));
        // The unary plus keeps SQLite from using an index on the date for max, which leaves it
        // free to find the slice by its condition.
        const QString newest =
            QString("SELECT max(+%1) FROM %2 WHERE %3").arg(table.dateField, table.name, condition);
        noteArchived(m_main.valueWith(newest, values).toDate());

        m_progress.setFromTo(text(Copying[index]));
        const std::vector<qint64> refused = copyRows(m_main, m_archive, table.name, condition, values);
        m_result.stayed += qint64(refused.size());

        m_progress.setFromTo(text(Removing[index]));
        // Rows that the archive refused are excluded from the deletion; their list fills the last
        // placeholder, after the values of the condition.
        values.push_back(listValue({refused.begin(), refused.end()}));
        return m_main.executeWith(
            QString("DELETE FROM %1 WHERE %2 AND rowid NOT IN (SELECT value FROM json_each(?))")
                .arg(table.name, condition),
            values);
    }

    // The date only moves forward: archiving through March after a run through June leaves June.
    // An invalid day, as from a slice without rows, sorts before valid ones and changes nothing.
    void noteArchived(QDate day) {
        if (day > lastArchiveDate(m_main)) setLastArchiveDate(m_main, day);
    }

    // The order of these members matters: both databases are opened from the workspace, and the
    // archive is found by way of m_main.
    Workspace m_workspace{"TransArchive"};
    Database m_main, m_archive;
    Progress &m_progress;
    ArchiveResult m_result;
};
}  // namespace

ArchiveResult ExecuteArchive(const QString &mainPath, QDate through, Progress &progress) {
    return ArchiveRun(mainPath, progress).run(through);
}

}  // namespace console
