/*
 * Runs the console's main window from loading to its end. The constructor makes the console's
 * parts in turn and, last of all, the record editor, whose state then drives the menus through
 * updateCommands(). An ordinary close goes through closeEvent(), which asks in mayClose() and then
 * calls unload(); a logout asks in mayLogOut() and leaves the windows standing. AllFormsClosing,
 * gClosing and m_unloaded tell the other methods how far the end has come.
 */
#include "mainwindow.h"

#include "commandstate.h"
#include "common.h"
#include "configuration.h"
#include "converter/transmute.h"
#include "dbutility.h"
#include "editcommands.h"
#include "equipment.h"
#include "filecommands.h"
#include "globals.h"
#include "platform/forms/desktop.h"
#include "platform/forms/form.h"
#include "platform/forms/operation.h"
#include "reports.h"
#include "sitecommands.h"
#include "splash.h"
#include "systemsettings.h"
#include "texts/console/shell.h"
#include "viewcommands.h"

#include <QApplication>
#include <QCloseEvent>
#include <QScopedValueRollback>
#include <QTimer>
#include <QToolBar>

namespace console {

/// Makes one of the console's parts, whose in-process component may be missing.
template <class Maker>
static auto make(const Maker &maker, TextEntry componentText, frmMain &main) {
    try {
        return maker(main);
    } catch (const Error &error) {
        // Only a missing component gets a message that names its file; other errors go on
        // unchanged.
        if (error.number() != ErrorNumber::ComponentMissing) throw;
        throw Error(error.number(), text(componentText) + " " + text(Text::IsMissing));
    }
}

frmMain::frmMain(Modules modules, const RegistryInfo &registry)
    : m_modules(std::move(modules)), m_registry(registry) {
    gMainForm = this;
    setObjectName("frmMain");
    setWindowTitle(text(Text::Halcyon));
    setAttribute(Qt::WA_AlwaysShowToolTips);  // its buttons serve the windows below it

    auto *tools = new QToolBar(this);
    tools->setObjectName("tbToolBar");
    tools->setMovable(false);
    addToolBar(tools);
    setContextMenuPolicy(Qt::NoContextMenu);  // it would offer to hide the toolbar
    m_commands = std::make_unique<Commands>(menuBar(), tools);
    connect(m_commands.get(), &Commands::highlighted, this,
            [this](const QString &caption) { showStatus(menuHelp(caption)); });

    m_windowList.loadRecentWindows();
    provideEditCommands(*this);
    m_siteCommands = make(m_modules.siteCommands, Text::ConduitFile, *this);
    m_reports = make(m_modules.reports, Text::RubricFile, *this);
    m_equipment = m_modules.equipment(*this);
    m_configuration = m_modules.configuration();
    m_file = std::make_unique<FileCommands>(*this);
    gViewStatusBar = consoleSettings.number("ViewStatusBar", 1);
    m_view = std::make_unique<ViewCommands>(*this);
    rememberPlace(this, consoleSettings, "Main", {});
    setFixedHeight(sizeHint().height());
    // At least 800 wide, while the 0 leaves the height to the hint: 640 by 60 becomes 800 by 60.
    resize(sizeHint().expandedTo({800, 0}));
    onLogout(this, [this] { return mayLogOut(); });

    logErrors("frmMain/Form_Load", [this] { recordEditor(); });  // its first place is below this window
}

frmMain::~frmMain() {
    // Cleared before the members are destroyed, so that code which tests gMainForm then finds null
    // and not a half-destroyed window.
    gMainForm = nullptr;
}

RecordEditor *frmMain::recordEditor() {
    if (m_recordEditor || m_makingEditor || AllFormsClosing) return m_recordEditor.get();
    // The rollback resets the flag also when the maker throws, so a later call can try again.
    const QScopedValueRollback making(m_makingEditor, true);  // while it loads it may ask for itself
    m_recordEditor = m_modules.recordEditor(*this);
    updateCommands();
    return m_recordEditor.get();
}

QWidget *frmMain::dialogOwner() const {
    QWidget *active = QApplication::activeWindow();
    QWidget *records = m_recordEditor ? m_recordEditor->window() : nullptr;
    // The whole chain of conditions belongs to the choice of the records; in other cases the
    // active window is returned, which is null while another program is in front.
    return active == this && records && records->isVisible() && !records->isMinimized() ? records : active;
}

void frmMain::showStatus(const QString &status) {
    if (m_recordEditor) m_recordEditor->setStatusText(status);
}

void frmMain::updateCommands() {
    showEditorState(*m_commands, m_recordEditor ? m_recordEditor->state() : EditorState(),
                    SystemSettingsFlags);
}

void frmMain::UpdateWindowList(bool add, QWidget *window) {
    if (add) {
        // The window takes the title that add() returns, because its removal below goes by the
        // title; a title changed in between would no longer match the entry.
        window->setWindowTitle(m_windowList.add(window->windowTitle(), window->objectName()));
        m_view->setCurrentWindow(window->windowTitle());
    } else {
        m_windowList.remove(window->windowTitle());
    }
    m_view->showWindowList();
}

QList<QWidget *> frmMain::otherWindows() const {
    QList<QWidget *> windows;
    for (QWidget *widget : QApplication::topLevelWidgets()) {
        const Qt::WindowType type = widget->windowType();
        // Open menus and tooltips are top-level widgets too, and the window type keeps them out.
        if (widget != this && (type == Qt::Window || type == Qt::Dialog)) windows.append(widget);
    }
    return windows;
}

void frmMain::UnloadAllForms() {
    // From here on recordEditor() makes no new editor, even if a closing window asks for one.
    AllFormsClosing = true;
    QList<QPointer<QWidget>> windows;  // closing one may take others along
    for (QWidget *window : otherWindows()) windows.append(window);
    for (const auto &window : windows)
        if (window) window->close();
    deleteClosedWindows();  // they hold the database open
    m_recordEditor.reset();
    updateCommands();
    AllFormsClosing = false;
}

void frmMain::reopenWindows() {
    if (m_unloaded) return;
    m_windowList.ReopenRecentWindows();
    if (gCurrentView && recordEditor()) recordEditor()->window()->show();
    activateWindow();
}

bool frmMain::mayOfferRepair() const {
    // During unload() the window is hidden, yet a repair can still be taken on, as the last step
    // there looks for it.
    return !m_awaitsRepair && (m_unloaded || isVisible());
}

void frmMain::repairWhenIdle() {
    m_awaitsRepair = true;
    // The flag is enough here: unload() reads it in its last step. It also catches a repair whose
    // timer has not fired before the console closes.
    if (m_unloaded) return;
    const auto repair = [this] {
        m_awaitsRepair = false;
        m_commands->run(Command::mnuFileRepair);
    };
    // Not at once: it closes the window whose handler has asked.
    QTimer::singleShot(0, this, [this, repair] { whenIdle(this, repair); });
}

void frmMain::changeEvent(QEvent *event) {
    QMainWindow::changeEvent(event);
    if (event->type() != QEvent::WindowStateChange) return;
    if (isMinimized()) {
        for (QWidget *window : otherWindows()) {
            if (!window->isVisible() || window->isModal()) continue;  // hiding a dialog would cancel it
            m_minimised.append(window);
            window->hide();
        }
    } else {
        // The list is emptied before the first window shows, so a further state change finds
        // nothing to show twice. Maximising finds it empty as well and changes nothing.
        for (const auto &window : std::exchange(m_minimised, {}))
            if (window) window->show();
    }
}

void frmMain::closeEvent(QCloseEvent *event) {
    // With a conversion running, a close can take two rounds. In the first, mayClose() sets
    // gClosing, and the event is ignored while closeAfterConversion() waits. In the second,
    // gClosing skips the questions, gConverter is null by then, and unload() runs.
    if (!gClosing && !mayClose()) return event->ignore();
    if (gConverter) {  // the command that runs it still needs the windows
        event->ignore();
        return closeAfterConversion();
    }
    unload();
    event->accept();
    if (!gRestarting) QApplication::quit();
}

void frmMain::closeAfterConversion() {
    // A disabled window means that the later close is already arranged, so another attempt adds no
    // second one.
    if (!isEnabled()) return;
    setEnabled(false);
    if (m_recordEditor) m_recordEditor->window()->setEnabled(false);
    whenIdle(this, [this] { close(); });
}

bool frmMain::focusNextPrevChild(bool next) {
    if (!m_recordEditor || !m_recordEditor->window()->isVisible())
        return QMainWindow::focusNextPrevChild(next);
    m_recordEditor->window()->activateWindow();
    if (m_recordEditor->state().transactionMode == TransactionMode::BadOdometers)
        m_recordEditor->transactions().focusOdometer();
    // Tells Qt that the key has been dealt with, or it would look for the next widget in this
    // window.
    return true;
}

static bool confirmed(QWidget *window, TextEntry question) {
    return ask(window, text(question)) == QMessageBox::Yes &&
           ask(window, text(Text::AreYouSure)) == QMessageBox::Yes;
}

static bool holdsEdits(const QWidget &window) {
    return std::ranges::any_of(window.findChildren<Fields *>(), &Fields::changed);
}

bool frmMain::mayLeaveOthers() {
    // Without a busy part there is no question. A No about the reports ends it before the site
    // question comes up.
    if (m_reports->isBusy() && !confirmed(this, Text::ReporterBusy)) return false;
    return !m_siteCommands->isServerBusy() || confirmed(this, Text::CommunicationActive);
}

/// Leaves all windows as they are: the logout may still be cancelled by another program.
bool frmMain::mayLogOut() {
    // Minimising has hidden the other windows, and the loop below passes over hidden ones. Without
    // this their edits would be lost unasked.
    if (isMinimized()) showNormal();
    const QList<QWidget *> windows = otherWindows();
    // Held as QPointers because a window may go while a question about another is open.
    for (const QPointer<QWidget> &window : QList<QPointer<QWidget>>(windows.begin(), windows.end())) {
        const bool isOpenForm = qobject_cast<Form *>(window) && window->isVisible();
        if (isOpenForm && holdsEdits(*window) && !mayLoseEdits(window)) return false;
    }
    if (!QApplication::activeModalWidget()) {
        if (!offerToSave()) return false;
    } else if (m_recordEditor && m_recordEditor->state().isChanged) {
        // The command that has opened the dialog counts on the record as it is.
        if (!mayLoseEdits(m_recordEditor->window())) return false;
    }
    if (!mayLeaveOthers()) return false;
    // GNOME waits for the answer only, not for unload(). Long work may have the database to itself.
    if (!isLongWorkRunning()) logErrors("frmMain/Form_QueryUnload", [this] { backUpWhenDue(); });
    return true;
}

bool frmMain::offerToSave() {
    return !m_recordEditor || m_recordEditor->SaveAnyChangeHasBeenMade();
}

bool frmMain::mayClose() {
    if (!offerToSave()) return false;
    if (!mayLeaveOthers()) return false;
    if (gConverter) {
        // True from Cancel() keeps the console open. Otherwise gClosing lets the next close
        // through without asking again.
        if (gConverter->Cancel()) return false;
        gClosing = true;
    }
    // Comes after the last question, so that a refusal leaves the server as it was.
    if (m_siteCommands->isServerLoaded()) m_siteCommands->leaveServer();
    return true;
}

/// Every step runs, whatever became of the one before: nothing keeps the console from ending now.
void frmMain::unload() {
    if (std::exchange(m_unloaded, true)) return;
    hide();
    for (QWidget *window : otherWindows()) window->hide();
    const MsgSplash message(text(gRestarting ? Text::SwitchingDatabase : Text::Exiting), !gRestarting);
    // The order counts. The window list is saved before UnloadAllForms() closes the windows, which
    // take themselves off it, and a waiting repair comes last, when they no longer hold the
    // database open.
    logErrors(
        "frmMain/Form_Unload",
        [this] {
            // An ordinary close has left the server in mayClose(); a logout goes through
            // mayLogOut(), which does not.
            if (isEnding() && m_siteCommands->isServerLoaded()) m_siteCommands->leaveServer();
        },
        [this] {
            if (m_reports->isLinked()) m_reports->closeReporter();
        },
        // Time for the other programs to answer; short at a logout, where the desktop waits only seconds.
        [] { waitFor(isEnding() ? 300 : 3000); }, [this] { backUpWhenDue(); },
        [this] { m_windowList.SaveRecentWindows(); },
        [this] {
            if (SystemSettingsFlags.UsePrevReportParams) m_reports->SaveCannedRptParams();
        },
        [this] { UnloadAllForms(); },
        [this] {
            if (m_awaitsRepair) HFWRepairDB(*this);
        });
}

// Reached from a logout and from unload(). The time is saved after the backup has returned, so one
// that throws is not recorded as done.
void frmMain::backUpWhenDue() {
    if (!m_registry.isBackupDue(QDate::currentDate())) return;
    HFWBackupDB(m_registry);
    m_registry.saveLastTimeBackup();
}

}  // namespace console
