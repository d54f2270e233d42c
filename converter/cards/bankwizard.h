#pragma once

#include "converter/forms/wizard.h"
#include "r410sites.h"

#include <array>

class QAbstractButton;
class QPlainTextEdit;
class QTreeWidget;

namespace converter {

/// The R410 import wizard: it asks for the sites and their banks, and imports nothing itself.
class frmR410 : public Wizard {
public:
    frmR410(const R410ImportSites &sites, const QString &folder, QWidget *parent);  // one site at least

    const R410ImportSites &SitesForImport() const { return m_sites; }

private:
    LayoutItem sitesPage();
    LayoutItem bankBox(int bank);
    bool mayGoOn(int fromPage) override;

    void showSite(int row);
    void showBanks();
    void siteTicked(int row);
    void SaveCurrentSiteBanks();
    bool isAvailable(int bank) const;
    bool AnyBankAvailable() const;
    bool isTicked(int row) const;
    bool isAnyTicked() const;
    void tick(int row, bool on);

    R410ImportSites m_sites;
    const QString m_folder;
    int m_current = -1;
    QTreeWidget *m_list;
    QAbstractButton *m_all;
    std::array<QAbstractButton *, R410ImportSite::Banks> m_banks;
    QWidget *m_cardBanks, *m_accountBanks, *m_noBanks;
    QPlainTextEdit *m_summary;
};

/// The component's import of R410 banks: the wizard, then the work.
ImportResult ImportR410CardsAndAccounts(const ImportJob &job, const RunWork &run);

}  // namespace converter
