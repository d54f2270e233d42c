#include "registry.h"

#include "globals.h"
#include "platform/forms/steps.h"
#include "platform/settings.h"

static const QString ServerKey = "Software\\Tarnwell\\Settings\\Com Server";
static const QString DatabaseKey = "Software\\Tarnwell\\Halcyon\\Database";

/// "mm/dd/yy"; an empty text means today.
static QDate dateFrom(const QString &text) {
    if (text.isEmpty()) return QDate::currentDate();
    return QDate::fromString(text, "MM/dd/yy").addYears(100);  // two digits are read as 19xx
}

RegistryInfo RegistryInfo::load() {
    const Settings database(DatabaseKey);
    RegistryInfo info;
    info.AssignCurModemString = Settings(ServerKey).text("Modem Init");
    info.AssignTheDBPath = database.text("Db Path");
    info.AssignDefaltDBName = database.text("Db Name");
    for (QString *location : {&info.AssignTheDBPath, &info.AssignDefaltDBName})
        if (*location == "Not Found") location->clear();
    info.AssignBackupPath = database.text("Db Backup");
    info.AssignBkpFrequency = database.number("BackFreq");
    info.AssignLastTimeBackup = dateFrom(database.text("BackLast"));
    info.AssignReqPrompt = database.number("BackOver") != 0;
    return info;
}

void RegistryInfo::SaveRegistryInfo() const {
    showErrors("frmMain/SaveRegistryInfo", [this] {
        Settings(ServerKey).set("Modem Init", AssignCurModemString);
        Settings database(DatabaseKey);
        if (!NoDatabase || gDefaultDBChanged) {
            database.set("Db Path", AssignTheDBPath);
            database.set("Db Name", AssignDefaltDBName);
        }
        database.set("Db Backup", AssignBackupPath);
        database.set("BackFreq", AssignBkpFrequency);
        database.set("BackOver", AssignReqPrompt ? 1 : 0);
        saveLastTimeBackup();
    });
}

bool RegistryInfo::isBackupDue(QDate today) const {
    if (AssignBkpFrequency <= 0) return false;
    return !AssignLastTimeBackup.isValid() || AssignLastTimeBackup.daysTo(today) >= AssignBkpFrequency;
}

void RegistryInfo::saveLastTimeBackup() const {
    if (!AssignLastTimeBackup.isValid()) return;  // an empty text would count as today
    Settings(DatabaseKey).set("BackLast", AssignLastTimeBackup.toString("MM/dd/yy"));
}
