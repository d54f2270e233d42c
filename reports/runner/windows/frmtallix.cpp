/*
 * Lets the operator choose a family of reports and then a report to view or print.
 * SelectReportFamily() is the one place that fills the lists, and a new data folder, a refresh or
 * another error log all go through it again. Both buttons, the menus and a double click end in
 * run(), which checks the database and gives the run to the queue. The queue's signal comes back
 * to showRunning(), which locks whatever could start another run. While there are clients, the
 * operator can't change the database.
 */
#include "frmtallix.h"

#include "domain/settingskeys.h"
#include "notices.h"
#include "platform/forms/waitwindow.h"
#include "platform/system/files.h"
#include "printsetup.h"
#include "reports/runner/cannedreport.h"
#include "reportwindow.h"
#include "runqueue.h"
#include "shared/windows/help.h"
#include "texts/runner/windows.h"

#include <algorithm>
#include <QActionGroup>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileInfo>
#include <QLabel>
#include <QLayout>
#include <QListWidget>
#include <QMenuBar>
#include <QPrintDialog>
#include <QPushButton>
#include <QRadioButton>

namespace runner {

// The option and the menu are object names. SelectReportFamily() finds the widgets by them, so
// content() and addMenus() must give exactly these names.
struct frmTallix::Choice {
    Family family;
    const char *option, *menu;
    TextEntry caption, title;
    const char *shortcut;
};

// The first entry is the family at the start. m_family and the handlers keep addresses of these
// entries, so they must last as long as the window.
const frmTallix::Choice frmTallix::Choices[] = {
    {Family::Fixed, "optFixed", "mnuFixed", Text::Predefined, Text::PredefinedTitle, "Ctrl+D"},
    {Family::Tables, "optTable", "mnuTables", Text::SupportTables, Text::SupportTablesTitle, "Ctrl+T"},
    {Family::Error, "optError", "mnuError", Text::ErrorLogs, Text::ErrorLogsTitle, "Ctrl+E"},
};

constexpr int recentReports = 3;

frmTallix::frmTallix(RunQueue &runs) : Form("frmTallix", text(Text::ProgramName)), m_runs(runs) {
    // With the hints listed one by one the window has no button to maximize it, which suits its
    // fixed size.
    setWindowFlags(Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowMinimizeButtonHint |
                   Qt::WindowCloseButtonHint);
    // Content and menus must both exist before SelectReportFamily() below, which checks an option
    // and a menu entry and fills the recent entries.
    setContent(content());
    addMenus();
    // 60 digits wide and 34 lines high in the current font, or more if the content needs it.
    setFixedSize(QSize(fontMetrics().horizontalAdvance('0') * 60, fontMetrics().height() * 34)
                     .expandedTo(minimumSizeHint()));
    rememberPlace(this, Settings(SettingsKey::Reporter), "Main", {3000, 900}, size() * TwipsPerPixel);

    connect(m_reports, &QListWidget::itemActivated, this, [this] { runSelected(false); });
    // activated() comes only from the operator, so refilling the box in SelectReportFamily()
    // doesn't call chooseErrorLog() again.
    connect(m_errorLogs, &QComboBox::activated, this, &frmTallix::chooseErrorLog);
    connect(&m_runs, &RunQueue::changed, this, &frmTallix::showRunning);
    SelectReportFamily(Choices[0]);
    m_reports->setFocus();
}

frmTallix::~frmTallix() = default;

LayoutItem frmTallix::content() {
    LayoutItems options;
    for (const Choice &choice : Choices) {
        QRadioButton *option;
        options.push_back(radioButton(choice.option, text(choice.caption)).to(option));
        // clicked() is not sent by setChecked(), so SelectReportFamily() can check the option
        // without being called again.
        connect(option, &QRadioButton::clicked, this, [this, &choice] { SelectReportFamily(choice); });
        m_starters << option;
    }
    m_reports = new QListWidget;
    m_reports->setObjectName("vsrListBox");
    m_reports->setStyleSheet("activate-on-singleclick: 0");  // whatever the desktop does with its icons
    const LayoutItems commands = {button("cmdViewCanned", text(Text::View), [this] { runSelected(false); }),
                                  button("cmdPrintCanned", text(Text::Print), [this] { runSelected(true); }),
                                  button("cmdRefresh", text(Text::Refresh), [this] { refresh(); }),
                                  button("cmdExit", text(Text::Close), [this] { close(); })};
    // View and Print are taken by their position in the list above. Refresh and Close are not
    // among the starters and stay usable during a run.
    m_starters << m_reports << commands[0].control.widget << commands[1].control.widget;

    const LayoutItem all = column({
        group("fraDatabase", text(Text::DatabasePathAndName), {plainText("lblDBName", {}).to(m_database)}),
        group("frmType", text(Text::ReportType), {row(options)}),
        plainText("lblTitle", {}).to(m_title),
        m_reports,
        column({dropDown("cmbErrorDB", text(Text::ErrorLogDatabase))
                    .tip(text(Text::ErrorLogsTip))
                    .to(m_errorLogs)}),
        buttons(commands),
        plainText("TallixStatus", {}).to(m_status),
    });
    m_errorLogs->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    // A path is shown as it is, also when it contains characters that look like markup.
    m_database->setTextFormat(Qt::PlainText);
    return all;
}

void frmTallix::addMenus() {
    auto *bar = new QMenuBar(this);
    layout()->setMenuBar(bar);
    // Locking the bar locks its shortcuts too, so Ctrl+P can't start a second run.
    m_starters << bar;

    QMenu *file = bar->addMenu(text(Text::MenuFile));
    file->addAction(text(Text::MenuPrintSetup), this, &frmTallix::setUpPrinter);
    file->addAction(text(Text::Print), QKeySequence("Ctrl+P"), this, [this] { runSelected(true); });
    file->addAction(text(Text::View), QKeySequence("Ctrl+V"), this, [this] { runSelected(false); });
    m_changeDatabase = file->addAction(text(Text::MenuChangeDatabase), this, &frmTallix::changeDatabase);
    // Stays hidden until offerChangeOfDatabase() allows it and no client is connected.
    m_changeDatabase->setVisible(false);
    file->addSeparator();
    for (int i = 0; i < recentReports; ++i) {
        // The entries are made once and keep their places. Which report one stands for is looked
        // up when it is chosen, as showRecent() changes the list.
        m_recentEntries << file->addAction(QString(), this, [this, i] { run(m_recent.value(i), false); });
        m_recentEntries.last()->setObjectName("mnuReportsList");
    }
    file->addSeparator();
    file->addAction(text(Text::Close), this, &QWidget::close);

    QMenu *reports = bar->addMenu(text(Text::MenuReports));
    auto *families = new QActionGroup(this);
    for (const Choice &choice : Choices) {
        QAction *entry =
            reports->addAction(text(choice.caption), QKeySequence(choice.shortcut), this, [this, &choice] {
                // Choosing the current family again would clear the selection and the recent
                // reports for nothing.
                if (&choice != m_family) SelectReportFamily(choice);
            });
        entry->setObjectName(choice.menu);
        entry->setCheckable(true);
        families->addAction(entry);
    }
    reports->addSeparator();
    reports->addAction(text(Text::MenuLastReport), this, &frmTallix::viewLastReport)
        ->setObjectName("mnuLastReport");

    m_help = bar->addMenu(text(Text::MenuHelp));
    m_help->addAction(text(Text::MenuHelpContents), this, [this] { showHelp("contents", this); });
    m_help->addAction(text(Text::MenuReporterHelp), this, [this] { showHelp("reporter", this); })
        ->setShortcuts({Qt::Key_F1, Qt::Key_F2});
    m_help->addSeparator();
    m_help->addAction(text(Text::MenuAbout), this, [this] { showAbout(this); });
}

void frmTallix::contextMenuEvent(QContextMenuEvent *event) {
    m_help->popup(event->globalPos());
}

// False if the folder from the settings doesn't exist or can't be linked, and the window then
// keeps its data. Missing layouts or error logs are only mentioned.
bool frmTallix::ReadDatabaseSettings() {
    const DataFolder data = DataFolder::ofSettings();
    if (!data.exists()) tell(nullptr, text(Text::NoDatabaseInSettings));
    if (!data.exists() || !canLink(data)) return false;
    if (data.layoutFolder().isEmpty()) tell(nullptr, text(Text::NoLayoutsFound), QMessageBox::Information);
    if (data.errorLogs().isEmpty()) tell(nullptr, text(Text::NoErrorLogs), QMessageBox::Information);
    setData(data);
    return true;
}

bool frmTallix::canLink(const DataFolder &data) {
    try {
        // Belongs to the try block, so the wait window is gone before a failure is told.
        WaitWindow linking("MsgSplash", WaitWindow::UpperLine);
        linking.tell(text(Text::Linking), text(Text::PleaseWait));
        checkReportLink(data.database());
        return true;
    } catch (const Error &error) {
        tell(nullptr, error.text() + text(Text::CallSupport));
        return false;
    }
}

// Selecting the same family again refills all lists from the new folder. The constructor has set
// m_family by then.
void frmTallix::setData(const DataFolder &data) {
    m_data = data;
    SelectReportFamily(*m_family);
}

void frmTallix::setHasClients(bool hasClients) {
    m_hasClients = hasClients;
    m_changeDatabase->setVisible(m_mayChangeDatabase && !m_hasClients);
}

// Goes through setHasClients() with the unchanged value, so that the condition for the menu entry
// stands in one place.
void frmTallix::offerChangeOfDatabase() {
    m_mayChangeDatabase = true;
    setHasClients(m_hasClients);
}

void frmTallix::showServing(bool isServing) {
    m_isServing = isServing;
    showStatus();
    m_status->repaint();  // a request may be served before the next event
}

void frmTallix::showFamilyOf(const Run &requested) {
    const Family family = requested.errorLog.isEmpty() ? Family::Fixed : Family::Error;
    // The log is chosen before the family, because SelectReportFamily() carries the current choice
    // over when it fills the box anew. Upper and lower case don't matter here.
    if (family == Family::Error)
        m_errorLogs->setCurrentIndex(m_errorLogs->findText(requested.errorLog, Qt::MatchFixedString));
    SelectReportFamily(*std::ranges::find(Choices, family, &Choice::family));
}

void frmTallix::SelectReportFamily(const Choice &choice) {
    m_family = &choice;
    findChild<QRadioButton *>(choice.option)->setChecked(true);
    findChild<QAction *>(choice.menu)->setChecked(true);
    m_title->setText(text(choice.title));
    m_reports->clear();
    m_reports->addItems(m_data.reports(choice.family));

    // Remembered by name, as the position may change with the new list. If the log has gone,
    // findText() gives -1 and none is chosen.
    const QString errorLog = m_errorLogs->currentText();
    m_errorLogs->clear();
    m_errorLogs->addItems(m_data.errorLogs());
    m_errorLogs->setCurrentIndex(m_errorLogs->findText(errorLog));
    m_errorLogs->setVisible(choice.family == Family::Error);
    // Needs the box of error logs filled, as it shows the chosen log for that family.
    showDatabase();
    // Recent reports are kept by name alone, and run() looks for them in the current family, so
    // they can't outlive a change of it.
    showRecent({});
}

// With clients connected the current folder stays and is only read again. Otherwise the folder
// from the settings is taken, if it exists.
void frmTallix::refresh() {
    const DataFolder stored = DataFolder::ofSettings();
    setData(!m_hasClients && stored.exists() ? stored : m_data);
}

void frmTallix::showDatabase() {
    const QString name = m_family->family == Family::Error ? m_errorLogs->currentText() : m_data.name;
    m_database->setText(ShortenPath(m_data.folder, name));
    m_database->setToolTip(joinPath(m_data.folder, name));
}

// A missing log is told but stays chosen, and run() checks for it again. Without a layout folder
// there is nothing left to run, so the window closes.
void frmTallix::chooseErrorLog() {
    if (m_errorLogs->currentIndex() >= 0 && !m_data.holds(m_errorLogs->currentText()))
        tell(this, text(Text::DatabaseNotFound).arg(m_data.path(m_errorLogs->currentText())));
    if (m_data.layoutFolder().isEmpty()) {
        tell(this, text(Text::NoPredefinedReports));
        close();
        return;
    }
    // Filling the list clears its selection, so the row is put back afterwards. The reports of the
    // family are the same for every log.
    const int report = m_reports->currentRow();
    SelectReportFamily(*m_family);
    m_reports->setCurrentRow(report);
}

void frmTallix::showRecent(const QStringList &reports) {
    // Keeps the last three, oldest first: after A, B, C and D these are B, C and D. With fewer
    // than three the start would be negative, hence the maximum.
    m_recent = reports.mid(std::max<qsizetype>(0, reports.size() - recentReports));
    for (int i = 0; i < recentReports; ++i) {
        m_recentEntries[i]->setText(QString("%1). %2").arg(i + 1).arg(m_recent.value(i)));
        m_recentEntries[i]->setVisible(i < m_recent.size());
    }
}

// Called for every change of the queue, so it sets the whole state anew, whoever asked for the
// run.
void frmTallix::showRunning() {
    const Run *run = m_runs.running();
    showStatus();
    for (QWidget *starter : m_starters) starter->setEnabled(!run);
    if (run) return setCursor(Qt::BusyCursor);
    unsetCursor();
    // A list that is disabled loses the focus, so it is given back when the run is over.
    m_reports->setFocus();
}

// A run in progress takes precedence over the note that a request is being served.
void frmTallix::showStatus() {
    if (const Run *run = m_runs.running())
        m_status->setText(text(run->print ? Text::Printing : Text::Preparing));
    else
        m_status->setText(m_isServing ? text(Text::Servicing) : QString());
}

// The checks go from the general to the particular, so that the operator hears of an empty list
// before being asked to select something in it.
void frmTallix::runSelected(bool print) {
    if (m_reports->count() == 0) return tell(this, text(print ? Text::NothingToPrint : Text::NothingToView));
    if (m_family->family == Family::Error && m_errorLogs->currentIndex() < 0)
        return tell(this, text(Text::ChooseErrorLog), QMessageBox::Information);
    if (!m_reports->currentItem())
        return tell(this, text(print ? Text::SelectToPrint : Text::SelectToView), QMessageBox::Warning);

    const QString report = m_reports->currentItem()->text();
    // Only viewed reports are remembered, and before the run starts, so one that fails is in the
    // menu too.
    if (!print) showRecent(m_recent + QStringList(report));
    run(report, print);
}

void frmTallix::run(const QString &report, bool print) {
    Run picked = {
        .data = m_data, .layout = layoutFile(m_family->family, report), .print = print, .isOperators = true};
    if (m_family->family == Family::Error) picked.errorLog = m_errorLogs->currentText();
    // An error-log report reads the chosen log, any other report the main database of the folder.
    const QString database = picked.errorLog.isEmpty() ? m_data.name : picked.errorLog;
    if (!m_data.holds(database)) return tell(this, text(Text::DatabaseNotFound).arg(m_data.path(database)));
    try {
        // Without a result there is nothing to queue. Errors while the run is prepared go to
        // fail(), which may close the window. Those of the run itself arrive later in the
        // callback, which only tells them.
        if (const std::optional<Run> run = RunCannedReport(picked, m_hasClients))
            m_runs.add(*run, [this](const std::optional<Error> &failure) {
                if (!failure) return;
                checkLog();
                tellFailedRun(this, *failure);
            });
    } catch (const Error &error) {
        fail(error);
    }
}

// Logs the error first and then checks the log, so that the operator also learns if the entry
// couldn't be written. Afterwards the window stays open or closes, depending on the error.
void frmTallix::fail(const Error &error) {
    m_data.log(error.number(), error.text());
    checkLog();
    const QString message = text(Text::ErrorWithNumber).arg(error.number()).arg(error.text());
    switch (error.number()) {
        // Another user may release the database, so the operator can try again from the open
        // window.
        case ErrorNumber::Locked:
        case ErrorNumber::DatabaseInUse:
            return tell(this, message + '\n' + text(Text::WhenAvailable), QMessageBox::Information);
        // This case and the next leave the switch by break and reach close(), as another attempt
        // would fail in the same way.
        case ErrorNumber::ComponentMissing:
            tell(this, message + '\n' + text(Text::RubricMissing));
            break;
        case UnfitDatabase:
            tell(this, error.text());
            break;
        default:
            return tell(this, message);
    }
    close();
}

void frmTallix::checkLog() {
    // Also true if the log doesn't exist.
    if (!QFileInfo(m_data.ownLog()).isWritable())
        tell(this, text(Text::LogNotWritten), QMessageBox::Information);
}

void frmTallix::changeDatabase() {
    const QString path = QFileDialog::getOpenFileName(this, withoutAccessKey(text(Text::MenuChangeDatabase)),
                                                      m_data.database(), text(Text::DatabaseFilter));
    if (path.isEmpty()) return;
    if (!path.endsWith(".mdb", Qt::CaseInsensitive))
        return tell(this, text(Text::WrongExtension), QMessageBox::Information);
    const DataFolder data = DataFolder::of(path);
    // The order counts: the folder is linked, then stored as the default, then shown. If one step
    // fails, the later ones are left out and the window keeps its present data.
    if (canLink(data) && showErrors("frmTallix/mnuChangeDB_Click", [&] { data.makeDefault(); }))
        setData(data);
}

void frmTallix::setUpPrinter() {
    const auto printer = PrintSetup::newPrinter();
    // A failure is told, but the dialog still opens, so that the operator can choose a printer
    // there.
    showErrors("frmTallix/mnuPrintSetup_Click", [&] { PrintSetup::requireChosen(*printer); });
    QPrintDialog dialog(printer.get(), this);
    dialog.setWindowTitle(withoutAccessKey(text(Text::MenuPrintSetup)));
    dialog.setOptions(QPrintDialog::PrintShowPageSize);
    for (const QDialogButtonBox *box : dialog.findChildren<QDialogButtonBox *>())
        if (QPushButton *ok = box->button(QDialogButtonBox::Ok)) ok->setText(text(Text::OK));
    // The dialog works on a printer object of its own, so cancelling it leaves the stored setup as
    // it was.
    if (dialog.exec() == QDialog::Accepted)
        showErrors("frmTallix/mnuPrintSetup_Click", [&] { PrintSetup::store(*printer); });
}

void frmTallix::viewLastReport() {
    // A minimized report is only brought back. In any other case the last report is opened from
    // its file.
    if (m_lastReport && m_lastReport->isMinimized()) return m_lastReport->showNormal();
    m_lastReport = openLastReport(m_data.lastReport(), this);
}

}  // namespace runner
