/*
 * Lets the operator choose between calculating only new transactions and recalculating dated ones,
 * and for the latter asks which dates. recalculates() and period() read the controls afresh, and
 * enableControls() takes its state from those two, so what is enabled agrees with what is
 * answered.
 */
#include "frmmpgcalc.h"

#include "domain/exportparameters.h"
#include "texts/converter/export.h"
#include "texts/converter/imports.h"

#include <QAbstractButton>

namespace converter {

frmMPGCalc::frmMPGCalc(QWidget *parent) : Form("frmMPGCalc", text(Text::MpgOptions), parent) {
    QAbstractButton *onlyNew;
    setContent(column({
        radioButton("optMPG0", text(Text::OnlyNewTransactions)).to(onlyNew),
        radioButton("optMPG1", text(Text::RecalculateDated)).to(m_again),
        group("fraTimeDate", {}, {checkBox("chkAll", text(Text::AllDates)).to(m_all), m_period.layout()}),
        buttons({okButton("cmdOK", text(Text::Calculate), [this] { accept(); }),
                 cancelButton("cmdCancel", text(Text::Cancel))}),
    }));
    fields().letEnterPressOK();
    const ExportParameters month = ExportParameters::thisMonth();
    m_period.show({month.begin, month.end});
    onlyNew->setChecked(true);
    for (QAbstractButton *choice : {m_again, m_all})
        connect(choice, &QAbstractButton::toggled, this, &frmMPGCalc::enableControls);
    // Nothing was connected yet when the first choice was checked, so the state at the start needs
    // this call.
    enableControls();
}

bool frmMPGCalc::recalculates() const {
    return m_again->isChecked();
}

std::optional<Period> frmMPGCalc::period() const {
    // No period can mean the new transactions or all dates; recalculates() tells which.
    if (!recalculates() || m_all->isChecked()) return std::nullopt;
    return m_period.period();
}

void frmMPGCalc::enableControls() {
    m_all->setEnabled(recalculates());
    m_period.setEnabled(period().has_value());
}

}  // namespace converter
