/*
 * Builds the form for an account's status, restrictions and allocations on the row that
 * AccountCardForm holds in m_row; an empty account stands for the values of new accounts. The code
 * lists are made first, then loaded and set into the form, and show selects the row's codes last.
 */
#include "frmadvanced.h"

#include "cardlists.h"
#include "console/shell/common.h"
#include "console/shell/systemsettings.h"
#include "frmcardprompts.h"
#include "texts/console/cards.h"

namespace console {

frmAdvanced::frmAdvanced(const TabContext &context, const QString &account, QWidget *parent)
    : AccountCardForm("frmAdvanced", "DRU Account Data", context, account, parent) {
    // The label gets a colon and the tip doesn't: "Daily Allocation" becomes the label "Daily
    // Allocation:".
    const auto allocation = [](const char *name, const QString &label, const char *field) {
        return textField(name, label + ':', 6).decimalNumber().tip(label).bind(field);
    };
    LayoutItem update = checkBox("chkUpdate", "Update Account");
    // Without an account there is nothing to update, so the box is neither enabled nor bound to a
    // field.
    if (account.isEmpty())
        update.disabled();
    else
        update.bind("Update");
    LayoutItem prompts = button("CmdVerPmpts", text(Text::VerifiedPromptsButton),
                                [this] { frmCardPrompts(m_context, m_account, this).exec(); });
    if (!SystemSettingsFlags.Any6100s && !SystemSettingsFlags.AnyMulti) prompts.disabled();

    auto *codes = new CodeLists(context, this);
    const LayoutItem values = column({
        codes->line(CodeLists::Status, "Account Status:"),
        codes->line(CodeLists::Products, "Product Restriction Code:"),
        codes->line(CodeLists::Quantity, "Quantity Restriction Code:"),
        allocation("cardTxtDAlloc", "Daily Allocation", "DailyAlloc"),
        allocation("cardTxtMAlloc", "Monthly Allocation", "MonthAlloc"),
        dateField("dtpAdvance", "Expiration Date:").optional().bind("ExpDate"),
        update,
    });
    codes->LoadListBoxes();
    setContent(values, prompts);
    // The lists must be loaded by now, or there would be no entries to select from.
    codes->show(m_row);
    ShowStatusText(text(Text::EditingAccountCard));
}

}  // namespace console
