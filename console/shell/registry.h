#pragma once

#include <QDate>
#include <QString>

namespace console {

/// The console's copies of the settings that it shares with the other programs, or keeps for the main
/// database. Changing a member changes nothing else; SaveRegistryInfo() writes them all.
struct RegistryInfo {
    QString AssignTheDBPath;     // folder of the default main database
    QString AssignDefaltDBName;  // its file name
    QString AssignBackupPath;
    int AssignBkpFrequency = 0;  // days between automatic backups; 0: none
    QDate AssignLastTimeBackup;
    bool AssignReqPrompt = false;  // ask before a backup overwrites the previous one
    QString AssignCurModemString;

    bool NoDatabase = false;  // the console started without a usable database

    static RegistryInfo load();
    /// The place of the main database stays as it is while there is none, unless the operator has
    /// just chosen another one. False: it failed, and the operator was told.
    bool SaveRegistryInfo() const;

    bool isBackupDue(QDate today) const;
    void saveLastTimeBackup() const;
};

}  // namespace console
