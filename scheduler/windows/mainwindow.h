#pragma once

#include "inputhold.h"
#include "scheduler/core/autostart.h"
#include "scheduler/core/engine.h"
#include "scheduler/core/files.h"

#include <QMainWindow>
#include <QSystemTrayIcon>

class QLabel;

namespace scheduler {

class EventList;

/// The list of events with its menus and status bar. Closing only puts it away, into the tray where the
/// desktop has one; the program ends when the engine has stopped.
class frmMain : public QMainWindow {
public:
    frmMain(const Files &files, Schedule &schedule, Engine &engine, Clock &clock);

    /// Asks about today's past events, where there are any, and gives the engine's cutoff. A minute without
    /// an answer is a Yes.
    QDateTime CheckPastDueEvents();

    void putAway();
    void restore();

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    enum Panel { DatabasePanel, StatusPanel, DatePanel, TimePanel, Panels };

    void addMenus();
    QAction *addItem(QMenu *menu, const char *name, TextEntry caption, TextEntry hint,
                     std::function<void()> command);
    void addStatusBar();
    void addTrayIcon();
    void ShowStatus(Panel panel, const QString &text);
    void showSelection();
    void showTime();

    void showErrorLog();
    void changeDefaultDatabase();
    void showAbout();
    void exit();

    Files m_files;
    Schedule &m_schedule;
    Engine &m_engine;
    Clock &m_clock;
    Autostart m_autostart;

    EventList *m_list;
    QLabel *m_panels[Panels];
    QAction *m_edit, *m_delete, *m_toggle, *m_restore;
    QSystemTrayIcon m_tray;
    Clock::Alarm m_nextMinute;
    std::optional<InputHold> m_hold;
};

}  // namespace scheduler
