#pragma once

#include "console/editor/recordtab.h"
#include "console/shell/recordeditor.h"
#include "texts/console/editor.h"
#include "texts/console/menus.h"

namespace console {

/// The transactions, an empty page yet.
class TransactionsTab : public RecordTab, public TransactionCommands {
    Q_OBJECT
public:
    explicit TransactionsTab(const TabContext &context)
        : RecordTab(context,
                    {.caption = Text::TransactionsCaption,
                     .name = Text::MenuReportTransactions,
                     .browsing = Text::BrowsingTransactions,
                     .changed = Text::TransactionChanged},
                    "trans") {}

    bool transExistIncomplete() const override { return false; }
    bool transExistBadOdometer() const override { return false; }
    void TransTabRefresh() override { refresh(); }
    void focusOdometer() override {}
    void enterMode(TransactionMode) override {}

private:
    void load(const QString &, Qt::SortOrder) override {}
    bool store() override { return false; }
};

}  // namespace console
