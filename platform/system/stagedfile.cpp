#include "stagedfile.h"

#include "error.h"
#include "ondisk.h"
#include "wholefile.h"

#include <fcntl.h>
#include <unistd.h>
#include <cerrno>
#include <QDir>

namespace {
/// A new name lasts only when its folder is on the disk too.
void flushFolder(const QString &path) {
    const int folder = open(QFile::encodeName(path), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return;
    fsync(folder);
    close(folder);
}
}  // namespace

StagedFile::StagedFile(const QString &target) : m_file(regularPath(target)) {
    const QDir folder = QFileInfo(m_file.fileName()).dir();
    if (!folder.exists()) throw Error(ErrorNumber::PathNotFound, "Path not found: " + folder.path());
    if (!m_file.open(QFile::WriteOnly))
        throw Error(ErrorNumber::PermissionDenied, m_file.errorString() + ": " + m_file.fileName());
}

/// A disk that knows no owners, such as a USB stick, refuses this and takes the file all the same.
void StagedFile::keepToOwner() {
    m_file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
}

void StagedFile::write(QByteArrayView bytes) {
    check(m_file.write(bytes.data(), bytes.size()) == bytes.size());
}

void StagedFile::writeAt(qint64 position, QByteArrayView bytes) {
    const qint64 end = m_file.pos();
    check(m_file.seek(position));
    write(bytes);
    check(m_file.seek(end));
}

void StagedFile::flush() {
    check(m_file.flush() && fsync(m_file.handle()) == 0);
}

void StagedFile::commit() {
    flush();
    const ReplacedFile old(m_file.fileName());
    check(m_file.commit());
    flushFolder(QFileInfo(m_file.fileName()).path());
}

/// Qt has no words for a write that stopped half way, so they come from the system.
void StagedFile::check(bool good) const {
    if (good) return;
    const QString why = qt_error_string(errno);
    throw Error(ErrorNumber::DiskFull, why + ": " + m_file.fileName());
}
