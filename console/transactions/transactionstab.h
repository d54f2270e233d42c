#pragma once

#include "console/editor/recordtab.h"
#include "console/shell/commands.h"
#include "console/shell/recordeditor.h"

/// The transactions, an empty page yet.
class TransactionsTab : public RecordTab, public TransactionCommands {
    Q_OBJECT
public:
    TransactionsTab()
        : RecordTab({.caption = 5523, .name = 1306, .browsing = 9025, .changed = 5995}, "trans") {}

    void updateCommands(Commands &commands) override {
        commands.setEnabled(
            {"mnuEditOdom", "mnuEditImCompleted", "mnuEditTrans", "BadOdom", "IncompTrans", "EditTrans"},
            false);
    }

private:
    void load(const QString &, Qt::SortOrder) override {}
    bool store() override { return false; }
};
