#include "twutility.h"

#include "console/shell/common.h"
#include "console/shell/systemsettings.h"
#include "platform/database/schema.h"
#include "platform/forms/fields.h"
#include "platform/forms/steps.h"
#include "texts/console/editor.h"

#include <QComboBox>
#include <QLabel>

namespace console {

// ---- Lists ----

namespace {
struct OfferedRecords {
    const char *sql;  // their keys and names
    QStringList first;
    const char *separator;  // between key and name
};

const OfferedRecords &offered(TWUtility::Offer offer) {
    static const OfferedRecords offers[] = {
        {"SELECT SiteId, Name FROM Site ORDER BY SiteId", {}, "        "},
        {"SELECT CardNumber, NULL FROM Card WHERE CardType IN ('S', 'D') ORDER BY CardNumber", {""}, ""},
        {"SELECT CardNumber, NULL FROM Card WHERE CardType = 'V' ORDER BY CardNumber", {""}, ""},
        {"SELECT AcctNum, Name FROM Account WHERE Deleted = FALSE ORDER BY AcctNum",
         {"All Accounts", "Maintenance Cards"},
         ",        "},
    };
    return offers[int(offer)];
}
}  // namespace

void TWUtility::LoadMyListBox(QComboBox &list, Offer offer) const {
    logErrors("TWUtility/LoadMyListBox", [&] {
        const int index = list.currentIndex();
        const QVariant key = list.currentData();
        list.clear();
        list.addItems(offered(offer).first);
        for (const Row &row : m_db.read(offered(offer).sql))
            AddItemToListBox(list, offer, row[0].toString(), row[1].toString());
        list.setCurrentIndex(key.isValid() ? list.findData(key) : index);
    });
}

void TWUtility::AddItemToListBox(QComboBox &list, Offer offer, const QString &key, const QString &name) {
    list.addItem(key + offered(offer).separator + name, key);
}

void TWUtility::RemoveItemFromListBox(QComboBox &list, const QString &key) {
    if (const int index = list.findData(key); index >= 0) list.removeItem(index);
}

void TWUtility::LoadListBoxes(QComboBox &list, const QString &code, const QString &table) const {
    static const std::pair<QString, const char *> codes[] = {{"CardStatus", "StatCode"},
                                                             {"ProdRestriction", "ProdRestrictCode"},
                                                             {"QtyRestriction", "QtyRestrictCode"},
                                                             {"Reasonability", "ReasonCode"}};
    const auto known = std::find_if(std::begin(codes), std::end(codes),
                                    [&](const auto &entry) { return entry.first == table; });
    Q_ASSERT(known != std::end(codes));
    logErrors("TWUtility/LoadListBoxes", [&] {
        list.clear();
        const QString sql = "SELECT %1, Description FROM %2 WHERE Description IS NOT NULL ORDER BY %1";
        for (const Row &row : m_db.read(sql.arg(known->second, known->first)))
            list.addItem(row[1].toString(), row[0].toString());
        list.setCurrentIndex(code.isEmpty() ? -1 : list.findData(code));
    });
}

void TWUtility::LoadCardTypeListBox(QComboBox &list, bool omitAll, int index) {
    list.clear();
    if (!omitAll) list.addItem("All Cards", "A");
    list.addItem("Single", "S");
    list.addItem("Driver", "D");
    list.addItem("Vehicle", "V");
    list.setCurrentIndex(index);
}

void TWUtility::SetTransCmdButtons(const Recordset &transactions, QWidget &userPrompts) {
    bool answered = false;
    for (int prompt = 1; prompt <= 9 && !answered; ++prompt) {
        const int field = transactions.fieldIndex("UserEntry" + QString::number(prompt));
        answered = !transactions.valueAt(transactions.position(), field).isEmpty();
    }
    userPrompts.setEnabled(answered && (SystemSettingsFlags.AnyMulti || SystemSettingsFlags.Any6100s));
}

// ---- Questions to the database ----

TWUtility::Query TWUtility::GetCardTabSQL(Cards cards, const QString &cardType, const QString &account) {
    Query query = {"SELECT * FROM Card"};
    if (cardType.isEmpty()) return query;  // the type's list has nothing chosen yet
    QStringList conditions;
    if (cardType != "A") {
        conditions << "CardType = ?";
        query.args.push_back(cardType);
    }
    if (cards == Cards::WithoutAccount) conditions << "AcctNum IS NULL";
    if (cards == Cards::OfAccount) {
        conditions << "AcctNum = ?";
        query.args.push_back(account);
    }
    if (!conditions.isEmpty()) query.sql += " WHERE " + conditions.join(" AND ");
    return query;
}

bool TWUtility::DoesItExistInCardTable(const QString &number) const {
    return m_db.value("SELECT count(*) FROM Card WHERE CardNumber = ?", number).toBool();
}

bool TWUtility::CheckNetWorkNumber(const QString &number) const {
    return m_db.value("SELECT count(*) FROM Site WHERE R410NetworkNumber = ?", number).toBool();
}

std::optional<TWUtility::AccountInUse> TWUtility::IsItExisted(const QString &number,
                                                              bool isSystemNumber) const {
    const QString field = isSystemNumber ? "Qul2Acct" : "AcctNum";
    for (const Row &row : m_db.read("SELECT Deleted, DelType FROM Account WHERE " + field + " = ?", number)) {
        if (row[0].toBool()) return AccountInUse{text(Text::AccountWasDeleted), row[1].toInt()};
        return AccountInUse{text(isSystemNumber ? Text::SystemAccountInUse : Text::AccountNumberInUse)};
    }
    return {};
}

namespace {
/// The fields of `CardDefaults` that `AccountCard` has too, and what an empty one stands for.
struct CardDefault {
    const char *field;
    Value empty = "";
    bool isPrompt = true;  // which only some controllers have
};
const CardDefault cardDefaults[] = {
    {"DailyAlloc", "", false},
    {"MonthAlloc", "", false},
    {"Update", {}, false},
    {"ProdRestrictCode", "00", false},
    {"QtyRestrictCode", "00", false},
    {"StatCode", "00", false},
    {"ExpDate", {}, false},
    {"PromptSeq"},
    {"Verify1Data"},
    {"Verify2Data"},
    {"Verify3Data"},
    {"Verify1LetterCode"},
    {"Verify2LetterCode"},
    {"Verify3LetterCode"},
    {"ScriptSetId"},
    {"ScriptIdVerify1"},
    {"ScriptIdVerify2"},
    {"ScriptIdVerify3"},
    {"Verify1Retries", "0"},
    {"Verify2Retries", "0"},
    {"Verify3Retries", "0"},
    {"V1InvalidateBadData", false},
    {"V2InvalidateBadData", false},
    {"V3InvalidateBadData", false},
};
}  // namespace

std::vector<std::pair<QString, Value>> TWUtility::AcctLoadDefaultInfo() const {
    std::vector<std::pair<QString, Value>> values;
    const bool hasPrompts = SystemSettingsFlags.AnyMulti || SystemSettingsFlags.Any6100s;
    for (const Row &row : m_db.read("SELECT * FROM CardDefaults WHERE CardType = 'A'"))
        for (const auto &[field, empty, isPrompt] : cardDefaults)
            if (hasPrompts || !isPrompt) values.emplace_back(field, row[field].isNull() ? empty : row[field]);
    return values;
}

// ---- Captions ----

namespace {
constexpr struct {
    const char *field, *control;
} captions[] = {
    {"AcctUser1", "AcctTxtUser1"},         {"AcctUser2", "AcctTxtUser2"},
    {"AcctUser3", "AcctTxtUser3"},         {"AcctUser4", "AcctTxtUser4"},
    {"CrdUser1", "cardTxtUser1"},          {"CrdUser2", "cardTxtUser2"},
    {"MiscKBTitle", "transTxtMiscKB"},     {"Crd1Title", "transCboCard1"},
    {"Crd2Title", "transCboCard2"},        {"TranCrd1Short", "transTxtDrvName"},
    {"TranCrd2Short", "transTxtVehcName"},
};

void setCaption(const QWidget &editor, const char *control, const QString &caption) {
    const auto *widget = editor.findChild<QWidget *>(control);
    if (QLabel *label = widget ? labelOf(widget) : nullptr) label->setText(caption);
}
}  // namespace

void TWUtility::UpdateSomeCaptions(const QWidget &editor, QWidget &mainWindow) const {
    setCaption(editor, "transTxtPPG",
               text(SystemSettingsFlags.UOM ? Text::PricePerGallon : Text::PricePerLiter));
    logErrors("TWUtility/UpdateSomeCaptions", [&] {
        for (const Row &row : m_db.read("SELECT * FROM UserStrings LIMIT 1")) {
            for (const auto &[field, control] : captions)
                if (!row[field].isNull()) setCaption(editor, control, row[field].toString() + ':');
            if (!row["CompanyName"].isNull())
                mainWindow.setWindowTitle(text(Text::Halcyon) + " - (" + row["CompanyName"].toString() + ')');
        }
    });
}

}  // namespace console
