#include "cannedreport.h"

#include "domain/systemsettings.h"
#include "platform/database/schema.h"
#include "platform/system/component.h"
#include "reports/criteria/cantallixinfo.h"
#include "reports/parameters/parameters.h"
#include "resolve.h"
#include "texts/runner/windows.h"

namespace runner {

namespace {
/// None where the report has no dialog.
std::unique_ptr<CanTallixInfo> promptFor(const Database &db, const QString &report) {
    if (!Schema(db).hasTable("CannedControl")) throw Error(UnfitDatabase, text(Text::NoCannedControl));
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

void SaveLastParams(Database &db, const QString &report, const QString &chosen) {
    try {
        db.execute("UPDATE CannedControl SET params = ? WHERE RptName = ?", chosen, report);
    } catch (const Error &error) {
        if (error.number() == ErrorNumber::Locked || error.number() == ErrorNumber::DatabaseInUse) throw;
        throw Error(UnfitDatabase, text(Text::CriteriaNotStored));
    }
}
}  // namespace

std::optional<Run> RunCannedReport(Run run, bool mayRemember) {
    if (!run.errorLog.isEmpty()) return run;
    Workspace workspace("MainWS");
    Database db = workspace.open(run.data.database());
    const auto prompt = promptFor(db, reportName(run.layout));
    if (!prompt) return run;

    const bool remembers = mayRemember && GetSystemSettings(db).UsePrevReportParams;
    if (!remembers) prompt->LastParams.clear();
    prompt->ForcePrint = run.print;
    if (const int number = prompt->PromptForParameters()) throw Error(number, prompt->errText);
    const QString chosen = prompt->GetSelectedParams();
    if (chosen.isEmpty()) return {};
    if (remembers) SaveLastParams(db, prompt->RptName, chosen);

    const ReportParameters parameters = ReportParameters::from(chosen);
    run.print = parameters.print;
    run.archive = parameters.archive;
    run.criteria = resolveCriteria(parameters.criteria);
    return run;
}

}  // namespace runner
