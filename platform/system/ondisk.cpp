/*
 * Makes contents and names last with fsync(), and clears a name on an SMB share before another
 * file takes it. A new name is an entry in its folder, so keepFileAs() flushes the folder as well.
 * A ReplacedFile must live across the renaming: its destructor looks whether the name is taken
 * again, and removes or restores the old file accordingly.
 */
#include "ondisk.h"

#include "error.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/vfs.h>
#include <unistd.h>
#include <QFileInfo>
#include <QUuid>

static Error notWritten(const QString &path) {
    return Error(ErrorNumber::PermissionDenied, path + " can't be written.");
}

void flushToDisk(const QString &fileOrFolder) {
    // Opened for reading only, as a folder can't be opened for writing.
    const int file = ::open(QFile::encodeName(fileOrFolder), O_RDONLY | O_CLOEXEC);
    const bool flushed = file >= 0 && ::fsync(file) == 0;
    if (file >= 0) ::close(file);
    if (!flushed) throw notWritten(fileOrFolder);
}

void keepFileAs(const QString &file, const QString &secondName) {
    // A link shares the content, which stays under the second name when a new file takes the
    // first.
    if (::link(QFile::encodeName(file), QFile::encodeName(secondName)) != 0) {  // not every disk has links
        if (!QFile::copy(file, secondName)) throw notWritten(secondName);
        if (QFile copy(secondName); copy.open(QFile::ReadWrite))
            copy.setFileTime(QFileInfo(file).lastModified(), QFile::FileModificationTime);
        flushToDisk(secondName);
    }
    flushToDisk(QFileInfo(secondName).path());
}

static bool isOnShare(const QString &file) {
    struct statfs drive;
    if (::statfs(QFile::encodeName(file), &drive) != 0) return false;
    const auto type = quint32(drive.f_type);
    return type == CIFS_SUPER_MAGIC || type == SMB2_SUPER_MAGIC;
}

// A missing file has an empty canonical path, for which isOnShare() is false, so nothing is moved.
ReplacedFile::ReplacedFile(const QString &path) : m_path(QFileInfo(path).canonicalFilePath()) {
    if (!isOnShare(m_path)) return;
    // A removed file that is still open keeps its name occupied, so each has a new one.
    const QString aside = m_path + ".old-" + QUuid::createUuid().toString(QUuid::WithoutBraces);
    // Where the renaming fails, m_aside stays empty and the destructor does nothing.
    if (QFile::rename(m_path, aside)) m_aside = aside;
}

ReplacedFile::~ReplacedFile() {
    if (m_aside.isEmpty()) return;
    if (QFileInfo::exists(m_path))
        QFile::remove(m_aside);
    else
        QFile::rename(m_aside, m_path);
}
