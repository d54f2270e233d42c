#pragma once

#include "platform/forms/form.h"

#include <array>

/// Asks which banks the card backup of an R410 copies.
class frmR410 : public Form {
public:
    explicit frmR410(QWidget *parent = nullptr);

    /// A "Y" or an "N" for each of the ten card banks and the four account banks. Only OK changes it.
    QString R410Banks() const { return m_banks; }
    void setR410Banks(const QString &banks);

private:
    LayoutItem boxes(int first, int count);
    void takeChoice();

    std::array<QCheckBox *, 14> m_boxes{};
    QString m_banks;
};
