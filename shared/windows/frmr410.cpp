/*
 * Shows fourteen check boxes and turns them into a string of "Y" and "N" and back. A bank has the
 * same index in captions, in m_boxes and in the string: 0 to 9 are the card banks, 10 to 13 the
 * account banks A to D.
 */
#include "frmr410.h"

#include "texts/shared/banks.h"

#include <QCheckBox>

namespace {
constexpr const char *captions[] = {"0001 - 0999",   "1000 - 1999",  "2000 - 2999",   "3000 - 3999",
                                    "4000 - 4999",   "5000 - 5999",  "6000 - 6999",   "7000 - 7999",
                                    "8000 - 8999",   "9000 - 9999",  "A (000 - 063)", "B (064 - 127)",
                                    "C (128 - 191)", "D (192 - 250)"};
}  // namespace

frmR410::frmR410(QWidget *parent) : Form("frmR410", text(shared::Text::R410BackupOptions), parent) {
    using namespace shared;
    setContent(column({
        group("fraBanks0", text(Text::CardBanks), {row({boxes(0, 5), boxes(5, 5)})}),
        group("fraBanks1", text(Text::AccountBanks), {row({boxes(10, 2), boxes(12, 2)})}),
        buttons({okButton("cmdOK", text(Text::BanksOK), [this] { takeChoice(); }),
                 cancelButton("cmdCancel", text(Text::BanksCancel))}),
    }));
    fields().letEnterPressOK();
    // The boxes exist only after setContent. All get the width of the last one plus 20, so that
    // the columns line up.
    for (QCheckBox *box : m_boxes) box->setMinimumWidth(m_boxes.back()->sizeHint().width() + 20);
    setFixedSize(sizeHint());
}

LayoutItem frmR410::boxes(int first, int count) {
    LayoutItems items;
    for (int bank = first; bank < first + count; ++bank)
        items.push_back(checkBox("chkBank" + QString::number(bank), captions[bank]).to(m_boxes[bank]));
    return column(items);
}

void frmR410::setR410Banks(const QString &banks) {
    m_banks = banks;
    // Past the end of a short string mid gives an empty text, so "YN" ticks the first box and
    // clears the other thirteen.
    for (int bank = 0; QCheckBox * box : m_boxes) box->setChecked(banks.mid(bank++, 1) == "Y");
}

void frmR410::takeChoice() {
    m_banks.clear();
    for (const QCheckBox *box : m_boxes) m_banks += box->isChecked() ? 'Y' : 'N';
    accept();
}
