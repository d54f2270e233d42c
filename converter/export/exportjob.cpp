#include "exportjob.h"

#include "converter/core/messages.h"
#include "formats.h"
#include "platform/database/turns.h"
#include "platform/system/files.h"

#include <QFileInfo>
#include <QLocale>

namespace converter {

namespace {
constexpr int TooManyRows = 3349;

/// The rows that stand in the file. A row id alone could have gone to another transaction meanwhile.
class WrittenRows {
public:
    static constexpr char Key[] = "CAST(coalesce(SiteID || Date || TransNum, '') AS BLOB)";

    void add(qint64 id, QUtf8StringView key) {
        m_rows.push_back({id, key.size()});
        m_keys.append(key.data(), key.size());
    }

    void flag(const QString &database, Progress &progress) const {
        const QString update =
            QString("UPDATE Transactions SET Exported2Fleet = TRUE WHERE rowid = ? AND %1 = ?").arg(Key);
        Workspace workspace("MainWS");
        Database db = workspace.open(database);
        Turns turns(workspace);
        const char *key = m_keys.data();
        for (const auto &[id, keySize] : m_rows) {
            db.execute(update, id, QByteArray::fromRawData(key, keySize));
            key += keySize;
            progress.advance(progress.value() + 1);
            turns.giveWay();
        }
        turns.finish();
    }

private:
    std::vector<std::pair<qint64, qsizetype>> m_rows;
    QByteArray m_keys;
};

QString tableOf(const ExportJob &job) {
    return job.UseIncomplete ? "TransIncomplete" : "Transactions";
}

/// The table keeps its own name for the caller's condition, and is `T` for the writer.
QString source(const ExportJob &job, const QString &writable = {}) {
    const auto where = [](const QString &condition) {
        return condition.isEmpty() ? "" : " WHERE " + condition;
    };
    return " FROM (SELECT rowid AS Id, * FROM " + tableOf(job) + where(job.selection.condition) + ") AS T" +
           where(writable);
}

void refuseTooMany(qint64 rows, const ExportWriter &writer, const ExportFormat &format) {
    if (rows <= writer.mostRows()) return;
    throw Error(TooManyRows,
                QString("A file of the type %1 holds %L2 transactions at most, and there are %L3 to export. "
                        "Choose a shorter date range or another type.")
                    .arg(format.name)
                    .arg(writer.mostRows())
                    .arg(rows));
}
}  // namespace

bool ExportJob::hasRows() const {
    return !Workspace().open(database).valueWith("SELECT 1" + source(*this), selection.args).isNull();
}

qint64 ExportJob::run(Progress &progress) const {
    if (QFileInfo(actualPath(file)) == QFileInfo(actualPath(database)))
        throw Error(ErrorNumber::PermissionDenied, "An export can't take the place of the database: " + file);
    const ExportFormat &format = exportFormats()[type - 1];
    const Writer writer = format.makeWriter(tableOf(*this));
    const ExportWriter::Needs needs = writer->needs();
    const QString from = source(*this, needs.condition);
    const bool flags = markExported && !UseIncomplete;

    const Database db = Workspace("MainWS").open(database);
    Rows rows(db,
              "SELECT " + needs.columns + ", Id, " + WrittenRows::Key + from + " ORDER BY " +
                  (needs.order.isEmpty() ? "Id" : needs.order + ", Id"),
              selection.args);
    if (!rows.next()) return 0;
    const qint64 count =
        db.valueWith("SELECT count(*)" + from, selection.args).toLongLong();  // of the same moment
    refuseTooMany(count, *writer, format);
    progress.start(flags ? 2 * count : count);

    StagedFile staged(file);
    WrittenRows written;
    const int id = rows.row().size() - 2;
    writer->begin(staged);
    do {
        if (progress.cancelRequested()) throw failure(Text::Cancelled);
        writer->write(rows.row(), staged);
        if (flags) written.add(qint64(rows.row().number(id)), rows.row().text(id + 1));
        progress.advance(progress.value() + 1);
    } while (rows.next());
    writer->end(staged);
    staged.commit();
    if (flags) written.flag(database, progress);
    return count;
}

}  // namespace converter
