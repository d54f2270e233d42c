#pragma once

#include <QString>

class DataSource;
class Grid;
class QWidget;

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

    // Accounts and cards.
    virtual void CardReassignAccount() = 0;
    virtual void CardTabSupListBoxUpdate() = 0;  // reads the code tables again
    virtual QString cardType() const = 0;        // chosen in `cardCboCardType`: S, D, V or A for all
    virtual void cardTabSetCardDefaults(bool on) = 0;
    virtual void cardTabLoadCardDefault(const QString &cardType) = 0;
    virtual bool CardTabChanged() const = 0;
    virtual void cardTabNeedUpdate() = 0;
    virtual void cardTabFormReset() = 0;
    virtual void AcctTabLoadCardDefault(bool on) = 0;

    // Transactions and their views.
    virtual bool transExistIncomplete() const = 0;
    virtual bool transExistBadOdometer() const = 0;
    virtual void transSetToEditable(bool on) = 0;
    virtual void transEditImcomplete(bool on) = 0;
    virtual void transEditBadOdom(bool on) = 0;
    virtual void transEditTransactions(bool on) = 0;
    virtual void transNetworkTrans() = 0;
    virtual void transDoneWithNetworkTrans() = 0;
    virtual void TransTabRefresh() = 0;
    virtual void focusOdometer() = 0;  // `transTxtOdom`
};
