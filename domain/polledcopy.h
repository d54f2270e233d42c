#pragma once

#include <QString>

/// A controller lists no fuelling twice, so that each polled file, waiting or kept, has a copy in the backup
/// folder, where one is set. It is named after the file's folder, time and content, so that no other
/// file takes its place. The failures are Errors, which must stop nothing.
class PolledCopy {
public:
    explicit PolledCopy(const QString &file);  // of the file as it is now

    void renew() const;   // after a change of the file; one that is there stays as it is
    void remove() const;  // with the file
    bool isAlsoOf(const QString &other) const { return m_path == pathFor(other); }  // with the same content

private:
    static QString pathFor(const QString &file);  // empty without a file or a backup folder

    const QString m_file, m_path;
};

/// Makes the copies that are missing of the polled files beside a database.
void copyPolledFiles(const QString &databaseFolder);
