#include "maintenance.h"

#include "connection.h"
#include "databaseerror.h"
#include "lineage.h"
#include "platform/system/files.h"
#include "platform/system/ondisk.h"
#include "salvage.h"
#include "schema.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <filesystem>
#include <optional>
#include <QDir>
#include <QFileInfo>

namespace {
/// A database file, open for work on the file as a whole.
class File {
public:
    explicit File(const QString &path, int flags = SQLITE_OPEN_READWRITE) : m_path(path) {
        sqlite3 *db = nullptr;
        const int result = sqlite3_open_v2(path.toUtf8(), &db, flags, nullptr);
        m_db.reset(db);
        check(result);
        sqlite3_extended_result_codes(db, 1);
        sqlite3_busy_timeout(db, 1000);
    }

    sqlite3 *handle() const { return m_db.get(); }
    void check(int result) const {
        if (result != SQLITE_OK) throwOpenError(handle(), result, m_path, true);
    }
    void run(const QString &sql) const {
        check(sqlite3_exec(handle(), sql.toUtf8(), nullptr, nullptr, nullptr));
    }
    /// Whether a check of the database answers "ok".
    bool passes(const char *check) const {
        QByteArray answer;
        const auto keep = [](void *answer, int, char **values, char **) {
            *static_cast<QByteArray *>(answer) = values[0];
            return 0;
        };
        return sqlite3_exec(handle(), check, keep, &answer, nullptr) == SQLITE_OK && answer == "ok";
    }

private:
    QString m_path;
    std::unique_ptr<sqlite3, int (*)(sqlite3 *)> m_db{nullptr, sqlite3_close_v2};
};

/// Keeps everybody else away from a file for as long as it lives, and brings all that belongs to a
/// database into that one file. The file needn't be a sound database, nor one at all.
File claim(const QString &path) {
    File file(path);
    for (const char *sql :
         {"PRAGMA writable_schema = ON",  // so that a damaged schema is no error
          "PRAGMA locking_mode = EXCLUSIVE", "PRAGMA journal_mode = DELETE", "BEGIN EXCLUSIVE; COMMIT"}) {
        const int result = sqlite3_exec(file.handle(), sql, nullptr, nullptr, nullptr);
        const int kind = result & 0xff;
        if (kind == SQLITE_NOTADB || kind == SQLITE_CORRUPT || kind == SQLITE_ERROR) break;
        file.check(result);
    }
    return file;
}

/// Removes what SQLite keeps beside a database.
void removeCompanions(const QString &path) {
    for (const char *ending : {"-wal", "-shm", "-journal"}) QFile::remove(path + QLatin1String(ending));
}

[[noreturn]] void failToWrite(const QString &path) {
    throw Error(ErrorNumber::PermissionDenied,
                QStringLiteral("%1 can't be written.").arg(QDir::toNativeSeparators(path)));
}

/// Where a database is to be written: the file that is there, however its path is written, or a new one.
QString destinationFile(const QString &path) {
    const QFileInfo file(actualPath(path));
    if (path.isEmpty() || file.isDir() || !file.dir().exists())
        throw Error(ErrorNumber::InvalidPath,
                    QStringLiteral("\"%1\" is not a valid path.").arg(QDir::toNativeSeparators(path)));
    return file.exists() ? file.canonicalFilePath() : file.absoluteFilePath();
}

constexpr QFile::Permissions ownersOnly = QFile::ReadOwner | QFile::WriteOwner;

/// A database that is written beside its destination and takes its place when it is complete.
class NewFile {
public:
    explicit NewFile(const QString &destination)
        : m_destination(destination), m_path(destination + ".new"), m_file(m_path) {
        do {
            m_file.close();
            if (!m_file.open(QFile::ReadWrite)) failToWrite(destination);
            if (!lock())
                throw Error(ErrorNumber::DatabaseInUse, QStringLiteral("Another program is writing %1.")
                                                            .arg(QDir::toNativeSeparators(destination)));
        } while (!isInPlace());  // meanwhile another program may have moved it to the destination
        m_file.resize(0);        // what a program that was stopped may have left
        removeCompanions(m_path);
        if (QFileInfo::exists(destination)) setPermissions(QFile::permissions(destination));
    }
    ~NewFile() {
        if (isInPlace()) QFile::remove(m_path);
        removeCompanions(m_path);
    }

    QString path() const { return m_path; }

