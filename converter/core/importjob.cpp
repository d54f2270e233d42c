/*
 * Holds what the imports have in common: paths, log lines, the summary record and the forms in
 * which a failure is reported. An Error while the summary is stored ends here, with a log line at
 * most, whereas failures of an import itself are turned into an ImportResult or given their place
 * in the file.
 */
#include "importjob.h"

#include "platform/system/files.h"
#include "textlog.h"

namespace converter {

QString ImportJob::database() const {
    return joinPath(HFWDBPath, HFWDBName);
}

QString ImportJob::file() const {
    return joinPath(TxtFilePath, TxtFileName);
}

void ImportJob::log(const QString &text) const {
    WriteTextLog(textLogPath(HFWDBPath), text);
}

ImportResult nothingToImport(const ImportJob &job, ImportSummary::Type type) {
    job.log("OK, but... nothing to import, file does not exist!");
    try {
        Database db = Workspace().open(job.database());
        ImportSummary summary;
        summary.type = type;
        // With nothing counted, this logs no summary text but still inserts a row of zeros.
        WriteSummaryRecord(job, db, summary);
    } catch (const Error &) {
    }
    // errNumber stays 0, so a missing file is no failure to the caller, even if the database
    // couldn't be opened.
    return {};
}

void WriteSummaryRecord(const ImportJob &job, Database &db, const ImportSummary &summary) {
    if (summary.records() > 0) job.log(summary.text());
    try {
        summary.write(db);
    } catch (const Error &error) {
        job.log("Error: " + numberAndText(error) + " (in WriteSummaryRecord).");
    }
}

ImportResult failed(const Error &error) {
    return {error.number(), error.text(), 0};
}

Error atPlace(const Error &error, const ImportJob &job, const Place &place) {
    const QString site = place.siteId.isEmpty() ? QString() : text(Text::OfSite).arg(place.siteId);
    const QString where =
        text(Text::PlaceInFile)
            .arg(actualPath(job.file()), QString::number(place.lineNumber), site, place.line.left(1000));
    // The number is kept, so callers can still tell failures apart by it; only the text grows.
    return Error(error.number(), error.text() + '\n' + where + '\n' + text(Text::FileWaits));
}

QString numberAndText(const Error &error) {
    return QString::number(error.number()) + ", " + error.text();
}

}  // namespace converter
