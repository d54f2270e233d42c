/*
 * Keeps copies of polled files in the backup folder, found again by the checksum in their names. A
 * PolledCopy fixes its path when it is constructed, so it has to be made before the file changes;
 * renew() then works out the new path and drops the old copy once the new one is written.
 * copyPolledFiles() renews the copies of a whole folder.
 */
#include "polledcopy.h"

#include "datafolder.h"
#include "exchangefiles.h"
#include "platform/system/error.h"
#include "platform/system/filelock.h"
#include "platform/system/files.h"
#include "platform/system/wholefile.h"
#include "texts/domain/folder.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QRegularExpression>

namespace {
/// "Polled files of home-ann-fuel": folders of the same name at other places have their own.
QString folderOfCopies(const QString &backupFolder, const QString &dataFolder) {
    static const QRegularExpression unfitForNames("[^\\w.]+", QRegularExpression::UseUnicodePropertiesOption);
    // Links are resolved first, so that one folder has one name. Of a long place the last 100
    // characters remain.
    const QString place = QDir(dataFolder).canonicalPath().mid(1).replace(unfitForNames, "-");
    return joinPath(backupFolder, "Polled files of " + place.right(100));
}
}  // namespace

PolledCopy::PolledCopy(const QString &file, bool answers)
    : m_file(file), m_answers(answers), m_path(pathFor(file)) {}

QString PolledCopy::pathFor(const QString &file) const {
    const QFileInfo polled(actualPath(file));
    const QString folder = backupFolder();
    if (folder.isEmpty() || !m_answers || !polled.isFile()) return {};
    const QDir copies(folderOfCopies(folder, polled.path()));
    const QByteArray sum = QCryptographicHash::hash(readWholeFile(file), QCryptographicHash::Md5);
    // Gives names such as "r7300 2024-05-01 14.30.00 1a2b3c4d". The search below puts an asterisk
    // in place of the time, so that the content alone decides.
    const QString name = polled.completeBaseName() + " %1 " + sum.toHex().left(8);
    // A file that was put back from its copy has another time.
    const QStringList known = copies.entryList({name.arg('*')}, QDir::Files);
    return copies.filePath(known.value(0, name.arg(polled.lastModified().toString("yyyy-MM-dd HH.mm.ss"))));
}

void PolledCopy::renew() const {
    if (!m_answers)
        throw Error(ErrorNumber::PathNotFound, text(domain::Text::FolderIsSilent).arg(backupFolder()));
    const QString path = pathFor(m_file);
    if (path.isEmpty() || QFileInfo::exists(path)) return;
    const QString folder = QFileInfo(path).path();
    QDir().mkdir(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);  // not the one above it
    replaceOwnersFile(path, readWholeFile(m_file));
    // m_path still names the copy of the former content. It is empty if there was no file then,
    // and remove() does nothing.
    if (path != m_path) remove();
}

void PolledCopy::remove() const {
    QFile copy(m_path);
    if (copy.exists() && !copy.remove())
        throw Error(ErrorNumber::PermissionDenied, copy.errorString() + ": " + m_path);
}

void copyPolledFiles(const QString &databaseFolder) {
    for (const QString name : ExchangeFile::All) {
        const FileLock lock(joinPath(databaseFolder, name));  // which polls and imports take too
        const QString kept = QFileInfo(name).completeBaseName() + ".[0-9][0-9][0-9]";
        // Finds r7300.trn as well as r7300.001. Passing true skips the question whether the backup
        // folder answers, which the caller must have settled.
        for (const QFileInfo &file : QDir(databaseFolder).entryInfoList({name, kept}, QDir::Files))
            PolledCopy(file.filePath(), true).renew();
    }
}
