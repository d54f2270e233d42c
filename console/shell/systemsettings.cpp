/*
 * Keeps SystemSettingsFlags in step with the SystemSettings table of the main database. It is
 * opened through gWorkspace at gDBPath, so both must be set first.
 */
#include "systemsettings.h"

#include "globals.h"
#include "platform/forms/steps.h"

namespace console {

SystemSettings SystemSettingsFlags;

void InitSystemSettings() {
    const Database db = gWorkspace->open(gDBPath);
    if (db.value("SELECT 1 FROM SystemSettings").isNull()) return;
    // Filled as a local copy, so a failed read leaves the shared flags untouched.
    SystemSettings settings = GetSystemSettings(db);
    settings.AutoPin = settings.UpdateCards = settings.UpdateAnyModifiedCard = false;
    settings.R410CrdUsedInQul2 = false;
    SystemSettingsFlags = settings;
}

void SaveSystemSettings() {
    showErrors("frmMain/SaveSystemSettings",
               [] { storeSystemSettings(gWorkspace->open(gDBPath), SystemSettingsFlags); });
}

void CleanTheDeletedCardTable() {
    showErrors("frmMain/CleanTheDeletedCardTable", [] {
        Database db = gWorkspace->open(gDBPath);
        // Rows and request are cleared in one transaction, and the flag in memory follows only
        // after the commit.
        Transaction cleaning(*gWorkspace);
        db.execute("DELETE FROM CardDeleted");
        db.execute("UPDATE SystemSettings SET DelDeletedCards = FALSE");
        cleaning.commit();
        SystemSettingsFlags.DelDeletedCards = false;
    });
}

}  // namespace console
