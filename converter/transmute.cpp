/*
 * Carries out the converter's public methods on behalf of a caller that sets fields and reads back
 * an error number and text. The fields are copied into an ImportJob, the work runs inside a
 * Conversion, and tell() writes the outcome back into the object. Simple imports call run()
 * directly; the migration, the exports and the R410 import get it as a runner, so that they can do
 * other things before the work starts. importFile() additionally retires the file it has read.
 */
#include "transmute.h"

#include "cards/bankwizard.h"
#include "cards/cardupdate.h"
#include "cards/textimport.h"
#include "core/importjob.h"
#include "core/messages.h"
#include "core/processedfiles.h"
#include "core/textlog.h"
#include "export/exporter.h"
#include "forms/conversion.h"
#include "forms/summarydialog.h"
#include "migration/frmmigration.h"
#include "platform/forms/messages.h"
#include "platform/system/component.h"
#include "platform/system/filelock.h"
#include "platform/system/files.h"
#include "texts/converter/cards.h"

#include <QDateTime>
#include <QFileInfo>

namespace converter {

// Callers compare with the constant of the public header, while the conversions report the number
// of the text. The build stops if the two drift apart.
static_assert(Transmute::Cancelled == Text::Cancelled.number);

namespace {
class TransmuteComponent : public Transmute {
public:
    // Between conversions m_running is null and the answer is false, so the caller may close.
    bool Cancel() override { return m_running && m_running->Cancel(); }

    int ImportIncomplete() override;
    int ImportTransactions(int NumberOfFilesToKeep) override;
    int ImportGauge(int NumberOfFilesToKeep) override;
    void DisplaySummary() override;

    int ImportCardsAndAccounts() override;
    int ImportR410CardsAndAccounts() override;
    int BuildCardUpdateFiles(const QString &SiteID) override;
    // The outcome is told again here because the migration can end before it uses the runner, for
    // instance when its wizard is cancelled.
    int MigrateFromDOS() override { return tell(converter::MigrateFromDOS(*this, job(), runner())); }
    int ExportTransactions() override { return tell(converter::ExportTransactions(*this, runner())); }
    int CalculateMPG() override { return tell(converter::CalculateMPG(*this, runner())); }

private:
    using Work = std::function<ImportResult(Progress &)>;
    ImportJob job() const;
    ImportResult run(TextEntry caption, bool showDialog, const Work &work);
    // The runner holds a plain pointer to this object and must not outlive it.
    RunWork runner() { return std::bind_front(&TransmuteComponent::run, this); }
    int tell(const ImportResult &result);
    using FileImport = ImportResult (*)(const ImportJob &, Progress &);
    int importFile(int filesToKeep, FileImport import);
    bool databaseExists();

