#pragma once

#include "command.h"
#include "sites.h"

#include <QFileInfo>

namespace commclient {

/// What a command means for its site: whom to connect to, what to ask, and what becomes of the files.
class SiteJob {
public:
    explicit SiteJob(const Command &command);  // fails with an Error where it can't be carried out

    /// The files that a restore could send to the site, the last backup before its generations.
    static QFileInfoList backups(const Command &command, const Site &site);

    const Site &site() const { return m_site; }
    const ConnectRequest &request() const { return m_site.request; }
    QString message() const { return m_message; }
    bool hasNothingToDo() const { return m_message.isEmpty(); }  // no card has changed

    void complete() const;   // the device has done all of it
    void clearAway() const;  // what is left of an unfinished backup

private:
    QString prepare();
    QString inFolder(const QString &name) const;
    QString beginBackup();
    QString fileToRestore() const;
    void markForResend() const;

    Command m_command;
    Site m_site;
    QString m_newBackup;  // its folder
    QString m_message;
};

}  // namespace commclient
