#include "editcommands.h"

#include "mainwindow.h"
#include "platform/forms/datasource.h"
#include "recordeditor.h"

namespace console {

namespace {
constexpr struct {
    const char *item;
    TransactionMode mode;
} modeItems[] = {
    {"mnuEditImCompleted", TransactionMode::Incomplete},
    {"mnuEditOdom", TransactionMode::BadOdometers},
    {"mnuEditTrans", TransactionMode::Editing},
    {"mnuViewNWtrans", TransactionMode::Network},
};

DataSource &records(RecordEditor &editor) {
    return editor.source(editor.currentTab());
}
}  // namespace

void provideEditCommands(frmMain &main) {
    const auto provide = [&main](const char *item, std::function<void(RecordEditor &)> run) {
        main.commands().provide(item, [&main, run] {
            run(*main.recordEditor());
            main.updateCommands();
        });
    };
    for (const auto &[item, mode] : modeItems) {
        provide(item, [mode = mode](RecordEditor &editor) {
            editor.setTransactionMode(editor.state().transactionMode == mode ? TransactionMode::Browsing
                                                                             : mode);
        });
    }
    provide("mnuEditNCD", &RecordEditor::toggleCardDefaults);
    provide("mnuEditFind", &RecordEditor::FindInfoInTabs);

    provide("mnuRecordsAdd", [](RecordEditor &editor) {
        editor.ExecutionAddRecord();
        editor.window()->activateWindow();  // the operator goes on by typing
    });
    provide("mnuRecordsRestore", &RecordEditor::ExecutionRestoreRecord);
    provide("mnuRecordsUpdate", &RecordEditor::ExecutionUpdateRecord);
    provide("mnuRecordsDel", &RecordEditor::ExecutionDeleteRecord);
    provide("mnuRecordsFirst", [](RecordEditor &editor) { records(editor).moveFirst(); });
    provide("mnuRecordsLast", [](RecordEditor &editor) { records(editor).moveLast(); });
    provide("mnuRecordsPrev", [](RecordEditor &editor) { records(editor).movePrevious(); });
    provide("mnuRecordsNext", [](RecordEditor &editor) { records(editor).moveNext(); });
    provide("mnuRecordsReassign", [](RecordEditor &editor) { editor.cards().CardReassignAccount(); });
}

}  // namespace console
