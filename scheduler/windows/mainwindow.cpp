/*
 * Builds the main window and connects the event list, the engine and the clock. Changes in the
 * list make the engine reschedule; the engine's signals reload the list, fill the status bar and
 * hold back input during a conversion. Menu commands go through addItem, which gives each a name
 * for its error reports. Closing the window or pressing Escape in the list puts it away, while the
 * Exit command and the end of the session stop the engine.
 */
#include "mainwindow.h"

#include "databases.h"
#include "domain/settingskeys.h"
#include "eventlist.h"
#include "platform/forms/textviewer.h"
#include "platform/system/files.h"
#include "shared/windows/aboutbox.h"
#include "shared/windows/errorlogviewer.h"
#include "shared/windows/help.h"
#include "texts/scheduler/window.h"

#include <QApplication>
#include <QLabel>
#include <QMenuBar>
#include <QStatusBar>

using namespace std::chrono_literals;

namespace scheduler {

// The list gets a reference to m_files, the window's own copy, and not to `files`: a default
// database chosen later has to reach it.
frmMain::frmMain(const Files &files, Schedule &schedule, Engine &engine, Clock &clock)
    : m_files(files),
      m_schedule(schedule),
      m_engine(engine),
      m_clock(clock),
      m_autostart(QCoreApplication::applicationFilePath(), Settings::file()),
      m_list(new EventList(schedule, m_files)) {
    setObjectName("frmMain");
    setWindowTitle(text(Text::MainTitle));
    setCentralWidget(m_list);
    logErrors("frmMain/Form_Load", [this] { m_autostart.followProgram(); });
    addMenus();
    addStatusBar();
    addTrayIcon();
    rememberPlace(this, Settings(SettingsKey::SchedulerStartUp), {}, {1000, 1500}, {9000, 6000});

    connect(m_list, &EventList::selected, this, &frmMain::showSelection);
    connect(m_list, &EventList::scheduleChanged, &engine, &Engine::Reschedule);
    connect(m_list, &EventList::escaped, this, &frmMain::putAway);
    connect(&engine, &Engine::eventEnded, m_list, &EventList::LoadEventList);
    connect(&engine, &Engine::stateChanged, this, [this] { ShowStatus(StatusPanel, m_engine.status()); });
    connect(&engine, &Engine::noted, this, [this](const QString &note) { ShowStatus(DatabasePanel, note); });
    // The hold lasts from converting(true) to converting(false), and its busy pointer with it.
    connect(&engine, &Engine::converting, this, [this](bool isConverting) {
        if (isConverting)
            m_hold.emplace(*this);
        else
            m_hold.reset();
    });
    // The first load comes last, because its signal runs showSelection, which needs the menu items
    // and the panels.
    m_list->LoadEventList();
}

void frmMain::addMenus() {
    QMenu *file = menuBar()->addMenu(text(Text::MenuFile));
    addItem(file, "mnuFileLog", Text::MenuTextLog, Text::HintTextLog,
            [this] { openTextFile(m_files.MainDBFolder + "TextLog.Txt"); });
    addItem(file, "mnuErrLog", Text::MenuErrorLog, Text::HintErrorLog, [this] { showErrorLog(); });
    addItem(file, "mnuFileChangeDB", Text::MenuChangeDatabase, {}, [this] { changeDefaultDatabase(); });
    file->addSeparator();
    // The command goes by the stored setting and not by the check mark, which Qt has already
    // flipped when the command runs.
    QAction *launch = addItem(file, "mnuFileLaunchAtStartup", Text::MenuLaunch, {},
                              [this] { m_autostart.turn(!m_autostart.isOn()); });
    launch->setCheckable(true);
    launch->setChecked(m_autostart.isOn());
    // Read again at each opening, since the mark flips with a click even where turn() fails.
    connect(file, &QMenu::aboutToShow, launch, [this, launch] { launch->setChecked(m_autostart.isOn()); });
    file->addSeparator();
    addItem(file, "mnuFileExit", Text::MenuExit, Text::HintExit, [this] { exit(); });

    QMenu *edit = menuBar()->addMenu(text(Text::MenuEdit));
    addItem(edit, "mnuEditAdd", Text::MenuAdd, Text::HintAdd, [this] { m_list->add(); });
    m_edit =
        addItem(edit, "mnuEditEdit", Text::MenuChange, Text::HintChange, [this] { m_list->editSelected(); });
    m_delete = addItem(edit, "mnuEditDelete", Text::MenuDelete, Text::HintDelete,
                       [this] { m_list->removeSelected(); });
    edit->addSeparator();
    m_toggle = addItem(edit, "mnuEditToggle", Text::MenuToggle, Text::HintToggle,
                       [this] { m_list->toggleSelected(); });
    m_list->setContextMenuPolicy(Qt::CustomContextMenu);
    // The Edit menu itself serves as the context menu, so its items are enabled by the same rules.
    // The position comes in the viewport's coordinates, which leave out the header.
    connect(m_list, &QWidget::customContextMenuRequested, edit,
            [this, edit](QPoint at) { edit->popup(m_list->viewport()->mapToGlobal(at)); });

    QMenu *help = menuBar()->addMenu(text(Text::MenuHelp));
    addItem(help, "mnuHelpContents", Text::MenuContents, Text::HintContents, [this] {
        showHelp("scheduler", this);
    })->setShortcut(Qt::Key_F1);
    addItem(help, "mnuHelpSearch", Text::MenuSearch, Text::HintSearch, [this] { searchHelp(this); });
    help->addSeparator();
    addItem(help, "mnuHelpAbout", Text::MenuAbout, Text::HintAbout, [this] { showAbout(); });
}

// The name serves as object name and as the place in error reports: "mnuEditAdd" gives
// "frmMain/mnuEditAdd_Click". The command keeps only the pointer, so the name has to be a literal.
QAction *frmMain::addItem(QMenu *menu, const char *name, TextEntry caption, TextEntry hint,
                          std::function<void()> command) {
    QAction *item = menu->addAction(text(caption), this,
                                    [=] { showErrors(QString("frmMain/%1_Click").arg(name), command); });
    item->setObjectName(name);
    // Qt sends the hint as a StatusTip event, which event() puts into the first panel.
    item->setStatusTip(text(hint));
    return item;
}

// ---- The status bar ----

void frmMain::addStatusBar() {
    // The order has to match the enum Panel, since m_panels is filled in this order and read by
    // those values.
    constexpr std::pair<const char *, int> panels[] = {
        {"Database", 1}, {"Status", 0}, {"Date", 0}, {"Time", 0}};
    statusBar()->setObjectName("stbStatusBar");
    for (QLabel **place = m_panels; const auto &[name, stretch] : panels) {
        QLabel *panel = *place++ = new QLabel;
        panel->setObjectName(name);
        panel->setTextFormat(Qt::PlainText);
        panel->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
        // The stretching panel ignores the width of its text, so that a long path doesn't widen
        // the window.
        if (stretch) panel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        statusBar()->addWidget(panel, stretch);
    }
    m_panels[StatusPanel]->setMinimumWidth(1);  // an event's name may be longer than the window
    ShowStatus(StatusPanel, m_engine.status());
    showTime();
}

void frmMain::ShowStatus(Panel panel, const QString &text) {
    m_panels[panel]->setText(text);
}

void frmMain::showSelection() {
    const KELTEvent *event = m_list->selectedEvent();
    ShowStatus(DatabasePanel,
               event ? text(Text::MainDatabasePath) + event->MainDBPath : text(Text::NoEvents));
    // An event that isn't available can still be deleted, but not changed or switched.
    m_delete->setEnabled(event);
    for (QAction *item : {m_edit, m_toggle}) item->setEnabled(event && event->isAvailable());
}

void frmMain::showTime() {
    const QDateTime now = m_clock.now();
    ShowStatus(DatePanel, now.toString("MM/dd/yyyy"));
    ShowStatus(TimePanel, now.toString("hh:mm AP"));
    // Each call sets the alarm for the next one. At 10:15:20 it waits 60 - 20 = 40 seconds.
    // Milliseconds are left out of the sum, so the alarm may come up to a second after the minute
    // has changed, but is not set for before it.
    m_nextMinute = m_clock.after(1min - std::chrono::seconds(now.time().second()), [this] { showTime(); });
}

// ---- Hiding and restoring the window ----

void frmMain::addTrayIcon() {
    auto *menu = new QMenu(this);
    m_restore = addItem(menu, "mnuPopRestore", Text::TrayRestore, {}, [this] { restore(); });
    addItem(menu, "mnuPopExit", Text::TrayExit, {}, [this] { exit(); });
    connect(&m_tray, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
        // trigger() does nothing while the item is disabled, so a click on the icon has no effect
        // while the window is in sight.
        if (reason == QSystemTrayIcon::Trigger || reason == QSystemTrayIcon::DoubleClick)
            m_restore->trigger();
    });
    m_tray.setIcon(QIcon(":/icons/halcyon.svg"));
    m_tray.setToolTip(text(Text::ProgramName));
    m_tray.setContextMenu(menu);
    m_tray.show();
}

