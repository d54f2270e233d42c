#pragma once

#include "console/editor/recordtab.h"
#include "console/shell/recordeditor.h"
#include "texts/console/editor.h"
#include "texts/console/menus.h"

namespace console {

/// The cards, an empty page yet.
class CardsTab : public RecordTab, public CardCommands {
    Q_OBJECT
public:
    explicit CardsTab(const TabContext &context)
        : RecordTab(context,
                    {.caption = Text::CardsCaption,
                     .name = Text::MenuReportCards,
                     .browsing = Text::BrowsingCards,
                     .changed = Text::CardChanged,
                     .adding = Text::AddingCard,
                     .saving = Text::SavingCard},
                    "card") {}

    bool CardTabChanged() const override { return isChanged(); }
    void CardTabRefresh() override { refresh(); }
    void CardTabSupListBoxUpdate() override {}
    void CardReassignAccount() override {}

private:
    void load(const QString &, Qt::SortOrder) override {}
    bool store() override { return false; }
};

}  // namespace console
