/*
 * Connects the commands of the View and Windows menus to the record editor, the code tables, the
 * logs and the other windows. The constructor provides the commands and makes a fixed set of
 * window items, which showWindowList() then fills, hides and marks from the main window's list.
 * activate() brings the chosen window forward and has the list shown anew. The choices that
 * outlast a command are kept in gCurrentView, gViewStatusBar and m_currentWindow.
 */
#include "viewcommands.h"

#include "commandstate.h"
#include "common.h"
#include "configuration.h"
#include "equipment.h"
#include "errorlog.h"
#include "globals.h"
#include "mainwindow.h"
#include "platform/forms/messages.h"
#include "platform/forms/steps.h"
#include "platform/forms/textviewer.h"
#include "pollstatus.h"
#include "startup.h"
#include "texts/console/shell.h"

#include <QAction>
#include <QApplication>
#include <QMenu>
#include <QTimer>

namespace console {

namespace {
struct CodeTable {
    Command item;
    int entry;  // in the code-table editor's list
};
// The numbers are positions in the editor's list, not a running count: entry 2 has no command
// here.
constexpr CodeTable CodeTables[] = {
    {Command::mnuViewCStatus, 0},   {Command::mnuViewProds, 1},   {Command::mnuViewProdRest, 3},
    {Command::mnuViewQtyRest, 4},   {Command::mnuViewReasons, 5}, {Command::mnuViewDLimit, 6},
    {Command::mnuViewQLowLimit, 7}, {Command::mnuViewQHLimit, 8}, {Command::mnuViewMethod, 9},
};

struct Log {
    Command item;
    const char *file;
};
// These are looked up in the settings folder, unlike the text log of transactions, which lies
// beside the main database.
constexpr Log ServerLogs[] = {
    {Command::mnuViewTxtPoll, "commdet.log"},
    {Command::mnuViewTxtComErr, "commerr.log"},
};
constexpr Log ErrorLogs[] = {
    {Command::mnuViewHFW, "HFWerr.mdb"},
    {Command::mnuViewReport, "Tallixerr.mdb"},
    {Command::mnuViewScheduler, "KELTerr.mdb"},
};
}  // namespace

ViewCommands::ViewCommands(frmMain &main) : m_main(main), m_commands(main.commands()) {
    provideRecordEditor();
    provideCodeTables();
    provideLogs();
    m_commands.provide(Command::mnuViewFuelProv, [this] { m_main.equipment().showFuelProviders(); });
    m_commands.provide(Command::mnuViewGT, [this] {
        m_main.equipment().showSiteGaugeData(withoutAccessKey(m_commands.action(Command::mnuViewGT)->text()));
    });

    QMenu *windows = m_commands.menu(Command::mnuWindows);
    // The items are made once and keep their index, so item i stands for whatever entry i of the
    // window list is at the time.
    for (int i = 0; i < WindowList::Size; ++i) {
        QAction *item = windows->addAction(QString(), windows, [this, i] { activate(i); });
        item->setObjectName(QString("mnuWin%1").arg(i));
        item->setCheckable(true);
        m_windowItems.append(item);
    }
    showWindowList();
}

void ViewCommands::provideRecordEditor() {
    // A lambda before C++20 can't capture a structured binding by name, hence the copy "tab =
    // tab"; the loops below do the same.
    for (const auto &[item, button, tab] : TabCommands)
        m_commands.provide(item, [this, tab = tab] { showEditor(tab); });
    m_commands.provide(Command::mnuViewStBar, [this] { toggleStatusBar(); });
    m_commands.setChecked(Command::mnuViewStBar, gViewStatusBar);
}

void ViewCommands::provideCodeTables() {
    for (const auto &[item, entry] : CodeTables)
        m_commands.provide(item, [this, entry = entry] { editCodeTable(entry); });
    m_commands.provide(Command::mnuViewOptions, [this] { editOptions(); });
}

void ViewCommands::provideLogs() {
    for (const auto &[item, file] : ServerLogs)
        m_commands.provide(item, [file = file] { openTextFile(Settings::folder() + file); });
    m_commands.provide(Command::mnuViewTxtTrans, [] { openTextFile(gDBFolder + "TextLog.Txt"); });
    for (const auto &[item, file] : ErrorLogs) {
        // The program's name is the menu item's own caption without its access key, read once
        // while the command is provided.
        const QString program = withoutAccessKey(m_commands.action(item)->text());
        m_commands.provide(item, [program, file = file] { openErrorLog(program, file); });
    }
    m_main.windowList().setOpener("frmErrLog", [](const QString &caption) {
        // Recovers the program's name from a window caption that ends with the ErrorLogs text: if
        // that has 10 characters, the last 10 are cut off and the spaces around the rest trimmed.
        openErrorLog(caption.left(caption.size() - text(Text::ErrorLogs).size()).trimmed());
    });
    m_commands.provide(Command::mnuViewPStatus, [this] {
        showErrors("frmPollStatus/Form_Load",
                   [this] { frmPollStatus(gWorkspace->open(gDBPath), m_main.dialogOwner()).exec(); });
    });
}

void ViewCommands::showEditor(RecordEditor::Tab tab) {
    RecordEditor &editor = *m_main.recordEditor();
    // Remembered so that StartUpApplication() shows the editor again.
    gCurrentView = true;

    QWidget *window = editor.window();
    if (window->isMinimized()) window->showNormal();
    window->show();
    window->raise();
    window->activateWindow();
    // The editor may stay on its tab while a changed record is left unsaved, so the commands are
    // updated from its state afterwards.
    editor.setCurrentTab(tab);
    m_main.updateCommands();
}

void ViewCommands::editCodeTable(int table) {
    // The Cards tab reads its code tables again only if editCodeTable() returns true and there is
    // a record editor.
    if (m_main.configuration().editCodeTable(table, m_main.dialogOwner()) && m_main.recordEditor())
        m_main.recordEditor()->cards().CardTabSupListBoxUpdate();
}

void ViewCommands::editOptions() {
    m_main.configuration().editOptions(m_main.dialogOwner());
    if (!gDefaultDBChanged) return;
    // Cleared before asking, so that a "No" does not bring the question back the next time the
    // options are edited.
    gDefaultDBChanged = false;
    // Runs from the event loop once this method has returned, because restarting deletes the main
    // window that is still in use here.
    if (ask(&m_main, text(Text::OtherDatabaseSelected)) == QMessageBox::Yes)
        QTimer::singleShot(0, qApp, RestartApplication);
}

void ViewCommands::toggleStatusBar() {
    // The new state is the opposite of the present mark. Global, mark and editor are then set
    // alike.
    gViewStatusBar = !m_commands.isChecked(Command::mnuViewStBar);
    m_commands.setChecked(Command::mnuViewStBar, gViewStatusBar);
    m_main.recordEditor()->TurnOnTheStatusBar(gViewStatusBar);
}

void ViewCommands::showWindowList() {
    const auto &entries = m_main.windowList().entries();
    // Items past the end of the list are hidden and emptied: with three entries, items 0 to 2
    // show. Entries beyond the last item are not listed.
    for (int i = 0; i < m_windowItems.size(); ++i) {
        const bool used = i < int(entries.size());
        m_windowItems[i]->setVisible(used);
        m_windowItems[i]->setText(used ? WindowList::menuText(i, entries[i].caption) : QString());
        m_windowItems[i]->setChecked(used && entries[i].caption == m_currentWindow);
    }
    m_commands.setEnabled(Command::mnuWindows, !entries.empty());
}

void ViewCommands::activate(int index) {
    // The index must be that of a present entry, which holds because showWindowList() hides the
    // other items.
    const QString caption = m_main.windowList().entries()[index].caption;
    for (QWidget *window : m_main.otherWindows()) {
        // Windows are told apart by title alone, so of two with the same title the first is taken.
        if (window->windowTitle() != caption) continue;
        RecordEditor *editor = m_main.recordEditor();
        // The editor is opened through the command of its current tab, which leads to
        // showEditor(). TabCommands must therefore stay in the order of RecordEditor::Tab.
        if (editor && window == editor->window())
            m_commands.run(TabCommands[editor->currentTab()].item);
        else
            window->showNormal();
        window->raise();
        window->activateWindow();
        m_currentWindow = caption;
        ShowStatusText(caption);
        break;
    }
    // Also needed when no window matched: clicking a checkable item flips its mark, and this sets
    // the marks right again.
    showWindowList();
}

}  // namespace console
