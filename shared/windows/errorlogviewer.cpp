/*
 * Shows one logging table at a time in a grid, with the whole text of the current row below it.
 * The menu picks a Table, showTable opens its rows, and each change of row comes back through
 * rowShown to showEntry. Printing and deleting also go by m_table, so it must match the rows on
 * show.
 */
#include "errorlogviewer.h"

#include "platform/forms/grid.h"
#include "shared/logging.h"
#include "texts/shared/windows.h"

#include <QHeaderView>
#include <QIcon>
#include <QLayout>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QShortcut>

namespace Text = shared::Text;

struct ErrorLogViewer::Table {
    const char *name;
    const char *item;
    TextEntry text;
    const char *layout;   // of its printed report
    const char *wording;  // the field that may be too long for the grid
};

// The menu handlers keep references to these elements, which last as long as the program. The
// constructor opens the log with the one at index 2, so a new order changes what shows first.
const ErrorLogViewer::Table ErrorLogViewer::Tables[] = {
    {"RadEvavErrors", "mnuIPError", Text::SocketErrors, "eRadEvav Errors.vsr", "Cmd_Err_Desc"},
    {"RadEvavCmds", "mnuCmdError", Text::SocketMessages, "eRadEvav Cmds.vsr", "CompletePacket"},
    {"Errors", "mnuRunTimeError", Text::RunTimeErrors, "eRun Time Errors.vsr", "Description"},
};

ErrorLogViewer::ErrorLogViewer(Workspace &workspace, const QString &path, const QString &title,
                               const QString &menuCaption, QWidget *parent)
    : Form("frmErrLog", title, parent),
      m_workspace(workspace),
      m_db(workspace.open(path)),
      m_grid(new Grid("dbgErrors", m_rows)),
      m_menus(new QMenuBar(this)),
      m_tablesMenu(m_menus->addMenu(menuCaption)) {
    setWindowFlags(Qt::Window);
    setWindowIcon(QIcon(":/icons/log.svg"));
    m_grid->setSelectionMode(Grid::ExtendedSelection);
    // Column widths are measured on about 50 rows, so a long log doesn't slow down the opening.
    m_grid->horizontalHeader()->setResizeContentsPrecision(50);
    setContent(column({m_grid, notesField("txtEntry", {}).readOnly().to(m_entry)}));
    m_entry->setFixedHeight(7 * fontMetrics().lineSpacing());
    connect(&m_rows, &DataSource::rowShown, this, &ErrorLogViewer::showEntry);
    layout()->setContentsMargins(2, 2, 2, 2);
    layout()->setMenuBar(m_menus);
    for (const Table &table : Tables) {
        QAction *item = m_tablesMenu->addAction(text(table.text), this, [this, &table] {
            showErrors(QString("frmErrLog/%1_Click").arg(table.item), [&] { showTable(table); });
        });
        item->setObjectName(table.item);
        item->setCheckable(true);
    }
    showTable(Tables[2]);
    new QShortcut(Qt::Key_Escape, this, [this] { close(); });
    resize(850, 550);
}

void ErrorLogViewer::showTable(const Table &table) {
    // Opened into a local first: if this throws, m_table and m_rows still belong together.
    Recordset rows = m_db.edit(table.name);
    // Set before the rows open, since showEntry reads it as soon as a row is shown, and it is null
    // the first time.
    m_table = &table;
    m_rows.open(std::move(rows));
    m_grid->resizeColumnsToContents();
    for (QAction *item : m_tablesMenu->actions()) item->setChecked(item->objectName() == table.item);
}

void ErrorLogViewer::showEntry() {
    m_entry->clear();
    if (!m_rows.hasRow()) return;
    ignoreErrors([this] { m_entry->setPlainText(m_rows.rows()[m_table->wording].toString()); });
}

QString ErrorLogViewer::layoutName() const {
    return m_table->layout;
}

/// From the last one on, so that the others keep their places.
static void removeRows(Recordset &rows, const QModelIndexList &selected) {
    std::vector<int> places;
    for (const QModelIndex &index : selected) places.push_back(index.row());
    // Sorting through the reverse iterators puts the highest first: 2, 7, 4 become 7, 4, 2.
    std::sort(places.rbegin(), places.rend());
    for (const int place : places) {
        rows.moveTo(qint64(place));
        rows.remove();
    }
}

void ErrorLogViewer::DeleteErrorRow() {
    // Gives one index per row and not per cell, so no row is removed twice.
    const QModelIndexList selected = m_grid->selectionModel()->selectedRows();
    const qint64 place = m_rows.position();
    showErrors("dbgErrors_KeyDown", [&] {
        Transaction together(m_workspace);  // or a thousand rows would take a thousand writes to the disk
        removeRows(m_rows.rows(), selected);
        together.commit();
    });
    m_rows.refresh();
    // Stays at the same place or goes to the new last row: from place 9 of 10 rows, with two
    // removed, to place 7.
    if (m_rows.hasRow()) m_rows.moveTo(std::min(place, m_rows.count() - 1));
}

void ErrorLogViewer::DeleteAllRecords() {
    showErrors("frmErrLog/DeleteAllRecords", [this] { clearLog(m_db, m_table->name); });
    m_rows.refresh();
}
