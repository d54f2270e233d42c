/*
 * Keeps the captions of the open windows, newest first, and carries them over to the next run
 * through the settings. The running list is `m_entries`; what an earlier run left is read into
 * `m_recent`, so the two never mix. Reopening needs both `loadRecentWindows` and the openers to
 * have come first, as it looks up each remembered name among them.
 */
#include "windowlist.h"

#include "domain/settingskeys.h"
#include "platform/system/settings.h"

#include <algorithm>

namespace console {

QString WindowList::add(const QString &caption, const QString &name) {
    const auto isListed = [this](const QString &text) {
        return std::any_of(m_entries.begin(), m_entries.end(), [&](const Entry &entry) {
            return entry.caption.compare(text, Qt::CaseInsensitive) == 0;
        });
    };
    // Counts the captions that contain this one, as a first guess at a free number. With "Logs"
    // and "Logs(1)" listed it is 2, and "Logs(2)" is free. If "Logs" has been closed since, it is
    // 1; "Logs(1)" is taken, so the loop goes on to "Logs(2)".
    int alike = std::count_if(m_entries.begin(), m_entries.end(), [&](const Entry &entry) {
        return entry.caption.contains(caption, Qt::CaseInsensitive);
    });
    QString listed = caption;
    if (alike > 0) {
        do listed = QString("%1(%2)").arg(caption).arg(alike++);
        while (isListed(listed));
    }
    m_entries.insert(m_entries.begin(), {listed, name});
    if (m_entries.size() > Size) m_entries.pop_back();
    return listed;
}

void WindowList::remove(const QString &caption) {
    const auto found = std::find_if(m_entries.begin(), m_entries.end(),
                                    [&](const Entry &entry) { return entry.caption == caption; });
    if (found != m_entries.end()) m_entries.erase(found);
}

// Index 0 gives "&1" and the caption, so that the digit is the access key. An ampersand in the
// caption is doubled, or the menu would take it for another access key.
QString WindowList::menuText(int index, const QString &caption) {
    return QString("&%1  %2").arg(QChar('1' + index), QString(caption).replace('&', "&&"));
}

void WindowList::SaveRecentWindows() const {
    Settings recent(SettingsKey::RecentWindows);
    for (int i = 0; i < Size; ++i) {
        // Slots without a window to remember are written empty, which wipes what an earlier run
        // left there. Loading skips them.
        const bool remembered = i < int(m_entries.size()) && m_entries[i].name != "frmErrLog";
        const Entry entry = remembered ? m_entries[i] : Entry();
        recent.set(QString("RecentOpen%1").arg(i + 1), entry.caption);
        recent.set(QString("RecentOpenName%1").arg(i + 1), entry.name);
    }
}

void WindowList::loadRecentWindows() {
    const Settings recent(SettingsKey::RecentWindows);
    m_recent.clear();
    for (int i = 1; i <= Size; ++i) {
        const Entry entry{recent.text(QString("RecentOpen%1").arg(i)),
                          recent.text(QString("RecentOpenName%1").arg(i))};
        if (!entry.caption.isEmpty() && !entry.name.isEmpty()) m_recent.push_back(entry);
    }
}

void WindowList::ReopenRecentWindows() const {
    // Goes from the oldest to the newest, so that windows which list themselves on opening end up
    // in their former order.
    for (auto entry = m_recent.rbegin(); entry != m_recent.rend(); ++entry) {
        const auto opener = m_openers.find(entry->name);
        if (opener != m_openers.end()) opener->second(entry->caption);
    }
}

}  // namespace console
