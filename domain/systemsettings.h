#pragma once

#include "platform/database/database.h"

/// The system-wide options: the one row of `SystemSettings`, a member for each column.
struct SystemSettings {
    // Which controllers the sites have.
    bool Any6100s = false;
    bool AnyMulti = false;
    bool AnyBank = false;
    bool AnyR410 = false;
    bool DADIDEV = false;

    // Not offered in the console, which leaves them as they are stored.
    bool AutoPin = false;
    bool UpdateCards = false;
    bool UpdateAnyModifiedCard = false;
    bool R410CrdUsedInQul2 = false;

    bool UseAcctsOnSys = false;  // the site controllers work with account cards
    bool UOM = false;            // quantities in gallons, else litres
    bool Distance = false;       // in miles, else kilometres
    bool Corvanesite = false;
    QDateTime Corvanetime;
    bool CorvaneAllSites = false;
    bool AlwaysPrtCanned = false;  // print canned reports without a preview
    bool UseAlphaSort = false;
    bool AutoImportAfterDwnld = false;  // import polled transactions at once
    QString Days2SaveTrans;             // processed poll files to keep, in digits
    bool ConfirmRecordDeletion = false;
    bool ConfirmDeletedQueries = false;
    bool DelDeletedCards = false;  // empty `CardDeleted` at the next start

    // What makes an odometer entry a bad one.
    bool BadOd_SingleDigit = false;
    bool BadOd_SameSeq = false;
    bool BadOd_Incremental = false;
    bool BadOd_EstMPG = false;

    bool UsePrevReportParams = false;
    bool CalcMPG = false;
    bool LogCom = false;  // the communication server keeps its detail log

    int filesToKeep() const;  // `Days2SaveTrans`; 0 where it can't be read
};

SystemSettings GetSystemSettings(const Database &db);  // without a row everything is off
void storeSystemSettings(const Database &db, const SystemSettings &settings);
void SetR410CrdUsedInQul2(Database db, bool used);
