/*
 * Fills the report submenus from the database and runs the report that is chosen there. A click
 * leads to request, which offers to save open work, warns before certain activity reports, gets
 * the criteria from parametersOf and passes them to myReport with the layout. A refusal or an
 * empty answer on the way ends it without a report. Criteria are kept by report key in
 * m_remembered, and SaveCannedRptParams writes them to the database.
 */
#include "reportmenus.h"

#include "console/shell/common.h"
#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/recordeditor.h"
#include "console/shell/systemsettings.h"
#include "frmaddremovereports.h"
#include "platform/forms/operation.h"
#include "reports/parameters/parameters.h"
#include "texts/console/reports.h"

#include <QMenu>

namespace console {

ReportMenus::ReportMenus(frmMain &main, std::unique_ptr<CanTallixInfo> criteria)
    : m_main(main), myCriteria(std::move(criteria)) {
    myCriteria->dbPath = gDBFolder;
    myCriteria->dbName = gDBName;
    // Comes before the menus are filled, so that they leave out reports whose layouts are missing.
    showErrors("frmMain/CheckForReports", [] { CheckForReports(gWorkspace->open(gDBPath)); });
    LoadTheCannedRpt();

    m_main.commands().provide(Command::mnuRptOpen, [this] { myReport.showReporter(); });
    m_main.commands().provide(Command::mnuTallixMover, [this] {
        frmAddRemoveReports(
            *gWorkspace, gWorkspace->open(gDBPath), [this] { LoadTheCannedRpt(); }, m_main.dialogOwner())
            .exec();
    });
}

void ReportMenus::LoadTheCannedRpt() {
    std::vector<CannedRptEntry> reports;
    showErrors("In frmMain/LoadTheCannedRpt", [&] { reports = cannedReports(gWorkspace->open(gDBPath)); });

    for (const ReportGroup &group : ReportGroups) {
        QMenu *menu = m_main.commands().menu(group.menu);
        menu->clear();
        for (const CannedRptEntry &report : reports) {
            // Comparing addresses is enough, because group() points into this same table.
            if (report.group() != &group || report.ReportRemoved) continue;
            // Qt takes a single & as the mark of an access key: "R&D" has to be passed as "R&&D"
            // to show as written.
            const QString caption =
                (report.MenuItem == "C" ? " " : "  ") + QString(report.RptName).replace('&', "&&");
            // The action holds a copy of the report, as the list it comes from ends with this
            // method.
            menu->addAction(caption, &myReport, [this, report] {
                const Operation operation;
                showErrors(report.group()->source, [&] { request(report); });
            });
        }
        m_main.commands().setEnabled(group.menu, !menu->isEmpty());
    }
}

void ReportMenus::request(const CannedRptEntry &report) {
    if (!m_main.offerToSave()) return;
    if (report.Act && report.group()->warnsOfActivity && !mayRunActivityReport()) return;
    const QString parameters = parametersOf(report);
    if (parameters.isEmpty()) return;
    // Changes only when a report goes ahead; parametersOf compares the next one with it.
    LastRptMenu = report.group();
    myReport.runReport(report.layoutFile(), parameters);
}

bool ReportMenus::mayRunActivityReport() const {
    RecordEditor *editor = m_main.recordEditor();
    if (!editor) return true;
    // Either finding leads to the same question, so the odometers are checked only where nothing
    // is incomplete. Incomplete transactions put one more paragraph in front.
    const bool isIncomplete = editor->transactions().transExistIncomplete();
    if (!isIncomplete && !editor->transactions().transExistBadOdometer()) return true;
    const QString first = isIncomplete ? text(Text::IncompleteIsOnNoBill) + "\n\n" : QString();
    return ask(&m_main, first + text(Text::ActivityWarning), QMessageBox::Yes | QMessageBox::No,
               QMessageBox::Warning) == QMessageBox::Yes;
}

QString ReportMenus::parametersOf(const CannedRptEntry &report) {
    const bool prints = SystemSettingsFlags.AlwaysPrtCanned,
               remembers = SystemSettingsFlags.UsePrevReportParams;
    // Such a report has no criteria to ask for. The answer is still not empty, so request goes on.
    if (report.GuiLink.isEmpty() || report.GuiLink == "00") return prints ? ";P" : ";V";

    // A report without criteria of its own starts as the one before it did, where both ask for the same.
    const bool asksTheSame = LastRptMenu == report.group() && myCriteria->MenuItem == report.MenuItem &&
                             myCriteria->GuiLink == report.GuiLink;
    myCriteria->RptName = report.RptName;
    myCriteria->GuiLink = report.GuiLink;
    myCriteria->MenuItem = report.MenuItem;
    myCriteria->CardFilter = report.CardFilter;
    myCriteria->ForcePrint = prints;
    // What was chosen since the start counts before the stored parameters, which date from when
    // the menus were last filled.
    const QString earlier = m_remembered.contains(report.key) ? m_remembered[report.key] : report.params;
    // LastParams is left alone in one case only: parameters are remembered, this report has none
    // yet, and the last one asked for the same. Otherwise it gets this report's earlier
    // parameters, or nothing where remembering is off.
    if (!remembers || !earlier.isEmpty() || !asksTheSame)
        myCriteria->LastParams = remembers ? earlier : QString();

    if (const int number = myCriteria->PromptForParameters()) {
        const Error error(number, text(Text::CriteriaFailed).arg(number).arg(myCriteria->errText));
        showMessage(&m_main, error.text(), QMessageBox::Warning);
        writeToErrorLog(error, report.group()->source);
        return {};
    }
    const QString chosen = myCriteria->GetSelectedParams();
    // An empty choice isn't kept, so the earlier one remains for the next time.
    if (remembers && !chosen.isEmpty())
        m_remembered[report.key] = parametersToRemember(chosen, earlier, prints);
    return chosen;
}

void ReportMenus::SaveCannedRptParams() {
    ignoreErrors([this] {
        for (const auto &[key, params] : m_remembered)
            setReportParams(gWorkspace->open(gDBPath), key, params);
    });
}

void ReportMenus::PrintErrorLog(const QString &layout, const QString &database) {
    myReport.printLog(layout, database);
}

}  // namespace console
