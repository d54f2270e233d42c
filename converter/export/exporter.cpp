/*
 * Runs the export and the fuel economy calculation as the caller's settings ask. An export in
 * QuietMode takes its choices from the stored parameters and reports to the text log; otherwise a
 * form, or WhereSQL in its place, and the choice of a file come first. Both ways meet in `write`,
 * which builds the job, hands it to the caller's `run` and deals with the outcome. With
 * ReturnParamsOnly an attended export only puts the choices back into the settings. The
 * calculation shows its form only on request, and can clear old values before it starts.
 */
#include "exporter.h"

#include "converter/core/messages.h"
#include "converter/core/textlog.h"
#include "domain/archive.h"
#include "exportjob.h"
#include "frmexport.h"
#include "frmmpgcalc.h"
#include "platform/system/files.h"
#include "texts/converter/export.h"

#include <QApplication>
#include <QFileInfo>

namespace converter {

namespace {
QString databaseOf(const Transmute &settings) {
    return joinPath(settings.HFWDBPath, settings.HFWDBName);
}

void log(const Transmute &settings, const QString &line) {
    WriteTextLog(textLogPath(settings.HFWDBPath), line);
}

class Exporter {
public:
    Exporter(Transmute &settings, const RunWork &run) : m_settings(settings), m_run(run) {}

    ImportResult ExportUsingParameters() const;
    ImportResult exportAsAsked();

private:
    ExportJob jobFor(const ExportParameters &parameters) const;
    bool DisplaySaveAs(ExportParameters &parameters, QWidget *parent);
    ImportResult write(const ExportParameters &parameters) const;
    void tellThatNothingMatches(QWidget *parent) const;
    void tellOfArchivedDays(QDate firstDay, QWidget *parent) const;

