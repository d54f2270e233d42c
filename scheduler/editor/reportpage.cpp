/*
 * Lists the database's reports and turns the selected rows into an event's Parameters and Options,
 * and back. readDatabase has to run before load: it fills the rows that load selects and the names
 * by which load splits the stored text. A row keeps its own data in its texts, so the selection
 * and the Params text are all that store needs. Before saving, confirm goes through the chosen
 * reports that have a dialog but no parameters, and takes out those that still have none.
 */
#include "reportpage.h"

#include "platform/forms/messages.h"
#include "platform/system/component.h"
#include "reports/criteria/cantallixinfo.h"
#include "scheduler/core/job.h"
#include "shared/logging.h"
#include "texts/scheduler/editor.h"

#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>
#include <QTreeWidget>

namespace scheduler {

namespace {
/// The texts of a report's row; the list shows the first two.
enum { RptName, Params, GUILink, MenuItem, CardFilter };

// A blank or non-numeric GuiLink converts to 0, so such a report counts as having no dialog.
bool hasDialog(const QTreeWidgetItem &report) {
    return report.text(GUILink).toInt() > 0;
}
}  // namespace

ReportPage::ReportPage(const QString &errLogPath)
    : m_errLogPath(errLogPath), m_list(newList("lvwPredefined", {"Name", "Parameters"})) {
    QRadioButton *predefined;
    setContent(group("fraReport", text(Text::ReportFrame),
                     {
                         row({radioButton("optPredefined", text(Text::Predefined)).to(predefined),
                              radioButton("optUser", text(Text::UserDefined)).disabled(),
                              buttons({button("cmdParameters", text(Text::ParametersButton),
                                              [this] { editCurrentReport(); })
                                           .disabled()
                                           .to(m_parameters)})}),
                         m_list,
                         checkBox("chkMPGCalc", text(Text::CalculateMpg)).to(m_mpg),
                     }));
    predefined->setChecked(true);
    // click() does nothing on a disabled button, so a double click on a report without a dialog
    // only selects it.
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, [this](QTreeWidgetItem *report) {
        report->setSelected(true);  // its first click can have taken it out
        m_parameters->click();
    });
    // The button follows the current row, not the selection. Clearing the list leaves no current
    // row, which disables it.
    connect(m_list, &QTreeWidget::currentItemChanged, this,
            [this] { m_parameters->setEnabled(ReportNeedsParameters()); });
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &Page::changed);
}

// Clearing the rows also drops the parameters entered in them. The order of the selected columns
// must match the enum, as each field goes to the text of the same number; the NULL leaves Params
// blank. A row whose MenuItem is NULL fails the comparison with 'Z' and isn't listed, while a NULL
// in ReportRemoved counts as not removed.
void ReportPage::readDatabase(const Database &db) {
    m_databasePath = db.path();
    m_names = reportNames(db);
    m_list->clear();
    for (const Row &row :
         db.read("SELECT RptName, NULL, GuiLink, MenuItem, CardFilter FROM CannedControl"
                 " WHERE MenuItem <> 'Z' AND NOT coalesce(ReportRemoved, 0) ORDER BY RptName")) {
        auto *report = new QTreeWidgetItem(m_list);
        for (int field = 0; field < row.size(); ++field) report->setText(field, row[field].toString());
    }
    m_list->resizeColumnToContents(RptName);
}

// Only adds to the selection, so it relies on readDatabase having left no report chosen. An entry
// "Daily;P" selects the row "Daily" and gives it the Params ";P", with the semicolon. An entry
// whose name isn't in the list is dropped, and the next store no longer writes it.
void ReportPage::load(const KELTEvent &event) {
    m_mpg->setChecked(event.Options.contains("MPG"));
    if (!event.Options.contains('C')) return;  // of reports that the user has defined
    for (const QString &entry : splitReports(event.Parameters, m_names)) {
        const QString name = entry.section(';', 0, 0);
        for (QTreeWidgetItem *report : m_list->findItems(name, Qt::MatchExactly)) {
            report->setText(Params, entry.mid(name.size()));
            report->setSelected(true);
        }
    }
    const QList<QTreeWidgetItem *> chosen = chosenReports();
    if (chosen.isEmpty()) return;
    // Setting the current row by code passes no event, which ChoiceList answers with NoUpdate;
    // plain multiple selection would toggle the row out again. The change of row also updates the
    // button for the parameters.
    m_list->setCurrentItem(chosen.first());
    m_list->scrollToItem(chosen.first(), QTreeWidget::PositionAtTop);
}

