#pragma once

#include "console/editor/recordnews.h"
#include "console/editor/recordtab.h"

class QCheckBox;

namespace console {

class frmMain;

/// The sites, with the buttons that lead to their settings and equipment.
class SitesTab : public RecordTab {
    Q_OBJECT
public:
    SitesTab(frmMain &main, RecordNews &news);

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
    void fillProviders();

    bool checkId();
    bool checkName();
    bool checkNetworkNumber();
    void editConnection();
    void updateControllers();

    QString siteId() const;  // as it is stored; empty for a new site

    frmMain &m_main;
    RecordNews &m_news;
    Database m_db;
    TextField *m_id, *m_name, *m_shortName, *m_networkNumber;
    DropDown *m_system, *m_provider;
    QCheckBox *m_updateCards, *m_magneticCards, *m_clearTransactions;
    std::vector<QPushButton *> m_siteButtons;  // those that the console has something for
};

}  // namespace console
