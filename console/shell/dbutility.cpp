/*
 * Backs up, repairs and compacts the databases, and marks accounts as deleted. HFWBackupDB()
 * checks the folder and hands over to copyDatabases(), whose order of steps keeps rows that only
 * the old copies still have. Repair and compacting share workOnDatabase(), which closes the
 * windows, works behind a splash and opens them again. Backup steps, compacting and deletion run
 * in tellErrors(), which turns a failure into false so that the caller decides whether to go on.
 */
#include "dbutility.h"

#include "backupfolder.h"
#include "common.h"
#include "domain/archive.h"
#include "domain/cardupdatefile.h"
#include "domain/datafolder.h"
#include "domain/polledcopy.h"
#include "globals.h"
#include "mainwindow.h"
#include "platform/database/lineage.h"
#include "platform/database/maintenance.h"
#include "platform/forms/desktop.h"
#include "platform/forms/messages.h"
#include "platform/forms/steps.h"
#include "platform/forms/waits.h"
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "schema/dbupdater.h"
#include "shared/logging.h"
#include "splash.h"
#include "systemsettings.h"
#include "texts/console/databases.h"
#include "texts/console/shell.h"
#include "texts/domain/folder.h"

#include <QApplication>
#include <QDir>
#include <QFileInfo>

namespace console {

/// Shows and logs a failure of which the error log has no more to say.
static bool tellErrors(const QString &source, const std::function<void()> &work) {
    return logErrors(source, [&] {
        try {
            work();
        } catch (const Error &error) {
            ShowErrorAndLog(error, false);
            // Thrown on so that logErrors() gets to log it and report the failure to the caller.
            throw;
        }
    });
}

// ---- Backup ----

bool hasBackupFolder(const QString &folder, QWidget *parent) {
    if (QDir(folder).exists()) return true;
    if (ask(parent, text(Text::CreateBackupDirectory)) != QMessageBox::Yes) return false;
    makeOwnersFolder(folder);
    return true;
}

/// The operator may keep the copy that is there.
static bool mayOverwrite(const QString &copy) {
    if (!fileExists(copy)) return true;
    QApplication::beep();
    return ask(nullptr, text(Text::BackupQuestion), QMessageBox::Ok | QMessageBox::Cancel,
               QMessageBox::Warning) == QMessageBox::Ok;
}

static void backUp(const BackedUpFile &database) {
    ignoreErrors([&] { markLineage(database.original); });  // a full disk must not prevent the backup
    backUpDatabase(database.original, database.copy);
}

/// Fails also where the archive should exist and doesn't.
static void backUpArchive(const BackedUpFile &archive) {
    Workspace reading;
    Database main;  // one that can't be read is reported by its own backup
    const bool isReadable = ignoreErrors([&] { main = reading.open(gDBPath, Workspace::ReadOnly); });
    // An archive on the disk is backed up even if the main database can't be read. Only when the
    // file is missing does openArchive() have to find out from the main database whether there
    // should be one.
    if (fileExists(archive.original) || (isReadable && openArchive(reading, main))) backUp(archive);
}

/// Whether the main database has a new copy, whatever became of the others.
static bool copyDatabases(const QString &folder, MsgSplash &message) {
    const auto inBoth = [&](const QString &name) {
        return BackedUpFile{gDBFolder + name, joinPath(folder, name)};
    };
    const BackedUpFile main = inBoth(gDBName), scheduler = inBoth("KELT.mdb");
    // Both paths are derived from the main database's, so the archive's copy lies where the main
    // copy, opened as a database, would look for it.
    const BackedUpFile archive{archivePath(main.original), archivePath(main.copy)};
    const QList<BackedUpFile> databases{main, scheduler, archive};
    // Each step shows its own failure and gives false; whether that ends the backup is decided
    // below, step by step.
    const auto step = [&](const std::function<void()> &work) {
        return tellErrors("HFWBackupDB", [&] { message.run(work); });
    };
    QString aside;
    const auto setAside = [&] {
        QList<BackedUpFile> all = databases;
        // The card updates in the backup folder belong to the old copies, so they are kept
        // together with them.
        for (const QString &name : cardUpdatesIn(folder)) all << inBoth(name);
        aside = setBackupAside(folder, all);
    };
    // Must come before the first copy is made: if the old files can't be kept, nothing may be
    // overwritten.
    if (holdsLostRows(databases) && !step(setAside)) return false;

    // Until the archive has a new copy, only the main database's old one has the rows archived since.
    const auto keepArchivedRows = [&] {
        if (holdsArchivedRows(main)) setAside();
    };
    const bool isArchiveSafe = step([&] { backUpArchive(archive); });
    // Say rows were archived after the last backup and the archive now fails to copy. The old main
    // copy is then the only backup of those rows, so it is set aside first, and if that fails too
    // the main database isn't copied. Nothing is done twice when the folder was already set aside
    // above.
    if (!isArchiveSafe && aside.isEmpty() && !step(keepArchivedRows)) return false;

    const bool copied = step([&] { backUp(main); });
    // The card updates go with the main copy they match, so they stay as they are when that copy
    // failed.
    if (copied) step([&] { backUpCardUpdates(gDBFolder, folder); });
    // The polled files and the scheduler are tried whatever happened before, and their failure
    // doesn't change the result.
    step([&] { copyPolledFiles(gDBFolder); });
    step([&] {
        if (!fileExists(scheduler.original))
            throw Error(ErrorNumber::FileNotFound, text(Text::NoSchedulerDatabase));
        backUp(scheduler);
    });
    // Hidden first, so that the splash doesn't stand in the way of the message.
    message.hide();
    if (copied && !aside.isEmpty()) showMessage(nullptr, text(Text::BackupSetAside).arg(aside));
    return copied;
}

void HFWBackupDB(RegistryInfo &registry) {
    const QString folder = registry.AssignBackupPath;
    if (folder.isEmpty() || folder == "\\" || folder == "/")
        return showMessage(nullptr, text(Text::NoBackupDirectory) + "\n\n" + text(Text::NotBackedUp),
                           QMessageBox::Warning);

    MsgSplash message(text(Text::BackingUp));
    bool answers = false, exists = false;
    const auto look = [&] {
        // Kept short while the console is ending, so that a silent folder doesn't hold up the exit
        // for half a minute.
        const int patience = isEnding() ? 5 : 30;  // seconds: a disk may have to wake up
        message.run([&] { answers = folderAnswers(folder, patience); });
        if (!answers)
            throw Error(ErrorNumber::PathNotFound,
                        text(domain::Text::FolderIsSilent).arg(folder) + "\n\n" + text(Text::NotBackedUp));
        exists = hasBackupFolder(folder, nullptr);
    };
    // A silent folder, or one that can't be made, has been reported by now. A folder the operator
    // declined is no error, so it leaves `exists` false and gets its own message.
    if (!tellErrors("HFWBackupDB", look)) return;
    if (!exists) return showMessage(nullptr, text(Text::NotBackedUp));
    // Only the main database's copy is looked at; the answer stands for the whole backup.
    if (registry.AssignReqPrompt && !mayOverwrite(joinPath(folder, gDBName))) return;

    // After a failure the next backup stays due.
    if (copyDatabases(folder, message)) registry.AssignLastTimeBackup = QDate::currentDate();
}

// ---- Repair and compact ----

/// `work` returns what the operator must be told in place of "Finished!", if anything.
static void workOnDatabase(frmMain &main, TextEntry step, const std::function<QString()> &work) {
    // No window may hold the database open during the work.
    main.UnloadAllForms();
    // Declared outside the block so that it outlives the splash: a report is shown after the
    // splash has gone, while "Finished!" stays on it for a second.
    QString report;
    {
        MsgSplash message(text(step));
        message.run([&] { report = work(); });
        main.reopenWindows();
        if (report.isEmpty()) {
            message.AppChangeText("Finished!");
            return waitFor(1000);
        }
    }
    // Only a repair gives a report, as compacting returns an empty one, so the source can be fixed
    // here.
    writeToErrorLog(Error(ErrorNumber::DatabaseDamaged, report), "DBUtility/HFWRepairDB");
    showMessage(&main, report, QMessageBox::Warning);
}

/// Gives what the operator should know. A database that is in use or can't be repaired stops nothing.
static QString repairBesideMain(const QString &path, const std::function<QString()> &repair) {
    try {
        // The archive, the scheduler and the log may be missing, which is nothing to report.
        if (!fileExists(path)) return {};
        const QString report = repair();
        return report.isEmpty() ? report : QFileInfo(path).fileName() + ": " + report;
    } catch (const Error &error) {
        return error.text();
    }
}

static QString repairAll(DBUpdater &updater) {
    const QString archive = archivePath(gDBPath), scheduler = gDBFolder + "KELT.mdb";
    const auto like = [](const QString &path, const char *empty) {
        // Captures by value, because the function runs after like() has returned.
        return [=] { return repairDatabase(path, programFolder() + empty).report(); };
    };
    // The list is evaluated in order, the main database first. Its repair isn't wrapped, so an
    // error there ends the whole run, while trouble with the other three only becomes a line of
    // the report.
    QStringList reports{
        updater.repair(gDBPath),
        repairBesideMain(archive, like(archive, "archTmpl.dat")),
        repairBesideMain(scheduler, like(scheduler, "ppstmplt.dat")),
        repairBesideMain(gErrDBPath, [] { return renewDamagedLog(gErrDBPath); }),
    };
    // Without the empty ones, a repair with nothing to tell gives an empty text, which
    // workOnDatabase() takes for success.
    reports.removeAll({});
    return reports.join("\n\n");
}

void HFWRepairDB(frmMain &main) {
    logErrors("DBUtility/HFWRepairDB", [&] {
        try {
            // Created inside the try block, so that a missing component is shown and logged like a
            // failed repair.
            const auto updater = createComponent<DBUpdater>();
            workOnDatabase(main, Text::Repairing, [&] { return repairAll(*updater); });
        } catch (const Error &error) {
            // Without the offer of a repair: this was it.
            ShowErrorAndLog(QString::number(error.number()), error.text(), false);
            throw;
        }
    });
}

void HFWCompactDB(frmMain &main) {
    const auto compact = [] {
        compactDatabase(gDBPath);
        return QString();
    };
    // An error leaves workOnDatabase() before it reopens the windows, so that is done here.
    if (!tellErrors("DBUtility/HFWCompactDB", [&] { workOnDatabase(main, Text::Compacting, compact); }))
        main.reopenWindows();  // the database is as it was
}

// ---- Deleted accounts ----

void DeleteAnAccount(Database &db, const QString &account, int deletionType, const QString &statusCode) {
    tellErrors("DeleteAnAccount", [&] {
        // Ties the changes to the card record and to the account together.
        Transaction together(db);
        Recordset card = db.edit("SELECT * FROM AccountCard WHERE AcctNum = ?", account);
        const bool needsCard = SystemSettingsFlags.UseAcctsOnSys, hasCard = !card.eof();
        if (needsCard && hasCard) {
            // Types 1 and 3 mark the card record as deleted and ignore `statusCode`; any other
            // type keeps the record and gives it that status.
            if (deletionType == 1 || deletionType == 3)
                card["Deleted"] = true;
            else
                card["StatCode"] = statusCode;
            card["Update"] = true;
            card.update();
        }
        // The account must exist: its row is not tested for eof as the card record is.
        Recordset row = db.edit("SELECT * FROM Account WHERE AcctNum = ?", account);
        row["Deleted"] = true;
        row["DelType"] = deletionType;
        if (deletionType == 3) row["NumberOfCards"] = 0;
        row.update(together);
        // Raised last, so that a missing card record doesn't keep the account's row from being
        // updated.
        if (needsCard && !hasCard)
            throw Error(ErrorNumber::NoCurrentRecord, "The account has no record for the site controllers.");
    });
}

}  // namespace console
