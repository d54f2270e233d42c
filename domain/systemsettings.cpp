/*
 * Carries the system-wide options between their database row and a SystemSettings object. Two
 * tables pair column names with members, so one loop per table handles the flags, while the date
 * and the text are handled by hand. Reading covers both tables, but storing writes back just the
 * second, so the options that the console doesn't offer keep their stored values. A new flag needs
 * an entry in one of the tables, or it stays false after reading.
 */
#include "systemsettings.h"

namespace {
using Flag = std::pair<const char *, bool SystemSettings::*>;

// These are read but not written by storeSystemSettings; R410CrdUsedInQul2 has its own function
// for that.
constexpr Flag notOffered[] = {
    {"AutoPin", &SystemSettings::AutoPin},
    {"UpdateCards", &SystemSettings::UpdateCards},
    {"UpdateAnyModifiedCard", &SystemSettings::UpdateAnyModifiedCard},
    {"R410CrdUsedInQul2", &SystemSettings::R410CrdUsedInQul2},
};

constexpr Flag flags[] = {
    {"Any6100s", &SystemSettings::Any6100s},
    {"AnyMulti", &SystemSettings::AnyMulti},
    {"AnyBank", &SystemSettings::AnyBank},
    {"AnyR410", &SystemSettings::AnyR410},
    {"DADIDEV", &SystemSettings::DADIDEV},
    {"UseAcctsOnSys", &SystemSettings::UseAcctsOnSys},
    {"UOM", &SystemSettings::UOM},
    {"Distance", &SystemSettings::Distance},
    {"Corvanesite", &SystemSettings::Corvanesite},
    {"CorvaneAllSites", &SystemSettings::CorvaneAllSites},
    {"AlwaysPrtCanned", &SystemSettings::AlwaysPrtCanned},
    {"UseAlphaSort", &SystemSettings::UseAlphaSort},
    {"AutoImportAfterDwnld", &SystemSettings::AutoImportAfterDwnld},
    {"ConfirmRecordDeletion", &SystemSettings::ConfirmRecordDeletion},
    {"ConfirmDeletedQueries", &SystemSettings::ConfirmDeletedQueries},
    {"DelDeletedCards", &SystemSettings::DelDeletedCards},
    {"BadOd_SingleDigit", &SystemSettings::BadOd_SingleDigit},
    {"BadOd_SameSeq", &SystemSettings::BadOd_SameSeq},
    {"BadOd_Incremental", &SystemSettings::BadOd_Incremental},
    {"BadOd_EstMPG", &SystemSettings::BadOd_EstMPG},
    {"UsePrevReportParams", &SystemSettings::UsePrevReportParams},
    {"CalcMPG", &SystemSettings::CalcMPG},
    {"LogCom", &SystemSettings::LogCom},
};
}  // namespace

int SystemSettings::filesToKeep() const {
    // Text that isn't a number becomes 0 through toInt, and a negative one is raised to 0: " 30 "
    // gives 30, "-3" and "abc" give 0.
    return std::max(0, Days2SaveTrans.trimmed().toInt());
}

SystemSettings GetSystemSettings(const Database &db) {
    SystemSettings settings;
    // The loop runs once at most. Without a row its body is skipped and the defaults of the new
    // object are returned.
    for (const Row &row : db.read("SELECT * FROM SystemSettings LIMIT 1")) {
        for (const auto &[column, flag] : flags) settings.*flag = row[column].toBool();
        for (const auto &[column, flag] : notOffered) settings.*flag = row[column].toBool();
        settings.Corvanetime = row["Corvanetime"].toDateTime();
        settings.Days2SaveTrans = row["Days2SaveTrans"].toString();
    }
    return settings;
}

void storeSystemSettings(const Database &db, const SystemSettings &settings) {
    Recordset row = db.edit("SystemSettings");
    row.edit();
    for (const auto &[column, flag] : flags) row[column] = settings.*flag;
    // An invalid time isn't written, so the stored one stays; it can't be cleared this way.
    if (settings.Corvanetime.isValid()) row["Corvanetime"] = settings.Corvanetime;
    // An empty text is stored as a default Value instead of an empty string.
    row["Days2SaveTrans"] = settings.Days2SaveTrans.isEmpty() ? Value() : settings.Days2SaveTrans;
    row.update();
}

void SetR410CrdUsedInQul2(Database db, bool used) {
    // The update needs no condition because the table holds a single row. A result of 0 is taken
    // to mean that there is no row yet, and one is then inserted with this column alone.
    if (!db.execute("UPDATE SystemSettings SET R410CrdUsedInQul2 = ?", used))
        db.execute("INSERT INTO SystemSettings (R410CrdUsedInQul2) VALUES (?)", used);
}
