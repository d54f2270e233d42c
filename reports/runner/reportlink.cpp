#include "reportlink.h"

#include "domain/archive.h"
#include "makereport.h"
#include "platform/system/files.h"
#include "texts/runner/making.h"

#include <QFileInfo>

namespace runner {

namespace {
/// Files that are attached to a read-only database are read-only, too, and are never created.
void attach(Database &queries, const QString &path, const QString &name, const QStringList &tables) {
    queries.execute("ATTACH ? AS " + name, QFileInfo(actualPath(path)).absoluteFilePath());
    for (const QString &table : tables)
        queries.value(QString("SELECT 1 FROM %1.%2 LIMIT 0").arg(name, table));
}

/// A saved query sees only the tables of its own file; a temporary one sees those of all.
void bringInQueries(Database &queries) {
    QStringList views;
    for (const Row &row : queries.read("SELECT sql FROM main.sqlite_schema WHERE type = 'view'"))
        views << row[0].toString();
    for (QString &view : views) queries.execute(view.insert(qstrlen("CREATE"), " TEMP"));
}
}  // namespace

QString reportQueriesPath() {
    return programFolder() + "RptQueries.mdb";
}

Database linkReportQueries(const QString &database, bool archive) {
    const QString mainFailed = text(Text::MainLinkFailed) + database;
    QString failure = mainFailed;
    try {
        Database queries = Workspace().open(reportQueriesPath(), Workspace::ReadOnly);
        if (archive) {  // first, so that its tables hide those of the main database
            failure = text(Text::ArchiveLinkFailed);
            attach(queries, archivePath(database), "archive", archivedTables());
            failure = mainFailed;
        }
        attach(queries, database, "fleet", QStringList{"Account"} + archivedTables());
        bringInQueries(queries);
        return queries;
    } catch (const Error &) {
        throw Error(ERR_REPORT_LINK, failure);
    }
}

void checkReportLink(const QString &database, bool archive) {
    linkReportQueries(database, archive);
}

}  // namespace runner