// Params must begin with its own semicolon, since load cuts the name off at the first one. A row
// "Daily" without parameters and a row "Fuel" with ";X" give "Daily;P,Fuel;X", in the order of the
// list and not in that of the loaded event.
void ReportPage::store(KELTEvent &event) const {
    QStringList entries;
    for (const QTreeWidgetItem *report : chosenReports())
        entries += report->text(RptName) + (report->text(Params).isEmpty() ? ";P" : report->text(Params));
    event.Parameters = entries.join(',');
    event.Options = m_mpg->isChecked() ? "C,MPG" : "C";
}

QList<QTreeWidgetItem *> ReportPage::chosenReports() const {
    QList<QTreeWidgetItem *> reports;
    for (QTreeWidgetItemIterator report(m_list, QTreeWidgetItemIterator::Selected); *report; ++report)
        reports += *report;
    return reports;
}

bool ReportPage::IsSelectionComplete() const {
    return !chosenReports().isEmpty();
}

// Yes opens the dialog, No takes the report out, and Cancel or closing the question stops the
// saving, though what was done for earlier reports stays. A Yes that still yields no parameters
// also takes the report out, and says so. The loop runs over a copy of the selection, so
// deselecting rows doesn't disturb it. If no report is left, the result is false.
bool ReportPage::confirm() {
    for (QTreeWidgetItem *report : chosenReports()) {
        if (!hasDialog(*report) || !report->text(Params).isEmpty()) continue;
        const auto answer = ask(this, report->text(RptName) + text(Text::NeedsParameters),
                                QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel,
                                QMessageBox::Critical, text(Text::ParametersError));
        if (answer != QMessageBox::Yes && answer != QMessageBox::No) return false;
        if (answer == QMessageBox::Yes) EditReportParameters(*report);
        if (!report->text(Params).isEmpty()) continue;
        report->setSelected(false);
        if (answer == QMessageBox::Yes)
            showMessage(this, report->text(RptName) + text(Text::NotPrinted), QMessageBox::Information,
                        text(Text::Information));
    }
    return IsSelectionComplete();
}

bool ReportPage::ReportNeedsParameters() const {
    const QTreeWidgetItem *report = m_list->currentItem();
    return report && hasDialog(*report);
}

void ReportPage::editCurrentReport() {
    if (!ReportNeedsParameters()) return;
    // Parameters are stored only for selected rows, so editing them also chooses the report.
    m_list->currentItem()->setSelected(true);
    EditReportParameters(*m_list->currentItem());
}

// Runs the criteria dialog for one row, starting from the parameters it already has. A positive
// result is an error number, which is shown and logged. Empty parameters mean no change: the row
// keeps its old ones.
void ReportPage::EditReportParameters(QTreeWidgetItem &report) {
    try {
        const auto criteria = createComponent<CanTallixInfo>();
        criteria->ForcePrint = true;
        criteria->LastParams = report.text(Params);
        criteria->dbPath = m_databasePath;
        criteria->RptName = report.text(RptName);
        criteria->GuiLink = report.text(GUILink);
        criteria->MenuItem = report.text(MenuItem);
        criteria->CardFilter = report.text(CardFilter);
        if (const int number = criteria->PromptForParameters(); number > 0) {
            showMessage(this, QString::number(number) + ": " + criteria->errText, QMessageBox::NoIcon);
            LogError(number, criteria->errText, "R", m_errLogPath);
        } else if (!criteria->GetSelectedParams().isEmpty()) {
            report.setText(Params, criteria->GetSelectedParams());
            // Changing a row's text doesn't change the selection, so the editor has to be told
            // here.
            emit changed();
        }
    } catch (const Error &error) {
        const QString description = error.text() + " (Rubric.DLL)";
        showMessage(this, "Error " + QString::number(error.number()) + ", " + description,
                    QMessageBox::Critical);
        LogError(error.number(), description, "R", m_errLogPath);
        // The button stays off until another row becomes current, when ReportNeedsParameters
        // decides again.
        m_parameters->setEnabled(false);
    }
}

}  // namespace scheduler
