/*
 * Fills combo boxes from the database and puts stored words into labels and a window title.
 * Loading a list and adding a single entry use the same table of offers, so both give entries of
 * the same form. Captions go through a second table, which pairs columns of UserStrings with
 * members of CaptionedFields. The methods that query the database do so inside logErrors().
 */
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
    // Entries without data, put before the records; the card lists begin with an empty one.
    QStringList first;
    const char *separator;  // between key and name
};

const OfferedRecords &offered(TWUtility::Offer offer) {
    // In the order of TWUtility::Offer, whose value is the index.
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
        // The key finds the record even if its place has changed; if it is gone, findData() gives
        // -1 and nothing is selected. An entry without data, such as the empty one at index 0, is
        // restored by its index.
        list.setCurrentIndex(key.isValid() ? list.findData(key) : index);
    });
}

void TWUtility::AddItemToListBox(QComboBox &list, Offer offer, const QString &key, const QString &name) {
    // Only the key becomes the entry's data, which findData() compares; the name is just shown.
    list.addItem(key + offered(offer).separator + name, key);
}

void TWUtility::SetTransCmdButtons(const Recordset &transactions, QWidget &userPrompts) {
    bool answered = false;
    // Looks through UserEntry1 to UserEntry9 and stops at the first answer. The recordset must
    // have a current row.
    for (int prompt = 1; prompt <= 9 && !answered; ++prompt) {
        const int field = transactions.fieldIndex("UserEntry" + QString::number(prompt));
        answered = !transactions.valueAt(transactions.position(), field).isEmpty();
    }
    userPrompts.setEnabled(answered && (SystemSettingsFlags.AnyMulti || SystemSettingsFlags.Any6100s));
}

// ---- Captions ----

namespace {
constexpr struct {
    const char *column;
    QWidget *CaptionedFields::*field;
} captions[] = {
    {"AcctUser1", &CaptionedFields::AcctUser1},         {"AcctUser2", &CaptionedFields::AcctUser2},
    {"AcctUser3", &CaptionedFields::AcctUser3},         {"AcctUser4", &CaptionedFields::AcctUser4},
    {"CrdUser1", &CaptionedFields::CrdUser1},           {"CrdUser2", &CaptionedFields::CrdUser2},
    {"MiscKBTitle", &CaptionedFields::MiscKBTitle},     {"Crd1Title", &CaptionedFields::Crd1Title},
    {"Crd2Title", &CaptionedFields::Crd2Title},         {"TranCrd1Short", &CaptionedFields::TranCrd1Short},
    {"TranCrd2Short", &CaptionedFields::TranCrd2Short},
};

void setCaption(const QWidget *field, QString caption) {
    // A field that is null is skipped. Qt takes a single ampersand in the label of a field as the
    // mark of a shortcut, so "R&D" is passed as "R&&D".
    if (field) labelOf(field)->setText(caption.replace('&', "&&"));
}
}  // namespace

void TWUtility::UpdateSomeCaptions(const CaptionedFields &fields, QWidget &mainWindow) const {
    // Set before the query, so it is right even if reading UserStrings fails.
    setCaption(fields.unitPrice, text(SystemSettingsFlags.UOM ? Text::PricePerGallon : Text::PricePerLiter));
    logErrors("TWUtility/UpdateSomeCaptions", [&] {
        for (const Row &row : m_db.read("SELECT * FROM UserStrings LIMIT 1")) {
            // A column that is NULL leaves its label as it is, and so does a table without rows.
            for (const auto &[column, field] : captions)
                if (!row[column].isNull()) setCaption(fields.*field, row[column].toString() + ':');
            if (!row["CompanyName"].isNull())
                mainWindow.setWindowTitle(text(Text::Halcyon) + " - (" + row["CompanyName"].toString() + ')');
        }
    });
}

}  // namespace console
