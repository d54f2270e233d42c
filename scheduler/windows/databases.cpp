/*
 * Gets the scheduler's databases into a usable state and helps windows to choose or update one.
 * prepareDatabases() finds the folder, waits until the main database can be opened, creates the
 * error log and the events database from templates where they are missing, has both checked and
 * repaired, and updates the main database last. The error log comes before the events database
 * because the later steps write their failures to it. A refusal is shown to the operator and gives
 * no Files; a cancelled wait does so without a message.
 */
#include "databases.h"

#include "domain/datafolder.h"
#include "domain/settingskeys.h"
#include "platform/database/maintenance.h"
#include "platform/forms/form.h"
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "scheduler/core/job.h"
#include "schema/dbupdater.h"
#include "shared/logging.h"
#include "texts/domain/folder.h"
#include "texts/scheduler/window.h"

#include <QFileDialog>
#include <QProgressDialog>

namespace scheduler {

static void tellCritical(QWidget *parent, const QString &message) {
    showMessage(parent, message, QMessageBox::Critical, text(Text::CriticalError));
}

// A file that exists is left as it is and counts as success, whatever its state; its soundness is
// tested later by CheckDatabase().
static bool CreateFromTemplate(const QString &path, const char *empty, const Files &files) {
    try {
        if (!fileExists(path)) compactDatabase(programFolder() + empty, path);
        return true;
    } catch (const Error &error) {
        LogError(error.number(), error.text(), "R", files.ErrLogPath);
        return false;
    }
}

/// What a repair has cost goes to the log, and to the operator who has asked for it.
static bool RepairS(const QString &path, const char *empty, bool wasAsked, const Files &files) {
    QString report;
    try {
        // Lives only as long as the try block, so the busy pointer is gone before a message box
        // opens.
        const BusyPointer busy;
        report = repairDatabase(actualPath(path), programFolder() + empty).report();
    } catch (const Error &error) {
        LogError(error.number(), error.text(), "R", files.ErrLogPath);
        tellCritical(nullptr, text(Text::RepairFailed) + QString::number(error.number()) + '\n' +
                                  error.text() + "\n (mSubMain/RepairS)");
        return false;
    }
    // An empty report means that there is nothing to tell. Otherwise the repair still counts as
    // done, and the operator sees the report only if asked beforehand; a failed repair is shown in
    // either case.
    if (report.isEmpty()) return true;
    LogError(0, report, "R", files.ErrLogPath);
    if (wasAsked) showMessage(nullptr, report, QMessageBox::Warning, text(Text::WarningTitle));
    return true;
}

/// A damaged file mostly opens without complaint. One that is merely out of reach counts as sound.
static bool isSound(const QString &path, const QString &table) {
    try {
        const Database db = Workspace().open(actualPath(path));
        // Opening alone proves little. Counting makes the database read the table, so one that is
        // missing or unreadable raises an Error here.
        db.value("SELECT count(*) FROM " + table);
        // SQLite answers "ok" when it finds no fault. The argument 1 stops it at the first one,
        // which is enough for a yes or no.
        return db.value("PRAGMA quick_check(1)").toString() == "ok";
    } catch (const Error &error) {
        return !isDamage(error);
    }
}

static bool CheckDatabase(const QString &path, const QString &table, const char *empty, bool askBeforeRepair,
                          const Files &files) {
    if (isSound(path, table)) return true;
    if (askBeforeRepair && ask(nullptr, text(Text::RepairQuestion), QMessageBox::Yes | QMessageBox::No,
                               QMessageBox::Warning, text(Text::CriticalError)) != QMessageBox::Yes)
        return false;
    // A repair that ran through isn't taken as proof: the file must pass the same test again.
    // `askBeforeRepair` also decides whether the repair report is shown.
    return RepairS(path, empty, askBeforeRepair, files) && isSound(path, table);
}

/// Why a database can't be opened for the moment: it is being compacted, or the disk is full.
static QString passingObstacle(const QString &path) {
    try {
        runOnThread([&] { Workspace().open(actualPath(path)); });
    } catch (const Error &error) {
        // Only these two errors are worth waiting for. With any other, such as a damaged file, the
        // answer is empty and the wait ends, leaving the trouble to the steps that follow.
        if (error.number() == ErrorNumber::OpenedExclusively || error.number() == ErrorNumber::DatabaseFull)
            return error.text();
    }
    return {};
}

/// Nobody may be there to start the scheduler again, so it tries until the way is free. False: the
/// operator has cancelled.
static bool waitForDatabase(const QString &path) {
    const QString why = passingObstacle(path);
    if (why.isEmpty()) return true;
    // A range from 0 to 0 makes Qt show a bar without a known end. The text keeps the first
    // reason, even if a later attempt fails for the other one.
    QProgressDialog notice(text(Text::WaitingForDatabase).arg(why), text(Text::MenuExit), 0, 0);
    notice.setWindowTitle(text(Text::ProgramName));
    notice.show();
    do {
        // Gives the operator up to a second to cancel, then the database is tried again.
        if (waitUntil([&] { return notice.wasCanceled(); }, 1000)) return false;
    } while (!passingObstacle(path).isEmpty());
    // The operator may have cancelled during the last attempt, after the wait above had returned;
    // that still counts.
    return !notice.wasCanceled();
}

std::optional<Files> prepareDatabases() {
    const auto refuse = [](const QString &why) {
        tellCritical(nullptr, why);
        return std::nullopt;
    };
    const auto missing = [&](const QString &path) {
        return refuse(path + ": " + text(Text::DatabaseMissing));
    };
    const auto unreadable = [&](const QString &path) { return refuse(text(Text::CannotRead) + path); };

    const QString folder = databaseFolder();
    const auto name = Settings(SettingsKey::Database).find(SettingName::DatabaseName);
    if (folder.isEmpty() || !name) return refuse(text(Text::SettingMissing));
    if (!QFileInfo(actualPath(folder)).isDir()) return refuse(text(Text::WrongFolder));

    const Files files{withSeparator(actualPath(folder)), *name};
    if (!fileExists(files.DefaultDBPath)) return missing(files.DefaultDBPath);
    // Nothing is created, checked or updated until the main database can be opened.
    if (!waitForDatabase(files.DefaultDBPath)) return std::nullopt;
    if (!CreateFromTemplate(files.ErrLogPath, "errtmplt.dat", files)) return missing(files.ErrLogPath);
    if (!CreateFromTemplate(files.SchedDBPath, "ppstmplt.dat", files)) return missing(files.SchedDBPath);
    // The error log is repaired without a question, the events database only if the operator
    // agrees. The log goes first, as the second check may have to write to it.
    if (!CheckDatabase(files.ErrLogPath, "Errors", "errtmplt.dat", false, files))
        return unreadable(files.ErrLogPath);
    if (!CheckDatabase(files.SchedDBPath, "Events", "ppstmplt.dat", true, files))
        return unreadable(files.SchedDBPath);
    // updateDatabase() has already shown the cause, so the operator gets this message as a second
    // one.
    if (!updateDatabase(nullptr, files.DefaultDBPath, files))
        return refuse(text(Text::CannotRead) + files.DefaultDBPath + text(domain::Text::ChooseInConsole));
    return files;
}

// The updater fails either by answering false, with its ErrorText, or by an Error. Both are shown
// here and give false, so callers needn't tell the cause again.
bool updateDatabase(QWidget *parent, const QString &path, const Files &files) {
    const BusyPointer busy;
    try {
        const auto updater = createComponent<DBUpdater>();
        if (updater->update(path, files.ErrLogPath)) return true;
        showMessage(parent, updater->ErrorText, QMessageBox::Critical);
    } catch (const Error &error) {
        showMessage(parent, error.text() + " (unable to access Ratchet.DLL)", QMessageBox::Critical);
    }
    return false;
}

QString chooseDatabase(QWidget *parent, const QString &current) {
    const QString path =
        QFileDialog::getOpenFileName(parent, "Select Default Database", current, "Database files (*.mdb)");
    // Returns `current` when the dialog was cancelled, when the same file was picked and when the
    // file lies in a folder that holds backups. A caller can therefore take an answer that differs
    // from `current` as a new choice.
    if (path.isEmpty() || path == current) return current;
    if (!holdsBackups(QFileInfo(path).path(), backupFolder())) return path;
    showMessage(parent, text(domain::Text::DatabaseIsBackup).arg(path), QMessageBox::Warning);
    return current;
}

// `unusable` is the text placed before the question, so it has to bring its own spacing or line
// break.
bool askForDefaultDatabase(QWidget *parent, const QString &unusable) {
    return confirm(parent, unusable + text(Text::UseDefaultQuestion), QMessageBox::Critical,
                   text(Text::FileError));
}

void tellUnreadable(QWidget *parent, const QString &path) {
    tellCritical(parent, text(Text::CannotRead) + path);
}

}  // namespace scheduler
