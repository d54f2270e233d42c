#pragma once

#include "page.h"
#include "scheduler/core/job.h"

class QCheckBox;

namespace scheduler {

/// The sites of a poll, a gauge poll or a card backup, and the options of each.
class SitePage : public Page {
public:
    SitePage();

    void readDatabase(const Database &db);  // the sites that both databases have stay chosen
    void setKind(Kind kind);                // no site stays chosen

    void load(const KELTEvent &event) override;
    void store(KELTEvent &event) const override;
    bool IsSelectionComplete() const override;

private:
    void LoadSiteList(const QString &chosen);
    QString chosenSites() const;
    void chooseBanks();

    Kind m_kind = Kind::Poll;
    SystemSettings m_settings;
    std::vector<Site> m_sites;
    QString m_banks = QString(14, 'Y');

    QTreeWidget *m_list;
    QCheckBox *m_all, *m_import, *m_noCardUpdates, *m_gauge;
    QWidget *m_pollOptions, *m_banksButton;
};

}  // namespace scheduler
