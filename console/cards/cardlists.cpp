/*
 * Fills the drop-down lists for card types, card codes and accounts. CodeLists pairs each code
 * list with a button; when its table has been edited, the button emits codeTablesChanged, which
 * brings every CodeLists connected to it back to LoadListBoxes(). AccountList starts with its
 * fixed entries and at most one account, and reads the rest when fill() is called.
 */
#include "cardlists.h"

#include "console/shell/configuration.h"
#include "platform/forms/steps.h"

#include <QPushButton>

namespace console {

std::vector<ListEntry> cardTypes() {
    return {{"Single", "S"}, {"Driver", "D"}, {"Vehicle", "V"}};
}

// A card with code "07" that the table lacks gets the entry "07 (not in the table)", whose data is
// still "07", so saving keeps the code.
void showCode(DropDown &list, const Value &code) {
    // A role of its own, because Qt::UserRole already holds the code of each entry.
    constexpr int isExtra = Qt::UserRole + 1;
    // The extra entry of the previous card goes first, or it would be offered for this one too.
    // Where there is none, findData() gives -1 and removeItem() does nothing.
    list.removeItem(list.findData(true, isExtra));
    if (list.select(code) || code.isNull()) return;
    list.addItem(code.toString() + " (not in the table)", code.toString());
    list.setItemData(list.count() - 1, true, isExtra);
    list.setCurrentIndex(list.count() - 1);
}

// ---- Codes ----

namespace {
// Indexed by CodeLists::Code, so the rows must keep the order of that enum. The field names both
// the column of the card and the key column of the code table.
constexpr struct {
    const char *list, *button, *table, *field;
    std::optional<Configuration::CodeTable> editor;
} codes[] = {
    {"cardCboCardStatus", "cardCmdStatus", "CardStatus", "StatCode", Configuration::CardStatus},
    {"cardCboProdRestCode", "cardcmdProdRest", "ProdRestriction", "ProdRestrictCode",
     Configuration::ProductRestriction},
    {"cardCboQtyRestCode", "cardCmdQtyRest", "QtyRestriction", "QtyRestrictCode",
     Configuration::QuantityRestriction},
    {"cardCboReason", "cardCmdReason", "Reasonability", "ReasonCode", {}},
};
}  // namespace

CodeLists::CodeLists(const TabContext &context, QWidget *page)
    : QObject(page), m_context(context), m_page(page) {
    connect(&context.news, &RecordNews::codeTablesChanged, this, &CodeLists::LoadListBoxes);
}

LayoutItem CodeLists::line(Code code, const QString &label) {
    const auto &kind = codes[code];
    const LayoutItem list = dropDown(kind.list, label).bind(kind.field).to(m_lists[code]);
    m_lists[code]->setMinimumContentsLength(16);
    m_lists[code]->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);

    QPushButton *made;
    // The lambda may hold on to kind after line() returns, since it refers to the static table
    // above.
    const LayoutItem edit = button(kind.button, "...",
                                   [this, &kind] {
                                       if (m_context.configuration.editCodeTable(*kind.editor, m_page))
                                           emit m_context.news.codeTablesChanged();
                                   })
                                .width(2)
                                .tip("Edit this table")
                                .to(made);
    made->setAccessibleName(label + ' ' + made->toolTip());
    // A list without an editor keeps its button out of m_buttons, so setEnabled() can't enable it
    // and the handler never dereferences an empty editor.
    if (kind.editor)
        m_buttons.push_back(made);
    else
        made->setEnabled(false);
    return row({list, edit});
}

// Codes whose column the row lacks, or whose list was never made, are passed over.
void CodeLists::show(const Recordset &row) {
    for (const Code code : {Status, Products, Quantity, Reasonability}) {
        const int field = row.fieldIndex(codes[code].field);
        if (m_lists[code] && field >= 0) showCode(*m_lists[code], row.value(field));
    }
}

void CodeLists::setEnabled(bool enabled) {
    // Reasonability is left out so that it stays disabled.
    for (const Code code : {Status, Products, Quantity}) m_lists[code]->setEnabled(enabled);
    for (QWidget *button : m_buttons) button->setEnabled(enabled);
}

void CodeLists::LoadListBoxes() {
    for (const Code code : {Status, Products, Quantity, Reasonability}) {
        DropDown *list = m_lists[code];
        if (!list) continue;
        // Read before clear() loses it. showCode() restores it below, with an extra entry if its
        // row has gone from the table.
        const Value chosen = controlValue(list);
        list->clear();
        logErrors("TWUtility/LoadListBoxes", [&] {
            // Names of columns and tables can't be bound as parameters, so they are put into the
            // text; they come only from the constant table above.
            const QString sql = "SELECT %1, Description FROM %2 WHERE Description IS NOT NULL ORDER BY %1";
            for (const Row &row : m_context.db.read(sql.arg(codes[code].field, codes[code].table)))
                list->addItem(row[1].toString(), row[0].toString());
        });
        showCode(*list, chosen);
    }
}

// ---- Accounts ----

AccountList::AccountList(const Database &db) : m_db(db) {
    setObjectName("cardCboAcctNumber");
    setAccount({});
}

// Index 0 is "All Accounts" and gives no value, while the maintenance cards give an empty string.
// CardFilter treats these two differently.
std::optional<QString> AccountList::account() const {
    return currentIndex() > 0 ? std::optional(currentData().toString()) : std::nullopt;
}

void AccountList::setAccount(const std::optional<QString> &account) {
    list(account, false);
}

void AccountList::fill() {
    // Reads the accounts once, until setAccount() shortens the list again. account() is evaluated
    // before list() clears the entries it depends on.
    if (!m_isWhole) list(account(), true);
}

void AccountList::list(const std::optional<QString> &account, bool wholly) {
    m_isWhole = wholly;
    clear();
    addItem("All Accounts");
    addItem("Maintenance Cards", "");
    logErrors("frmtabs/LoadAcctList4CardTab", [&] {
        const QString sql = "SELECT AcctNum, Name FROM Account WHERE NOT Deleted ";
        for (const Row &row : wholly ? m_db.read(sql + "ORDER BY AcctNum")
                                     : m_db.read(sql + "AND AcctNum = ?", account.value_or("")))
            addItem(row[0].toString() + ",        " + row[1].toString(), row[0].toString());
    });
    // An account that is gone isn't found, and the -1 becomes 0, "All Accounts".
    setCurrentIndex(account ? std::max(findData(*account), 0) : 0);
}

}  // namespace console
