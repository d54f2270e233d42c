#pragma once

#include "converter/core/importjob.h"

namespace converter {

/// A saved bank of an R410, in the job's `TxtFilePath`.
struct BankFile {
    QString name;
    bool holdsAccounts;
    int bank;              // from 0
    QString cardPrefix{};  // in front of the four digits of a card
};

/// Brings bank files into the database, in their order, all or none. Stored accounts are updated, stored
/// cards only in an `R410SystemVersion`.
ImportResult ImportBanks(const ImportJob &job, const std::vector<BankFile> &files, Progress &progress);

/// The same for the files of Halcyon for DOS, "Account?.dat" and "Card?.dat", within the transaction of a
/// migration.
ImportResult ImportFromDOSWizard(const ImportJob &job, const QStringList &files, const QString &prefix,
                                 Progress &progress, Workspace &workspace);

}  // namespace converter
