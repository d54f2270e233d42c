#pragma once

#include <QString>

class DataSource;
class Grid;
class QWidget;

namespace console {

class RecordNews;

/// What the menus do on the Accounts, Cards and Transactions tabs, as far as the tabs can.
class AccountCommands {
public:
    virtual ~AccountCommands() = default;
    virtual void AcctTabLoadCardDefault(bool) {}
};

class CardCommands {
public:
    virtual ~CardCommands() = default;
    virtual void CardReassignAccount() {}
    virtual void CardTabSupListBoxUpdate() {}         // reads the code tables again
    virtual QString cardType() const { return "A"; }  // chosen in `cardCboCardType`: S, D, V or A for all
    virtual void cardTabSetCardDefaults(bool) {}
    virtual void cardTabLoadCardDefault(const QString &) {}
    virtual bool CardTabChanged() const { return false; }
    virtual void cardTabNeedUpdate() {}
    virtual void cardTabFormReset() {}
};

class TransactionCommands {
public:
    virtual ~TransactionCommands() = default;
    virtual bool transExistIncomplete() const { return false; }
    virtual bool transExistBadOdometer() const { return false; }
    virtual void transSetToEditable(bool) {}
    virtual void transEditImcomplete(bool) {}
    virtual void transEditBadOdom(bool) {}
    virtual void transEditTransactions(bool) {}
    virtual void transNetworkTrans() {}
    virtual void transDoneWithNetworkTrans() {}
    virtual void TransTabRefresh() {}
    virtual void focusOdometer() {}  // `transTxtOdom`
};

/// The record editor `frmtabs` as the rest of the console knows it. There is one; it is made, hidden,
/// when the main window loads, and closing it only hides it again.
class RecordEditor {
public:
    enum Tab { Sites, Accounts, Cards, Transactions };

    virtual ~RecordEditor() = default;
    virtual QWidget *window() = 0;

    virtual Tab currentTab() const = 0;
    virtual void setCurrentTab(Tab tab) = 0;
    virtual void setTabEnabled(Tab tab, bool enabled) = 0;

    /// The records listed on a tab. The tab shows the one that becomes the current one.
    virtual DataSource &source(Tab tab) = 0;
    virtual Grid &grid(Tab tab) = 0;

    virtual void setStatusText(const QString &text) = 0;  // first panel of `mStatusBar`
    virtual void TurnOnTheStatusBar(bool show) = 0;

    // Commands on the current tab.
    virtual void ExecutionAddRecord() = 0;
    virtual void ExecutionUpdateRecord() = 0;
    virtual void ExecutionRestoreRecord() = 0;
    virtual void ExecutionDeleteRecord() = 0;
    virtual void FindInfoInTabs() = 0;
    /// Offers to save a changed record. False: it could not be saved, so nothing may close now.
    virtual bool SaveAnyChangeHasBeenMade() = 0;

    virtual AccountCommands &accounts() = 0;
    virtual CardCommands &cards() = 0;
    virtual TransactionCommands &transactions() = 0;

    // What has changed outside of the editor.
    virtual RecordNews &news() = 0;
    virtual void TabRefreshDataControl() = 0;  // records were imported
    virtual void ToggleControls() = 0;         // the options
    virtual void UpdateCaptions() = 0;         // the operator's own words for some fields
};

}  // namespace console
