/*
 * Gives the console's windows a shared status line, error box and error log. The status text and
 * the offer of a repair go through the main window, and both are left out while there is none.
 * Showing an error and logging it are separate calls, so a caller that wants both must make both.
 */
#include "common.h"

#include "domain/settingskeys.h"
#include "globals.h"
#include "mainwindow.h"
#include "platform/database/maintenance.h"
#include "platform/database/schema.h"
#include "platform/forms/messages.h"
#include "platform/forms/textviewer.h"
#include "shared/logging.h"

#include <QApplication>

namespace console {

// Built during static initialization, so a global object in another source file must not use it in
// its own constructor.
const Settings consoleSettings(SettingsKey::Console);

void ShowStatusText(const QString &status, bool wait) {
    if (gMainForm)
        gMainForm->showStatus(status.isEmpty() ? text(Text::Ready)
                              : wait           ? status + text(Text::PleaseWait)
                                               : status);
}

static QString errorMessage(const QString &number, const QString &description, bool mentionLog) {
    const QString message = text(Text::ErrorOccurred) + "\n\n" + text(Text::ErrorNumberLabel) + number +
                            "\n" + text(Text::ErrorDescriptionLabel) + description;
    return mentionLog ? message + "\n\n" + text(Text::ViewErrorLog) : message;
}

void ShowErrorAndLog(const Error &error, bool mentionLog) {
    QApplication::beep();
    const QString message = errorMessage(QString::number(error.number()), error.text(), mentionLog);
    // The repair is offered only when the error calls for one and the main window allows it;
    // otherwise this is a plain message.
    if (!needsRepair(error) || !gMainForm || !gMainForm->mayOfferRepair())
        showMessage(nullptr, message, QMessageBox::Warning);
    else if (ask(nullptr, message + "\n\n" + text(Text::RepairQuestion), QMessageBox::Yes | QMessageBox::No,
                 QMessageBox::Warning) == QMessageBox::Yes)
        gMainForm->repairWhenIdle();
}

void ShowErrorAndLog(const QString &number, const QString &description, bool mentionLog) {
    QApplication::beep();
    const QString message = errorMessage(number, description, mentionLog);
    // Without a description, or when the log isn't mentioned, there is no question to answer and
    // the log isn't opened.
    if (!mentionLog || description.isEmpty())
        showMessage(nullptr, message, QMessageBox::Warning);
    else if (ask(nullptr, message) == QMessageBox::Yes)
        openTextFile(gDBFolder + "TextLog.Txt");
}

void writeToErrorLog(const Error &error, const QString &source) {
    LogError(error.number(), error.text(), "R", gErrDBPath, source);
}

bool CanOpenDatabase(const QString &path, const QString &table) {
    try {
        // A missing file, a damaged one and one that can't be opened all give false. Read-only
        // access leaves the file as it was found.
        Workspace workspace("Test");
        return Schema(workspace.open(path, Workspace::ReadOnly)).hasTable(table);
    } catch (const Error &) {
        return false;
    }
}

}  // namespace console
