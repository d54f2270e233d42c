/*
 * Carries out the commands for the database file, the archive and the help pages. Archiving,
 * backing up, repairing and compacting begin with the offer to save, and stop there if it returns
 * false. Opening another database changes the global folder, name and path that other code reads,
 * and then reopens the record editor's window if there is an editor. The commands hold a pointer
 * to this object, so it must live as long as they can be run.
 */
#include "filecommands.h"

#include "about.h"
#include "common.h"
#include "configuration.h"
#include "dbutility.h"
#include "domain/datafolder.h"
#include "equipment.h"
#include "globals.h"
#include "mainwindow.h"
#include "platform/forms/messages.h"
#include "platform/system/files.h"
#include "recordeditor.h"
#include "reports.h"
#include "shared/windows/help.h"
#include "texts/domain/folder.h"

#include <QFileDialog>

namespace console {

FileCommands::FileCommands(frmMain &main) : m_main(main), m_commands(main.commands()) {
    m_commands.provide(Command::mnuFileOpen, [this] { open(); });
    m_commands.provide(Command::mnuFileArchive, [this] { archive(); });
    m_commands.provide(Command::mnuFileBackup, [this] {
        if (m_main.offerToSave()) HFWBackupDB(m_main.registry());
    });
    m_commands.provide(Command::mnuFileCmpt, [this] { compact(); });
    m_commands.provide(Command::mnuFileRepair, [this] {
        if (m_main.offerToSave()) HFWRepairDB(m_main);
    });
    m_commands.provide(Command::mnuFileExit, [this] { m_main.close(); });

    m_commands.provide(Command::mnuHelpContents, [this] { showHelp("contents", &m_main); });
    m_commands.provide(Command::mnuHelpDosUser, [this] { showHelp("dosusers", &m_main); });
    m_commands.provide(Command::mnuHelpAbout, [this] { frmAbout("HFW ", m_main.dialogOwner()).exec(); });
}

void FileCommands::open() {
    const QString path =
        QFileDialog::getOpenFileName(&m_main, "Select The Database", gDBFolder, "Halcyon DataBase (*.mdb)");
    // A cancelled file dialog gives an empty path. The editor is reopened only after the globals
    // name the new database.
    if (path.isEmpty() || !useDatabase(path, m_main) || !m_main.recordEditor()) return;
    m_main.recordEditor()->window()->close();
    m_main.recordEditor()->window()->show();
}

// Both checks come before the first change, so a refused file leaves the globals and the registry
// values as they were.
bool useDatabase(const QString &path, frmMain &main) {
    const QFileInfo file(path);
    // The comparison is exact: "hfw.mdb" is refused.
    if (file.fileName() != "HFW.mdb" && file.fileName() != "HFW test.mdb") {
        showMessage(&main, "You have selected a wrong database, try again.");
        return false;
    }
    RegistryInfo &registry = main.registry();
    if (holdsBackups(file.path(), registry.AssignBackupPath)) {
        showMessage(&main, text(domain::Text::DatabaseIsBackup).arg(path), QMessageBox::Warning);
        return false;
    }
    const QString folder = withSeparator(file.path());
    // Only a different folder raises the question. Going from "HFW.mdb" to "HFW test.mdb" in the
    // default folder switches the database without asking, and the default name stays "HFW.mdb".
    if (folder.compare(withSeparator(registry.AssignTheDBPath), Qt::CaseInsensitive) != 0 &&
        ask(&main, "The DB path has been changed.\nSet changes as default path") == QMessageBox::Yes) {
        registry.AssignTheDBPath = file.path();
        registry.AssignDefaltDBName = file.fileName();
    }
    // Done whatever the answer was: No keeps the old default, but the chosen database is used now.
    // The folder ends with a separator, which the path built from it relies on.
    gDBFolder = folder;
    gDBName = file.fileName();
    gDBPath = gDBFolder + gDBName;
    return true;
}

void FileCommands::archive() {
    QWidget *owner = m_main.dialogOwner();  // after a question there is none for a moment
    if (!m_main.offerToSave()) return;
    m_main.configuration().archive(owner);
    // Needed even when there is no record editor, hence before that check.
    m_main.equipment().refreshSiteGaugeData();
    RecordEditor *editor = m_main.recordEditor();
    if (!editor) return;
    const TransactionMode mode = editor->state().transactionMode;
    // These two lists stay as they are. Editing falls back to Browsing and is then refreshed; the
    // other modes are just refreshed.
    if (mode == TransactionMode::Incomplete || mode == TransactionMode::BadOdometers) return;
    if (mode == TransactionMode::Editing) editor->setTransactionMode(TransactionMode::Browsing);
    editor->transactions().TransTabRefresh();
}

void FileCommands::compact() {
    if (!m_main.offerToSave()) return;
    // Comes after the offer to save, so that backing out leaves the reporter open, and before the
    // compacting starts.
    if (m_main.reports().isLinked()) m_main.reports().closeReporter();
    HFWCompactDB(m_main);
}

}  // namespace console
