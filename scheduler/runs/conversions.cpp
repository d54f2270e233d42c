/*
 * Hands an event's file work to a converter, one fresh converter for each job. A job goes through
 * convert(), which points the converter at the event's database, calls the job's method and turns
 * a non-zero return or an Error into a log entry and a failed run. What differs between jobs is
 * set on the converter inside their lambdas, so it is applied after the common settings and
 * overrides them.
 */
#include "converter/transmute.h"
#include "domain/exchangefiles.h"
#include "platform/system/files.h"
#include "run.h"
#include "shared/logging.h"

#include <QScopeGuard>

namespace scheduler {

/// How the error log tells of a conversion that has failed.
struct Run::Conversion {
    const char *routine;
    const char *remark = "";
    const char *errorType = "R";
};

// The method's return value alone decides the answer. If it returns 0 while ErrorNumber is 5, the
// error is logged, the run doesn't fail and the answer is true.
bool Run::convert(const Conversion &conversion, const std::function<int(Transmute &)> &method) {
    m_listener.runConverts(true);
    // Runs on each way out, a throwing method included, so the listener isn't left believing that
    // a conversion is still going on.
    const QScopeGuard done([this] { m_listener.runConverts(false); });
    try {
        const auto converter = m_services.newConverter();
        converter->ShowFormRequested = false;
        converter->HFWDBPath = converter->TxtFilePath = m_event.HFWDBPath();
        converter->HFWDBName = m_event.HFWDBName();
        const bool hasFailed = method(*converter) != 0;
        if (hasFailed || converter->ErrorNumber)  // a failure to rename the imported file is only logged
            LogError(converter->ErrorNumber, converter->ErrorText + conversion.remark, conversion.errorType,
                     m_services.ErrLogPath);
        if (hasFailed) fail();
        return !hasFailed;
    } catch (const Error &error) {
        failWith(error, conversion.routine);
        return false;
    }
}

bool Run::ExecuteExportTr() {
    return convert({"ExecuteExportTr", " (Scheduled Export Tr.)"}, [this](Transmute &converter) {
        converter.ExportParameters = m_event.Parameters;
        converter.QuietMode = true;
        return converter.ExportTransactions();
    });
}

bool Run::CalculateMPG() {
    return convert({"CalculateMPG"}, &Transmute::CalculateMPG);
}

bool Run::GenerateCardUpdateFiles() {
    int result = 0;
    // convert() answers only whether the code was zero, so the code itself is kept in `result`.
    // With SitesPassedOver the error has been logged and the run failed, yet the answer is true
    // and the caller goes on with the files that exist.
    const auto build = [&](Transmute &converter) { return result = converter.BuildCardUpdateFiles(); };
    return convert({"GenerateCardUpdateFiles"}, build) || result == Transmute::SitesPassedOver;
}

void Run::ImportPolledTransactions() {
    // A capture file that isn't there is skipped without a log entry. The answer of convert() is
    // ignored: when the first import fails, the run is marked as failed and the second file is
    // still imported.
    for (const char *file : {ExchangeFile::R7300Capture, ExchangeFile::R410Capture}) {
        if (!fileExists(joinPath(m_event.HFWDBPath(), file))) continue;
        convert({"ExecuteConduit"}, [&](Transmute &converter) {
            converter.TxtFileName = file;
            converter.R410SystemVersion = true;
            return converter.ImportTransactions(m_job.settings.filesToKeep());
        });
    }
}

void Run::ImportGaugeData() {
    const QString file = ExchangeFile::GaugeReport;
    m_listener.runNotes("Import Gauge Data ...");
    // Unlike a failed import, a missing gauge file is only logged: this returns before convert(),
    // and the run keeps its result.
    if (!fileExists(joinPath(m_event.HFWDBPath(), file)))
        return LogError(0, file + " file not found (Scheduler Import Gauge Data)", "U",
                        m_services.ErrLogPath);
    convert({"ImportGaugeData", " (Scheduler PoolTankGauge/Import Gauge Data)", "U"},
            [&](Transmute &converter) {
                converter.TxtFileName = file;
                converter.R410SystemVersion = converter.QuietMode = converter.ShowFormRequested = true;
                return converter.ImportGauge(m_job.settings.filesToKeep());
            });
}

}  // namespace scheduler
