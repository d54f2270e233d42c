#include "frmtabs.h"

#include "console/accounts/accountstab.h"
#include "console/cards/cardstab.h"
#include "console/shell/common.h"
#include "console/shell/finddialog.h"
#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/sites/sitestab.h"
#include "console/transactions/transactionstab.h"
#include "platform/forms/form.h"
#include "texts/console/editor.h"

#include <QIcon>
#include <QLabel>
#include <QSignalBlocker>
#include <QStatusBar>
#include <QStyle>
#include <QTabWidget>
#include <QTimer>

namespace console {

namespace {
/// What the main window has for each tab: a menu item and a toolbar button that show it.
constexpr struct {
    const char *item, *button;
} views[] = {
    {"mnuViewSite", "Site"},
    {"mnuViewAccount", "Account"},
    {"mnuViewCards", "Card"},
    {"mnuViewTrans", "Transactions"},
};

/// What works on the editor, and only while it is open.
const QStringList editorCommands = {"mnuRecords", "mnuEdit",     "mnuUtilRSend", "DefCard",
                                    "BadOdom",    "IncompTrans", "EditTrans",    "twFind"};
}  // namespace

frmtabs::frmtabs(frmMain &main)
    : m_main(main),
      TabUtil(gWorkspace->open(gDBPath)),
      m_pages(new QTabWidget),
      m_accounts(new AccountsTab),
      m_cards(new CardsTab),
      m_transactions(new TransactionsTab),
      m_tabs{new SitesTab(main, m_news), m_accounts, m_cards, m_transactions},
      m_statusBar(new QStatusBar) {
    setObjectName("frmtabs");
    setWindowTitle(text(Text::EditorTitle));
    setWindowIcon(QIcon(":/icons/records.svg"));
    gCurrentView = consoleSettings.number("frmtabsVisible", 1);

    addTabs();
    addStatusBar();
    UpdateCaptions();
    ToggleControls();
    resize(sizeHint().expandedTo({800, 600}));
    const int titleBar = style()->pixelMetric(QStyle::PM_TitleBarHeight);
    rememberPlace(this, consoleSettings, "frmTabs", {0, (m_main.height() + titleBar) * TwipsPerPixel});
    My.GetMorePower(this);
    TabSyncMainWindow();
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
    for (RecordTab *tab : m_tabs) {
        m_pages->addTab(tab, text(tab->texts().caption));
        connect(tab, &RecordTab::stateChanged, this, [this, tab] {
            if (tab == &current()) TabSyncMainWindow();
        });
    }
    connect(m_pages, &QTabWidget::currentChanged, this, &frmtabs::changeTab);
    setCentralWidget(m_pages);
}

// ---- Tabs ----

AccountCommands &frmtabs::accounts() {
    return *m_accounts;
}
CardCommands &frmtabs::cards() {
    return *m_cards;
}
TransactionCommands &frmtabs::transactions() {
    return *m_transactions;
}

void frmtabs::setCurrentTab(Tab tab) {
    m_pages->setCurrentIndex(tab);
    TabSyncMainWindow();  // also for a tab that was the current one while the window was closed
}

void frmtabs::setTabEnabled(Tab tab, bool enabled) {
    m_pages->setTabEnabled(tab, enabled);
}

void frmtabs::changeTab(int index) {
    if (current().isChanged()) {
        const QSignalBlocker quiet(m_pages);
        m_pages->setCurrentIndex(m_current);  // the operator sees what he is asked about
        if (!offerToSave()) return;
        m_pages->setCurrentIndex(index);
    }
    m_current = index;
    TabSyncMainWindow();
}

bool frmtabs::offerToSave() {
    RecordTab &tab = current();
    return tab.offerToSave(withoutAccessKey(text(tab.texts().name)) + ' ' + text(Text::SaveTabQuestion));
}

bool frmtabs::SaveAnyChangeHasBeenMade() {
    return offerToSave();
}

void frmtabs::TabRefreshDataControl() {
    for (RecordTab *tab : m_tabs) tab->refresh();
}

void frmtabs::ToggleControls() {
    for (RecordTab *tab : m_tabs) tab->followSettings();
}

void frmtabs::UpdateCaptions() {
    TabUtil.UpdateSomeCaptions(*this, m_main);
}

void frmtabs::FindInfoInTabs() {
    frmFind(*this).exec();
}

// ---- The main window ----

void frmtabs::TabSyncMainWindow() {
    const RecordTab &tab = current();
    setStatusText(tab.statusText());
    StatusBarShowRecordCount();

    Commands &commands = m_main.commands();
    for (int i = 0; i < int(std::size(views)); ++i)
        for (const char *command : {views[i].item, views[i].button})
            commands.setChecked(command, gCurrentView && i == m_current);
    commands.setEnabled({"mnuRecordsAdd", "mnuRecordsGoto"}, tab.canAddOrSave());
    commands.setEnabled("mnuRecordsUpdate", tab.isChanged());
    commands.setEnabled("mnuRecordsRestore", tab.canCancel());
    commands.setEnabled("mnuRecordsDel", tab.canDelete());
    for (RecordTab *each : m_tabs) each->updateCommands(commands);
    if (!gCurrentView) commands.setEnabled(editorCommands, false);
}

void frmtabs::closeEvent(QCloseEvent *event) {
    if (m_main.AllFormsClosing) return;
    if (whoCloses(*event) == Closing::ByOperator && !SaveAnyChangeHasBeenMade()) return event->ignore();
    if (m_main.commands().isChecked("mnuEditNCD")) m_main.MenuEditDCEnable();
    gCurrentView = false;
    TabSyncMainWindow();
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
    m_status->setText(text);
    m_status->repaint();  // also while work keeps the window from it
}

void frmtabs::StatusBarShowRecordCount() {
    m_count->setText(QString::number(m_tabs[m_current]->source().count()) + "   Records");
}

void frmtabs::TurnOnTheStatusBar(bool show) {
    if (show == m_statusBar->isVisibleTo(this)) return;
    const int room = m_statusBar->sizeHint().height();
    m_statusBar->setVisible(show);
    resize(width(), height() + (show ? room : -room));
}

}  // namespace console
