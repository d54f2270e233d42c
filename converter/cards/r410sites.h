#pragma once

#include "bankimport.h"

namespace converter {

/// An R410 site, and which of its banks are to be imported.
struct R410ImportSite {
    static constexpr int CardBanks = 10, Banks = 14;  // the account banks follow those of the cards

    QString SiteCode, name;
    QString CardPrefix;
    bool Selected = false;
    bool AllBanks = false;
    QString BankMask = QString(Banks, 'N');  // "Y" for a chosen bank

    BankFile file(int bank) const;
};
using R410ImportSites = std::vector<R410ImportSite>;

/// A site whose cards would need a network number that it lacks is the Error of Text::BadNetworkNumber.
R410ImportSites readR410Sites(const Database &db, bool R410SystemVersion);
bool hasBankFiles(const QString &folder);

std::vector<BankFile> chosenFiles(const R410ImportSites &sites);  // a site's accounts before its cards
QString BuildSummary(const R410ImportSites &sites);

}  // namespace converter
