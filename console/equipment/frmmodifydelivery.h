#pragma once

#include "platform/database/database.h"
#include "platform/forms/form.h"

namespace console {

/// Shows a delivery and asks for the amount that was really delivered.
class frmModifyDelivery : public Form {
    Q_OBJECT
public:
    frmModifyDelivery(const Database &db, Recordset &delivery, const QString &siteName, QWidget *parent);

    double EnteredDelivery() const;  // above 0 when the dialog was accepted

private:
    TextField *m_amount;
};

/// Lets the operator correct the current delivery, in its edit. The reconciliation takes a corrected amount
/// as it is.
void correctDelivery(const Database &db, Recordset &delivery, const QString &siteName, QWidget *parent);

}  // namespace console
