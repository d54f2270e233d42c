/*
 * Edits the gauge record of one site: its type, the connection method, and the line settings which
 * that method needs. LoadForm() shows the stored record or an empty form, and runs again after a
 * store and after a removal was asked for. Edits of type and method go through the choose methods,
 * which clear and enable the inputs that depend on them. Whether Apply is enabled also serves as
 * the mark for unsaved changes, which OK consults.
 */
#include "frmgauge.h"

#include "console/shell/common.h"
#include "console/sites/serialsettings.h"
#include "domain/connectrequest.h"
#include "domain/controllers.h"
#include "siteline.h"
#include "texts/console/equipment.h"
#include "texts/console/sites.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>

namespace console {

namespace {
constexpr int ReconcilingGauges[] = {2, 3, 7, 8};  // in `GaugeTypes`

// True for the methods that use the serial settings, switch codes and phone number. Pass-through
// and 0, no method, need none of them.
bool hasOwnLine(int method) {
    return method == ConnectRequest::OwnLine || method == ConnectRequest::OwnPhone;
}
}  // namespace

frmGauge::frmGauge(const Database &db, const QString &siteId, const QString &siteName, int systemType,
                   QWidget *parent)
    : Form("frmGauge", text(Text::GaugeTitle), parent),
      m_siteId(siteId),
      m_gauge(db.edit("SELECT * FROM SiteGauge WHERE SiteID = ?", siteId)),
      m_methods(new QButtonGroup(this)) {
    setContent(content(db, siteName));
    m_methods->button(ConnectRequest::Passthrough)->setEnabled(systemType != SystemCode::R410);
    rememberPlace(this, consoleSettings, "frmGauge", {1980, 700});
    LoadForm();
    // Type and method have handlers of their own because they change other inputs, and these
    // handlers set Apply themselves.
    connect(&fields(), &Fields::edited, this, [this](QWidget *control) {
        if (control == m_type) return chooseGaugeType();
        if (m_methods->buttons().contains(control)) return chooseConnectMethod();
        m_apply->setEnabled(true);
    });
}

LayoutItem frmGauge::content(const Database &db, const QString &siteName) {
    // The blank entry must stay first: checkGaugeType() takes index 0 for a deliberate choice of
    // no gauge, in contrast to -1, where nothing is selected.
    std::vector<ListEntry> types = {{{}, 0}};
    for (const Row &type : db.read("SELECT Gauge, GID FROM GaugeTypes ORDER BY GID"))
        types.push_back({type[0].toString(), type[1].toInt()});
    const auto method = [this](int number, TextEntry caption) {
        QRadioButton *option;
        const LayoutItem item = radioButton(QString("radioCM%1").arg(number - 1), text(caption)).to(option);
        // The button's id is the method number itself, so checkedId() can be stored as
        // ConnectMethod. Only the object name counts from 0: method 2 is radioCM1.
        m_methods->addButton(option, number);
        return item;
    };
    const auto leave = [this] {
        ShowStatusText(text(Text::GaugeWindow));
        close();
    };
    return column({
        siteLine(siteName),
        row({
            column({
                dropDown("CboGType", text(Text::GaugeType), types)
                    .width(23)
                    .check([this] { return checkGaugeType(); })
                    .to(m_type),
                group("gaugeFraConnect", text(Text::GaugeConnectMethod),
                      {method(ConnectRequest::OwnLine, Text::GaugeDirect),
                       method(ConnectRequest::OwnPhone, Text::GaugeDialUp),
                       method(ConnectRequest::Passthrough, Text::GaugePassThrough)}),
                passwordField("txtSecCode", text(Text::GaugeSecureCode), 10).to(m_securityCode),
                textField("txtSwbox", text(Text::GaugeSwitchCodes), 20).to(m_switchCodes),
                textField("txtGPhone", text(Text::GaugePhone), 25).keys(DialKeys).to(m_phone),
            }),
            group("fraCOM", text(Text::GaugeComSettings),
                  {
                      dropDown("CboPort", text(Text::PortNumber), serialPorts()).to(m_port),
                      dropDown("CboBaud", text(Text::BaudRate), baudRates()).to(m_baud),
                      dropDown("CboLength", text(Text::DataLength), dataBits()).to(m_length),
                      dropDown("CboStop", text(Text::StopBits), stopBits()).to(m_stopBits),
                      dropDown("CboParity", text(Text::Parity), parities()).to(m_parity),
                  })
                .to(m_serialFrame),
        }),
        checkBox("chkSupportsRec", text(Text::GaugeReconciles)).to(m_reconciles),
        buttons({
            okButton("cmdOK", text(Text::OK),
                     [=, this] {
                         // With Apply disabled there is nothing to save. Otherwise the form stays
                         // open unless SaveForm() succeeds.
                         if (!m_apply->isEnabled() || SaveForm()) leave();
                     }),
            cancelButton("cmdCancel", text(Text::Cancel), leave),
            button("CmdApply", text(Text::Apply), [this] { SaveForm(); }).to(m_apply),
        }),
    });
}

// Loading, clearing and storing all run through this table, so a text input added here takes part
// in all three.
std::vector<std::pair<const char *, TextField *>> frmGauge::textFields() const {
    return {{"SecCode", m_securityCode}, {"SwitchStr", m_switchCodes}, {"GaugePhone", m_phone}};
}

// Besides being loaded, cleared and stored, each list named here must have a selection before
// checkConnection() lets an own line pass.
std::vector<std::pair<const char *, DropDown *>> frmGauge::serialFields() const {
    return {{"Port", m_port},
            {"Baud", m_baud},
            {"Parity", m_parity},
            {"Length", m_length},
            {"StopBits", m_stopBits}};
}

// Both the blank entry and no selection give 0. Where the difference matters, look at the current
// index.
int frmGauge::gaugeType() const {
    return m_type->currentData().toInt();
}

int frmGauge::connectMethod() const {
    // checkedId() is -1 while no button is checked, which becomes 0 here.
    return std::max(0, m_methods->checkedId());
}

// ---- Showing and editing ----

void frmGauge::LoadForm() {
    // Drops an edit or a new record that is still pending, so that the form starts from what the
    // database holds.
    m_gauge.cancel();
    m_gauge.requery();
    m_type->setCurrentIndex(-1);
    ClearGaugeInputs();
    if (isStored()) {
        m_gauge.edit();  // so that the update notices what others change from now on
        for (const auto &[field, box] : textFields()) box->setText(m_gauge[field].toString());
        m_type->select(m_gauge["GaugeType"]);
        // A stored number without a button gives null. The group then stays unchecked and m_method
        // becomes 0, so a method has to be chosen before saving.
        if (QAbstractButton *option = m_methods->button(m_gauge["ConnectMethod"].toInt()))
            option->setChecked(true);
        m_method = connectMethod();
        m_reconciles->setChecked(m_gauge["SupportsRec"].toBool());
    }
    // For other methods the lists keep the empty selection that ClearGaugeInputs() gave them.
    if (hasOwnLine(m_method)) {
        for (const auto &[field, list] : serialFields()) selectOrFirst(*list, m_gauge[field]);
        // selectOrFirst() would pass off an unknown port as the first one, so the port is selected
        // again by its plain number: "03" is looked up as "3". With none selected,
        // checkConnection() refuses to save until the user picks one.
        m_port->select(QString::number(m_gauge["Port"].toString().toInt()));  // an unknown port selects none
    }
    enableInputs();
    m_apply->setEnabled(false);
}

void frmGauge::chooseGaugeType() {
    if (!gaugeType()) ClearGaugeInputs();
    enableInputs();
    // A blank type is worth saving only if there is a stored gauge to remove.
    m_apply->setEnabled(gaugeType() || isStored());
}

void frmGauge::chooseConnectMethod() {
    // Stores the new method and compares the previous one with it. Clicking the option that is
    // already chosen thus keeps the phone number and switch codes.
    if (std::exchange(m_method, connectMethod()) == connectMethod()) return;
    m_phone->clear();
    // Switch codes survive a change to OwnLine, but are cleared on a change to any other method.
    if (m_method != ConnectRequest::OwnLine) m_switchCodes->clear();
    enableInputs();
    m_apply->setEnabled(true);
}

void frmGauge::ClearGaugeInputs() {
    for (const auto &[field, box] : textFields()) box->clear();
    for (const auto &[field, list] : serialFields()) list->setCurrentIndex(-1);
    // An exclusive group doesn't let its checked button be unchecked, so exclusiveness is
    // suspended for the loop.
    m_methods->setExclusive(false);
    for (QAbstractButton *option : m_methods->buttons()) option->setChecked(false);
    m_methods->setExclusive(true);
    // Has to match the unchecked buttons, so that choosing any method afterwards counts as a
    // change.
    m_method = 0;
}

void frmGauge::enableInputs() {
    m_securityCode->setEnabled(m_method != 0);
    for (QWidget *input : std::initializer_list<QWidget *>{m_switchCodes, m_phone, m_serialFrame})
        input->setEnabled(hasOwnLine(m_method));
    m_reconciles->setEnabled(std::ranges::count(ReconcilingGauges, gaugeType()) > 0);
    // A disabled box must not keep its tick, since store() writes it regardless. Changing from
    // type 2 to type 4, for example, clears it.
    if (!m_reconciles->isEnabled()) m_reconciles->setChecked(false);
}

// ---- Saving ----

bool frmGauge::checkGaugeType() {
    // The blank entry passes only if a stored gauge can be removed by it. On a site without a
    // gauge, or with nothing selected at all, a type is required.
    if (gaugeType() || (m_type->currentIndex() == 0 && isStored())) return true;
    showMessage(this, text(Text::GaugeTypeRequired));
    m_type->setFocus();
    return false;
}

bool frmGauge::checkConnection() {
    const auto refuse = [this](TextEntry why, QWidget *input) {
        showMessage(this, text(why), QMessageBox::Critical);
        if (input) returnTo(input);
        return false;
    };
    if (!m_method) return refuse(Text::GaugeMethodRequired, nullptr);
    if (!hasOwnLine(m_method)) return true;
    for (const auto &[field, list] : serialFields())
        if (list->currentIndex() < 0) return refuse(Text::GaugeComSettingsRequired, m_port);
    // A number made up of spaces counts as missing.
    if (m_method == ConnectRequest::OwnPhone && m_phone->text().trimmed().isEmpty())
        return refuse(Text::GaugePhoneRequired, m_phone);
    return true;
}

bool frmGauge::SaveForm() {
    if (!checkGaugeType()) return false;
    // Type 0 gets past the check above only for a stored gauge, so here it means removal, and the
    // connection needs no check.
    if (!gaugeType()) return removeGauge();
    return checkConnection() && showErrors("frmGauge/SaveForm", [this] { store(); });
}

void frmGauge::store() {
    // A stored record was already put into edit by LoadForm(). If an earlier attempt to store a
    // new one failed, its add may still be open and is continued instead of started twice.
    if (!isStored() && m_gauge.editMode() == Recordset::NoEdit) m_gauge.add();
    m_gauge["SiteID"] = m_siteId;
    m_gauge["GaugeType"] = gaugeType();
    m_gauge["ConnectMethod"] = m_method;
    m_gauge["SupportsRec"] = m_reconciles->isChecked();
    // An empty box is stored as an empty Value, not as an empty string.
    for (const auto &[field, box] : textFields())
        m_gauge[field] = box->text().isEmpty() ? Value() : box->text();
    // For pass-through the serial fields aren't assigned, so a stored record keeps its earlier
    // ones.
    if (hasOwnLine(m_method))
        for (const auto &[field, list] : serialFields()) m_gauge[field] = controlValue(list);
    m_gauge.update();
    // Reads the record back and opens a fresh edit for the next save. If update() throws, this is
    // skipped and the user's entries stay on screen.
    LoadForm();
}

bool frmGauge::removeGauge() {
    const bool removed = ask(this, text(Text::RemoveGaugeQuestion)) == QMessageBox::Yes &&
                         showErrors("frmGauge/SaveForm", [this] { m_gauge.remove(); });
    // Runs after a refusal or an error too, and then brings back the stored type in place of the
    // blank one.
    LoadForm();
    return removed;
}

}  // namespace console
