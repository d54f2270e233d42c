/*
 * Ties the items of two menus to actions of the record editor. Each action is wrapped so that the
 * editor is fetched when the item is chosen and the commands are updated after the action has run.
 * Mode items switch a transaction mode on and off, entry items also bring the editor's window to
 * the front, and the rest call the editor or move through the rows of its current tab.
 */
#include "editcommands.h"

#include "mainwindow.h"
#include "platform/forms/datasource.h"
#include "recordeditor.h"

namespace console {

namespace {
constexpr struct {
    Command item;
    TransactionMode mode;
} modeItems[] = {
    {Command::mnuEditImCompleted, TransactionMode::Incomplete},
    {Command::mnuEditOdom, TransactionMode::BadOdometers},
    {Command::mnuEditTrans, TransactionMode::Editing},
    {Command::mnuViewNWtrans, TransactionMode::Network},
};

// Asks for the current tab on each call, so a move follows the operator from tab to tab.
DataSource &records(RecordEditor &editor) {
    return editor.source(editor.currentTab());
}
}  // namespace

void provideEditCommands(frmMain &main) {
    const auto provide = [&main](Command item, std::function<void(RecordEditor &)> run) {
        // The action is copied into the command because it must outlast this function; the main
        // window is held by reference and must outlive its commands.
        main.commands().provide(item, [&main, run] {
            run(*main.recordEditor());
            main.updateCommands();
        });
    };
    const auto provideEntry = [&](Command item, void (RecordEditor::*begin)()) {
        provide(item, [begin](RecordEditor &editor) {
            (editor.*begin)();
            editor.window()->activateWindow();  // the operator goes on by typing
        });
    };
    for (const auto &[item, mode] : modeItems) {
        // A structured binding is copied under its own name here, since the loop's variables are
        // gone when the command runs.
        provide(item, [mode = mode](RecordEditor &editor) {
            // Choosing the active mode again ends it: mnuEditOdom leads from Editing to
            // BadOdometers, and a second time to Browsing.
            editor.setTransactionMode(editor.state().transactionMode == mode ? TransactionMode::Browsing
                                                                             : mode);
        });
    }
    provideEntry(Command::mnuEditNCD, &RecordEditor::toggleCardDefaults);
    provide(Command::mnuEditFind, &RecordEditor::FindInfoInTabs);

    provideEntry(Command::mnuRecordsAdd, &RecordEditor::ExecutionAddRecord);
    provide(Command::mnuRecordsRestore, &RecordEditor::ExecutionRestoreRecord);
    provide(Command::mnuRecordsUpdate, &RecordEditor::ExecutionUpdateRecord);
    provide(Command::mnuRecordsDel, &RecordEditor::ExecutionDeleteRecord);
    provide(Command::mnuRecordsFirst, [](RecordEditor &editor) { records(editor).moveFirst(); });
    provide(Command::mnuRecordsLast, [](RecordEditor &editor) { records(editor).moveLast(); });
    provide(Command::mnuRecordsPrev, [](RecordEditor &editor) { records(editor).movePrevious(); });
    provide(Command::mnuRecordsNext, [](RecordEditor &editor) { records(editor).moveNext(); });
    provide(Command::mnuRecordsReassign, [](RecordEditor &editor) { editor.cards().CardReassignAccount(); });
}

}  // namespace console