    /// It gets them when it is complete; until then it is its owner's alone.
    void setPermissions(QFile::Permissions permissions) {
        m_file.setPermissions(ownersOnly);
        m_permissions = permissions;
    }

    /// Replaces a file at the destination, which must have been claimed.
    void takePlace() {
        if (m_permissions) m_file.setPermissions(*m_permissions);
        flushToDisk(m_path);
        removeCompanions(m_destination);
        const ReplacedFile old(m_destination);
        std::error_code error;
        std::filesystem::rename(QFileInfo(m_path).filesystemFilePath(),
                                QFileInfo(m_destination).filesystemFilePath(), error);
        if (error) failToWrite(m_destination);
        flushToDisk(QFileInfo(m_destination).path());
    }

private:
    /// Beyond all data: on a network drive, a lock shuts out whoever else reads or writes there.
    bool lock() const {
        struct flock lock = {};
        lock.l_type = F_WRLCK;
        lock.l_start = 1LL << 40;
        lock.l_len = 1;
        return ::fcntl(m_file.handle(), F_OFD_SETLK, &lock) == 0;
    }
    bool isInPlace() const {
        struct stat opened, named;
        return ::fstat(m_file.handle(), &opened) == 0 && ::stat(QFile::encodeName(m_path), &named) == 0 &&
               opened.st_ino == named.st_ino;
    }

    QString m_destination;
    QString m_path;
    QFile m_file;  // locked, so that no other program writes it too
    std::optional<QFile::Permissions> m_permissions;
};

void copyPages(const File &from, const File &to) {
    from.run("SELECT 1 FROM sqlite_schema");  // tells what is wrong with the source
    to.run("PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF");
    sqlite3_backup *backup = sqlite3_backup_init(to.handle(), "main", from.handle(), "main");
    sqlite3_backup_step(backup, -1);
    to.check(sqlite3_backup_finish(backup));
    to.run("PRAGMA journal_mode = DELETE");  // a file that can be read where nothing may be written
}

void writeCompacted(const File &from, const QString &path) {
    from.run("VACUUM INTO '" + QString(path).replace('\'', QLatin1String("''")) + '\'');
}

bool isSound(const File &file) {
    file.run("PRAGMA ignore_check_constraints = ON");  // a row that breaks a rule is no damage
    file.run("PRAGMA mmap_size = 2147418112");  // the check of the indexes jumps to and fro in the file
    return file.passes("PRAGMA integrity_check(1)");
}

/// Whether the database is sound, after its indexes have been made anew where that is all it needs.
bool makeSound(const File &file) {
    if (isSound(file)) return true;
    if (!file.passes("PRAGMA quick_check(1)") || hasLostRows(file.handle())) return false;
    file.run("BEGIN");
    const bool sound = sqlite3_exec(file.handle(), "REINDEX", nullptr, nullptr, nullptr) == SQLITE_OK &&
                       file.passes("PRAGMA integrity_check(1)");
    file.run(sound ? "COMMIT" : "ROLLBACK");
    return sound;
}

void requireSound(const File &file, const QString &path, const char *consequence = "") {
    file.run("SELECT 1 FROM sqlite_schema");  // tells where it is no database at all
    if (!isSound(file))
        throw Error(ErrorNumber::DatabaseDamaged,
                    QStringLiteral("%1 is damaged and needs repair.").arg(QDir::toNativeSeparators(path)) +
                        QLatin1String(consequence));
}

void finishBackup(const File &copy, const QString &source) {
    requireSound(copy, source, " It was not backed up; an earlier backup stays as it is.");
    if (copy.passes("SELECT 'ok' FROM sqlite_schema WHERE name = 'Properties'"))
        copy.run(QString("UPDATE Properties SET Value = '%1' || Value WHERE Name = '%2'")
                     .arg(LineageOfBackup, LineageProperty));
}

void copyFile(const QString &source, const QString &destination, bool isBackup) {
    const QString from = existingFile(source), to = destinationFile(destination);
    if (from == to) throw Error(ErrorNumber::InvalidPath, "A database can't be copied onto itself.");
    NewFile copy(to);
    if (QFileInfo::exists(to))
        claim(to);  // and lets go of it: not every network drive replaces a file that is open
    else
        copy.setPermissions(QFile::permissions(from));
    if (isBackup) copy.setPermissions(ownersOnly);
    copyPages(File(from), File(copy.path(), SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE));
    if (isBackup) finishBackup(File(copy.path()), from);
    copy.takePlace();
}

/// Gives the file a second name that no earlier repair has used.
QString keepDamaged(const QString &path) {
    const QFileInfo file(path);
    QString kept = file.dir().filePath("Damaged " + file.fileName());
    for (int number = 2; fileExists(kept); ++number)
        kept = file.dir().filePath(QStringLiteral("Damaged %1 %2").arg(number).arg(file.fileName()));
    keepFileAs(path, kept);
    return kept;
}
}  // namespace

