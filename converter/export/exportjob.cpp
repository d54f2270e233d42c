#include "exportjob.h"

#include "converter/core/messages.h"
#include "domain/targetfile.h"
#include "formats.h"
#include "platform/system/generations.h"

#include <algorithm>
#include <QFile>
#include <QLocale>

namespace converter {

namespace {
constexpr int TooManyRows = 3349;

/// The transactions that stand in the file, as runs of row ids that follow each other.
class WrittenRows {
public:
    void add(qint64 id) {
        constexpr qint64 longest = 10'000;  // rows in a run, so that the progress bar moves
        if (m_runs.empty() || id != m_runs.back().last + 1 || id - m_runs.back().first >= longest)
            m_runs.push_back({id, id});
        m_runs.back().last = id;
    }

    /// SQLite reuses the ids of the newest rows once they are deleted. So ids are dropped from the top until
    /// one still has the same key; no lower one can have been reused.
    void forgetReplaced(const Database &asRead, const Database &now) {
        const char *key = "SELECT SiteID || Date || TransNum FROM Transactions WHERE rowid = ?";
        std::ranges::sort(m_runs, {}, &Run::first);
        while (!m_runs.empty()) {
            Run &run = m_runs.back();
            if (now.value(key, run.last) == asRead.value(key, run.last)) return;
            if (--run.last < run.first) m_runs.pop_back();
        }
    }

    void flag(Database &db, Progress &progress) const {
        // "OR FAIL" spares SQLite a copy of each page, which would only serve to undo this one statement.
        const char *update =
            "UPDATE OR FAIL Transactions SET Exported2Fleet = TRUE WHERE rowid BETWEEN ? AND ?";
        for (const Run &run : m_runs)
            progress.advance(progress.value() + db.execute(update, run.first, run.last));
    }

private:
    struct Run {
        qint64 first, last;
    };
    std::vector<Run> m_runs;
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

/// A number that is too large for the type of file, with the transaction, so that it can be found.
Error ofTransaction(const Error &error, const ExportFormat &format, const Database &db, const QString &table,
                    qint64 id) {
    for (const Row &row : db.read("SELECT TransNum, SiteID, Date FROM " + table + " WHERE rowid = ?", id))
        return Error(error.number(),
                     QString("%1\nTransaction %2 of site %3, %4, can't be written to a file of the type %5. "
                             "Correct the transaction or choose another type.")
                         .arg(error.text(), row[0].toString(), row[1].toString(),
                              row[2].toDate().toString("MM/dd/yyyy"), format.name));
    return error;
}

/// Tells where the old file is now, if it was kept. No generation is ever removed: its rows are flagged,
/// and may stand nowhere else.
QString putInPlace(StagedFile &staged, const QString &target, bool keepsReplaced) {
    const bool keeps = keepsReplaced && QFile::exists(target);
    const Generations generations(target);
    if (keeps) generations.add(target);
    staged.commit();
    return keeps ? generations.path(1) : QString();
}
}  // namespace

bool ExportJob::hasRows() const {
    return !Workspace().open(database).valueWith("SELECT 1" + source(*this), selection.args).isNull();
}

ExportJob::Result ExportJob::run(Progress &progress) const {
    const QString target = targetPath(file);
    const ExportFormat &format = *findExportFormat(type);
    const Writer writer = makeWriter(format.type, tableOf(*this));
    const ExportWriter::Needs needs = writer->needs();
    const QString from = source(*this, needs.condition);
    const bool flags = markExported && !UseIncomplete;

    const Database asRead = Workspace("MainWS").open(database);
    // While this result is open, everything read through `asRead` comes from the same snapshot.
    auto snapshot = std::make_unique<Rows>(asRead, "SELECT count(*)" + from, selection.args);
    const qint64 count = snapshot->next() ? snapshot->row()[0].toLongLong() : 0;
    if (count == 0) return {};
    refuseTooMany(count, *writer, format);
    progress.start(flags ? 2 * count : count);

    StagedFile staged(target);
    WrittenRows written;
    const QString order = needs.order.isEmpty() ? "Id" : needs.order + ", Id";
    writer->begin(staged);
    for (const Row &row :
         Rows(asRead, "SELECT " + needs.columns + ", Id" + from + " ORDER BY " + order, selection.args)) {
        if (progress.cancelRequested()) throw failure(Text::Cancelled);
        const qint64 id = qint64(row.number(row.size() - 1));
        try {
            writer->write(row, staged);
        } catch (const Error &error) {
            if (error.number() != ErrorNumber::Overflow) throw;
            throw ofTransaction(error, format, asRead, tableOf(*this), id);
        }
        if (flags) written.add(id);
        progress.advance(progress.value() + 1);
    }
    writer->end(staged);
    staged.flush();
    if (!flags) return {count, putInPlace(staged, target, keepsReplaced)};

    // Rows that stand in a file without being flagged would reach the accounts twice. So the file takes its
    // place when only the commit is left to do, and goes again should that fail.
    Database now = Workspace().open(database);
    Transaction flagging(now);
    written.forgetReplaced(asRead, now);
    snapshot.reset();
    written.flag(now, progress);
    const QString keptAs = putInPlace(staged, target, keepsReplaced);
    try {
        flagging.commit();
    } catch (const Error &) {
        QFile::remove(target);
        if (!keptAs.isEmpty()) QFile::rename(keptAs, target);
        throw;
    }
    return {count, keptAs};
}

}  // namespace converter
