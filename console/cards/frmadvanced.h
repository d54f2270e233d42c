#pragma once

#include "accountcardform.h"

namespace console {

/// The status, restrictions and allocations of an account, or those that a new one gets.
class frmAdvanced : public AccountCardForm {
    Q_OBJECT
public:
    frmAdvanced(const TabContext &context, const QString &account, QWidget *parent);
};

}  // namespace console
