#include "accountcardform.h"

#include "texts/console/common.h"

namespace console {

AccountCardForm::AccountCardForm(const QString &name, const QString &title, const TabContext &context,
                                 const QString &account, QWidget *parent)
    : Form(name, title, parent),
      m_context(context),
      m_account(account),
      m_row(account.isEmpty() ? context.db.edit("SELECT * FROM CardDefaults WHERE CardType = 'A'")
                              : context.db.edit("SELECT * FROM AccountCard WHERE AcctNum = ?", account)) {
    m_row.edit();  // fails where there is none
}

void AccountCardForm::setContent(const LayoutItem &values, const LayoutItem &ownButton) {
    const auto ok = [this] {
        if (!fields().changed() || SaveTheForm()) accept();
    };
    Form::setContent(column({
        values,
        row({ownButton,
             buttons({
                 okButton("cmdOK", text(Text::OK), ok),
                 cancelButton("cmdCancel", text(Text::Cancel)),
                 button("CmdApply", text(Text::Apply), [this] { SaveTheForm(); }).disabled().to(m_apply),
             })}),
    }));
    fields().show(m_row);
    connect(&fields(), &Fields::edited, m_apply, [this] { m_apply->setEnabled(true); });
}

bool AccountCardForm::SaveTheForm() {
    return isComplete() && showErrors(objectName() + "/SaveTheForm", [this] {
               m_row.cancel();  // another dialog may have stored its own fields of the row meanwhile
               m_row.edit();
               fields().store(m_row);
               if (!m_account.isEmpty()) m_row["Modified"] = true;
               m_row.update();
               fields().setChanged(false);
               m_apply->setEnabled(false);
           });
}

}  // namespace console
