/*
 * Turns a command into the message for its site, and settles the files once the device is done.
 * The constructor finds the site and lets prepare() check the operator's choices, so a command
 * that can't be carried out throws before a job exists. A backup also gets a folder of its own,
 * and a filled m_newBackup is what later tells complete() and clearAway() that there is one.
 * complete() moves the received files out of that folder but leaves the folder itself to
 * clearAway().
 */
#include "sitejob.h"

#include "domain/cardupdatefile.h"
#include "domain/controllers.h"
#include "domain/exchangefiles.h"
#include "domain/protocol.h"
#include "domain/sitefiles.h"
#include "platform/system/error.h"
#include "platform/system/generations.h"
#include "platform/system/wholefile.h"
#include "texts/commclient/commands.h"

#include <QDir>

namespace commclient {

namespace {
constexpr int GenerationsKept = 5;

[[noreturn]] void refuse(TextEntry reason, const QString &subject) {
    throw Error(reason.number, text(reason).arg(subject));
}

// The id is matched trimmed and without regard to case, so " ab1" finds "AB1". From here on the
// job uses the database's spelling, also in file names.
Site siteOf(const Command &command) {
    for (const Site &site : readSites(command.databasePath()))
        if (site.id.compare(command.siteId.trimmed(), Qt::CaseInsensitive) == 0) return site;
    refuse(Text::NoSuchSite, command.siteId);
}

/// A path as a field of a message. Messages have no quoting, so it must not hold a ";".
QString field(const QString &path) {
    if (path.contains(';')) refuse(Text::SemicolonInPath, path);
    return path;
}
}  // namespace

QFileInfoList SiteJob::backups(const Command &command, const Site &site) {
    // Static, so that a form can list the files before there is a job. Any code but the two
    // restores falls through to the cards.
    const bool inBanks = command.code == CMD_CARD_RESTORE && site.isR410();
    const bool ofSystem = command.code == CMD_SYS_RESTORE;
    const char *kind = inBanks ? SiteBackup::Banks : ofSystem ? SiteBackup::System : SiteBackup::Cards;
    return SiteBackup::find(command.folder, kind, site.id);
}

SiteJob::SiteJob(const Command &command) : m_command(command), m_site(siteOf(command)) {
    const bool toGauge = command.code == CMD_ATG_POLL;
    m_site.request.ConnectWho = toGauge ? ConnectRequest::Gauge : ConnectRequest::Controller;
    if (toGauge && !m_site.hasGauge()) refuse(Text::NoGauge, m_site.id);
    // A gauge poll needs connection details only where usesPassthrough() holds; every other
    // command is refused without them.
    if (!m_site.hasConnectInfo && (!toGauge || request().usesPassthrough()))
        refuse(Text::NoConnectInfo, m_site.id);
    m_message = prepare();
}

QString SiteJob::prepare() {
    const int code = m_command.code;
    switch (code) {
        case CMD_CAPTURE:
            return protocolMessage(code, inFolder(controllerType(request().Systype).captureFile()),
                                   m_site.clearsAfterPoll ? "Y" : "N");
        case CMD_ATG_POLL:
            return protocolMessage(code, inFolder(ExchangeFile::GaugeReport));
        case CMD_SYS_BACK:
            return protocolMessage(code, beginBackup() + SiteBackup::System + m_site.id);
        case CMD_CARD_BACK:
            if (!m_site.isR410()) return protocolMessage(code, beginBackup() + SiteBackup::Cards + m_site.id);
            // Checked before beginBackup(), so that a refusal leaves no folder behind. "NNN" is
            // refused like an empty string, "NYN" passes.
            if (!m_command.banks.contains('Y')) refuse(Text::NoBankChosen, m_site.id);
            return protocolMessage(code, beginBackup(), m_command.banks);
        case CMD_SYS_RESTORE:
        case CMD_CARD_RESTORE: {
            const QString file = field(fileToRestore());
            markForResend();  // before it begins, since one that is cut short brings back a part
            return protocolMessage(code, file);
        }
        case CMD_UPDATE_CARD: {
            const QString path = field(cardUpdatePath(m_command.folder, m_site.id));
            // The empty message is what hasNothingToDo() looks for.
            return removeSentCardUpdate(path) ? QString() : protocolMessage(code, path);
        }
        default:
            return protocolMessage(code);
    }
}

QString SiteJob::inFolder(const QString &name) const {
    return field(actualPath(joinPath(m_command.folder, name)));
}

/// A backup grows in a folder of its own, and takes the place of the last one when it is whole.
QString SiteJob::beginBackup() {
    m_newBackup = withSeparator(inFolder(m_command.socketName + ".new"));
    // mkdir() fails on a folder that exists, so one left by an earlier backup has to go first.
    // clearAway() deletes what m_newBackup names, which is why that is set before.
    clearAway();
    if (!QDir().mkdir(m_newBackup)) refuse(Text::BackupNotStored, m_newBackup);
    return m_newBackup;
}

QString SiteJob::fileToRestore() const {
    if (m_command.file.isEmpty()) refuse(Text::NoFileChosen, m_site.id);
    if (!fileExists(m_command.file)) refuse(Text::NoSuchFile, m_command.file);
    return actualPath(m_command.file);
}

void SiteJob::markForResend() const {
    if (m_command.code == CMD_CARD_RESTORE && controllerType(request().Systype).takesCardUpdates())
        replaceOwnersFile(cardResendMark(cardUpdatePath(m_command.folder, m_site.id)), {});
}

void SiteJob::complete() const {
    markForResend();  // again, since another program may have sent the cards in the meantime
    if (m_command.code == CMD_UPDATE_CARD) removeSentCardUpdate(cardUpdatePath(m_command.folder, m_site.id));
    if (m_newBackup.isEmpty()) return;
    const QFileInfoList files = QDir(m_newBackup).entryInfoList(QDir::Files);
    // Stops before the rotation, so a backup that brought no files leaves the earlier ones as they
    // were.
    if (files.isEmpty()) refuse(Text::NoBackupCame, m_site.id);
    for (const QFileInfo &file : files) {
        const QString path = inFolder(file.fileName());
        // Has to come before the rename: QFile::rename() doesn't overwrite, and a file still under
        // that name would end in BackupNotStored.
        RotateLogFile(path, QDateTime::fromSecsSinceEpoch(0), GenerationsKept);
        if (!QFile::rename(file.filePath(), path)) refuse(Text::BackupNotStored, path);
    }
}

void SiteJob::clearAway() const {
    // The test matters, since QDir takes an empty path for the current directory and would remove
    // that.
    if (!m_newBackup.isEmpty()) QDir(m_newBackup).removeRecursively();
}

}  // namespace commclient
