/*
 * Lists the R410 sites of the database and turns the banks chosen for each into file names and a
 * summary for the user. Both go by BankMask, where the card banks come first and the account banks
 * follow, and both ignore sites that aren't selected.
 */
#include "r410sites.h"

#include "converter/core/messages.h"
#include "domain/controllers.h"
#include "domain/reservedsite.h"
#include "domain/systemsettings.h"
#include "texts/converter/cards.h"

#include <QDir>

namespace converter {

// Bank 11 is the second account bank: 11 % 10 gives 1, so site "007" gets "Ra1007.dat". Bank 1
// gives "Rc1007.dat".
BankFile R410ImportSite::file(int bank) const {
    const bool holdsAccounts = bank >= CardBanks;
    const int number = bank % CardBanks;
    return {(holdsAccounts ? "Ra" : "Rc") + QString::number(number) + SiteCode + ".dat", holdsAccounts,
            number, CardPrefix};
}

R410ImportSites readR410Sites(const Database &db, bool R410SystemVersion) {
    constexpr int networkDigits = 4;
    const bool hasPrefixes = !R410SystemVersion && GetSystemSettings(db).R410CrdUsedInQul2;
    R410ImportSites sites;
    for (const Row &row : db.read("SELECT * FROM Site WHERE SiteId <> ? AND System = ? ORDER BY SiteId",
                                  ReservedSite, SystemCode::R410)) {
        const QString code = row["SiteId"].toString(), network = row["R410NetworkNumber"].toString();
        if (hasPrefixes && network.size() < networkDigits) throw failure(Text::BadNetworkNumber, code);
        // Network "1234" stays as it is with the ten-digit setting and becomes "123400" without
        // it.
        const QString prefix = row["DadidevIs10Digits"].toBool() ? network : network + "00";
        sites.push_back({code, row["Name"].toString(), hasPrefixes ? prefix : QString()});
    }
    return sites;
}

// The four wildcards stand for the bank's digit and a site code of three characters.
bool hasBankFiles(const QString &folder) {
    return !QDir(folder).entryList({"R[ac]????.dat"}, QDir::Files).isEmpty();
}

std::vector<BankFile> chosenFiles(const R410ImportSites &sites) {
    std::vector<BankFile> files;
    // Starting at CardBanks and wrapping around gives the order 10 to 13, then 0 to 9.
    for (const R410ImportSite &site : sites)
        for (int i = 0; site.Selected && i < site.Banks; ++i)
            if (const int bank = (i + site.CardBanks) % site.Banks; site.BankMask[bank] == 'Y')
                files.push_back(site.file(bank));
    return files;
}

QString BuildSummary(const R410ImportSites &sites) {
    QString summary = text(Text::SelectedForImport) + "\n\n";
    for (const R410ImportSite &site : sites) {
        QStringList banks;
        // Banks appear as hexadecimal digits, so bank 10 is "A".
        for (int bank = 0; site.Selected && bank < site.Banks; ++bank)
            if (site.BankMask[bank] == 'Y') banks += QString::number(bank, 16).toUpper();
        if (banks.isEmpty()) continue;
        const QString last = banks.takeLast();
        summary += banks.isEmpty() ? text(Text::OneBank)
                                   : text(Text::SeveralBanks) + banks.join(", ") + text(Text::AndBank);
        summary += last + text(Text::FromSite) + site.SiteCode + text(Text::CardsFormatted) +
                   site.CardPrefix + "xxxx\n\n";
    }
    return summary;
}

}  // namespace converter
