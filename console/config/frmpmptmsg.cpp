#include "frmpmptmsg.h"

#include "codetables.h"
#include "console/shell/common.h"
#include "console/shell/plainlist.h"
#include "texts/console/config.h"

#include <QPushButton>
#include <QRadioButton>
#include <QSignalBlocker>

namespace console {

constexpr int LongestForMultiTrucking = 26;

frmPmptMsg::frmPmptMsg(const Database &db, const SystemSettings &settings, QWidget *parent)
    : Form("frmPmptMsg", "Prompt Message Configuration", parent),
      m_db(db),
      m_list(plainList("LstViewPmpt", {"ID", "Prompt", "Type", "Length"})) {
    setContent(content());
    const int digit = fontMetrics().horizontalAdvance('0');
    for (int column = 0; const int width : {6, 40, 8, 8}) m_list->setColumnWidth(column++, width * digit);
    m_list->setMinimumSize(68 * digit, 14 * fontMetrics().lineSpacing());

    m_multi->setEnabled(settings.AnyMulti);
    m_tw6100->setEnabled(settings.Any6100s);
    if (settings.Any6100s && !settings.AnyMulti)
        m_tw6100->setChecked(true);
    else
        m_multi->setChecked(true);
    LoadPromptList();
    connect(m_multi, &QRadioButton::toggled, this, &frmPmptMsg::LoadPromptList, Qt::QueuedConnection);
    connect(m_list, &QTreeWidget::currentItemChanged, this, &frmPmptMsg::showPrompt);
    for (TextField *box : {m_prompt, m_type, m_length})
        connect(box, &TextField::textEdited, m_apply, [this] { m_apply->setEnabled(true); });
}

LayoutItem frmPmptMsg::content() {
    const auto checked = [this](LayoutItem item, TextField *&box) {
        return item.to(box).check([this, &box] { return check(box); });
    };
    const auto ok = [this] {
        if (!m_apply->isEnabled() || pFormSave()) accept();
    };
    LayoutItem id = textField("txtId", "Prompt Id:", 3).readOnly().to(m_id);
    m_id->setFocusPolicy(Qt::NoFocus);
    return column({
        group("fraConfig", "System Type:",
              {row({radioButton("optMulti", "Multi-Trucking").to(m_multi),
                    radioButton("optTW6100", "TW6100").to(m_tw6100)})}),
        m_list,
        id,
        checked(textField("txtPrompt", "Prompt:", 80), m_prompt),
        checked(textField("txtType", "Type:", 3), m_type),
        checked(textField("txtLength", "Maximum Response length:", 2).wholeNumber(), m_length),
        buttons({okButton("cmdOK", text(Text::OK), ok), cancelButton("cmdCancel", text(Text::Cancel)),
                 button("CmdApply", text(Text::Apply), [this] { pFormSave(); }).to(m_apply)}),
    });
}

QString frmPmptMsg::idField() const {
    return m_multi->isChecked() ? "PromptId" : "PId61";
}

void frmPmptMsg::LoadPromptList() {
    const int chosen = std::max(0, m_list->currentIndex().row());
    const QSignalBlocker quiet(m_list);  // the field that the operator is in stays open
    m_list->clear();
    showErrors("frmPmptMsg/LoadPromptList", [this] {
        const QString select =
            "SELECT %1, Prompt, Type, Length FROM Prompts WHERE %1 IS NOT NULL ORDER BY rowid";
        for (const Row &row : m_db.read(select.arg(idField())))
            new QTreeWidgetItem(m_list,
                                {row[0].toString(), row[1].toString(), row[2].toString(), row[3].toString()});
    });
    m_list->setCurrentItem(m_list->topLevelItem(std::min(chosen, m_list->topLevelItemCount() - 1)));
    showPrompt();
}

void frmPmptMsg::showPrompt() {
    const QTreeWidgetItem *row = m_list->currentItem();
    for (int column = 0; TextField * box : {m_id, m_prompt, m_type, m_length}) {
        box->setText(row ? row->text(column++) : QString());
        box->setEnabled(row);
    }
    m_apply->setEnabled(false);
}

QString frmPmptMsg::complaint(const TextField *box) const {
    if (box->text().isEmpty())
        return text(box == m_id       ? Text::PromptIdRequired
                    : box == m_prompt ? Text::PromptRequired
                    : box == m_type   ? Text::PromptTypeRequired
                                      : Text::PromptLengthRequired);
    if (box == m_prompt && m_multi->isChecked() && box->text().trimmed().size() > LongestForMultiTrucking)
        return text(Text::PromptTooLong);
    return {};
}

bool frmPmptMsg::check(TextField *box) {
    const QString fault = complaint(box);
    if (fault.isEmpty()) return true;
    showMessage(this, fault, QMessageBox::Warning);
    returnTo(box);
    return false;
}

bool frmPmptMsg::pFormSave() {
    for (TextField *box : {m_id, m_prompt, m_type, m_length})
        if (!check(box)) return false;
    const bool saved = showErrors("frmPmptMsg/pFormSave", [this] {
        storePrompt(m_db, idField(), {m_id->text(), m_prompt->text(), m_type->text(), m_length->text()});
    });
    if (!saved) return false;
    LoadPromptList();
    emit stored();
    return true;
}

}  // namespace console
