#pragma once

#include "console/editor/recordtab.h"
#include "console/shell/recordeditor.h"
#include "texts/console/editor.h"
#include "texts/console/menus.h"

namespace console {

/// The accounts, an empty page yet.
class AccountsTab : public RecordTab {
    Q_OBJECT
public:
    explicit AccountsTab(const TabContext &context)
        : RecordTab(context,
                    {.caption = Text::AccountsCaption,
                     .name = Text::MenuReportAccounts,
                     .browsing = Text::BrowsingAccounts,
                     .changed = Text::AccountChanged,
                     .adding = Text::AddingAccount,
                     .saving = Text::SavingAccount},
                    "Acct") {}

private:
    void load(const QString &, Qt::SortOrder) override {}
    bool store() override { return false; }
};

}  // namespace console
