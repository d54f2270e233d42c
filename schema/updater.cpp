#include "dbupdater.h"
#include "indexes.h"
#include "migration.h"
#include "repair.h"
#include "shippedreports.h"
#include "texts.h"

#include "platform/forms/messages.h"
#include "platform/forms/waits.h"
#include "platform/forms/waitwindow.h"
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "shared/logging.h"
#include "texts/schema/updater.h"

#include <unistd.h>
#include <cerrno>
#include <QFile>
#include <QLockFile>

namespace schema {

namespace {
const char *const requiredTables[] = {"CannedControl", "SystemSettings", "SiteConnectInfo", "SitePollLog"};

/// What the operator can do about a failure.
QString advice(int error) {
    switch (error) {
        case ErrorNumber::FileNotFound:
        case ErrorNumber::PathNotFound:
        case ErrorNumber::NotADatabase:
        case ErrorNumber::DatabaseDamaged:
        case ErrorNumber::ItemNotFound:
            return text(Text::ChooseAnotherDatabase);
        case ErrorNumber::DiskFull:
        case ErrorNumber::DatabaseFull:
            return text(Text::MakeRoom);
        case ErrorNumber::PermissionDenied:
        case ErrorNumber::CannotOpenFile:
        case ErrorNumber::ReadOnly:
            return text(Text::CheckPermissions);
        case ErrorNumber::DatabaseInUse:
        case ErrorNumber::OpenedExclusively:
        case ErrorNumber::Locked:
            return text(Text::CloseOtherPrograms);
        default:
            return {};
    }
}

class Updater : public DBUpdater {
public:
    int Go() override;
    void CompactDatabase() override;
    bool RepairSuccessful(const QString &szMDBName) override;
    QString repair(const QString &path) override { return repairMainDatabase(path).report(); }

private:
    QString path() const { return actualPath(HFWDBPath + HFWDBName); }
    QString safetyCopy() const { return HFWDBPath + text(Text::BackupOf) + HFWDBName; }
    /// Until an update has ended, its copy has a name of its own: an update that was cut off, with the
    /// database at a whole version, goes on at the next start.
    QString unfinishedCopy() const { return safetyCopy() + ".unfinished"; }

