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

class frmMain;

/// The tabs that a record editor is made of, in the order of RecordEditor::Tab. It becomes their owner.
struct EditorTabs {
    std::array<RecordTab *, 4> all;
    CardCommands &cards;
    TransactionCommands &transactions;
};

/// The record editor: a window with a tab for the sites, accounts, cards and transactions. It switches
/// between them, keeps the main window's menus and toolbar in step with the current one, and stays
/// loaded while it is closed.
class frmtabs : public QMainWindow, public RecordEditor {
    Q_OBJECT
public:
    frmtabs(frmMain &main, Workspace &workspace, const Database &db,
            EditorTabs (*makeTabs)(const TabContext &));
    ~frmtabs() override;

    QWidget *window() override { return this; }
    void setVisible(bool visible) override;

    EditorState state() const override;
    Tab currentTab() const override { return Tab(m_current); }
    void setCurrentTab(Tab tab) override;
    void setTransactionMode(TransactionMode mode) override;
    void toggleCardDefaults() override { current().toggleCardDefaults(); }
    DataSource &source(Tab tab) override { return m_tabs.all[tab]->source(); }
    Grid &grid(Tab tab) override { return m_tabs.all[tab]->grid(); }

    void setStatusText(const QString &text) override;
    void TurnOnTheStatusBar(bool show) override;

    void ExecutionAddRecord() override { current().addOrSave(); }
    void ExecutionUpdateRecord() override { current().addOrSave(); }
    void ExecutionRestoreRecord() override { current().cancel(); }
    void ExecutionDeleteRecord() override { current().remove(); }
    void FindInfoInTabs() override;
    bool SaveAnyChangeHasBeenMade() override;

    CardCommands &cards() override { return m_tabs.cards; }
    TransactionCommands &transactions() override { return m_tabs.transactions; }

    RecordNews &news() override { return m_news; }
    void TabRefreshDataControl() override;
    void ToggleControls() override;
    void UpdateCaptions() override;

    FrmAttributes My;

protected:
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;  // keys that none of its controls has used

private:
    RecordTab &current() const { return *m_tabs.all[m_current]; }
    void addTabs();
    void addStatusBar();
    bool hasOthersWritten();
    void readAgain();
    void changeTab(int index);
    bool offerToSave();
    void TabSyncMainWindow();
    void StatusBarShowRecordCount();
    void showTime();

    frmMain &m_main;
    const Database m_db;
    Value m_dataVersion;  // another one when others have written to the database
    RecordNews m_news;
    TWUtility TabUtil;
    QTabWidget *m_pages;
    const EditorTabs m_tabs;
    int m_current = Sites;
    TransactionMode m_transactionMode = TransactionMode::Browsing;
    QStatusBar *m_statusBar;
    QLabel *m_status, *m_count, *m_date, *m_time;
};

}  // namespace console
