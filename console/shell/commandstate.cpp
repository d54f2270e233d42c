/*
 * Derives the state of the editor's commands from one EditorState and writes it into Commands.
 * Nothing is remembered between calls, so the whole state is set anew each time and a repeated
 * call does no harm. Commands that depend on other things are only locked here.
 */
#include "commandstate.h"

#include "commands.h"
#include "domain/systemsettings.h"

namespace console {

namespace {
/// What would take the operator away from the card defaults.
const QList<Command> leavingCardDefaults = {Command::mnuView,   Command::mnuUtil,   Command::mnuFileExport,
                                            Command::mnuFileDB, Command::mnuTallix, Command::mnuFileImport,
                                            Command::Export};
}  // namespace

void showEditorState(Commands &commands, const EditorState &editor, const SystemSettings &settings) {
    using enum Command;
    using enum TransactionMode;
    // Names passed without a third argument also lose their check mark.
    const auto show = [&](const QList<Command> &names, bool enabled, bool checked = false) {
        commands.setEnabled(names, enabled);
        for (const Command name : names) commands.setChecked(name, checked);
    };
    const TransactionMode mode = editor.transactionMode;
    const bool defaults = editor.editsCardDefaults, staysOnTab = defaults || mode == Network;
    const auto isOn = [&](RecordEditor::Tab tab) { return editor.isOpen && editor.tab == tab; };

    // Locked and not disabled, so that whatever setEnabled() last said of them holds again once
    // the card defaults are left.
    commands.setLocked(leavingCardDefaults, defaults);
    // While the card defaults are edited no tab can be chosen; in Network mode only the current
    // one can.
    for (const auto &[item, button, tab] : TabCommands)
        show({item, button}, !staysOnTab || (!defaults && tab == editor.tab), isOn(tab));

    show({mnuEdit}, editor.isOpen);
    show({mnuEditFind, twFind}, editor.isOpen && !defaults);
    // Stays enabled during the editing of the defaults, as the same command also leaves it.
    show({mnuEditNCD, DefCard}, editor.isOpen && (defaults || editor.canEditCardDefaults), defaults);

    // A mode can always be left, and is entered only from browsing.
    const auto showMode = [&](const QList<Command> &names, TransactionMode own, bool hasWork) {
        // In Incomplete mode, for example, mnuEditImCompleted stays enabled even when no
        // incomplete transaction is left, while mnuEditOdom is disabled until the mode is Browsing
        // again.
        const bool canEnter = mode == Browsing && !editor.isNew && hasWork;
        show(names, isOn(RecordEditor::Transactions) && (mode == own || canEnter), mode == own);
    };
    showMode({mnuEditOdom, BadOdom}, BadOdometers, editor.anyBadOdometers);
    showMode({mnuEditImCompleted, IncompTrans}, Incomplete, editor.anyIncomplete);
    showMode({mnuEditTrans, EditTrans}, Editing, editor.hasRecords);
    // Unlike the other modes, this one doesn't require the transactions tab to be open.
    show({mnuViewNWtrans}, mode == Network || (mode == Browsing && settings.AnyBank), mode == Network);

    show({mnuRecords}, editor.isOpen && !staysOnTab);
    show({mnuRecordsAdd}, editor.canAddOrSave);
    show({mnuRecordsUpdate}, editor.isChanged);
    show({mnuRecordsRestore}, editor.isNew || editor.isChanged);
    show({mnuRecordsDel}, editor.canDelete);
    show({mnuRecordsGoto}, editor.hasRecords && !editor.isNew);
    show({mnuRecordsReassign}, isOn(RecordEditor::Cards) && editor.canReassign);

    show({mnuViewCK}, settings.DADIDEV);
    show({mnuUtilRSend}, editor.isOpen && editor.canResendCards);
}

}  // namespace console
