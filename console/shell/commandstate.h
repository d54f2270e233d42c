#pragma once

#include "recordeditor.h"

struct SystemSettings;

namespace console {

class Commands;

/// The menu items and toolbar buttons that show a tab, in the order of the tabs.
inline constexpr struct {
    const char *item, *button;
    RecordEditor::Tab tab;
} TabCommands[] = {
    {"mnuViewSite", "Site", RecordEditor::Sites},
    {"mnuViewAccount", "Account", RecordEditor::Accounts},
    {"mnuViewCards", "Card", RecordEditor::Cards},
    {"mnuViewTrans", "Transactions", RecordEditor::Transactions},
};

/// The one place that enables and checks the commands that depend on the record editor.
void showEditorState(Commands &commands, const EditorState &editor, const SystemSettings &settings);

}  // namespace console
