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

/// The rows that stand in the file, by their row ids. When the newest rows of a table are deleted, their ids
/// go to the next ones that arrive; below the highest id that still has its key, none can be a stranger's.
class WrittenRows {
public:
    static constexpr char Key[] = "coalesce(SiteID || Date || TransNum, '')";

    void add(qint64 id, QUtf8StringView key) { m_rows.push_back({id, qHashBits(key.data(), key.size())}); }

    void flag(const QString &database, Progress &progress) {
        std::ranges::sort(m_rows);
        Workspace workspace("MainWS");
        Database db = workspace.open(database);
        Turns turns(workspace);
        while (!m_rows.empty()) {
            const size_t before = m_rows.size();
            if (lastIsStillThere(db))
                flagLastOnes(db);
            else
                m_rows.pop_back();
            progress.advance(progress.value() + qint64(before - m_rows.size()));
            turns.giveWay();
        }
        turns.finish();
    }

private:
    bool lastIsStillThere(const Database &db) const {
        const auto [id, hash] = m_rows.back();
        const QByteArray key =
            db.value(QString("SELECT %1 FROM Transactions WHERE rowid = ?").arg(Key), id).toString().toUtf8();
        return qHashBits(key.data(), key.size()) == hash;
    }

    void flagLastOnes(Database &db) {
        constexpr size_t atOnce = 10'000;
        const size_t rest = m_rows.size() - std::min(m_rows.size(), atOnce);
        while (m_rows.size() > rest) {
            const qint64 last = m_rows.back().first;
            qint64 first = last + 1;
            for (; m_rows.size() > rest && m_rows.back().first == first - 1; m_rows.pop_back()) --first;
            db.execute("UPDATE Transactions SET Exported2Fleet = TRUE WHERE rowid BETWEEN ? AND ?", first,
                       last);
        }
    }

    std::vector<std::pair<qint64, size_t>> m_rows;  // with the hash of the key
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
