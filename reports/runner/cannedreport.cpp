/*
 * Lets the operator choose a canned report's criteria and puts them into its run.
 * RunCannedReport() looks the report up in CannedControl, opens the dialog with the choice
 * remembered there, stores the new one and then resolves it. A report without a dialog passes
 * through unchanged. Failures of the settings or of storing become UnfitDatabase, but a busy
 * database keeps its own error number.
 */
#include "cannedreport.h"

#include "platform/database/schema.h"
#include "platform/system/component.h"
#include "reports/criteria/cantallixinfo.h"
#include "reports/parameters/parameters.h"
#include "resolve.h"
#include "texts/runner/windows.h"

namespace runner {

namespace {
bool isBusy(const Error &error) {
    return error.number() == ErrorNumber::Locked || error.number() == ErrorNumber::DatabaseInUse;
}

/// None where the report has no dialog.
std::unique_ptr<CanTallixInfo> promptFor(const Database &db, const QString &report) {
    if (!Schema(db).hasTable("CannedControl")) throw Error(UnfitDatabase, text(Text::NoCannedControl));
    // Of several rows for one report the lowest key counts. SaveLastParams() writes to all of
    // them, so the choice is found again in whichever is read.
    Rows rows = db.read("SELECT * FROM CannedControl WHERE RptName = ? ORDER BY key LIMIT 1", report);
    if (!rows.next() || rows["GuiLink"].isEmpty() || rows["GuiLink"] == "00") return nullptr;

    auto prompt = createComponent<CanTallixInfo>();
    prompt->dbPath = db.path();
    prompt->RptName = report;
    prompt->GuiLink = rows["GuiLink"].toString();
    prompt->MenuItem = rows["MenuItem"].toString();
    prompt->CardFilter = rows["CardFilter"].toString();
    prompt->LastParams = rows["params"].toString();
    return prompt;
}

bool UsePreviousParams(const Database &db) {
    try {
        Rows settings = db.read("SELECT UsePrevReportParams FROM SystemSettings");
        if (!settings.next()) throw Error(ErrorNumber::NoCurrentRecord, "No current record");
        return settings["UsePrevReportParams"].toBool();
    } catch (const Error &error) {
        // A lock may pass, so it isn't reported as a database that is unfit.
        if (isBusy(error)) throw;
        const bool isEmpty = error.number() == ErrorNumber::NoCurrentRecord;
        throw Error(UnfitDatabase,
                    text(Text::ErrorWithNumber).arg(error.number()).arg(error.text()) +
                        (isEmpty ? text(Text::NoSystemSettings) : "\n\n" + text(Text::Exiting)));
    }
}

void SaveLastParams(Database &db, const QString &report, const QString &chosen) {
    try {
        db.execute("UPDATE CannedControl SET params = ? WHERE RptName = ?", chosen, report);
    } catch (const Error &error) {
        if (isBusy(error)) throw;
        throw Error(UnfitDatabase, text(Text::CriteriaNotStored));
    }
}
}  // namespace

std::optional<Run> RunCannedReport(Run run, bool mayRemember) {
    // The report of an error log takes no criteria, so the main database isn't even opened for it.
    if (!run.errorLog.isEmpty()) return run;
    Workspace workspace("MainWS");
    Database db = workspace.open(run.data.database());
    const auto prompt = promptFor(db, reportName(run.layout));
    if (!prompt) return run;

    const bool remembers = mayRemember && UsePreviousParams(db);
    // The dialog then starts without an earlier choice.
    if (!remembers) prompt->LastParams.clear();
    prompt->ForcePrint = run.print;
    // Anything but 0 is the number of an error, whose text the dialog holds.
    if (const int number = prompt->PromptForParameters()) throw Error(number, prompt->errText);
    const QString chosen = prompt->GetSelectedParams();
    // Cancelled: this comes before storing, so the earlier choice stays.
    if (chosen.isEmpty()) return {};
    if (remembers)
        SaveLastParams(db, prompt->RptName, parametersToRemember(chosen, prompt->LastParams, run.print));

    // What was stored above is the unresolved text, so "previous month" moves on with the
    // calendar; only the run gets fixed dates. `run.print` meant forced printing until here and
    // now takes the operator's choice, so it mustn't be overwritten before it is used above.
    const ReportParameters parameters = ReportParameters::from(chosen);
    run.print = parameters.print;
    run.archive = parameters.archive;
    run.criteria = resolveCriteria(parameters.criteria);
    return run;
}

}  // namespace runner