    void testFile() const;
    void waitForOthers(QLockFile &lock, WaitWindow &window) const;
    bool needsUpdate();
    bool isRepairWanted(const Error &error) const;
    void checkRequiredTables(const Database &db) const;
    void update(WaitWindow &window);
    void supplement(WaitWindow &window) const;
    void tell(const QString &repair) const;
    void fail(const Error &error);
};

int Updater::Go() {
    ErrorNumber = 0;
    ErrorText.clear();
    HFWDBPath = withSeparator(HFWDBPath);
    try {
        testFile();
        WaitWindow window("frmPleaseWait", WaitWindow::BothLines);
        QLockFile lock(path() + ".lock");
        waitForOthers(lock, window);
        if (fileExists(safetyCopy())) {
            ErrorText = text(Text::PreviousBackupExists);
            return ErrorNumber = Text::PreviousBackupExists.number;
        }

        const bool needed = needsUpdate();
        if (needed)
            update(window);
        else if (fileExists(unfinishedCopy()))
            removeDatabase(unfinishedCopy());
        supplement(window);
        lock.unlock();
        if (needed) {
            window.tell(text(Text::Updated), {});
            waitUntil([&] { return window.isHidden(); }, 2000);
        }
    } catch (const Error &error) {
        fail(error);
        if (!ErrDBName.isEmpty()) LogError(ErrorNumber, ErrorText, "R", ErrDBName);
    }
    return ErrorNumber;
}

void Updater::testFile() const {
    if (::access(QFile::encodeName(path()), R_OK) == 0) return;
    const QString why = qt_error_string(errno);
    throw Error(QFile::exists(path()) ? ErrorNumber::PermissionDenied : ErrorNumber::FileNotFound,
                path() + ": " + why + text(Text::CannotAccessForUpdate));
}

/// Programs that start together don't update the same database twice: one does it, the others wait.
void Updater::waitForOthers(QLockFile &lock, WaitWindow &window) const {
    lock.setStaleLockTime(10 * 60 * 1000);  // for a lock left by a program on another machine
    while (!lock.tryLock(100)) {
        if (lock.error() != QLockFile::LockFailedError) return;  // a read-only folder: nobody can update
        window.tell(text(Text::Updating));
    }
}

/// Where the database turns out to be damaged, the operator may have it repaired.
bool Updater::needsUpdate() {
    for (;;) {
        try {
            Workspace workspace("Updater");
            const Database db = doing(text(Text::CannotAccessForUpdate), [&] {
                const Database db = workspace.open(path());
                Schema(db).tables();
                return db;
            });
            checkRequiredTables(db);
            return Migration(workspace, db).needed();
        } catch (const Error &error) {
            if (!isRepairWanted(error)) throw;
        }
        if (!RepairSuccessful(path())) throw Error(ErrorNumber, ErrorText);
        if (!ErrorText.isEmpty()) tell(ErrorText);
        CompactDatabase();
        ErrorNumber = 0;
        ErrorText.clear();
    }
}

bool Updater::isRepairWanted(const Error &error) const {
    return needsRepair(error) && ask(nullptr, text(Text::RepairQuestion), QMessageBox::Yes | QMessageBox::No,
                                     QMessageBox::Warning, text(Text::CriticalFileError)) == QMessageBox::Yes;
}

/// What a repair has cost.
void Updater::tell(const QString &repair) const {
    if (!ErrDBName.isEmpty()) LogError(ErrorNumber::DatabaseDamaged, repair, "R", ErrDBName);
    showMessage(nullptr, repair, QMessageBox::Warning);
}

void Updater::checkRequiredTables(const Database &db) const {
    for (const char *table : requiredTables)
        doing(text(Text::CannotAccessTable) + table + text(Text::TableEnd), [&] {
            if (!Schema(db).hasTable(table))
                throw Error(ErrorNumber::ItemNotFound, QString("The table %1 is missing.").arg(table));
            db.value("SELECT * FROM " + quotedName(table));  // fails where its first page is damaged
        });
}

void Updater::update(WaitWindow &window) {
    window.tell(text(Text::Preparing));
    doing(text(Text::CannotMakeSafetyCopy), [&] { copyDatabase(path(), unfinishedCopy()); });
    try {
        const Repair repair = doing(text(Text::CannotRepair), [&] { return repairMainDatabase(path()); });
        if (!repair.losses.isEmpty()) tell(repair.report());
        window.tell(text(Text::Updating));
        Workspace workspace("Updater");
        const Database db =
            doing(text(Text::CannotAccess), [&] { return workspace.open(path(), Workspace::Exclusive); });
        // Even on a full disk a failure leaves no log beside the file, so that the copy can take its place.
        db.value("PRAGMA journal_mode = DELETE");
        ErrorText = Migration(workspace, db).run(HFWVersion);
    } catch (const Error &) {
        QFile::rename(unfinishedCopy(), safetyCopy());
        throw;
    }
    removeDatabase(unfinishedCopy());
}

/// A database works without its indexes and the latest reports too, so a failure is only logged; the next
/// start tries again.
void Updater::supplement(WaitWindow &window) const {
    try {
        Workspace workspace("Updater");
        const Database db = workspace.open(path());
        if (lacksIndexes(db)) {
            window.tell(text(Text::Updating));
            addIndexes(db);
        }
        if (!Migration(workspace, db).needed()) addShippedReports(db);
    } catch (const Error &error) {
        if (!ErrDBName.isEmpty()) LogError(error.number(), error.text(), "R", ErrDBName);
    }
}

/// After the texts that tell what failed comes what the operator can do.
void Updater::fail(const Error &error) {
    ErrorNumber = error.number();
    QStringList sentences{advice(error.number())};
    if (fileExists(safetyCopy()))
        sentences += text(Text::SafetyCopyKept).arg(text(Text::BackupOf) + HFWDBName);
    sentences.removeAll({});
    ErrorText = error.text();
    if (!sentences.isEmpty()) ErrorText += '\n' + sentences.join(' ');
}

void Updater::CompactDatabase() {
    try {
        compactDatabase(path());
    } catch (const Error &error) {
        ErrorNumber = error.number();
        ErrorText = error.text() + text(Text::CannotAccessForUpdate);
    }
}

bool Updater::RepairSuccessful(const QString &szMDBName) {
    const BusyPointer busy;
    try {
        ErrorText = repair(szMDBName);
        return true;
    } catch (const Error &error) {
        ErrorNumber = error.number();
        ErrorText = error.text() + text(Text::CannotAccessForUpdate);
        return false;
    }
}
}  // namespace

}  // namespace schema

HALCYON_COMPONENT(DBUpdater, schema::Updater)
