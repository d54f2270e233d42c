#pragma once

#include <QLockFile>

/// Keeps all others who take this lock, in any program or thread, from a file while it lives. The file
/// needn't exist, and may be replaced or removed meanwhile. A killed program's lock counts for nothing.
class FileLock {
public:
    /// Waits for its turn, half a minute at most; an Error tells why it didn't come.
    explicit FileLock(const QString &path);

private:
    QLockFile m_lock;
};
