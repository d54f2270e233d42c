#include "systemsettings.h"

#include "globals.h"
#include "platform/forms/steps.h"

SystemSettings SystemSettingsFlags;

namespace {
struct Flag {
    const char *column;
    bool SystemSettings::*member;
};

constexpr Flag LoadedFlags[] = {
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

constexpr Flag UnofferedFlags[] = {
    {"AutoPin", &SystemSettings::AutoPin},
    {"UpdateCards", &SystemSettings::UpdateCards},
    {"UpdateAnyModifiedCard", &SystemSettings::UpdateAnyModifiedCard},
    {"R410CrdUsedInQul2", &SystemSettings::R410CrdUsedInQul2},
};
}  // namespace

void InitSystemSettings() {
    const Database db = gWorkspace->open(gDBPath);
    for (const Row &row : db.read("SELECT * FROM SystemSettings LIMIT 1")) {
        for (const auto &[column, member] : LoadedFlags) SystemSettingsFlags.*member = row[column].toBool();
        for (const auto &[column, member] : UnofferedFlags) SystemSettingsFlags.*member = false;
        SystemSettingsFlags.Corvanetime = row["Corvanetime"].toDateTime();
        SystemSettingsFlags.Days2SaveTrans = row["Days2SaveTrans"].toString();
    }
}

void SaveSystemSettings() {
    showErrors("frmMain/SaveSystemSettings", [] {
        const Database db = gWorkspace->open(gDBPath);
        Recordset row = db.edit("SystemSettings");
        row.edit();
        for (const auto &[column, member] : LoadedFlags) row[column] = SystemSettingsFlags.*member;
        for (const auto &[column, member] : UnofferedFlags) row[column] = SystemSettingsFlags.*member;
        row["R410CrdUsedInQul2"] = false;
        if (SystemSettingsFlags.Corvanetime.isValid()) row["Corvanetime"] = SystemSettingsFlags.Corvanetime;
        row["Days2SaveTrans"] = nullptr;
        if (const QString &days = SystemSettingsFlags.Days2SaveTrans; !days.isEmpty())
            row["Days2SaveTrans"] = days;
        row.update();
    });
}

void CleanTheDeletedCardTable() {
    showErrors("frmMain/CleanTheDeletedCardTable", [] {
        Database db = gWorkspace->open(gDBPath);
        Transaction cleaning(*gWorkspace);
        db.execute("DELETE FROM CardDeleted");
        db.execute("UPDATE SystemSettings SET DelDeletedCards = FALSE");
        cleaning.commit();
        SystemSettingsFlags.DelDeletedCards = false;
    });
}
