#pragma once

#include "console/editor/recordtab.h"
#include "console/shell/recordeditor.h"

/// The accounts, an empty page yet.
class AccountsTab : public RecordTab, public AccountCommands {
    Q_OBJECT
public:
    AccountsTab()
        : RecordTab({.caption = 5521,
                     .name = 1303,
                     .browsing = 9024,
                     .changed = 5903,
                     .adding = 5901,
                     .saving = 5902},
                    "Acct") {}

private:
    void load(const QString &, Qt::SortOrder) override {}
    bool store() override { return false; }
};
