#pragma once

#include "console/editor/recordtab.h"
#include "siterecords.h"

class QCheckBox;

namespace console {

/// The sites, with the buttons that lead to their settings and equipment.
class SitesTab : public RecordTab {
    Q_OBJECT
public:
    explicit SitesTab(const TabContext &context);

    void describe(EditorState &state) const override;
    void fillLists() override;
    void followSettings() override;

protected:
    void load(const QString &field, Qt::SortOrder order) override;
    bool store() override;
    void removeRecord() override;
    void tellWhyNotRemoved(const Error &error) override;
    bool mayDelete() const override;
    void recordShown() override;

private:
    LayoutItem content();
    LayoutItems siteButtons();

    bool checkId();
    bool checkName();
    bool checkNetworkNumber();
    void editConnection();
    void updateControllers();

    QString siteId() const { return stored("SiteID").toString(); }  // empty for a new site
    Site site() const { return {siteId(), stored("Name").toString()}; }

    TextField *m_id, *m_name, *m_shortName, *m_networkNumber;
    DropDown *m_system, *m_provider;
    QCheckBox *m_updateCards, *m_magneticCards, *m_clearTransactions;
    std::vector<QPushButton *> m_siteButtons;  // those that the console has something for
};

}  // namespace console
