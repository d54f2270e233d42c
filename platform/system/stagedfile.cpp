#include "stagedfile.h"

#include "error.h"
#include "ondisk.h"
#include "wholefile.h"

#include <unistd.h>
#include <cerrno>
#include <QDir>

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
    try {
        flushToDisk(QFileInfo(m_file.fileName()).path());  // or a power failure can take the new name back
    } catch (const Error &) {
        // The file is in its place, and not every disk can do this.
    }
}

/// Qt has no words for a write that stopped half way, so they come from the system.
void StagedFile::check(bool good) const {
    if (good) return;
    const QString why = qt_error_string(errno);
    throw Error(ErrorNumber::DiskFull, why + ": " + m_file.fileName());
}
