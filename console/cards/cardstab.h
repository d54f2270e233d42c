#pragma once

#include "console/editor/recordtab.h"
#include "console/shell/commands.h"
#include "console/shell/recordeditor.h"

/// The cards, an empty page yet.
class CardsTab : public RecordTab, public CardCommands {
    Q_OBJECT
public:
    CardsTab()
        : RecordTab({.caption = 5522,
                     .name = 1304,
                     .browsing = 9021,
                     .changed = 5913,
                     .adding = 5911,
                     .saving = 5912},
                    "card") {}

    void updateCommands(Commands &commands) override {
        commands.setEnabled({"mnuRecordsReassign", "mnuEditNCD", "DefCard"}, false);
    }

private:
    void load(const QString &, Qt::SortOrder) override {}
    bool store() override { return false; }
};
