/*
 * Builds the six steps from version 0 to 6, mostly new fields and reports with some corrections of
 * stored data. Each function returns one step, and stepsTo6() puts them in order. The system mode
 * matters in two places: mode 4 alone gets the deletions of the step to 5 and the last stage of
 * the step to 6. Later steps rely on fields from earlier ones, such as ReportRemoved and Act,
 * which addReport() fills.
 */
#include "step.h"
#include "texts/schema/updater.h"

namespace schema {

namespace {
/// Defaults of new cards that a site controller needs and older consoles left empty.
Change fillEmptyCardDefaults() {
    // With replaceZeros a stored '00' counts as empty too: CKLowerOdom turns from '00' into '01',
    // while a DailyAlloc of '00' stays. The table is static, so the returned lambda can use it
    // after this function has ended.
    static const struct {
        const char *field, *value;
        bool replaceZeros = false;
    } defaults[] = {
        {"MonthAlloc", "0"},         {"DailyAlloc", "0"},         {"Reasonability", "00"},
        {"ProdRestrictCode", "00"},  {"QtyRestrictCode", "00"},   {"CKWarningOdom", "0"},
        {"CKNoFuelOdom", "0"},       {"CKDailyLimit", "00"},      {"CKMethod", "0", true},
        {"CKLowerOdom", "01", true}, {"CKUpperOdom", "01", true},
    };
    return [](Database &db) {
        // A field name can't be bound as a parameter, so arg() puts it in all three places of %1;
        // the value and the flag are bound.
        for (const auto &[field, value, replaceZeros] : defaults)
            db.execute(
                QString("UPDATE CardDefaults SET %1 = ? WHERE ifnull(%1, '') = '' OR (? AND %1 = '00')")
                    .arg(field),
                value, replaceZeros);
    };
}

Change addMultiTruckingReports() {
    std::vector<std::vector<Value>> reports;
    for (int prompt = 1; prompt <= 9; ++prompt)
        reports.push_back({QString("Multi Proprietary User Entry%1").arg(prompt), "T", "06"});
    // Unlike addReport(), this names neither ReportRemoved nor Act, so both get whatever the table
    // gives a new row.
    return insert("CannedControl", {"RptName", "MenuItem", "GuiLink"}, reports);
}

// Has to come before the first addReport(), in the step to 4, which writes to this field.
Step to1() {
    return {
        {},
        {{Text::AddingReportRemoved, {addField("CannedControl", field("ReportRemoved", FieldType::YesNo))}}}};
}

Step to2() {
    return {{},
            {{Text::AddingDadidevDigits, {addField("Site", field("DadidevIs10Digits", FieldType::YesNo))}},
             {Text::FillingCardDefaults, {fillEmptyCardDefaults()}}}};
}

Step to3() {
    // One definition for both tables, so that Card and CardDeleted stay alike; source and date
    // below do the same for Transactions and TransIncomplete.
    const FieldDef miscCode = field("R4MiscCode", FieldType::Integer);
    const FieldDef source = textField("ImportSource", 2), date = field("ImportDate", FieldType::DateTime);
    return {{},
            {{Text::AddingOdometerReasons,
              {insert("ODReason", {"ODReason", "ReasonText"},
                      {{7, "Failed DadiDev Method 2 on DRU"}, {8, "Failed DadiDev Method 3/4 on DRU"}})}},
             {Text::AddingMiscCode, {addField("Card", miscCode), addField("CardDeleted", miscCode)}},
             {Text::AddingImportSource,
              {addField("Transactions", source), addField("Transactions", date),
               addField("TransIncomplete", source), addField("TransIncomplete", date)}},
             {Text::AddingActivityFlag, {addField("CannedControl", field("Act", FieldType::YesNo))}},
             {Text::SettingActivityFlag,
              {execute("UPDATE CannedControl SET Act = TRUE WHERE RptName LIKE 'Activity%'"),
               addMultiTruckingReports()}},
             {Text::AddingTieAccountsQuery, {[](Database &db) {
                  // The left join keeps transactions whose account number has no match; their
                  // Account fields are null.
                  Schema(db).saveQuery("TieAccts2Trans",
                                       "SELECT Transactions.*, Account.* FROM Transactions"
                                       " LEFT JOIN Account ON Account.AcctNum = Transactions.AcctNum");
              }}},
             {Text::ChangingReasonDefault,
              {changeField("Transactions", "ODReason", [](FieldDef &f) { f.defaultValue = "Null"; })}}}};
}

// Names of up to nine characters are left alone; "ABCDEFGHIJK" becomes "ABCDEFGHI". The report is
// added without a dialog, so its GuiLink is null.
Step to4() {
    return {{},
            {{Text::AddingOdometerReport, {addReport("Odometer Exceptions", "T")}},
             {Text::UpdatingCards,
              {execute("UPDATE Card SET ShortName = substr(ShortName, 1, 9) WHERE length(ShortName) > 9")}}}};
}

/// Removes what was only marked as deleted. The text of a failure is the database's own.
Step to5(int systemMode) {
    // An empty step rather than none: it keeps its place in the list, so that the next one still
    // leads to version 6.
    if (systemMode != 4) return {};
    return {{},
            {{{},
              {execute("DELETE FROM CardDeleted"), execute("DELETE FROM AccountCard WHERE Deleted = TRUE"),
               execute("DELETE FROM Account WHERE Deleted = TRUE")}}}};
}

// The order of the account updates matters. Cards are found through DelType = 2, so they are
// changed before their accounts move to 99. Accounts that have cards also lose their Deleted mark
// there, so the last update, which clears Qul2Acct for deleted accounts, passes them by. An
// account of DelType 2 without cards keeps its type.
Step to6(int systemMode) {
    Step step{
        {},
        {{Text::AddingNoQuill2Status,
          {addField("Account",
                    field("NoQul2Status", FieldType::Byte, "Status of Account when not used on DRU"))}},
         {Text::UpdatingAccounts,
          {execute("UPDATE AccountCard SET StatCode = '00', Deleted = FALSE"
                   " WHERE AcctNum IN (SELECT AcctNum FROM Account WHERE DelType = 2)"),
           execute("UPDATE Account SET NoQul2Status = 1, DelType = 99, Deleted = FALSE"
                   " WHERE DelType = 2 AND AcctNum IN (SELECT AcctNum FROM AccountCard)"),
           execute("UPDATE Account SET Qul2Acct = NULL WHERE Deleted = TRUE")}},
         {Text::UpdatingDriverEconomy,
          {execute("UPDATE Card SET EstMPG = 0, MPGRange = 0 WHERE CardType = 'D'")}},
         {Text::UpdatingExpiryDefault,
          {changeField("AccountCard", "ExpDate", [](FieldDef &f) { f.defaultValue.clear(); })}},
         {Text::ReversingDadidev,
          {execute("UPDATE Site SET DadidevIs10Digits = NOT DadidevIs10Digits WHERE System = '5'"
                   " AND EXISTS (SELECT 1 FROM SystemSettings WHERE R410CrdUsedInQul2 = TRUE)"),
           changeField("Site", "DadidevIs10Digits",
                       [](FieldDef &f) {
                           // Stored in the database with the field. The values are flipped only
                           // for sites of System '5', and only if a SystemSettings row has
                           // R410CrdUsedInQul2 set; a second flip would undo the first, so this
                           // must run once.
                           f.description = "The logic of this field is reversed as of March 5, 2001";
                       })}},
         {Text::ClearingGuiLink,
          {execute(
              "UPDATE CannedControl SET GuiLink = NULL WHERE RptName = 'Odometer Exceptions By Account'")}},
         {Text::AddingProductSummary, {addReport("Activity Sum By Acct For Prod", "A", "05")}},
         {Text::AddingSingleCardDetail, {addReport("Activity Det By Acct For Single Cards", "A", "05")}},
         {Text::AddingSingleCardSummary, {addReport("Activity Sum By Acct For Single Cards", "A", "05")}}}};
    if (systemMode == 4)
        step.stages.push_back({Text::ClearingR410Flags, {execute("UPDATE Card SET R410 = FALSE")}});
    return step;
}
}  // namespace

// The place in the list gives the version: the first entry leads from 0 to 1, the sixth from 5 to
// 6.
std::vector<Step> stepsTo6(int systemMode) {
    return {to1(), to2(), to3(), to4(), to5(systemMode), to6(systemMode)};
}

}  // namespace schema
