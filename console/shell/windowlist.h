#pragma once

#include <functional>
#include <map>
#include <QString>
#include <vector>

namespace console {

/// The console's open working windows, newest first, as the Window menu lists them, and the windows
/// that were open when the console last ended.
class WindowList {
public:
    static constexpr int Size = 10;

    struct Entry {
        QString caption;
        QString name;  // of the window's class, such as "frmErrLog"
    };
    const std::vector<Entry> &entries() const { return m_entries; }

    /// Lists a new window; the oldest leaves a full list. Returns its caption, which tells windows
    /// of one kind apart: "Halcyon Error Logs(1)".
    QString add(const QString &caption, const QString &name);
    void remove(const QString &caption);

    static QString menuText(int index, const QString &caption);

    // Across runs. Error-log viewers are not remembered.
    void SaveRecentWindows() const;
    void loadRecentWindows();
    using Opener = std::function<void(const QString &caption)>;
    void setOpener(const QString &name, Opener open) { m_openers[name] = std::move(open); }
    void ReopenRecentWindows() const;

private:
    std::vector<Entry> m_entries;
    std::vector<Entry> m_recent;
    std::map<QString, Opener> m_openers;
};

}  // namespace console
