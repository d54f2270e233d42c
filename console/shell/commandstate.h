#pragma once

#include "command.h"
#include "recordeditor.h"

struct SystemSettings;

namespace console {

class Commands;

/// The menu items and toolbar buttons that show a tab, in the order of the tabs.
inline constexpr struct {
    Command item, button;
    RecordEditor::Tab tab;
} TabCommands[] = {
    {Command::mnuViewSite, Command::Site, RecordEditor::Sites},
    {Command::mnuViewAccount, Command::Account, RecordEditor::Accounts},
    {Command::mnuViewCards, Command::Card, RecordEditor::Cards},
    {Command::mnuViewTrans, Command::Transactions, RecordEditor::Transactions},
};

/// The one place that enables and checks the commands that depend on the record editor.
void showEditorState(Commands &commands, const EditorState &editor, const SystemSettings &settings);

}  // namespace console
