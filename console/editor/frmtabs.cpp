#include "frmtabs.h"

#include "console/shell/common.h"
#include "console/shell/equipment.h"
#include "console/shell/finddialog.h"
#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "platform/forms/form.h"
#include "platform/forms/menukeys.h"
#include "platform/forms/operation.h"
#include "platform/forms/place.h"
#include "returnwatch.h"
#include "shared/windows/help.h"
#include "texts/console/editor.h"

#include <QIcon>
#include <QKeyEvent>
#include <QLabel>
#include <QMenuBar>
#include <QScrollArea>
#include <QSignalBlocker>
#include <QStatusBar>
#include <QStyle>
#include <QTabBar>
#include <QTabWidget>
#include <QTimer>

namespace console {

frmtabs::frmtabs(frmMain &main, Workspace &workspace, const Database &db,
                 EditorTabs (*makeTabs)(const TabContext &))
    : m_main(main),
      m_db(db),
      TabUtil(db),
      m_pages(new QTabWidget),
      m_tabs(makeTabs({workspace, db, m_news, main.siteCommands(), main.equipment(), main.configuration()})),
      m_statusBar(new QStatusBar) {
    setObjectName("frmtabs");
    setWindowTitle(text(Text::EditorTitle));
    setWindowIcon(QIcon(":/icons/records.svg"));
    gCurrentView = consoleSettings.number("frmtabsVisible", 1);

    addTabs();
    addStatusBar();
    UpdateCaptions();
    ToggleControls();
    QSize page;
    for (const RecordTab *tab : m_tabs.all) page = page.expandedTo(tab->sizeHint());
    const QSize around(8, m_pages->tabBar()->sizeHint().height() + m_statusBar->sizeHint().height() + 8);
    const QSize size = (page + around).expandedTo({800, 600}).boundedTo(roomBelow(&m_main));
    const int titleBar = style()->pixelMetric(QStyle::PM_TitleBarHeight);
    rememberPlace(this, consoleSettings, "frmTabs", {0, (m_main.height() + titleBar) * TwipsPerPixel},
                  size * TwipsPerPixel);
    My.GetMorePower(this);
    TabSyncMainWindow();

    hasOthersWritten();  // from now on
    connect(new ReturnWatch(this), &ReturnWatch::returned, this, [this] {
        if (!hasOthersWritten()) return;
        readAgain();
        m_main.equipment().refreshSiteGaugeData();
    });
}

/// The console ends, or another database is opened.
frmtabs::~frmtabs() {
    ignoreErrors([this] {
        if (isMinimized()) return;
        Settings settings = consoleSettings;
        settings.set("frmtabsVisible", gCurrentView);
        settings.set("ViewStatusBar", gViewStatusBar);
    });
    My.DistroyThePower();
    m_main.setWindowTitle(text(Text::Halcyon));
}

void frmtabs::addTabs() {
    m_pages->setObjectName("Main");
    for (RecordTab *tab : m_tabs.all) {
        auto *page = new QScrollArea;  // for a screen that is too small
        page->setWidget(tab);
        page->setWidgetResizable(true);
        page->setFrameShape(QFrame::NoFrame);
        page->setFocusPolicy(Qt::NoFocus);
        m_pages->addTab(page, text(tab->texts().caption));
        connect(tab, &RecordTab::stateChanged, this, &frmtabs::TabSyncMainWindow);
    }
    connect(m_pages, &QTabWidget::currentChanged, this, &frmtabs::changeTab);
    setCentralWidget(m_pages);
}

// ---- Tabs ----

void frmtabs::setCurrentTab(Tab tab) {
    if (m_pages->isTabEnabled(tab)) m_pages->setCurrentIndex(tab);
}

void frmtabs::setTransactionMode(TransactionMode mode) {
    const Operation operation;
    RecordTab &tab = *m_tabs.all[Transactions];
    if (mode == m_transactionMode || !tab.offerToSave(text(Text::SaveRecordQuestion))) return;
    if (mode != TransactionMode::Browsing) {
        setCurrentTab(Transactions);
        if (m_current != Transactions) return;
    }
    const BusyPointer busy;
    tab.cancel();  // a new record without any entry
    m_tabs.transactions.enterMode(mode);
    m_transactionMode = mode;
    TabSyncMainWindow();
}

void frmtabs::changeTab(int index) {
    const Operation operation;
    if (current().isChanged()) {
        const QSignalBlocker quiet(m_pages);
        m_pages->setCurrentIndex(m_current);  // the operator sees what he is asked about
        if (!offerToSave()) return;
        m_pages->setCurrentIndex(index);
    }
    m_current = index;
    current().showAgain();  // with the names and lists that the other tabs hold now
    TabSyncMainWindow();
}

bool frmtabs::offerToSave() {
    RecordTab &tab = current();
    return tab.offerToSave(withoutAccessKey(text(tab.texts().name)) + ' ' + text(Text::SaveTabQuestion));
}

bool frmtabs::SaveAnyChangeHasBeenMade() {
    return offerToSave();
}

/// Since it was asked last.
bool frmtabs::hasOthersWritten() {
    const Value before = m_dataVersion;
    ignoreErrors([this] { m_dataVersion = m_db.value("PRAGMA data_version"); });
    return m_dataVersion != before;
}

void frmtabs::readAgain() {
    for (RecordTab *tab : m_tabs.all) {
        whenIdle(tab, [tab] { ignoreErrors([tab] { tab->fillLists(); }); });
        tab->refresh();
    }
}

void frmtabs::TabRefreshDataControl() {
    readAgain();
    for (RecordTab *tab : m_tabs.all) {
        if (tab->canCancel()) continue;  // the operator stays with the record that he edits
        whenIdle(tab, [tab] {
            if (!tab->canCancel()) tab->source().moveFirst();
        });
    }
}

void frmtabs::ToggleControls() {
    for (RecordTab *tab : m_tabs.all) tab->followSettings();
}

void frmtabs::UpdateCaptions() {
    CaptionedFields fields;
    for (const RecordTab *tab : m_tabs.all) tab->addCaptioned(fields);
    TabUtil.UpdateSomeCaptions(fields, m_main);
}

void frmtabs::FindInfoInTabs() {
    frmFind(*this).exec();
}

// ---- The main window ----

EditorState frmtabs::state() const {
    const RecordTab &tab = current();
    EditorState state = {.isOpen = gCurrentView,
                         .tab = currentTab(),
                         .transactionMode = m_transactionMode,
                         .hasRecords = tab.source().count() > 0,
                         .isNew = tab.isNew(),
                         .isChanged = tab.isChanged(),
                         .canAddOrSave = tab.canAddOrSave(),
                         .canDelete = tab.canDelete(),
                         .anyIncomplete = m_tabs.transactions.transExistIncomplete(),
                         .anyBadOdometers = m_tabs.transactions.transExistBadOdometer()};
    for (const RecordTab *each : m_tabs.all) each->describe(state);
    return state;
}

void frmtabs::TabSyncMainWindow() {
    const std::optional<Error> &failure = current().source().failure();
    setStatusText(failure ? failure->text() : current().statusText());
    StatusBarShowRecordCount();
    const bool staysOnTab = state().editsCardDefaults || m_transactionMode == TransactionMode::Network;
    for (int tab = 0; tab < m_pages->count(); ++tab)
        m_pages->setTabEnabled(tab, !staysOnTab || tab == m_current);
    m_main.updateCommands();
}

void frmtabs::setVisible(bool visible) {
    if (visible && !isVisible()) keepBelow(this, &m_main);
    QMainWindow::setVisible(visible);
}

void frmtabs::closeEvent(QCloseEvent *event) {
    if (m_main.AllFormsClosing) return;
    if (whoCloses(*event) == Closing::ByOperator && !SaveAnyChangeHasBeenMade()) return event->ignore();
    if (state().editsCardDefaults) toggleCardDefaults();
    gCurrentView = false;
    TabSyncMainWindow();
}

void frmtabs::keyPressEvent(QKeyEvent *event) {
    if (event->keyCombination() == QKeyCombination(Qt::Key_F1))
        return showHelp(current().texts().helpPage, this);
    if (!offerKey(*m_main.menuBar(), *event)) QMainWindow::keyPressEvent(event);
}

// ---- The status bar ----

void frmtabs::addStatusBar() {
    m_statusBar->setObjectName("mStatusBar");
    const auto addPanel = [this](const char *name, int stretch) {
        auto *panel = new QLabel;
        panel->setObjectName(name);
        panel->setFrameStyle(QFrame::Panel | QFrame::Sunken);
        panel->setMargin(2);
        m_statusBar->addWidget(panel, stretch);
        return panel;
    };
    m_status = addPanel("statusText", 1);
    m_count = addPanel("recordCount", 0);
    m_date = addPanel("date", 0);
    m_time = addPanel("time", 0);
    setStatusBar(m_statusBar);
    m_statusBar->setVisible(gViewStatusBar);

    auto *clock = new QTimer(this);
    connect(clock, &QTimer::timeout, this, &frmtabs::showTime);
    clock->start(1000);
    showTime();
}

void frmtabs::showTime() {
    const QDateTime now = QDateTime::currentDateTime();
    m_date->setText(QLocale().toString(now.date(), dateFormat()));
    m_time->setText(QLocale().toString(now.time(), timeFormat()));
}

void frmtabs::setStatusText(const QString &text) {
    if (text == m_status->text()) return;
    m_status->setText(text);
    m_status->repaint();  // also while work keeps the window from it
}

void frmtabs::StatusBarShowRecordCount() {
    m_count->setText(QString::number(current().source().count()) + "   Records");
}

void frmtabs::TurnOnTheStatusBar(bool show) {
    if (show == m_statusBar->isVisibleTo(this)) return;
    const int room = m_statusBar->sizeHint().height();
    m_statusBar->setVisible(show);
    resize(width(), height() + (show ? room : -room));
}

}  // namespace console