void frmMain::putAway() {
    // Without a tray there would be no icon to bring a hidden window back, so it stays in reach as
    // a minimized one.
    if (QSystemTrayIcon::isSystemTrayAvailable())
        hide();
    else
        showMinimized();
}

void frmMain::restore() {
    m_list->LoadEventList();
    // Only the minimized flag is cleared; a maximized window comes back maximized.
    setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
    raise();
    activateWindow();
}

bool frmMain::event(QEvent *event) {
    // Handled here and not by the status bar, whose own temporary messages would cover the panels.
    if (event->type() == QEvent::StatusTip) {
        ShowStatus(DatabasePanel, static_cast<QStatusTipEvent *>(event)->tip());
        return true;
    }
    // Restore is offered only while the window is hidden or minimized. The type is tested as well,
    // because putAway() can hide a window that isn't minimized.
    if (QList{QEvent::Show, QEvent::Hide, QEvent::WindowStateChange}.contains(event->type()))
        m_restore->setEnabled(event->type() == QEvent::Hide || isMinimized());
    // Minimizing ends in the tray too. The hiding is queued so that Qt can finish the change of
    // state first.
    if (event->type() == QEvent::WindowStateChange && isMinimized() &&
        QSystemTrayIcon::isSystemTrayAvailable())
        QMetaObject::invokeMethod(this, &QWidget::hide, Qt::QueuedConnection);
    return QMainWindow::event(event);
}

