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

void TWUtility::SetTransCmdButtons(const Recordset &transactions, QWidget &userPrompts) {
    bool answered = false;
    for (int prompt = 1; prompt <= 9 && !answered; ++prompt) {
        const int field = transactions.fieldIndex("UserEntry" + QString::number(prompt));
        answered = !transactions.valueAt(transactions.position(), field).isEmpty();
    }
    userPrompts.setEnabled(answered && (SystemSettingsFlags.AnyMulti || SystemSettingsFlags.Any6100s));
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
