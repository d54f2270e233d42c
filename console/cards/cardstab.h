#pragma once

#include "cardfields.h"
#include "cardrecords.h"
#include "console/editor/recordtab.h"

class QAction;

namespace console {

/// The cards of an account and a type, or of all. In their place it can show the defaults of a type.
class CardsTab : public RecordTab, public CardCommands {
    Q_OBJECT
public:
    explicit CardsTab(const TabContext &context);

    bool CardTabChanged() const override { return isChanged(); }
    void CardTabRefresh() override { refresh(); }
    void CardTabSupListBoxUpdate() override { m_card.codes().LoadListBoxes(); }
    void CardReassignAccount() override;

    QString statusText() const override;
    void describe(EditorState &state) const override;
    void followSettings() override;
    void addCaptioned(CaptionedFields &fields) const override { m_card.addCaptioned(fields); }
    void fillLists() override;
    void toggleCardDefaults() override;

protected:
    void load(const QString &field, Qt::SortOrder order) override;
    bool store() override;
    void removeRecord() override;
    bool mayAdd() const override { return !m_defaultsOf && m_filter.isSpecific(); }
    bool mayDelete() const override { return !m_defaultsOf; }
    void recordShown() override;
    void focusAfterCancel() override;

private:
    void followState();
    void showFilter();
    void chooseFilter();
    void followAccounts();
    void showList();
    void changeTypes();
    void applyToAll();

    CardFields m_card;
    AccountList *m_accounts;
    DropDown *m_types;
    QAction *m_changeType;
    CardFilter m_filter;
    std::optional<QString> m_defaultsOf;  // the card type, while its defaults are edited
};

}  // namespace console
