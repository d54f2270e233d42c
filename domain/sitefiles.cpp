/*
 * Finds a site's backups and polled records, and moves its files to another number in two stages.
 * renumberSite rewrites the card update and the polled files, holding a lock and the former
 * content of each changed file in m_changed. After the commit, keep() gives up that content, drops
 * the former card update and renames the backups; without keep(), the destructor writes the
 * content back. The expected order is holdCardUpdates, renumberSite, commit, keep.
 */
#include "sitefiles.h"

#include "cardupdatefile.h"
#include "exchangefiles.h"
#include "platform/system/error.h"
#include "platform/system/generations.h"
#include "platform/system/wholefile.h"
#include "r410line.h"

#include <QDir>

#include <ranges>

// ---- Backups ----

QFileInfoList SiteBackup::find(const QString &folder, const QString &kind, const QString &siteId) {
    const QDir files(actualPath(folder));
    // The kind for banks is itself a wildcard, so site "003" searches for "R[AC][0-9]003.DAT",
    // which finds "RC0003.DAT" among others.
    const QString name = kind + siteId, ending = kind == Banks ? ".DAT" : "";
    return files.entryInfoList({name + ending}, QDir::Files, QDir::Name) +
           files.entryInfoList({name + ".[0-9][0-9][0-9]"}, QDir::Files, QDir::Name);
}

/// Those that a deleted site has left under the new number become the generations before them.
static void renumberBackups(const QString &folder, const QString &siteId, const QString &newId) {
    for (const char *kind : {SiteBackup::System, SiteBackup::Cards, SiteBackup::Banks}) {
        const QFileInfoList backups = SiteBackup::find(folder, kind, siteId);
        // Backwards, the generations come before the last backup. Each takes the name of the last
        // one after the file there has been passed to the generations, so the true last backup
        // ends up in that place.
        for (const QFileInfo &backup : backups | std::views::reverse) {
            // The bank stays in the name and the site alone is exchanged: from "RC0003.DAT", site
            // "003" and new number "007" come "RC0003", "RC0" and "RC0007".
            const QString stem = backup.completeBaseName().chopped(siteId.size()) + newId;
            // This compares addresses, not texts. It works because kind comes from the very arrays
            // of SiteBackup, which are inline and so exist once.
            const QString last = backup.dir().filePath(stem + (kind == SiteBackup::Banks ? ".DAT" : ""));
            if (fileExists(last)) Generations::inPlaceOfEnding(last).add(last);
            QFile file(backup.filePath());
            // QFile::rename doesn't replace an existing file, so the name must be free by now.
            if (!file.rename(last))
                throw Error(ErrorNumber::PermissionDenied, file.errorString() + ": " + file.fileName());
        }
    }
}

// ---- Polled records ----

/// Where a polled file names a site.
struct SiteFiles::Mention {
    qsizetype position, length;
    int site;
};

/// Nobody else gets at the file until the change is kept or taken back.
struct SiteFiles::Changed {
    explicit Changed(const QString &file)
        : path(file), lock(file), before(fileExists(file) ? readWholeFile(file) : QByteArray()) {}

    // Members are initialized in the order of their declaration: the lock has to stand before the
    // content, so that the content is read under it.
    const QString path;
    const FileLock lock;
    const QByteArray before;
};

SiteFiles::SiteFiles(const QString &databaseFolder) : m_folder(databaseFolder) {}

SiteFiles::~SiteFiles() {
    // An Error that left a destructor would end the program. After keep() the first loop has
    // nothing to do, because m_changed is empty.
    try {
        for (const auto &file : m_changed) replaceWholeFile(file->path, file->before);
        for (const PolledCopy &copy : m_copies) copy.renew();
    } catch (const Error &) {  // renumbering again finishes it
    }
}

