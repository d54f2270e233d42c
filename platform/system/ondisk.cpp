#include "ondisk.h"

#include "error.h"

#include <fcntl.h>
#include <unistd.h>
#include <QFileInfo>

static Error notWritten(const QString &path) {
    return Error(ErrorNumber::PermissionDenied, path + " can't be written.");
}

void flushToDisk(const QString &fileOrFolder) {
    const int file = ::open(QFile::encodeName(fileOrFolder), O_RDONLY | O_CLOEXEC);
    const bool flushed = file >= 0 && ::fsync(file) == 0;
    if (file >= 0) ::close(file);
    if (!flushed) throw notWritten(fileOrFolder);
}

void keepFileAs(const QString &file, const QString &secondName) {
    if (::link(QFile::encodeName(file), QFile::encodeName(secondName)) != 0) {  // not every disk has links
        if (!QFile::copy(file, secondName)) throw notWritten(secondName);
        if (QFile copy(secondName); copy.open(QFile::ReadWrite))
            copy.setFileTime(QFileInfo(file).lastModified(), QFile::FileModificationTime);
        flushToDisk(secondName);
    }
    flushToDisk(QFileInfo(secondName).path());
}