void checkDatabase(const QString &path) {
    const QString file = existingFile(path);
    requireSound(File(file), file);
}

bool needsRepair(const Error &error) {
    return error.number() == ErrorNumber::DatabaseDamaged || error.number() == ErrorNumber::NotADatabase;
}

void copyDatabase(const QString &source, const QString &destination) {
    copyFile(source, destination, false);
}

void backUpDatabase(const QString &source, const QString &destination) {
    try {
        copyFile(source, destination, true);
    } catch (const Error &error) {
        if (error.number() != ErrorNumber::DatabaseFull) throw;
        throw Error(
            error.number(),
            QStringLiteral("The disk is full. %1 was not backed up; an earlier backup stays as it is.")
                .arg(QDir::toNativeSeparators(source)));
    }
}

void compactDatabase(const QString &source, const QString &destination) {
    const QString from = existingFile(source), to = destinationFile(destination);
    NewFile copy(to);  // while it is there, no other program makes the file
    if (QFileInfo::exists(to))
        throw Error(ErrorNumber::DatabaseExists,
                    QStringLiteral("There already is a file %1.").arg(QDir::toNativeSeparators(to)));
    const File old(from);
    requireSound(old, from);
    writeCompacted(old, copy.path());
    copy.takePlace();
}

void compactDatabase(const QString &path) {
    const QString file = existingFile(path);
    const File old = claim(file);
    requireSound(old, file, " It was not compacted.");
    NewFile copy(file);
    writeCompacted(old, copy.path());
    copy.takePlace();
}

QString Repair::report() const {
    if (damagedFile.isEmpty()) return {};
    const QString outcome =
        losses.isEmpty()
            ? QStringLiteral("The database has been repaired; no records were found missing.")
            : "The database has been repaired, but not all records could be saved:\n\n" + losses.join('\n') +
                  "\n\nYour backup may still have them. The next one will set it aside, not replace it.";
    return outcome + "\nThe damaged file is kept as " + QDir::toNativeSeparators(damagedFile) + '.';
}

Repair repairDatabase(const QString &path, const Model &model) {
    const QString file = existingFile(path);
    const File damaged = claim(file);
    if (makeSound(damaged)) return {};
    Repair repair;
    NewFile copy(file);
    createDatabase(copy.path());
    {
        Workspace workspace;
        Database saved = workspace.open(copy.path());
        Transaction transaction(workspace);
        saved.execute("PRAGMA cache_size = -200000");  // the indexes grow all over the place
        repair.losses = salvage(damaged.handle(), saved, model);
        if (!repair.losses.isEmpty()) Schema(saved).setProperty(LineageProperty, QString("Repaired"));
        transaction.commit();
    }
    claim(copy.path());
    repair.damagedFile = keepDamaged(file);
    copy.takePlace();
    return repair;
}

Repair repairDatabase(const QString &path, const QString &empty) {
    return repairDatabase(path,
                          [&](const Database &) { return Workspace().open(empty, Workspace::ReadOnly); });
}

QString beginAnew(const QString &path, const QString &empty) {
    const QString file = destinationFile(path);
    const bool isEmpty = QFileInfo(file).size() == 0;  // SQLite takes that for a sound one
    const File damaged = claim(file);
    if (!isEmpty && isSound(damaged)) return {};
    NewFile copy(file);
    writeCompacted(File(existingFile(empty)), copy.path());
    const QString kept = keepDamaged(file);
    copy.takePlace();
    return kept;
}

void createDatabase(const QString &path) {
    File(path, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE).run("PRAGMA user_version = 1");
}

void removeDatabase(const QString &path) {
    const QString file = destinationFile(path);
    if (QFileInfo::exists(file)) {
        const File old = claim(file);
        if (!QFile::remove(file)) failToWrite(file);
    }
    removeCompanions(file);
}
