#pragma once

#include <QString>

class DataSource;
class Grid;
class QWidget;

namespace console {

class RecordNews;

/// Which transactions the Transactions tab lists, and what of them can be changed.
enum class TransactionMode { Browsing, Editing, BadOdometers, Incomplete, Network };

/// What the rest of the console asks of the Cards tab.
class CardCommands {
public:
    virtual ~CardCommands() = default;
    virtual bool CardTabChanged() const = 0;     // it holds edits that are not saved
    virtual void CardTabRefresh() = 0;           // reads the cards again and keeps the current one
    virtual void CardTabSupListBoxUpdate() = 0;  // reads the code tables again
    virtual void CardReassignAccount() = 0;
};

/// What the rest of the console asks of the Transactions tab.
class TransactionCommands {
public:
    virtual ~TransactionCommands() = default;
    // Both are asked at every change of the editor's state.
    virtual bool transExistIncomplete() const = 0;
    virtual bool transExistBadOdometer() const = 0;
    virtual void TransUpdateRecordsInStBar() = 0;  // after an import: reads the same list again
    virtual void TransTabRefresh() = 0;  // after archiving: lists all that are left, the networks' too
    virtual void focusOdometer() = 0;    // `transTxtOdom`
    /// For the editor, which has asked about unsaved edits before: see setTransactionMode().
    virtual void enterMode(TransactionMode mode) = 0;
};

struct EditorState;

/// The record editor `frmtabs` as the rest of the console knows it. There is one; it is made, hidden,
/// when the main window loads, and closing it only hides it again.
class RecordEditor {
public:
    enum Tab { Sites, Accounts, Cards, Transactions };

    virtual ~RecordEditor() = default;
    virtual QWidget *window() = 0;

    virtual EditorState state() const = 0;
    virtual Tab currentTab() const = 0;

    // Each offers to save a changed record first, and does nothing while one is left.
    virtual void setCurrentTab(Tab tab) = 0;
    virtual void setTransactionMode(TransactionMode mode) = 0;
    virtual void toggleCardDefaults() = 0;  // begins or ends their editing on the current tab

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

    virtual CardCommands &cards() = 0;
    virtual TransactionCommands &transactions() = 0;

    // What has changed outside of the editor; its rows are read again once no operation is under way.
    virtual RecordNews &news() = 0;
    virtual void TabRefreshDataControl() = 0;  // records were imported
    virtual void ToggleControls() = 0;         // the options
    virtual void UpdateCaptions() = 0;         // the operator's own words for some fields
};

/// All that the main window's menus and toolbar follow: showEditorState().
struct EditorState {
    bool isOpen = false;
    RecordEditor::Tab tab = RecordEditor::Sites;
    TransactionMode transactionMode = TransactionMode::Browsing;
    bool editsCardDefaults = false;

    // The current tab.
    bool hasRecords = false;
    bool isNew = false;
    bool isChanged = false;
    bool canAddOrSave = false;
    bool canDelete = false;

    // What single tabs know.
    bool canResendCards = false;
    bool canEditCardDefaults = false;
    bool canReassign = false;
    bool anyIncomplete = false;
    bool anyBadOdometers = false;
};

}  // namespace console
