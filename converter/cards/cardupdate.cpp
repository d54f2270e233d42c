/*
 * Writes the lines that controllers still have to learn about into one file for each site, and
 * afterwards takes back the marks in the database that caused them. CreateCardUpdate() first deals
 * with the sites marked for a resend by calling itself, then hands over to a CardUpdateBuilder.
 * Its run() reads one snapshot, merges the new lines with those still waiting in each site's file,
 * and clears flags last. That order matters: flags cleared before the files are committed would
 * lose lines on a failure, whereas now they are merely sent again.
 */
#include "cardupdate.h"

#include "converter/core/messages.h"
#include "converter/core/numbers.h"
#include "domain/cardupdatefile.h"
#include "domain/controllers.h"
#include "domain/reservedsite.h"
#include "platform/system/stagedfile.h"
#include "platform/system/wholefile.h"
#include "texts/converter/cards.h"
#include "updatelines.h"

#include <map>
#include <QHash>
#include <QRegularExpression>
#include <QSet>

namespace converter {

namespace {
struct Site {
    QString id, system;
};

/// Why a site can have no file, if so.
std::optional<QString> obstacleOf(const Site &site) {
    // The id becomes part of a file name, so an empty one, or one with a slash, dot or space, is
    // refused. \A and \z leave no room for a trailing line break, which $ would let through.
    static const QRegularExpression fitsFileName(R"(\A[0-9A-Za-z]+\z)");
    if (!fitsFileName.match(site.id).hasMatch()) return text(Text::UnfitSiteId).arg(site.id);
    if (!cardLayoutOf(site.system)) return text(Text::UnknownSystemType).arg(site.id, site.system);
    return {};
}

/// The lines that are still as they were sent and needn't be kept. The accounts of all others are added to
/// `waiting`.
std::vector<qint64> settledRows(const std::vector<UpdateLine> &sent, const std::vector<UpdateLine> &now,
                                bool keepsDeletions, QSet<QString> &waiting) {
    // Keyed by row, so that a row counts as settled only if it still gives the very text that was
    // sent. A row changed since then gives another text and keeps its flags for the next build.
    QHash<qint64, QByteArray> texts;
    texts.reserve(qsizetype(sent.size()));
    // With `keepsDeletions`, lines that start with D are left out here, so the loop below finds no
    // match for them: they stay in the database and their accounts go to `waiting`.
    for (const UpdateLine &line : sent)
        if (!keepsDeletions || !line.text.startsWith('D')) texts.insert(line.row, line.text);
    std::vector<qint64> rows;
    for (const UpdateLine &line : now) {
        if (const auto text = texts.constFind(line.row); text != texts.cend() && *text == line.text)
            rows.push_back(line.row);
        else
            waiting += line.acctNum.toLower();
    }
    return rows;
}

// Wraps a failure to open the file in an UpdateError, whose own log line CreateCardUpdate() writes
// in place of its general one.
StagedFile openSiteFile(const QString &path) {
    try {
        return StagedFile(path);
    } catch (const Error &error) {
        throw UpdateError(error, QString("Error: %1 during txt file open (%2)")
                                     .arg(QString::number(error.number()), error.text()));
    }
}

class CardUpdateBuilder {
public:
    CardUpdateBuilder(const ImportJob &job, const QString &SiteID, Progress &progress)
        : m_job(job), m_resendTo(SiteID.trimmed()), m_progress(progress) {}

    ImportResult run();
    QString file() const { return joinPath(m_job.TxtFilePath, m_fileName); }  // the file being written

private:
    bool isResend() const { return !m_resendTo.isEmpty(); }
    void read();
    // SQLite's number can be compared only with an earlier one from the same connection, so
    // m_source has to stay open from read() until clearFlags() has asked again.
    Value version() const { return m_source.value("PRAGMA data_version"); }  // changes when others write
    void WriteSiteFile(const Site &site);
    QByteArray stillWaiting(const QByteArray &content) const;
    void clearFlags(bool keepsDeletions);

