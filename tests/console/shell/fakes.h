/*
 * Replaces the parts that the main window works with by simple objects whose answers are plain
 * public fields. A test sets a field, lets the main window act, and then reads the calls noted in
 * a shared list of strings. That list belongs to the test and is held by reference, so it must
 * outlive the fakes. fakeModules() bundles the factories from which the main window makes its
 * parts; a test that needs a pointer to a fake, or its notes, puts its own factory in place first.
 */
#pragma once

#include "console/config/configuration.h"
#include "console/editor/recordnews.h"
#include "console/equipment/equipment.h"
#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/recordeditor.h"
#include "console/shell/reports.h"
#include "console/shell/sitecommands.h"
#include "converter/transmute.h"
#include "platform/forms/datasource.h"
#include "platform/forms/grid.h"

#include <QAction>

using namespace console;

/// The console's other parts, for tests of the main window: they do what the test tells them to and
/// note what they were asked.

struct FakeEditor : RecordEditor, CardCommands, TransactionCommands {
    explicit FakeEditor(QStringList &asked) : asked(asked) {
        form.setObjectName("frmtabs");
        form.setWindowTitle("Halcyon Data Access");
    }
    QWidget *window() override { return &form; }
    Tab currentTab() const override { return tab; }
    void setCurrentTab(Tab chosen) override { tab = chosen; }
    // Put together anew on each call, so a changed field counts at the next query. Whether the
    // editor is open comes from the global gCurrentView and not from the form, which is why tests
    // must reset that global.
    EditorState state() const override {
        return {.isOpen = gCurrentView,
                .tab = tab,
                .transactionMode = mode,
                .editsCardDefaults = defaults,
                .hasRecords = true,
                .canEditCardDefaults = tab == Cards,
                .anyIncomplete = incomplete,
                .anyBadOdometers = badOdometers};
    }
    void setTransactionMode(TransactionMode chosen) override { mode = chosen; }
    void toggleCardDefaults() override { defaults = !defaults; }
    DataSource &source(Tab) override { return rows; }
    Grid &grid(Tab) override { return list; }
    void setStatusText(const QString &text) override { status = text; }
    void TurnOnTheStatusBar(bool show) override { note("status bar", show); }
    void ExecutionAddRecord() override { asked += "add"; }
    void ExecutionUpdateRecord() override { asked += "update"; }
    void ExecutionRestoreRecord() override { asked += "restore"; }
    void ExecutionDeleteRecord() override { asked += "delete"; }
    void FindInfoInTabs() override { asked += "find"; }
    // Setting saved to false stands for a changed record that could not be saved; CardTabChanged()
    // then reports true.
    bool SaveAnyChangeHasBeenMade() override { return saved; }
    CardCommands &cards() override { return *this; }
    TransactionCommands &transactions() override { return *this; }
    RecordNews &news() override { return changes; }
    void TabRefreshDataControl() override { asked += "read again"; }
    void ToggleControls() override { asked += "options"; }
    void UpdateCaptions() override { asked += "captions"; }
    void CardReassignAccount() override { asked += "reassign"; }
    void CardTabSupListBoxUpdate() override { asked += "code tables"; }
    bool CardTabChanged() const override { return !saved; }
    void CardTabRefresh() override { asked += "cards"; }
    bool transExistIncomplete() const override { return incomplete; }
    bool transExistBadOdometer() const override { return badOdometers; }
    void enterMode(TransactionMode) override {}
    void TransUpdateRecordsInStBar() override { asked += "refresh"; }
    // Notes the same word as TransUpdateRecordsInStBar(), so a test can't tell the two calls
    // apart.
    void TransTabRefresh() override { asked += "refresh"; }
    void focusOdometer() override { asked += "odometer"; }

    // note("status bar", true) adds "status bar on".
    void note(const char *what, bool on) { asked += QString("%1 %2").arg(what, on ? "on" : "off"); }

    QStringList &asked;
    QWidget form;
    RecordNews changes;
    DataSource rows;
    // Built from rows and form, so it must stay below both: members are made in the order of their
    // declaration and destroyed in reverse.
    Grid list{"dbgSites", rows, {}, &form};
    Tab tab = Sites;
    QString status;
    TransactionMode mode = TransactionMode::Browsing;
    bool saved = true;
    bool defaults = false;
    // Both kinds of faulty transactions exist at first, so that the modes for correcting them are
    // on offer.
    bool incomplete = true;
    bool badOdometers = true;
};

// Leaving the server is the one call that it notes; the requests for transactions are dropped.
struct FakeSiteCommands : SiteCommands {
    explicit FakeSiteCommands(QStringList &asked) : asked(asked) {}
    bool isServerLoaded() const override { return loaded; }
    bool isServerBusy() const override { return busy; }
    void leaveServer() override { asked += "leave server"; }
    void RequestToGetTransFromTab(const QString &) override {}
    void exportTransactions(const QString &, bool) override {}

    QStringList &asked;
    bool loaded = true;
    bool busy = false;
};

/// A conversion that the operator wants to go on.
struct FakeConverter : Transmute {
    // True means here that the conversion goes on: a test of closing expects the main window to
    // stay open, without a question.
    bool Cancel() override { return true; }
    int ImportIncomplete() override { return 0; }
    int ImportTransactions(int) override { return 0; }
    int ImportGauge(int) override { return 0; }
    void DisplaySummary() override {}
    int ImportCardsAndAccounts() override { return 0; }
    int ImportR410CardsAndAccounts() override { return 0; }
    int BuildCardUpdateFiles(const QString &) override { return 0; }
    int MigrateFromDOS() override { return 0; }
    int ExportTransactions() override { return 0; }
    int CalculateMPG() override { return 0; }
};

struct FakeReports : Reports {
    bool isLinked() const override { return false; }
    bool isBusy() const override { return busy; }
    void closeReporter() override {}
    void SaveCannedRptParams() override {}
    // Does nothing here; the printing test of the error log overrides it to keep the two
    // arguments.
    void PrintErrorLog(const QString &, const QString &) override {}

    bool busy = false;
};

/// The console's list, with fakes for the parts that need a database or another program to load.
inline Modules fakeModules() {
    // Collects notes that nobody reads. It is static because the fakes keep a reference to it
    // after this function has returned.
    static QStringList unread;
    // The order must match the members of Modules. Equipment and configuration are made by the
    // console's own functions, not by fakes.
    return {[](frmMain &) { return std::make_unique<FakeEditor>(unread); },
            [](frmMain &) { return std::make_unique<FakeSiteCommands>(unread); },
            [](frmMain &) { return std::make_unique<FakeReports>(); }, makeEquipment, makeConfiguration};
}
