#pragma once

#include "console/editor/recordtab.h"
#include "console/shell/commands.h"
#include "console/shell/recordeditor.h"
#include "texts/console/editor.h"
#include "texts/console/menus.h"

namespace console {

/// The transactions, an empty page yet.
class TransactionsTab : public RecordTab, public TransactionCommands {
    Q_OBJECT
public:
    TransactionsTab()
        : RecordTab({.caption = Text::TransactionsCaption,
                     .name = Text::MenuReportTransactions,
                     .browsing = Text::BrowsingTransactions,
                     .changed = Text::TransactionChanged},
                    "trans") {}

    void updateCommands(Commands &commands) override {
        commands.setEnabled(
            {"mnuEditOdom", "mnuEditImCompleted", "mnuEditTrans", "BadOdom", "IncompTrans", "EditTrans"},
            false);
    }

private:
    void load(const QString &, Qt::SortOrder) override {}
    bool store() override { return false; }
};

}  // namespace console
