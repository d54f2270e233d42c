#pragma once

#include "platform/database.h"

/// The system-wide options that the converter heeds, named after their fields in SystemSettings.
struct SystemSettingsFlags {
    bool BadOd_SingleDigit = false;
    bool BadOd_SameSeq = false;
    bool BadOd_Incremental = false;
    bool BadOD_EstMPG = false;
    bool CalcMPG = false;
    bool UseAcctsOnSys = false;
    bool DadiDev = false;
    bool UpdateAnyModifiedCard = false;
    bool R410CrdUsedInQul2 = false;
    bool AnyR410 = false;
    QString Days2SaveTrans;
    bool LogCom = false;
};

SystemSettingsFlags GetSystemSettings(const Database &db);
void SetR410CrdUsedInQul2(Database db, bool used);
