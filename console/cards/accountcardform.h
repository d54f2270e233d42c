#pragma once

#include "console/editor/tabcontext.h"
#include "platform/forms/form.h"

namespace console {

/// A dialog on values that the site controllers keep for an account: on its `AccountCard` row, or, without
/// an account, on the defaults that a new one gets. It stores only what the operator has changed.
class AccountCardForm : public Form {
    Q_OBJECT
protected:
    AccountCardForm(const QString &name, const QString &title, const TabContext &context,
                    const QString &account, QWidget *parent);

    void setContent(const LayoutItem &values, const LayoutItem &ownButton);  // and shows the row
    virtual bool isComplete() { return true; }  // False: the operator has been told what is missing

    const TabContext m_context;
    const QString m_account;
    Recordset m_row;

private:
    bool SaveTheForm();

    QWidget *m_apply;
};

}  // namespace console
