#include "stagedfile.h"

#include "error.h"
#include "files.h"

#include <fcntl.h>
#include <unistd.h>
#include <cstring>
#include <QDir>

namespace {
QString followingLinks(const QString &path) {
    const QFileInfo file(actualPath(path));
    return file.exists() ? file.canonicalFilePath() : file.absoluteFilePath();
}

void flushFolder(const QString &path) {
    const int folder = open(QFile::encodeName(path), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return;
    fsync(folder);
    close(folder);
}
}  // namespace

StagedFile::StagedFile(const QString &target) : m_target(followingLinks(target)) {
    const QFileInfo file(m_target);
    if (!file.dir().exists()) throw Error(ErrorNumber::PathNotFound, "Path not found: " + file.path());
    if (file.exists() && !(file.isFile() && file.isWritable()))
        throw Error(ErrorNumber::PermissionDenied, "Permission denied: " + m_target);
    m_file.setFileTemplate(file.dir().filePath("twTempXXXXXX"));
    check(m_file.open());
    constexpr auto usual = QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | QFile::ReadOther;
    m_file.setPermissions(file.exists() ? file.permissions() : usual);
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

void StagedFile::commit() {
    check(m_file.flush() && fsync(m_file.handle()) == 0);
    check(std::rename(QFile::encodeName(m_file.fileName()), QFile::encodeName(m_target)) == 0);
    m_file.setAutoRemove(false);
    flushFolder(QFileInfo(m_target).path());
}

void StagedFile::check(bool good) const {
    if (good) return;
    const bool full = errno == ENOSPC || errno == EDQUOT || errno == EFBIG;
    throw Error(full ? ErrorNumber::DiskFull : ErrorNumber::PermissionDenied,
                QString("%1: %2").arg(std::strerror(errno), m_target));
}
