/*
 * Runs the jobs of the converter for the menus and for a finished poll: imports, export, card
 * update files and fuel economy. Each job is a function handed to `m_slot.run`, whose outcome
 * decides whether anything follows. The record editor is not refreshed on the spot: `thenInEditor`
 * queues that until the console is idle, and `afterRefresh` queues the summary a round later. The
 * order in which a method queues its steps is therefore the order in which they happen.
 */
#include "conversions.h"

#include "console/editor/recordnews.h"
#include "console/shell/common.h"
#include "console/shell/equipment.h"
#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/recordeditor.h"
#include "console/shell/systemsettings.h"
#include "domain/controllers.h"
#include "domain/exchangefiles.h"
#include "platform/forms/messages.h"
#include "platform/forms/operation.h"
#include "platform/system/files.h"
#include "texts/console/sitecmd.h"

#include <optional>
#include <QApplication>

namespace console {

namespace {
using enum ConverterSlot::Outcome;
using ExchangeFile::R410Capture, ExchangeFile::R7300Capture;

void readTransactions(RecordEditor &editor) {
    editor.transactions().TransUpdateRecordsInStBar();
    emit editor.news().cardsChanged();  // their odometers and days of last use
    emit editor.news().accountsChanged();
}
}  // namespace

Conversions::Conversions(frmMain &main, ConverterSlot::Maker maker)
    : m_main(main), m_slot(main.commands(), std::move(maker)) {
    setObjectName("frmMain");
    Commands &commands = main.commands();
    // The toolbar button stays pressed while the import runs, also when the command comes from the
    // menu.
    commands.provide(Command::mnuUtilImpPoll,
                     [this] { pressedDuring(Command::ImportPoll, [this] { importPollFiles(); }); });
    commands.provide(Command::mnuUtilImpImcomplete, [this] { importIncomplete(); });
    commands.provide(Command::mnuUtilSummary, [this] { showSummary(); });
    commands.provide(Command::mnuUtilGaugeImpt, [this] { importGauge(); });
    commands.provide(Command::mnuFileDOS, [this] { migrate(); });
    commands.provide(Command::mnuFileImpR410Banks, [this] { importBanks(); });
    commands.provide(Command::mnuFileExport, [this] {
        pressedDuring(Command::Export,
                      [this] { exportTransactions("frmMain/mnuFileExport_Click", {}, false); });
    });
    commands.provide(Command::mnuRptCalMPG, [this] { calculateMPG(); });
}

// ---- Polled data ----

void Conversions::importPollFiles() {
    QStringList files;
    for (const char *file : {R410Capture, R7300Capture})
        if (fileExists(gDBFolder + file)) files += file;
    if (files.isEmpty()) files += R410Capture;  // so that the operator gets an empty summary
    importCaptures(files);
}

void Conversions::ImportTransactions(int SysType) {
    importCaptures({controllerType(SysType).captureFile()});
}

// Runs the converter once for each file. A failure has been told by `run` and does not keep the
// next file from its turn, but a cancel ends the loop. If the first file fails and the second is
// imported, there is still one refresh and one summary; if none is imported, there is neither.
void Conversions::importCaptures(const QStringList &files) {
    bool imported = false;
    for (const QString &file : files) {
        const auto outcome = m_slot.run(
            {"frmMain/ImportTransactions", text(Text::DuringTransactionImport)}, [&](Transmute &converter) {
                converter.TxtFileName = file;
                return converter.ImportTransactions(SystemSettingsFlags.filesToKeep());
            });
        // Also the outcome when the console is closing or another conversion holds the converter,
        // and then the remaining files would fare no better.
        if (outcome == Cancelled) break;
        imported = imported || outcome == Done;
    }
    if (!imported) return;
    thenInEditor(readTransactions);
    thenShowSummary();
}

void Conversions::importIncomplete() {
    RecordEditor *editor = m_main.recordEditor();
    // In this mode the editor may hold unsaved corrections to the very records that are about to
    // be imported.
    const bool mends = editor && editor->state().transactionMode == TransactionMode::Incomplete;
    if (mends && !m_main.offerToSave()) return;  // or its edits would not be imported
    if (m_slot.run({"frmMain/mnuUtilImpIncomplete_Click"}, &Transmute::ImportIncomplete) != Done) return;
    thenInEditor(readTransactions);
    // Queued behind the refresh above. When no incomplete transaction remains, the editor leaves
    // the mode that shows them; otherwise the operator can go on mending.
    thenInEditor([](RecordEditor &editor) {
        if (editor.state().transactionMode == TransactionMode::Incomplete &&
            !editor.transactions().transExistIncomplete())
            editor.setTransactionMode(TransactionMode::Browsing);
    });
    thenShowSummary();
}

void Conversions::importGauge() {
    // Tells a missing report from a real import, as both end as `Done`.
    bool found = true;
    const auto outcome = m_slot.run({"frmMain/mnuUtilGaugeImpt_Click", text(Text::DuringGaugeImport),
                                     "Error came back from Transmute.dll"},
                                    [&](Transmute &converter) {
                                        converter.TxtFileName = ExchangeFile::GaugeReport;
                                        const int result =
                                            converter.ImportGauge(SystemSettingsFlags.filesToKeep());
                                        // A missing report is turned into 0, so that `run` does
                                        // not tell it as a failure. `found` then keeps the refresh
                                        // and the summary from following an import that did not
                                        // take place.
                                        found = result != ErrorNumber::FileNotFound;
                                        return found ? result : 0;
                                    });
    if (outcome != Done || !found) return;
    m_main.equipment().refreshSiteGaugeData();
    thenShowSummary();
}

void Conversions::showSummary() {
    m_slot.run({"frmMain/mnuUtilSummary"}, [](Transmute &converter) {
        converter.DisplaySummary();
        // The error number stands in for a result here, so that `run` notices a failure of the
        // display.
        return converter.ErrorNumber;
    });
}

// ---- Cards, old data, export and fuel economy ----

bool Conversions::buildCardUpdates() {
    // Unsaved changes on the card tab would be missing from the files, so the operator has to save
    // them first.
    RecordEditor *editor = m_main.recordEditor();
    if (editor && editor->cards().CardTabChanged()) {
        QApplication::beep();
        showMessage(nullptr, text(Text::SaveCardFirst));
        return false;
    }
    // Has to be asked before `run`, which answers `Cancelled` when the converter is taken. Below,
    // a cancel lets the sending go on, so a refusal would pass for one.
    if (ConverterSlot::refusesAsTaken()) return false;
    int result = 0;
    const auto build = [&](Transmute &converter) { return result = converter.BuildCardUpdateFiles(); };
    // Passing over some sites counts as a failure to `run`, yet the files may be sent. `result`
    // keeps the converter's answer to tell this case apart. If the converter throws before it
    // answers, `result` stays 0 and nothing is sent.
    if (m_slot.run({"frmMain/mnuUtilUpdate"}, build) == Failed && result != Transmute::SitesPassedOver)
        return false;
    thenInEditor([](RecordEditor &editor) {
        // While the card defaults are being edited, the tab is left as it is.
        if (!editor.state().editsCardDefaults) editor.cards().CardTabRefresh();
    });
    // `run` also answers `Cancelled` when the console is closing, and then nothing must be sent.
    return !gClosing;  // after a cancel, what was built earlier can still be sent
}

void Conversions::migrate() {
    std::optional<int> result;  // after a failure of one file, the others are imported all the same
    const auto work = [&](Transmute &converter) { return result.emplace(converter.MigrateFromDOS()); };
    // `result` stays empty when the converter broke down before it could answer. Any answer, even
    // an error number, means that some files may have been imported, so the settings and the
    // editor are brought up to date.
    if (m_slot.run({"frmMain/mnuFileDOS"}, work) == Cancelled || !result) return;
    InitSystemSettings();
    thenInEditor([](RecordEditor &editor) {
        editor.TabRefreshDataControl();
        editor.ToggleControls();
        editor.UpdateCaptions();
    });
}

void Conversions::importBanks() {
    if (m_slot.run({"frmMain/mnuFileImpR410Banks_Click"}, &Transmute::ImportR410CardsAndAccounts) == Done)
        thenInEditor(&RecordEditor::TabRefreshDataControl);
}

void Conversions::exportTransactions(const char *source, const QString &condition, bool incomplete) {
    // Edits still open in the editor are not in the database yet and would be missing from the
    // export.
    if (!m_main.offerToSave()) return;
    const auto work = [&](Transmute &converter) {
        // The menu command passes an empty condition; the transactions tab passes its own through
        // `SiteClient`.
        converter.WhereSQL = condition;
        converter.UseIncomplete = incomplete;
        return converter.ExportTransactions();
    };
    if (m_slot.run({source}, work) != Done) return;
    thenInEditor([](RecordEditor &editor) { emit editor.news().transactionsChanged(); });  // they are flagged
}

void Conversions::calculateMPG() {
    // The calculation works on what is saved, so open edits are settled first.
    if (!m_main.offerToSave()) return;
    if (m_slot.run({"frmMain/mnuRptCalMPG_Click"}, &Transmute::CalculateMPG) == Done)
        thenInEditor(readTransactions);
}

// ---- The toolbar and the record editor around a conversion ----

void Conversions::pressedDuring(Command button, const std::function<void()> &work) {
    // Asked before the button is touched. Otherwise a second press during a running import would
    // be refused by `run`, and the last line here would release the button while the first import
    // still goes on.
    if (ConverterSlot::refusesAsTaken()) return;
    m_main.commands().setChecked(button, true);
    work();
    m_main.commands().setChecked(button, false);
}

// The editor is looked up when the work runs, not when it is queued, as the operator may have
// closed it in between. `work` is copied into the queued function because the caller's own is gone
// by then.
void Conversions::thenInEditor(const std::function<void(RecordEditor &)> &work) {
    whenIdle(this, [this, work] {
        if (gClosing || !m_main.recordEditor()) return;
        work(*m_main.recordEditor());
        m_main.updateCommands();
    });
}

void Conversions::thenShowSummary() {
    afterRefresh([this] { showSummary(); });
}

// One round would be too early: the refresh queued before this call runs in the first round and
// may queue more for the tabs. The second round comes behind those. Two calls in a row keep their
// order, so a card update asked for after an import follows its summary.
void Conversions::afterRefresh(const std::function<void()> &work) {
    whenIdle(this, [this, work] { whenIdle(this, work); });  // behind the refreshes that the tabs queue
}

}  // namespace console
