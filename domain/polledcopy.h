#pragma once

#include "datafolder.h"

/// A controller lists no fuelling twice, so that each polled file, waiting or kept, has a copy in the backup
/// folder, where one is set. It is named after the file's folder, time and content, so that no other
/// file takes its place. The failures are Errors, which must stop nothing.
class PolledCopy {
public:
    /// Of the file as it is now. Whether the folder answers is asked only here, since that takes a process.
    explicit PolledCopy(const QString &file, bool answers = folderAnswers(backupFolder()));

    void renew() const;   // after a change of the file; one that is there stays as it is
    void remove() const;  // with the file
    bool isAlsoOf(const QString &other) const { return m_path == pathFor(other); }  // with the same content

private:
    QString pathFor(const QString &file) const;  // empty without a file or a backup folder that answers

    const QString m_file;
    const bool m_answers;
    const QString m_path;
};

/// Makes the copies that are missing of the polled files beside a database, as part of a backup.
void copyPolledFiles(const QString &databaseFolder);
