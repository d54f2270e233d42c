#pragma once

#include "periodfields.h"
#include "platform/forms/form.h"

class QAbstractButton;

namespace converter {

/// Asks for which transactions the fuel economy is calculated.
class frmMPGCalc : public Form {
public:
    explicit frmMPGCalc(QWidget *parent);

    bool recalculates() const;             // else only the new ones
    std::optional<Period> period() const;  // none: all

private:
    void enableControls();

    QAbstractButton *m_again, *m_all;
    PeriodFields m_period;
};

}  // namespace converter
