#pragma once

#include "accountrecords.h"
#include "console/editor/recordtab.h"

namespace console {

/// The accounts, and the way to the card defaults that a new one gets.
class AccountsTab : public RecordTab {
    Q_OBJECT
public:
    explicit AccountsTab(const TabContext &context);

    QString statusText() const override;
    void describe(EditorState &state) const override;
    void followSettings() override;
    void addCaptioned(CaptionedFields &fields) const override;
    void toggleCardDefaults() override;

protected:
    void load(const QString &field, Qt::SortOrder order) override;
    bool store() override;
    bool confirmRemoval() override;
    void removeRecord() override;
    void tellWhyNotRemoved(const Error &error) override;
    void recordShown() override;

private:
    LayoutItem content();
    bool tidy();
    void refuse(const AccountFault &fault);
    bool mayTakeOver(const QString &number, TextEntry question);
    void editCardValues(const QString &account);

    TextField *m_number, *m_systemNumber, *m_name, *m_lastUse, *m_user[4];
    AccountEntry m_stored;  // as it was when it was shown; empty for a new account
    bool m_editsDefaults = false;
};

}  // namespace console
