#pragma once

#include <QString>

/// What has to stand on the disk before the next step may rely on it. Both fail with PermissionDenied.

void flushToDisk(const QString &fileOrFolder);
/// Keeps a file as it is now under a second name, for when another takes its place.
void keepFileAs(const QString &file, const QString &secondName);

/// A file that another is about to replace by taking its name. An SMB server refuses that while the old one
/// is open, even for reading, and deletes it all the same. So there it stands aside while this lives, and
/// comes back unless the new one has taken its place.
class ReplacedFile {
public:
    explicit ReplacedFile(const QString &path);  // needn't exist
    ~ReplacedFile();
    Q_DISABLE_COPY(ReplacedFile)

private:
    QString m_path;
    QString m_aside;  // empty where it stays in its place
};
