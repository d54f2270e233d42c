#pragma once

#include "console/shell/formattributes.h"
#include "console/shell/recordeditor.h"
#include "recordnews.h"
#include "recordtab.h"
#include "twutility.h"

#include <array>
#include <QMainWindow>

class QLabel;
class QTabWidget;

namespace console {

class AccountsTab;
class CardsTab;
class frmMain;
class TransactionsTab;

/// The record editor: a window with a tab for the sites, accounts, cards and transactions. It switches
/// between them, keeps the main window's menus and toolbar in step with the current one, and stays
/// loaded while it is closed.
class frmtabs : public QMainWindow, public RecordEditor {
    Q_OBJECT
public:
    explicit frmtabs(frmMain &main);
    ~frmtabs() override;

    QWidget *window() override { return this; }

    Tab currentTab() const override { return Tab(m_current); }
    void setCurrentTab(Tab tab) override;
    void setTabEnabled(Tab tab, bool enabled) override;
    DataSource &source(Tab tab) override { return m_tabs[tab]->source(); }
    Grid &grid(Tab tab) override { return m_tabs[tab]->grid(); }

    void setStatusText(const QString &text) override;
    void TurnOnTheStatusBar(bool show) override;

    void ExecutionAddRecord() override { current().addOrSave(); }
    void ExecutionUpdateRecord() override { current().addOrSave(); }
    void ExecutionRestoreRecord() override { current().cancel(); }
    void ExecutionDeleteRecord() override { current().remove(); }
    void FindInfoInTabs() override;
    bool SaveAnyChangeHasBeenMade() override;

    AccountCommands &accounts() override;
    CardCommands &cards() override;
    TransactionCommands &transactions() override;

    RecordNews &news() override { return m_news; }
    void TabRefreshDataControl() override;
    void ToggleControls() override;
    void UpdateCaptions() override;

    FrmAttributes My;

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    RecordTab &current() const { return *m_tabs[m_current]; }
    void addTabs();
    void addStatusBar();
    void changeTab(int index);
    bool offerToSave();
    void TabSyncMainWindow();
    void StatusBarShowRecordCount();
    void showTime();

    frmMain &m_main;
    RecordNews m_news;
    TWUtility TabUtil;
    QTabWidget *m_pages;
    AccountsTab *m_accounts;
    CardsTab *m_cards;
    TransactionsTab *m_transactions;
    const std::array<RecordTab *, 4> m_tabs;  // in the order of RecordEditor::Tab
    int m_current = Sites;
    QStatusBar *m_statusBar;
    QLabel *m_status, *m_count, *m_date, *m_time;
};

}  // namespace console
