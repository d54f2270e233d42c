#include "errorlog.h"

#include "common.h"
#include "globals.h"
#include "mainwindow.h"
#include "platform/database/schema.h"
#include "platform/forms/grid.h"
#include "platform/system/files.h"
#include "reports.h"
#include "texts/console/shell.h"

#include <QHeaderView>
#include <QIcon>
#include <QLayout>
#include <QMenuBar>
#include <QShortcut>

namespace console {

struct frmErrLog::Table {
    const char *name;
    const char *item;
    TextEntry text;
    const char *layout;  // of its printed report
};

const frmErrLog::Table frmErrLog::Tables[] = {
    {"RadEvavErrors", "mnuIPError", Text::SocketErrors, "eRadEvav Errors.vsr"},
    {"RadEvavCmds", "mnuCmdError", Text::SocketMessages, "eRadEvav Cmds.vsr"},
    {"Errors", "mnuRunTimeError", Text::RunTimeErrors, "eRun Time Errors.vsr"},
};

static QString logFileOf(const QString &program) {
    const std::pair<TextEntry, const char *> programs[] = {{Text::ConsoleLog, "HFWerr.mdb"},
                                                           {Text::ReporterLog, "Tallixerr.mdb"},
                                                           {Text::HarborClerkLog, "HCerr.mdb"},
                                                           {Text::SchedulerLog, "KELTerr.mdb"}};
    for (const auto &[name, file] : programs)
        if (program.trimmed() == text(name)) return file;
    return {};
}

void openErrorLog(const QString &caption, const QString &fileName) {
    const QString file = fileName.isEmpty() ? logFileOf(caption) : fileName;
    if (fileExists(gDBFolder + file))
        showErrors("frmErrLog/Form_Load", [&] { (new frmErrLog(caption, file))->QWidget::show(); });
    else
        showMessage(gMainForm, "Cannot found the error log database (" + file + ").", QMessageBox::Critical,
                    "Error Messages");
}

frmErrLog::frmErrLog(const QString &caption, const QString &fileName)
    : Form("frmErrLog", caption + ' ' + text(Text::ErrorLogs)),
      m_caption(caption),
      m_fileName(fileName),
      m_db(gWorkspace->open(gDBFolder + fileName)) {
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowFlags(Qt::Window);
    setWindowIcon(QIcon(":/icons/log.svg"));
    m_grid = new Grid("dbgErrors", m_rows);
    m_grid->setSelectionMode(Grid::ExtendedSelection);
    m_grid->horizontalHeader()->setResizeContentsPrecision(50);
    setContent(m_grid);
    layout()->setContentsMargins(2, 2, 2, 2);
    addMenus();
    show(Tables[2]);

    new QShortcut(Qt::Key_Escape, this, [this] { close(); });
    new QShortcut(
        Qt::Key_Delete, m_grid, [this] { DeleteErrorRow(); }, Qt::WidgetShortcut);
    resize(850, 550);
    rememberPlace(this, consoleSettings, "frmErrLog", {1300, 1500});
    My.GetMorePower(this);
}

void frmErrLog::addMenus() {
    auto *bar = new QMenuBar(this);
    QMenu *logs = bar->addMenu(text(Text::LogsMenu));
    for (const Table &table : Tables) {
        QAction *item = logs->addAction(text(table.text), this, [this, &table] {
            showErrors(QString("frmErrLog/%1_Click").arg(table.item), [&] { show(table); });
        });
        item->setObjectName(table.item);
        item->setCheckable(true);
        m_tableItems += item;
    }
    QAction *print = bar->addAction(text(Text::PrintLog), this, [this] { this->print(); });
    print->setObjectName("mnuErrLogPrint");
    print->setEnabled(gMainForm && gMainForm->reports());
    bar->addAction(text(Text::EmptyLog), this, [this] { DeleteAllRecords(); })->setObjectName("mnuErrClear");
    bar->addAction(text(Text::ExitLog), this, [this] { exit(); })->setObjectName("mnuErrExit");
    layout()->setMenuBar(bar);
}

void frmErrLog::show(const Table &table) {
    m_rows.open(m_db.edit(table.name));
    m_grid->resizeColumnsToContents();
    m_table = &table;
    for (qsizetype i = 0; i < m_tableItems.size(); ++i) m_tableItems[i]->setChecked(&Tables[i] == m_table);
}

void frmErrLog::print() {
    showErrors("frmErrLog/mnuErrLogPrint_Click",
               [this] { gMainForm->reports()->PrintErrorLog(m_table->layout, m_fileName); });
}

/// From the last one on, so that the others keep their places.
static void removeRows(Recordset &rows, const QModelIndexList &selected) {
    std::vector<int> places;
    for (const QModelIndex &index : selected) places.push_back(index.row());
    std::sort(places.rbegin(), places.rend());
    for (const int place : places) {
        rows.moveTo(qint64(place));
        rows.remove();
    }
}

void frmErrLog::DeleteErrorRow() {
    const QModelIndexList selected = m_grid->selectionModel()->selectedRows();
    const qint64 place = m_rows.position();
    showErrors("dbgErrors_KeyDown", [&] {
        Transaction together(*gWorkspace);  // or a thousand rows would take a thousand writes to the disk
        removeRows(m_rows.rows(), selected);
        together.commit();
    });
    m_rows.refresh();
    if (m_rows.hasRow()) m_rows.moveTo(std::min(place, m_rows.count() - 1));
}

void frmErrLog::DeleteAllRecords() {
    showErrors("frmErrLog/DeleteAllRecords",
               [this] { m_db.execute("DELETE FROM " + quotedName(m_table->name)); });
    m_rows.refresh();
}

void frmErrLog::exit() {
    m_caption.clear();
    close();
}

void frmErrLog::done(int result) {
    Form::done(result);
    My.DistroyThePower();
    if (isMinimized()) return;
    ignoreErrors([this] { Settings(consoleSettings).set("frmErrLogCurCaption", m_caption); });
}

}  // namespace console