    Conversion *m_running = nullptr;
};

ImportJob TransmuteComponent::job() const {
    // The values are matched by position, so their order has to follow the fields of ImportJob.
    // The job is a snapshot: later changes to the component's fields don't reach it.
    return {HFWDBPath, HFWDBName, TxtFilePath, TxtFileName, R410SystemVersion, IgnoreCardAccountChecking};
}

/// Leaves the outcome in ErrorNumber and ErrorText. Cancel() reaches the conversion meanwhile.
ImportResult TransmuteComponent::run(TextEntry caption, bool showDialog, const Work &work) {
    Conversion conversion(text(caption), HFWDBPath, showDialog);
    m_running = &conversion;
    const ImportResult result = conversion.run(work);
    // The conversion is local to this method; a pointer left behind would let Cancel() reach a
    // destroyed object.
    m_running = nullptr;
    tell(result);
    return result;
}

// Success is written too, so the failure of an earlier call doesn't linger.
int TransmuteComponent::tell(const ImportResult &result) {
    ErrorText = result.errText;
    return ErrorNumber = result.errNumber;
}

int TransmuteComponent::ImportIncomplete() {
    return run(Text::Importing, true,
               [job = job()](Progress &progress) { return converter::ImportIncomplete(job, progress); })
        .errNumber;
}

int TransmuteComponent::ImportTransactions(int NumberOfFilesToKeep) {
    return importFile(NumberOfFilesToKeep, [](const ImportJob &job, Progress &progress) {
        return converter::ImportTransactions(job, progress);
    });
}

int TransmuteComponent::ImportGauge(int NumberOfFilesToKeep) {
    return importFile(NumberOfFilesToKeep, converter::ImportGauge);
}

int TransmuteComponent::importFile(int filesToKeep, FileImport import) {
    // Has to come before job(), which copies the path.
    TxtFilePath = withSeparator(TxtFilePath);
    CheckTextLogSize(TxtFilePath);
    const ImportJob job = this->job();
    // Taken before the import reads anything, so that a write during or after the reading shows up
    // as a different time below.
    const QDateTime written = QFileInfo(actualPath(job.file())).lastModified();
    const ImportResult result =
        run(Text::Importing, ShowFormRequested, [&](Progress &progress) { return import(job, progress); });
    if (result.errNumber || filesToKeep <= 0 || !fileExists(job.file())) return result.errNumber;
    try {
        // What a poll has added meanwhile must not go with the processed file. Polls take this lock too.
        const FileLock lock(job.file());
        const QFileInfo file(actualPath(job.file()));
        // The file may have been moved away between the check above and the moment the lock was
        // obtained.
        if (!file.exists()) return 0;
        // If 500 bytes were read and a poll has added 80, the size is 580 and the file stays where
        // it is. The time also catches a change that leaves the size alone.
        if (file.size() != result.bytesRead || file.lastModified() != written)
            throw Error(ErrorNumber::PermissionDenied,
                        "The file has grown since it was imported: " + file.filePath());
        RenameTransFiles(file.filePath(), filesToKeep);
    } catch (const Error &error) {
        // The records are stored by now, so the method still returns 0 and the import isn't taken
        // for a failed one.
        ErrorNumber = error.number();
        ErrorText = error.text();
    }
    return 0;
}

int TransmuteComponent::ImportCardsAndAccounts() {
    CheckTextLogSize(TxtFilePath);
    const auto import = [job = job()](Progress &progress) {
        return converter::ImportCardsAndAccounts(job, progress);
    };
    return run(Text::ImportingCards, true, import).errNumber;
}

int TransmuteComponent::ImportR410CardsAndAccounts() {
    CheckTextLogSize(TxtFilePath);
    return tell(converter::ImportR410CardsAndAccounts(job(), runner()));
}

int TransmuteComponent::BuildCardUpdateFiles(const QString &SiteID) {
    CheckTextLogSize(TxtFilePath);
    const auto build = [&, job = job()](Progress &progress) {
        return CreateCardUpdate(job, SiteID, progress);
    };
    return run(Text::GeneratingCardUpdates, ShowFormRequested, build).errNumber;
}

// Also completes HFWDBPath with its separator, on which DisplaySummary() relies when it appends
// the file name. A missing database is shown to the operator and leaves ErrorNumber at 0.
bool TransmuteComponent::databaseExists() {
    HFWDBPath = withSeparator(HFWDBPath);
    if (fileExists(HFWDBPath + HFWDBName)) return true;
    ErrorNumber = 0;
    showMessage(nullptr, text(Text::FileNotFound), QMessageBox::Critical);
    return false;
}

void TransmuteComponent::DisplaySummary() {
    if (!databaseExists()) return;
    try {
        SummaryDialog dialog(Workspace().open(HFWDBPath + HFWDBName), textLogPath(HFWDBPath));
        // The dialog loads the summaries when it is made, so it has to exist before they can be
        // counted.
        if (dialog.NumberOfReports() > 0)
            dialog.exec();
        else
            showMessage(nullptr, text(Text::SummaryEmpty));
    } catch (const Error &error) {
        ErrorNumber = error.number();
        ErrorText = error.text();
    }
}
}  // namespace

}  // namespace converter

HALCYON_COMPONENT(Transmute, converter::TransmuteComponent)
