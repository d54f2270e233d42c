/*
 * Moves the console's settings between the stored settings and a RegistryInfo, and tells from them
 * whether a backup is due. load() fills the struct, callers change its members, and
 * SaveRegistryInfo() writes them back. It ends with the backup date, which saveLastTimeBackup()
 * can also write alone.
 */
#include "registry.h"

#include "domain/datafolder.h"
#include "domain/settingskeys.h"
#include "globals.h"
#include "platform/database/value.h"
#include "platform/forms/steps.h"
#include "platform/system/settings.h"

namespace console {

/// "mm/dd/yy"; an empty text means today.
static QDate dateFrom(const QString &text) {
    // A missing backup date therefore makes no backup due on the day it is loaded.
    if (text.isEmpty()) return QDate::currentDate();
    return Moment::fromText(text).value_or(Moment()).date;
}

RegistryInfo RegistryInfo::load() {
    const Settings database(SettingsKey::Database);
    RegistryInfo info;
    info.AssignCurModemString = Settings(SettingsKey::Server).text(SettingName::ModemInit);
    info.AssignTheDBPath = databaseFolder();
    info.AssignDefaltDBName = database.text(SettingName::DatabaseName);
    // "Not Found" stands for no value here. It becomes empty, which findDatabase() treats as
    // missing.
    for (QString *location : {&info.AssignTheDBPath, &info.AssignDefaltDBName})
        if (*location == "Not Found") location->clear();
    info.AssignBackupPath = backupFolder();
    info.AssignBkpFrequency = database.number("BackFreq");
    info.AssignLastTimeBackup = dateFrom(database.text("BackLast"));
    info.AssignReqPrompt = database.number("BackOver") != 0;
    return info;
}

bool RegistryInfo::SaveRegistryInfo() const {
    return showErrors("frmMain/SaveRegistryInfo", [this] {
        Settings(SettingsKey::Server).set(SettingName::ModemInit, AssignCurModemString);
        Settings database(SettingsKey::Database);
        if (!NoDatabase || gDefaultDBChanged) {
            setDatabaseFolder(AssignTheDBPath);
            database.set(SettingName::DatabaseName, AssignDefaltDBName);
        }
        if (AssignBackupPath != backupFolder())  // one that is kept may hang whoever touches it
            database.set(SettingName::BackupFolder, OwnPaths().stored(AssignBackupPath));
        database.set("BackFreq", AssignBkpFrequency);
        database.set("BackOver", AssignReqPrompt ? 1 : 0);
        saveLastTimeBackup();
    });
}

bool RegistryInfo::isBackupDue(QDate today) const {
    if (AssignBkpFrequency <= 0) return false;
    // Counts whole days: with a frequency of 7 and a last backup on 1 March, one is due from 8
    // March on. Without a valid date it is due at once.
    return !AssignLastTimeBackup.isValid() || AssignLastTimeBackup.daysTo(today) >= AssignBkpFrequency;
}

void RegistryInfo::saveLastTimeBackup() const {
    if (!AssignLastTimeBackup.isValid()) return;  // an empty text would count as today
    Settings(SettingsKey::Database).set("BackLast", AssignLastTimeBackup.toString("MM/dd/yy"));
}

}  // namespace console