    const ImportJob &m_job;
    const QString m_resendTo;
    Progress &m_progress;
    Database m_source;
    Value m_versionRead;
    SystemSettings m_settings;
    std::vector<Site> m_sites;
    CardUpdate m_update;
    // Built once for each layout and shared by the sites that have it.
    std::map<CardLayout, QByteArray> m_contents;
    QString m_fileName;
};

ImportResult CardUpdateBuilder::run() {
    // Held until run() returns, so that another build that takes this lock can't come between
    // reading the flags and clearing them.
    const FileLock building(cardUpdateBuild(m_job.TxtFilePath));
    read();
    if (m_update.isEmpty()) {
        m_job.log("No records for update or no site configured in database " + m_job.database() +
                  ", no file created.");
        return {};
    }

    for (const QString &warning : std::as_const(m_update.warnings)) m_job.log(warning);
    // `files` reaches the number of sites at most, so one step is left while the flags are being
    // cleared.
    m_progress.start(qint64(m_sites.size()) + 1);
    QString passedOver;
    int files = 0;
    for (const Site &site : m_sites) {
        // Has to come before WriteSiteFile(), which takes the layout of the site's system without
        // checking that there is one.
        if (const auto obstacle = obstacleOf(site)) {
            m_job.log(*obstacle + " Site passed over.");
            passedOver += '\n' + *obstacle;
            continue;
        }
        WriteSiteFile(site);
        m_progress.advance(++files);
    }
    // Flags are cleared even if a site got no file, or every build would send the others the same lines. Only
    // deletions are kept for that site, because a resend makes up for everything else.
    if (!isResend() && files > 0) clearFlags(!passedOver.isEmpty());
    m_job.log(QString::number(files) + " file(s) for Card Update created.");
    return passedOver.isEmpty() ? ImportResult() : failed(failure(Text::SitesPassedOver, passedOver));
}

/// Reads one snapshot of the database, without keeping others from writing.
void CardUpdateBuilder::read() {
    const qint64 wanted = digits(m_resendTo);
    m_source = Workspace().open(m_job.database(), Workspace::ReadOnly);
    // Settings, version, sites and lines come from one transaction, so m_versionRead belongs to
    // the same state as m_update. clearFlags() relies on that when it skips a second reading.
    const Transaction moment(m_source);
    m_settings = GetSystemSettings(m_source);
    m_versionRead = version();
    for (const Row &row : m_source.read("SELECT trim(SiteId), System FROM Site WHERE SiteId <> ?"
                                        " AND CAST(ifnull(System, 0) AS INTEGER) <> ? ORDER BY rowid",
                                        ReservedSite, SystemCode::R410)) {
        const Site site{row[0].toString(), row[1].toString()};
        // An id that differs as text still matches if both are the same number. A negative number
        // stands for an id that is none, and must not match another such id.
        if (!isResend() || site.id == m_resendTo || (wanted >= 0 && digits(site.id) == wanted))
            m_sites.push_back(site);
    }
    // Without a site m_update stays empty, and run() ends with its "No records" message. That also
    // happens to a resend for an unknown number; only an id that isn't a number is an Error.
    if (!m_sites.empty())
        m_update = readCardUpdate(m_source, m_settings, isResend(), m_progress);
    else if (isResend() && wanted < 0)
        throw Error(ErrorNumber::TypeMismatch, "Not a site id: " + m_resendTo);
}

void CardUpdateBuilder::WriteSiteFile(const Site &site) {
    // Set before anything can fail, because CreateCardUpdate() names file() in its log after a
    // failure or cancel.
    m_fileName = "CU" + site.id;
    m_progress.setFromTo(text(Text::From) + m_job.HFWDBName + text(Text::To) + m_fileName);
    if (m_progress.cancelRequested()) throw failure(Text::Cancelled);
    const CardLayout layout = *cardLayoutOf(site.system);
    if (!m_contents.contains(layout)) m_contents[layout] = m_update.content(layout);

    const QString path = cardUpdatePath(m_job.TxtFilePath, site.id);
    // Covers both the reading of the old file and the commit. Lines added or taken away by another
    // holder of this lock in between would otherwise be lost or come back.
    const CardUpdateLock lock(path);
    StagedFile staged = openSiteFile(path);
    staged.keepToOwner();
    if (fileExists(path)) staged.write(stillWaiting(readWholeFile(path)));
    staged.write(m_contents[layout]);
    staged.commit();
    m_job.log("File " + file() + " succesfuly created.");
}

/// The old lines that stay in the file. Deletions are sent first, so a waiting line for a card that is now
/// deleted would bring it back. A resend replaces all lines except deletions.
QByteArray CardUpdateBuilder::stillWaiting(const QByteArray &content) const {
    QSet<QByteArray> deleted;
    for (const auto *lines : {&m_update.accounts, &m_update.deletedCards})
        for (const UpdateLine &line : *lines)
            if (line.text.startsWith('D')) deleted += subjectOf(line.text);

    QByteArray kept;
    // Either character ends a line, so "A\r\nB" splits into "A", an empty piece that is dropped,
    // and "B". What is kept gets "\r\n" again, even a last line that had no end. An older deletion
    // of a card that is deleted now goes too, as the new content has it.
    for (const QByteArray &line : QByteArray(content).replace('\n', '\r').split('\r'))
        if (!line.isEmpty() && (isResend() ? line.startsWith('D') : !deleted.contains(subjectOf(line))))
            kept.append(line).append("\r\n");
    return kept;
}

void CardUpdateBuilder::clearFlags(bool keepsDeletions) {
    m_job.log("Clearing flags in database after processing cards for the last site...");
    m_contents.clear();
    Workspace workspace;
    Database db = workspace.open(m_job.database());
    Transaction transaction(workspace);
    db.value("SELECT 1");  // takes the lock
    // Compared after the lock is taken, since an earlier answer could be out of date by the time
    // of the commit. If nobody has written since read(), the lines can't have changed and needn't
    // be read again.
    const CardUpdate now =
        version() == m_versionRead ? m_update : readCardUpdate(db, m_settings, false, m_progress);

    QSet<QString> waiting;  // accounts with a line that has yet to be written
    // The statement must end where a condition can follow. Rows go in as one JSON array such as
    // [3,7], so their number isn't bound by SQLite's limit on parameters; an empty array matches
    // nothing. Each call also adds to `waiting`, so all three must run before the accounts are
    // settled.
    const auto forUnchanged = [&](std::vector<UpdateLine> CardUpdate::*lines, const QString &statement) {
        QStringList rows;
        for (const qint64 row : settledRows(m_update.*lines, now.*lines, keepsDeletions, waiting))
            rows += QString::number(row);
        db.execute(statement + " rowid IN (SELECT value FROM json_each(?))", '[' + rows.join(',') + ']');
    };
    const QString unflag =
        R"("Update" = FALSE, Modified = FALSE, "New" = FALSE WHERE )" + isFlagged(m_settings);
    forUnchanged(&CardUpdate::accounts, "UPDATE AccountCard SET Deleted = FALSE, " + unflag + " AND");
    forUnchanged(&CardUpdate::cards, "UPDATE Card SET " + unflag + " AND");
    forUnchanged(&CardUpdate::deletedCards, "DELETE FROM CardDeleted WHERE");
    // A card that has been made anew needs no deletion any more: a resend replaces the old one.
    if (keepsDeletions)
        db.execute(QString("DELETE FROM CardDeleted"
                           " WHERE CardNumber IN (SELECT CardNumber FROM Card WHERE NOT %1)")
                       .arg(isFlagged(m_settings)));

    // An invalidated account stays marked, so that its cards go on being sent as invalid. A deleted one gives
    // up its number.
    QStringList settled;
    for (const Row &row :
         db.read("SELECT AcctNum FROM Account WHERE DelType = 2 OR Deleted AND Qul2Acct NOT NULL"))
        if (!waiting.contains(row[0].toString().toLower())) settled += row[0].toString();
    // A DelType of 2 becomes 99 where NoQul2Status is 1, NULL where it is 0, and stays 2
    // otherwise, also for a NULL status. Qul2Acct is emptied only for a deleted account while
    // UseAcctsOnSys is on. Both expressions see the row as it was before the update.
    for (const QString &acctNum : std::as_const(settled))
        db.execute(
            "UPDATE Account SET Qul2Acct = iif(Deleted AND ?, NULL, Qul2Acct),"
            " DelType = iif(DelType = 2,"
            " CASE NoQul2Status WHEN 1 THEN 99 WHEN 0 THEN NULL ELSE 2 END, DelType)"
            " WHERE AcctNum = ?",
            m_settings.UseAcctsOnSys, acctNum);
    transaction.commit();
}
}  // namespace

ImportResult CreateCardUpdate(const ImportJob &job, const QString &SiteID, Progress &progress) {
    const QStringList marks = SiteID.isEmpty() ? cardResendMarksIn(job.TxtFilePath) : QStringList();
    QString waiting;  // the sites that get only what has changed
    for (const QString &mark : marks) {
        const QString site = mark.mid(2, 3);
        const ImportResult resend = CreateCardUpdate(job, site, progress);
        // A mark goes only after its resend succeeded, so a later run tries the others again. A
        // missing Sys Acct # or a site passed over doesn't stop the run; another failure ends it
        // before the ordinary build starts.
        if (!resend.errNumber)
            QFile::remove(joinPath(job.TxtFilePath, mark));
        else if (resend.errNumber == Text::MissingSysAcct.number)
            waiting += '\n' + text(Text::ResendWaits).arg(site, resend.errText);
        else if (resend.errNumber != Text::SitesPassedOver.number)
            return resend;
    }

    job.log(SiteID.isEmpty() ? "Cards Update File creation started"
                             : "Cards to Re-sending File creation started");
    CardUpdateBuilder builder(job, SiteID, progress);
    try {
        const ImportResult result = builder.run();
        if (waiting.isEmpty()) return result;
        // run() throws its failures except SitesPassedOver, so the text is either empty or starts
        // with that message. The message is cut off here because failure() puts it in front again.
        const QString passedOver = result.errText.mid(text(Text::SitesPassedOver).size());
        return failed(failure(Text::SitesPassedOver, waiting + passedOver));
    } catch (const Error &error) {
        const bool isCancel = error.number() == Text::Cancelled.number;
        if (const auto *explained = dynamic_cast<const UpdateError *>(&error))
            job.log(explained->logLine);
        else if (!isCancel)
            job.log(QString("Error: %1 during CardsUpdateFile (%2) creation (%3).")
                        .arg(QString::number(error.number()), builder.file(), error.text()));
        job.log("File " + builder.file() + (isCancel ? " creation canceled" : " creation failed."));
        return failed(error);
    }
}

}  // namespace converter
