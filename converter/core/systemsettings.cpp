/*
 * Reads the converter's options from the first row of SystemSettings and writes one of them back.
 * A table pairs column names with members, so that one loop fills the flags.
 */
#include "systemsettings.h"

namespace {
// The names must match the columns, as the row is asked for them. A flag without an entry here
// keeps its default.
constexpr std::pair<const char *, bool SystemSettingsFlags::*> flags[] = {
    {"BadOd_SingleDigit", &SystemSettingsFlags::BadOd_SingleDigit},
    {"BadOd_SameSeq", &SystemSettingsFlags::BadOd_SameSeq},
    {"BadOd_Incremental", &SystemSettingsFlags::BadOd_Incremental},
    {"BadOD_EstMPG", &SystemSettingsFlags::BadOD_EstMPG},
    {"CalcMPG", &SystemSettingsFlags::CalcMPG},
    {"UseAcctsOnSys", &SystemSettingsFlags::UseAcctsOnSys},
    {"DadiDev", &SystemSettingsFlags::DadiDev},
    {"UpdateAnyModifiedCard", &SystemSettingsFlags::UpdateAnyModifiedCard},
    {"R410CrdUsedInQul2", &SystemSettingsFlags::R410CrdUsedInQul2},
    {"AnyR410", &SystemSettingsFlags::AnyR410},
    {"LogCom", &SystemSettingsFlags::LogCom},
};
}

SystemSettingsFlags GetSystemSettings(const Database &db) {
    // Without a row these defaults are returned: flags off, no days.
    SystemSettingsFlags settings;
    for (const Row &row : db.read("SELECT * FROM SystemSettings LIMIT 1")) {
        for (const auto &[name, flag] : flags) settings.*flag = row[name].toBool();
        settings.Days2SaveTrans = row["Days2SaveTrans"].toString();
    }
    return settings;
}

void SetR410CrdUsedInQul2(Database db, bool used) {
    // The UPDATE has no condition, so a count of 0 means that the table is empty and needs its row
    // first.
    if (!db.execute("UPDATE SystemSettings SET R410CrdUsedInQul2 = ?", used))
        db.execute("INSERT INTO SystemSettings (R410CrdUsedInQul2) VALUES (?)", used);
}