    Transmute &m_settings;
    const RunWork &m_run;
};

ExportJob Exporter::jobFor(const ExportParameters &parameters) const {
    // WhereSQL counts only in an attended run. It then replaces the selection of the parameters,
    // and the rows it picks are not flagged as exported, even if markExported is set.
    const bool isGiven = !m_settings.QuietMode && !m_settings.WhereSQL.isEmpty();
    return {.database = databaseOf(m_settings),
            .UseIncomplete = m_settings.UseIncomplete,
            .selection = isGiven ? ExportSelection{m_settings.WhereSQL} : parameters.selection(),
            .type = parameters.type,
            .file = parameters.file,
            .markExported = parameters.markExported && !isGiven,
            .keepsReplaced = parameters.markExported && m_settings.QuietMode};
}

void Exporter::tellThatNothingMatches(QWidget *parent) const {
    if (m_settings.QuietMode)
        log(m_settings,
            "Scheduled Export: Selected criteria does not produce any data for export! No file will be "
            "created.");
    else
        showMessage(parent, text(Text::NothingMatches));
}

void Exporter::tellOfArchivedDays(QDate firstDay, QWidget *parent) const {
    const QDate lastDay = lastArchiveDate(Workspace().open(databaseOf(m_settings), Workspace::ReadOnly));
    // An invalid first day, which stands for all dates, is before every valid one, so then an
    // archive of any age is mentioned. A choice from March 1 brings no message about an archive
    // that ends on January 31.
    if (lastDay.isValid() && firstDay <= lastDay)
        showMessage(parent, text(Text::DaysAreArchived).arg(lastDay.toString("MM/dd/yyyy")));
}

ImportResult Exporter::write(const ExportParameters &parameters) const {
    // The work fills this by reference, so `m_run` must have finished it on return. The job is
    // built before `m_run` is called, and the work itself doesn't go back to the settings.
    ExportJob::Result done;
    const ImportResult result =
        m_run(Text::Exporting, !m_settings.QuietMode, [&, job = jobFor(parameters)](Progress &progress) {
            progress.setFromTo(text(Text::From) + QFileInfo(job.database).fileName() + text(Text::To) +
                               QFileInfo(job.file).fileName());
            done = job.run(progress);
            return ImportResult();
        });
    // The error is tested first, because a failed job also leaves `done.rows` at 0.
    if (result.errNumber)
        log(m_settings, QString("%1: %2").arg(result.errNumber).arg(result.errText));
    else if (done.rows == 0)
        tellThatNothingMatches(nullptr);
    else if (!done.keptAs.isEmpty())
        log(m_settings, text(Text::ReplacedFileKept).arg(done.keptAs));
    return result;
}

ImportResult Exporter::ExportUsingParameters() const {
    ExportParameters parameters;
    const QString unreadable = parameters.read(m_settings.ExportParameters);
    if (unreadable.isEmpty()) return write(parameters);

    // Too few fields and an unreadable field get different texts. With enough fields, a first one
    // of "yes" ends in "Type mismatch in Export All".
    const bool isShort = ExportParameters::fieldsOf(m_settings.ExportParameters).isEmpty();
    const QString why =
        isShort ? "Scheduled Export: Error when parsing parameters. File Name or File Type does not exists"
                : "Error when parsing ExportParameters - 13: Type mismatch in " + unreadable;
    log(m_settings, why);
    return failed(Error(ErrorNumber::TypeMismatch, why));
}

bool Exporter::DisplaySaveAs(ExportParameters &parameters, QWidget *parent) {
    const auto hasRows = [&] {
        const BusyPointer busy;
        return jobFor(parameters).hasRows();
    };
    // All dates, with flagged rows skipped and the rest marked, asks for whatever is still
    // unexported; archived days get no mention then.
    const bool wantsOnlyNew = parameters.all && parameters.markExported && parameters.skipFlagged;
    if (!m_settings.ReturnParamsOnly && m_settings.WhereSQL.isEmpty() && !wantsOnlyNew)
        tellOfArchivedDays(parameters.all ? QDate() : parameters.begin.date, parent);
    if (!m_settings.ReturnParamsOnly && !hasRows()) {
        tellThatNothingMatches(parent);
        return false;
    }
    return chooseExportFile(parameters, m_settings.HFWDBPath, !m_settings.ReturnParamsOnly, parent);
}

ImportResult Exporter::exportAsAsked() {
    ExportParameters parameters = ExportParameters::thisMonth();
    // A field that can't be read keeps its value from `thisMonth`, and the export goes on all the
    // same.
    parameters.read(m_settings.ExportParameters);
    // This stands if the form is closed without a choice.
    ImportResult result = failed(failure(Text::Cancelled));
    const auto saveAs = [&](ExportParameters &chosen, QWidget *parent) {
        // Qt doesn't support exceptions that pass through its event loop, so an error is kept in
        // `result`. The answer is true then, as after a choice, and only `result` tells the two
        // apart.
        try {
            if (!DisplaySaveAs(chosen, parent)) return false;
            parameters = chosen;
            result = {};
        } catch (const Error &error) {
            result = failed(error);
        }
        return true;
    };
    if (m_settings.WhereSQL.isEmpty())
        frmExport(parameters, m_settings.R410SystemVersion, saveAs, QApplication::activeWindow()).exec();
    else
        saveAs(parameters, QApplication::activeWindow());

    if (result.errNumber) return result;
    if (!m_settings.ReturnParamsOnly) return write(parameters);
    m_settings.ExportParameters = parameters.toString();
    return {};
}
}  // namespace

ImportResult ExportTransactions(Transmute &settings, const RunWork &run) {
    Exporter exporter(settings, run);
    return settings.QuietMode ? exporter.ExportUsingParameters() : exporter.exportAsAsked();
}

ImportResult CalculateMPG(const Transmute &settings, const RunWork &run) {
    const QString database = databaseOf(settings);
    const bool attended = settings.ShowFormRequested;
    if (!fileExists(database))
        return failed(Error(ErrorNumber::FileNotFound, text(Text::FileNotFound) + database));

    bool again = false;
    std::optional<Period> period;
    if (attended) {
        frmMPGCalc options(QApplication::activeWindow());
        // Backing out here is no error, unlike a cancelled export.
        if (options.exec() != QDialog::Accepted) return {};
        again = options.recalculates();
        period = options.period();
    }

    log(settings,
        QString("Started MPG calculation routine %1for ").arg(attended ? "" : "with hidden GUI ") + database);
    // Picks the wording of a failure: until the old values are cleared it is an error in the
    // routine, afterwards a failed calculation. With nothing to clear it is true from the start.
    bool isReset = !again;
    const ImportResult result = run(Text::MpgCalculation, attended, [&](Progress &progress) {
        progress.setFromTo(text(again ? Text::RecalculatingIn : Text::CalculatingIn) + database);
        if (again) ClearMPGFields(database, period);
        isReset = true;
        CalculateMPGFields(database, period, progress);
        return ImportResult();
    });
    const QString failure =
        isReset ? "MPG calculation failed: %1, %2" : "Error in MPG calculation routine: %1; %2";
    log(settings,
        result.errNumber ? failure.arg(result.errNumber).arg(result.errText) : "MPG calculation succesful.");
    return result;
}

}  // namespace converter
