/*
 * Translates paths between their stored form and full ones, so that settings survive a copy or
 * move of their folder, and checks whether folders and databases can be used. OwnPaths translates
 * with two folders: the present one, and the former one to which older full paths refer. The
 * database and backup folders go through it, and holdsBackups() first asks folderAnswers(), so
 * that a dead network drive doesn't block it.
 */
#include "datafolder.h"

#include "platform/database/schema.h"
#include "platform/messages/programs.h"
#include "platform/system/files.h"
#include "settingskeys.h"
#include "texts/domain/folder.h"

#include <csignal>
#include <QDeadlineTimer>
#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <QThread>

using namespace domain;

namespace {
constexpr char FormerFolder[] = "Former Folder";

/// Those that a main database of any version has.
constexpr const char *RequiredTables[] = {"Account",        "AccountCard",  "CannedControl",   "Card",
                                          "Products",       "Site",         "SiteConnectInfo", "SitePollLog",
                                          "SystemSettings", "Transactions", "TransIncomplete", "UserStrings"};

// The folder must end with a separator, or "/data/fuel2" would lie in "/data/fuel". The path gets
// one too, so that a folder lies in itself.
bool liesIn(const QString &path, const QString &folder) {
    return withSeparator(QDir::cleanPath(path)).startsWith(folder);
}

/// The same path, however links lead to it. Its last part needn't exist.
QString withoutLinks(const QString &path) {
    const QFileInfo file(path);
    if (file.isDir()) return file.canonicalFilePath();
    return file.dir().exists() ? joinPath(file.dir().canonicalPath(), file.fileName()) : path;
}

QString endingLike(const QString &original, const QString &path) {
    return original.endsWith('/') ? withSeparator(path) : path;
}

/// The folder in which the settings were written. For older settings, which don't tell, that is this folder,
/// unless it has been copied or moved from the one in which they name the database.
QString formerFolder() {
    const Settings settings(SettingsKey::Database);
    if (const auto known = settings.find(FormerFolder)) return *known;

    static const QRegularExpression mayBeUnplugged("^(/run)?/(media|mnt)/");
    const QString named = withSeparator(settings.text(SettingName::DatabaseFolder));
    const bool holdsDatabase = fileExists(Settings::folder() + settings.text(SettingName::DatabaseName));
    if (!named.startsWith('/') || !holdsDatabase) return Settings::folder();
    // If the named folder still has a settings file, this one is a copy; if that folder is gone,
    // this one was moved. A missing folder under /media or /mnt proves nothing, since its drive
    // may be unplugged.
    const bool isCopy = fileExists(named + QFileInfo(Settings::file()).fileName());
    const bool wasMoved = !QFileInfo::exists(named) && !named.contains(mayBeUnplugged);
    return isCopy || wasMoved ? named : Settings::folder();
}
}  // namespace

// m_folder is declared first, so m_formerFolder can use it. For a folder other than the settings'
// own, both are the same.
OwnPaths::OwnPaths(const QString &folder)
    : m_folder(withSeparator(QDir::cleanPath(folder))),
      m_formerFolder(QDir(folder) == QDir(Settings::folder()) ? formerFolder() : m_folder) {}

QString OwnPaths::full(const QString &stored) const {
    if (stored == "." || stored.startsWith("./"))
        return endingLike(stored, QDir::cleanPath(m_folder + stored));
    // With the former folder /old/ and the present one /new/, "/old/a.db" becomes "/new/a.db",
    // while "/else/a.db" stays as it is.
    if (!liesIn(stored, m_formerFolder)) return stored;
    return endingLike(stored, QDir::cleanPath(m_folder + QDir(m_formerFolder).relativeFilePath(stored)));
}

QString OwnPaths::stored(const QString &path) const {
    // The "./" is what full() recognises. From /data/new/ the path /data/old/a becomes
    // "./../old/a", which full() turns back into the same path.
    const auto relative = [&](const QString &folder, const QString &inside) {
        const QString way = QDir(folder).relativeFilePath(QDir::cleanPath(inside));
        return endingLike(path, way == "." ? way : "./" + way);
    };
    if (!path.startsWith('/')) return path;
    // A full path into the former folder would be read as one into this folder.
    if (liesIn(path, m_folder) || liesIn(path, m_formerFolder)) return relative(m_folder, path);
    // Compares again with links resolved, so that a path that reaches this folder through a link
    // is stored as a relative one too.
    const QString realFolder = withSeparator(withoutLinks(m_folder)), realPath = withoutLinks(path);
    return liesIn(realPath, realFolder) ? relative(realFolder, realPath) : path;
}

QString databaseFolder() {
    return OwnPaths().full(Settings(SettingsKey::Database).text(SettingName::DatabaseFolder));
}

void setDatabaseFolder(const QString &folder) {
    Settings settings(SettingsKey::Database);
    // Must come before the new folder is stored, since formerFolder() draws its conclusion from
    // the old one.
    if (!settings.find(FormerFolder)) settings.set(FormerFolder, formerFolder());
    settings.set(SettingName::DatabaseFolder, OwnPaths().stored(folder));
}

QString backupFolder() {
    return withHomeFolder(OwnPaths().full(Settings(SettingsKey::Database).text(SettingName::BackupFolder)));
}

bool folderAnswers(const QString &folder, int seconds) {
    if (folder.isEmpty()) return true;
    qint64 process = 0;
    // What counts is whether the process ends, not its result: a folder that doesn't exist answers
    // too.
    QProcess::startDetached("test", {"-d", folder}, {}, &process);
    for (const QDeadlineTimer patience(seconds * 1000); isRunning(process); QThread::msleep(1)) {
        if (!patience.hasExpired()) continue;
        kill(pid_t(process), SIGKILL);  // nobody waits for its end, which may never come
        return false;
    }
    return true;
}

bool holdsBackups(const QString &folder, const QString &backupFolder) {
    if (backupFolder.isEmpty() || !folderAnswers(backupFolder)) return false;
    const QString own = QDir(folder).canonicalPath(), backups = QDir(backupFolder).canonicalPath();
    // canonicalPath() is empty for a missing folder, and two missing folders would compare as
    // equal.
    if (own.isEmpty()) return false;
    const QFileInfo place(own);
    return own == backups || (place.path() == backups && place.fileName().startsWith(SetAside));
}

QString faultOfPath(const QString &path) {
    // Paths travel in messages, whose fields are separated by ";".
    return path.contains(';') ? text(Text::SemicolonInPath).arg(path) : QString();
}

QString faultOfDatabase(const QString &path) {
    try {
        const Schema schema(Workspace().open(path, Workspace::ReadOnly));
        for (const char *table : RequiredTables)
            if (!schema.hasTable(table)) return text(Text::DatabaseLacksTable).arg(table);
    } catch (const Error &error) {
        return error.text();
    }
    const QFileInfo file(actualPath(path));
    // The database was opened for reading only, so write protection hasn't shown yet.
    if (!file.isWritable() || !QFileInfo(file.path()).isWritable()) return text(Text::DatabaseIsProtected);
    return faultOfPath(path);
}
