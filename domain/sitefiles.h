#pragma once

#include "platform/system/filelock.h"
#include "polledcopy.h"

#include <QFileInfo>

#include <memory>
#include <vector>

/// A controller's backups stand beside the database: "bs003" has its settings and "bc003" its cards, or, of
/// an R410, a file such as "RC0003.DAT" for each bank of cards or accounts. Earlier ones are their
/// generations.
namespace SiteBackup {
inline constexpr char System[] = "bs", Cards[] = "bc", Banks[] = "R[AC][0-9]";

/// The last ones of a kind, and then their generations.
QFileInfoList find(const QString &folder, const QString &kind, const QString &siteId);
}  // namespace SiteBackup

/// The files beside a main database that name a site: the polled records and the card update that wait, and
/// the backups.
class SiteFiles {
public:
    explicit SiteFiles(const QString &databaseFolder);
    ~SiteFiles();

    bool haveRecordsOf(const QString &siteId) const;  // that wait for their import

    /// Keeps others from building card updates. Before a site is renumbered, and before the transaction: a
    /// build takes the two locks in this order.
    void holdCardUpdates();
    /// Belongs inside the transaction that renumbers the records, right before its commit. It is taken back
    /// unless keep() follows the commit.
    void renumberSite(const QString &siteId, const QString &newId);
    void keep();

private:
    struct Mention;
    struct Changed;

    static std::vector<Mention> mentionsIn(const QByteArray &content);
    void moveCardUpdate(const QString &siteId, const QString &newId);
    void renumberRecords(int site, int newSite);

    const QString m_folder;
    std::unique_ptr<FileLock> m_building;
    std::vector<std::unique_ptr<Changed>> m_changed;
    std::vector<PolledCopy> m_copies;
    QString m_formerId, m_newId;  // of a renumbered site
};
