#pragma once

#include <QDateTime>
#include <QString>

/// The console's copy of the one row of `SystemSettings`, a member for each column. Loaded when the
/// main window loads; every window reads it, and changes reach the database through SaveSystemSettings().
struct SystemSettings {
    // Which controllers the sites have.
    bool Any6100s = false;
    bool AnyMulti = false;
    bool AnyBank = false;
    bool AnyR410 = false;
    bool DADIDEV = false;

    // Not offered in the console: always off here.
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
};
extern SystemSettings SystemSettingsFlags;

/// Fails with Error NotADatabase where the main database is damaged. Without a row all stays as it is.
void InitSystemSettings();
void SaveSystemSettings();
/// Empties `CardDeleted` once for each request (`DelDeletedCards`).
void CleanTheDeletedCardTable();
