#pragma once

#include "recordeditor.h"

namespace console {

class Commands;
class frmMain;

/// The Edit and Records menus. They work on the record editor's current tab. At most one of the three
/// views of transactions is on; its menu item is checked and its button pressed.
class EditCommands {
public:
    explicit EditCommands(frmMain &main);

    void forgetViews();  // a new record editor shows all transactions, and no card defaults

    void MenuEditImCompletedState(bool on);
    void MenuEditOdomState(bool on);
    void MenuEditTransState(bool on);

private:
    struct TransactionView;
    static const TransactionView Views[];

    void toggle(const TransactionView &view);
    void toggleCardDefaults();
    void beginCardDefaults(RecordEditor &editor);
    void endCardDefaults(RecordEditor &editor);

    RecordEditor &editor() const;
    TransactionCommands &transactions() const;
    DataSource &records() const;  // of the current tab
    bool onTransactions() const { return editor().currentTab() == RecordEditor::Transactions; }

    frmMain &m_main;
    Commands &m_commands;
};

}  // namespace console
