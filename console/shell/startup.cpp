/*
 * Starts, ends and restarts the console. StartUpApplication() sets the error handlers, makes the
 * workspace and loads the RegistryInfo; prepareDatabase() then repeats findDatabase() and the
 * update until a database is usable or the attempt is given up. findDatabase() leaves its result
 * in gDBFolder, gDBName, gDBPath and gErrDBPath, so loadSettings() and the main window must come
 * after it. RestartApplication() closes the window, then runs CloseApplication() and
 * StartUpApplication() in turn.
 */
#include "startup.h"

#include "common.h"
#include "configuration.h"
#include "domain/datafolder.h"
#include "globals.h"
#include "mainwindow.h"
#include "platform/database/maintenance.h"
#include "platform/forms/form.h"
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "recordeditor.h"
#include "schema/dbupdater.h"
#include "shared/windows/help.h"
#include "splash.h"
#include "systemsettings.h"
#include "texts/console/shell.h"
#include "texts/domain/folder.h"

#include <QApplication>

namespace console {

/// Tells the operator why there is no database, and lets him choose one.
static void chooseDatabase(RegistryInfo &registry, const Modules &modules, const QString &why) {
    // While this is set, SaveRegistryInfo() leaves the stored place of the database alone, unless
    // gDefaultDBChanged is set too.
    registry.NoDatabase = true;
    QApplication::beep();
    // Help shows the help page and then asks again; any other answer goes on to the choice.
    while (ask(nullptr, why, QMessageBox::Ok | QMessageBox::Help, QMessageBox::Critical) == QMessageBox::Help)
        readHelp("startup");

    modules.configuration()->chooseDatabase(registry);
}

static bool findDatabase(RegistryInfo &registry, const Modules &modules) {
    QStringList missing;
    if (registry.AssignTheDBPath.isEmpty()) missing.append(text(Text::NoDatabasePath));
    if (registry.AssignDefaltDBName.isEmpty()) missing.append(text(Text::NoDatabaseName));
    if (!missing.isEmpty())
        chooseDatabase(registry, modules, missing.join('\n') + "\n\n" + text(Text::SelectDatabaseInOptions));
    // Tested again, because the choice may have ended without both a folder and a name.
    if (registry.AssignTheDBPath.isEmpty() || registry.AssignDefaltDBName.isEmpty()) {
        showMessage(nullptr, text(Text::CriticalError) + "\n" + text(Text::NoDatabaseSelected),
                    QMessageBox::Critical);
        return false;
    }
    // Cleared before saving, because SaveRegistryInfo() could otherwise skip the folder and name.
    registry.NoDatabase = false;
    registry.SaveRegistryInfo();
    // From here on the flag tells only of a later choice, which prepareDatabase() relies on after
    // a failed update.
    gDefaultDBChanged = false;

    gDBFolder = withSeparator(registry.AssignTheDBPath);
    gDBName = registry.AssignDefaltDBName;
    gDBPath = gDBFolder + gDBName;
    gErrDBPath = gDBFolder + "HFWErr.mdb";
    // A missing error database is made from the template. A failure here is ignored and does not
    // stop the start.
    if (!fileExists(gErrDBPath))
        ignoreErrors([] { compactDatabase(programFolder() + "errtmplt.dat", gErrDBPath); });
    if (fileExists(gDBPath)) return true;
    chooseDatabase(registry, modules,
                   text(Text::CriticalError) + "\n\n" + text(Text::CouldNotLocateFile) + " " + gDBPath +
                       "\n" + text(Text::CorrectInOptions));
    // A database chosen at this point is not opened in this run: the operator is told to start
    // again, and the result is false either way.
    if (const QString chosen = joinPath(registry.AssignTheDBPath, registry.AssignDefaltDBName);
        !registry.AssignDefaltDBName.isEmpty() && fileExists(chosen))
        showMessage(nullptr, text(Text::StartAgainWithDatabase).arg(chosen));
    return false;
}

static std::unique_ptr<DBUpdater> makeUpdater() {
    try {
        return createComponent<DBUpdater>();
    } catch (const Error &error) {
        // The number is kept because tellFailure() picks its wording by it.
        throw Error(error.number(), text(Text::RatchetFile) + " " + text(Text::IsMissing));
    }
}

/// Whether choosing another database helps. Other failures are temporary, or must be mended in this one.
static bool callsForAnotherDatabase(int error) {
    using namespace ErrorNumber;
    return QList<int>{FileNotFound, PathNotFound,     NotADatabase,   DatabaseDamaged,
                      ItemNotFound, PermissionDenied, CannotOpenFile, ReadOnly}
        .contains(error);
}

/// Finds the database and brings it up to date; in place of one that can't be used, the operator chooses.
static bool prepareDatabase(RegistryInfo &registry, const Modules &modules) {
    while (findDatabase(registry, modules)) {
        const auto updater = makeUpdater();
        if (updater->update(gDBPath, gErrDBPath)) return true;
        const QString why =
            QString("Error during update.\n%1\n%2").arg(updater->ErrorNumber).arg(updater->ErrorText);
        if (!callsForAnotherDatabase(updater->ErrorNumber)) {
            showMessage(nullptr, why, QMessageBox::Critical);
            return false;
        }
        chooseDatabase(registry, modules, why);
        // Without a new choice the next round would meet the same database again, so the loop
        // ends.
        if (!gDefaultDBChanged) return false;
    }
    return false;
}

static bool loadSettings() {
    bool damaged = false;
    logErrors("frmMain/InitSystemSettings", [&] {
        try {
            InitSystemSettings();
        } catch (const Error &error) {
            // Noted before the error goes on to logErrors(), since only a damaged database stops
            // the start. After other errors the console goes on with SystemSettingsFlags as they
            // were.
            damaged = error.number() == ErrorNumber::NotADatabase;
            throw;
        }
    });
    if (damaged) {
        showMessage(nullptr, text(Text::DatabaseCorrupted), QMessageBox::Critical);
        return false;
    }
    if (SystemSettingsFlags.DelDeletedCards) CleanTheDeletedCardTable();
    return true;
}

static void warnOfBackup(const RegistryInfo &registry) {
    if (holdsBackups(gDBFolder, registry.AssignBackupPath))
        showMessage(nullptr, text(domain::Text::DatabaseIsBackup).arg(gDBPath), QMessageBox::Warning);
}

static void tellFailure(const Error &error) {
    const bool missing = error.number() == ErrorNumber::ComponentMissing;
    const QString reason = text(Text::ErrorNumberLabel) + QString::number(error.number()) + "\n" +
                           text(Text::ErrorDescriptionLabel) + error.text();
    // A missing component is told in the error's own words; other failures show number and
    // description.
    showMessage(nullptr, missing ? error.text() : reason, QMessageBox::Critical);
}

bool StartUpApplication(const Modules &modules) {
    // Comes first, so that the steps below already report their errors through these handlers.
    setErrorHandlers([](const Error &error, const QString &) { ShowErrorAndLog(error); }, writeToErrorLog);
    frmSplash splash("HFW");
    try {
        // InitSystemSettings() opens the database through this workspace, so it must exist before
        // loadSettings() runs.
        gWorkspace = std::make_unique<Workspace>("MainWS");
        RegistryInfo registry = RegistryInfo::load();
        if (!prepareDatabase(registry, modules) || !loadSettings()) return false;
        warnOfBackup(registry);
        new frmMain(modules, registry);
        splash.staySeen();
        splash.close();
        showNow(gMainForm);                             // the editor takes its place below it
        if (gCurrentView && gMainForm->recordEditor())  // as it was when the console last ended
            gMainForm->recordEditor()->window()->show();
        gRestarting = false;
        return true;
    } catch (const Error &error) {
        gMainForm = nullptr;  // its constructor may have set it before failing
        tellFailure(error);
        return false;
    }
}

void CloseApplication() {
    // The window goes first, while the workspace still exists.
    delete gMainForm;
    gWorkspace.reset();
}

void RestartApplication() {
    // A copy, because the main window that supplies them is deleted before they are used again.
    const Modules modules = gMainForm->modules();
    // Set before the window is asked to close, and taken back if it stays open. After a restart
    // StartUpApplication() clears it.
    gRestarting = true;
    if (!gMainForm->close()) {
        gRestarting = false;
        return;
    }
    CloseApplication();
    if (!StartUpApplication(modules)) QApplication::quit();
}

}  // namespace console