void frmMain::closeEvent(QCloseEvent *event) {
    // At the end of the session the event stays accepted, so the window doesn't hold up the
    // logoff. Any other close is refused and only puts the window away.
    if (whoCloses(*event) == Closing::BySessionEnd) return m_engine.stop();
    event->ignore();
    putAway();
}

// ---- Commands ----

QDateTime frmMain::CheckPastDueEvents() {
    // The time is taken before the question. Asked at 14:00 and answered with No at 14:01, the
    // cutoff is 14:00, so the wait itself moves nothing into the past.
    const QDateTime now = m_clock.now(), midnight = wallTime(now.date());
    QStringList lines;
    logErrors("frmMain/CheckPastDueEvents", [&] {
        for (const KELTEvent &event : m_schedule.dueEarlierToday())
            lines +=
                '"' + event.Name + "\"\t" + text(Text::ScheduledFor) + event.StartTime.toString("h:mm:ss AP");
    });
    if (lines.isEmpty()) return midnight;

    // The question is found as a child of this window and closed with Yes. If it has been answered
    // already, there is nothing to find.
    const Clock::Alarm patience = m_clock.after(1min, [this] {
        if (auto *question = findChild<QMessageBox *>()) question->done(QMessageBox::Yes);
    });
    const auto answer =
        ask(this, text(Text::PastDueQuestion) + "\n\n" + lines.join('\n'), QMessageBox::Yes | QMessageBox::No,
            QMessageBox::Question, text(Text::PastDueTitle));
    // Only a No moves the cutoff to the present; every other answer leaves it at midnight, as if
    // there had been nothing to ask.
    return answer == QMessageBox::No ? now : midnight;
}

void frmMain::showErrorLog() {
    if (!fileExists(m_files.ErrLogPath))
        return showMessage(this, "Cannot found the error log database (" + m_files.ErrLogPath + ").",
                           QMessageBox::Critical, "Error Messages");
    // Declared before the viewer, so that it outlives the viewer that works with it.
    Workspace workspace;
    ErrorLogViewer viewer(workspace, actualPath(m_files.ErrLogPath), text(Text::ErrorLogs) + ' ',
                          text(Text::MenuFile), this);
    viewer.tablesMenu().addSeparator();
    viewer.tablesMenu()
        .addAction(text(Text::CloseLog), &viewer, &QWidget::close)
        ->setObjectName("mnuErrExit");
    viewer.exec();
}

void frmMain::changeDefaultDatabase() {
    // Cancelling gives back the current path, which ends the loop, and so does choosing the
    // current database again. A database that can't be brought up to date is reported, and the
    // choice is offered anew.
    for (QString path; (path = chooseDatabase(this, m_files.DefaultDBPath)) != m_files.DefaultDBPath;) {
        if (updateDatabase(this, path, m_files)) {
            // The list refers to the same m_files, so it offers the new default from now on.
            m_files.DefaultDBPath = path;
            return;
        }
        tellUnreadable(this, path);
    }
}

void frmMain::showAbout() {
    AboutBox({.title = text(Text::AboutTitle),
              .lines = {{"lblTitle", text(Text::ProgramName)},
                        {"lblVersion", text(Text::Version) + QApplication::applicationVersion()},
                        {"lblDescription", text(Text::AboutDescription)}},
              .failurePlace = "\n (frmAbout/StartSysInfo)"},
             this)
        .exec();
}

/// The events go on while the question waits.
void frmMain::exit() {
    // An idle engine has nothing to interrupt, and a terminating one is stopping already, so
    // neither needs the question.
    const bool isBusy = m_engine.state() != Engine::Idle && m_engine.state() != Engine::Terminating;
    if (isBusy && ask(this, text(Text::ExitQuestion), QMessageBox::Yes | QMessageBox::No,
                      QMessageBox::Information, text(Text::ExitTitle)) != QMessageBox::Yes)
        return;
    // Stops the engine and doesn't close the window: closeEvent would only put it away.
    m_engine.stop();
}

}  // namespace scheduler
