#pragma once

#include <mutex>
#include <QFileInfo>
#include <QStringList>

namespace commserver {

/// Files that are deleted at the next opportunity, at the latest when the server ends.
class clsKillFiles {
public:
    ~clsKillFiles() { DeleteAll(); }

    void Add(const QString &path) {
        const std::lock_guard lock(m_mutex);
        if (!m_paths.contains(path)) m_paths += path;
    }
    void DeleteAll() {
        const std::lock_guard lock(m_mutex);
        for (const QString &path : std::as_const(m_paths))
            if (QFileInfo(path).isWritable()) QFile::remove(path);
        m_paths.clear();
    }

private:
    QStringList m_paths;
    std::mutex m_mutex;
};

}  // namespace commserver
