/*
 * Opens a viewer on the log file of one program, with menu items to print it, empty it and leave.
 * The file is either given or derived from the caption, and is looked for in the folder of the
 * main database before a window is made. The window owns itself and is deleted once closed. On
 * closing it saves its caption in the settings, and the way it was closed decides what is saved.
 */
#include "errorlog.h"

#include "common.h"
#include "globals.h"
#include "mainwindow.h"
#include "platform/forms/grid.h"
#include "platform/system/files.h"
#include "reports.h"
#include "texts/console/shell.h"

#include <QMenuBar>
#include <QShortcut>

namespace console {

// The caption must equal the program's displayed name apart from blanks around it; any other gives
// an empty file name.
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
        showErrors("frmErrLog/Form_Load", [&] { (new frmErrLog(caption, file))->show(); });
    else
        showMessage(gMainForm, "Cannot found the error log database (" + file + ").", QMessageBox::Critical,
                    "Error Messages");
}

frmErrLog::frmErrLog(const QString &caption, const QString &fileName)
    : ErrorLogViewer(*gWorkspace, gDBFolder + fileName, caption + ' ' + text(Text::ErrorLogs),
                     text(Text::LogsMenu)),
      m_caption(caption),
      m_fileName(fileName) {
    // No pointer to the window is kept when it is opened, so it has to delete itself.
    setAttribute(Qt::WA_DeleteOnClose);
    menus().addAction(text(Text::PrintLog), this, [this] { print(); })->setObjectName("mnuErrLogPrint");
    menus()
        .addAction(text(Text::EmptyLog), this, [this] { DeleteAllRecords(); })
        ->setObjectName("mnuErrClear");
    menus().addAction(text(Text::ExitLog), this, [this] { exit(); })->setObjectName("mnuErrExit");
    // Works only while the grid itself has the focus, so Delete keeps its usual meaning in other
    // fields.
    new QShortcut(
        Qt::Key_Delete, &grid(), this, [this] { DeleteErrorRow(); }, Qt::WidgetShortcut);
    rememberPlace(this, consoleSettings, "frmErrLog", {1300, 1500});
    My.GetMorePower(this);
}

void frmErrLog::print() {
    showErrors("frmErrLog/mnuErrLogPrint_Click",
               [this] { gMainForm->reports().PrintErrorLog(layoutName(), m_fileName); });
}

// The caption is cleared before closing because done() saves it: this way an empty one is stored,
// while closing the window by other means stores the program's name.
void frmErrLog::exit() {
    m_caption.clear();
    close();
}

// Counterpart of the constructor's GetMorePower call. A window closed while minimized leaves the
// saved caption as it was.
void frmErrLog::done(int result) {
    Form::done(result);
    My.DistroyThePower();
    if (isMinimized()) return;
    // A failure to save must not disturb the closing.
    ignoreErrors([this] { Settings(consoleSettings).set("frmErrLogCurCaption", m_caption); });
}

}  // namespace console
