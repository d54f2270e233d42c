#include "editcommands.h"

#include "common.h"
#include "mainwindow.h"
#include "platform/forms/datasource.h"
#include "platform/forms/messages.h"
#include "platform/forms/waits.h"
#include "systemsettings.h"
#include "texts/console/editor.h"

namespace console {

struct EditCommands::TransactionView {
    const char *item;
    TextEntry status;
    bool anyField;  // can be edited, not only the odometer
    void (TransactionCommands::*edit)(bool on);
    void (EditCommands::*showState)(bool on);
};

const EditCommands::TransactionView EditCommands::Views[] = {
    {"mnuEditImCompleted", Text::EditingIncomplete, true, &TransactionCommands::transEditImcomplete,
     &EditCommands::MenuEditImCompletedState},
    {"mnuEditOdom", Text::EditingBadOdometers, false, &TransactionCommands::transEditBadOdom,
     &EditCommands::MenuEditOdomState},
    {"mnuEditTrans", Text::EditingTransactions, true, &TransactionCommands::transEditTransactions,
     &EditCommands::MenuEditTransState},
};

EditCommands::EditCommands(frmMain &main) : m_main(main), m_commands(main.commands()) {
    for (const TransactionView &view : Views) m_commands.provide(view.item, [this, &view] { toggle(view); });
    m_commands.provide("mnuEditNCD", [this] { toggleCardDefaults(); });
    m_commands.provide("mnuEditFind", [this] { editor().FindInfoInTabs(); });

    m_commands.provide("mnuRecordsAdd", [this] {
        editor().ExecutionAddRecord();
        editor().window()->activateWindow();  // the operator goes on by typing
    });
    m_commands.provide("mnuRecordsRestore", [this] { editor().ExecutionRestoreRecord(); });
    m_commands.provide("mnuRecordsUpdate", [this] { editor().ExecutionUpdateRecord(); });
    m_commands.provide("mnuRecordsDel", [this] { editor().ExecutionDeleteRecord(); });
    m_commands.provide("mnuRecordsFirst", [this] { records().moveFirst(); });
    m_commands.provide("mnuRecordsLast", [this] { records().moveLast(); });
    m_commands.provide("mnuRecordsPrev", [this] { records().movePrevious(); });
    m_commands.provide("mnuRecordsNext", [this] { records().moveNext(); });
    m_commands.provide("mnuRecordsReassign", [this] { editor().cards().CardReassignAccount(); });
}

void EditCommands::forgetViews() {
    for (const char *command : {"mnuEditNCD", "DefCard", "mnuEditImCompleted", "IncompTrans", "mnuEditOdom",
                                "BadOdom", "mnuEditTrans", "EditTrans", "mnuViewNWtrans"})
        m_commands.setChecked(command, false);
}

RecordEditor &EditCommands::editor() const {
    return *m_main.recordEditor();
}

TransactionCommands &EditCommands::transactions() const {
    return editor().transactions();
}

DataSource &EditCommands::records() const {
    return editor().source(editor().currentTab());
}

void EditCommands::toggle(const TransactionView &view) {
    const BusyPointer busy;
    const bool on = !m_commands.isChecked(view.item);
    m_commands.setChecked(view.item, on);
    if (SystemSettingsFlags.AnyBank) m_commands.setEnabled("mnuViewNWtrans", !on);
    if (view.anyField) transactions().transSetToEditable(on);
    (transactions().*view.edit)(on);
    (this->*view.showState)(on);
    ShowStatusText(text(on ? view.status : Text::BrowsingTransactions));
}

void EditCommands::MenuEditImCompletedState(bool on) {
    const bool here = onTransactions() && transactions().transExistIncomplete();
    m_commands.setChecked("IncompTrans", on);
    m_commands.setEnabled({"mnuEditImCompleted", "IncompTrans"}, here);
    m_commands.setEnabled({"mnuEditOdom", "BadOdom"}, !on && transactions().transExistBadOdometer());
    m_commands.setEnabled({"mnuEditTrans", "EditTrans"}, !on);
}

void EditCommands::MenuEditOdomState(bool on) {
    const bool here = onTransactions();
    m_commands.setChecked("BadOdom", on);
    m_commands.setEnabled({"mnuEditOdom", "BadOdom"}, here && transactions().transExistBadOdometer());
    m_commands.setEnabled({"mnuEditImCompleted", "IncompTrans"},
                          here && !on && transactions().transExistIncomplete());
    m_commands.setEnabled("mnuEditTrans", !on);
    m_commands.setEnabled("EditTrans", here && !on);
}

void EditCommands::MenuEditTransState(bool on) {
    m_commands.setChecked("EditTrans", on);
    m_commands.setEnabled({"mnuEditTrans", "EditTrans"}, onTransactions());
    m_commands.setEnabled({"mnuEditOdom", "BadOdom"}, !on && transactions().transExistBadOdometer());
    m_commands.setEnabled({"mnuEditImCompleted", "IncompTrans"},
                          !on && transactions().transExistIncomplete());
}

void EditCommands::toggleCardDefaults() {
    const bool on = !m_commands.isChecked("mnuEditNCD");
    m_commands.setChecked("mnuEditNCD", on);
    m_commands.setChecked("DefCard", on);
    if (on)
        beginCardDefaults(editor());
    else
        endCardDefaults(editor());
}

void EditCommands::beginCardDefaults(RecordEditor &editor) {
    editor.cards().cardTabSetCardDefaults(true);
    if (editor.currentTab() == RecordEditor::Accounts) editor.accounts().AcctTabLoadCardDefault(true);
    if (editor.currentTab() == RecordEditor::Cards) {
        ShowStatusText(text(Text::EditingCardDefaults));
        editor.cards().cardTabLoadCardDefault(editor.cards().cardType());
    }
}

void EditCommands::endCardDefaults(RecordEditor &editor) {
    if (editor.currentTab() == RecordEditor::Accounts) {
        ShowStatusText(text(Text::BrowsingAccounts));
        editor.accounts().AcctTabLoadCardDefault(false);
    }
    if (editor.currentTab() == RecordEditor::Cards) {
        if (editor.cards().CardTabChanged()) {
            showMessage(editor.window(), "The card defaults has been changed");
            editor.cards().cardTabNeedUpdate();
        }
        ShowStatusText(text(Text::BrowsingCards));
        editor.cards().cardTabFormReset();
    }
    editor.cards().cardTabSetCardDefaults(false);
}

}  // namespace console