/// A site's number stands on a line of its own before its records, in a gauge report with the time behind it,
/// or at the end of an R410's line.
std::vector<SiteFiles::Mention> SiteFiles::mentionsIn(const QByteArray &content) {
    std::vector<Mention> mentions;
    for (qsizetype begin = 0, end; begin < content.size(); begin = end + 1) {
        // Either character ends a line, so "\r\n" produces an empty line in between, which doesn't
        // count as a number.
        end = begin;
        while (end < content.size() && content[end] != '\r' && content[end] != '\n') ++end;
        const QByteArrayView line = QByteArrayView(content).sliced(begin, end - begin);
        const QByteArrayView number = line.first(std::min<qsizetype>(line.size(), 3)).trimmed();
        bool isNumber;
        const int site = number.toInt(&isNumber);

        if (R410Line::isWhole(line)) {
            const QByteArrayView last = line.last(R410Line::SiteDigits);
            mentions.push_back({end - last.size(), last.size(), last.toInt()});
        } else if (isNumber && (line.size() <= 3 || line[3] == ' ')) {
            // The position is that of the trimmed digits, so blanks around the number are left
            // alone when it is replaced.
            mentions.push_back({number.data() - content.data(), number.size(), site});
        }
    }
    return mentions;
}

bool SiteFiles::haveRecordsOf(const QString &siteId) const {
    // Sites are compared as numbers, so "003" and "3" mean the same one.
    const auto namesSite = [site = siteId.toInt()](const Mention &mention) { return mention.site == site; };
    return std::ranges::any_of(ExchangeFile::All, [&](const char *name) {
        const QString path = joinPath(m_folder, name);
        return fileExists(path) && std::ranges::any_of(mentionsIn(readWholeFile(path)), namesSite);
    });
}

void SiteFiles::renumberRecords(int site, int newSite) {
    for (const char *name : ExchangeFile::All) {
        const QString path = actualPath(joinPath(m_folder, name));
        if (!fileExists(path)) continue;
        auto file = std::make_unique<Changed>(path);
        const PolledCopy copy(path);
        QByteArray content = file->before;
        const std::vector<Mention> mentions = mentionsIn(content);
        for (const Mention &mention : mentions | std::views::reverse)  // so that the positions stay right
            if (mention.site == site)
                content.replace(mention.position, mention.length,
                                QByteArray::number(newSite).rightJustified(mention.length, '0'));
        // Leaving the pass here destroys the Changed object, which releases the lock of a file
        // that doesn't name the site.
        if (content == file->before) continue;
        // Recorded before the file is written, so that the destructor also restores it if the
        // writing throws.
        m_changed.push_back(std::move(file));
        m_copies.push_back(copy);
        replaceWholeFile(path, content);
    }
}

// ---- Renumbering ----

void SiteFiles::holdCardUpdates() {
    // The lock stays until this object is gone. m_building is declared before m_changed and
    // therefore released after the locks of the changed files.
    m_building = std::make_unique<FileLock>(cardUpdateBuild(m_folder));
}

/// The old file goes last, so that no kill loses its lines. What a deleted site has left is overwritten.
void SiteFiles::moveCardUpdate(const QString &siteId, const QString &newId) {
    const QString waiting = cardUpdatePath(m_folder, siteId), moved = cardUpdatePath(m_folder, newId);
    if (fileExists(cardResendMark(waiting))) replaceOwnersFile(cardResendMark(moved), {});
    if (!fileExists(waiting) && !fileExists(moved)) return;
    m_changed.push_back(std::make_unique<Changed>(moved));
    // Without a waiting update, an existing file under the new number is emptied, so that its old
    // lines don't pass to the renumbered site.
    replaceOwnersFile(moved, fileExists(waiting) ? readWholeFile(waiting) : QByteArray());
}

void SiteFiles::renumberSite(const QString &siteId, const QString &newId) {
    moveCardUpdate(siteId, newId);
    renumberRecords(siteId.toInt(), newId.toInt());
    // Set after both steps have succeeded, since keep() takes a filled m_formerId as the sign that
    // a site was renumbered.
    m_formerId = siteId;
    m_newId = newId;
}

void SiteFiles::keep() {
    // Emptying m_changed first means that an error further down can't make the destructor undo
    // committed changes. The local variable still holds the locks until the function is left.
    const auto locked = std::exchange(m_changed, {});
    if (!m_formerId.isEmpty()) {
        dropCardUpdate(cardUpdatePath(m_folder, m_formerId));
        renumberBackups(m_folder, m_formerId, m_newId);
    }
    for (const PolledCopy &copy : m_copies) copy.renew();
}
