#include "frmsitecom.h"

#include "console/shell/common.h"
#include "console/shell/globals.h"
#include "serialsettings.h"
#include "siterecords.h"

#include <QPushButton>
#include <QRegularExpression>

namespace {
constexpr const char *phoneKeys = R"([!"#&'()*,\-./;@0-9PRTW])";

std::vector<ListEntry> timeouts() {
    std::vector<ListEntry> minutes;
    for (int i = 1; i <= 60; i += i < 10 ? 1 : 5) minutes.push_back({QString::number(i)});
    return minutes;
}
}  // namespace

frmSiteCom::frmSiteCom(const QString &siteId, int systemType, QWidget *parent)
    : Form("frmSiteCom", text(3600), parent), m_siteId(siteId), m_isR410(systemType == SystemCode::R410) {
    setContent(content());
    fields().setOrder({"CboBaud", "CboStop", "CboLength", "CboParity", "CboTimeout", "cmdOK", "cmdCancel",
                       "CmdApply", "CboPort", "txtLogInName", "txtPass1", "txtPass2", "txtPhone",
                       "txtPreDial", "txtPostDial"});
    m_settings = gWorkspace->open(gDBPath).edit("SELECT * FROM SiteConnectInfo WHERE SiteID = ?", siteId);
    showSettings();
    connect(&fields(), &Fields::edited, this, [this] { m_apply->setEnabled(true); });
    m_baud->setFocus();
}

LayoutItem frmSiteCom::content() {
    LayoutItem cancel = cancelButton("cmdCancel", text(502));
    cancel.free = false;  // a wrong password holds the operator here too, but not when he presses Esc
    return column({
        row({
            column({
                group("FraDial", text(3620),
                      {
                          textField("txtPhone", text(3601), 25).keys(phoneKeys).bind("SitePhone"),
                          textField("txtPreDial", text(3602), 30).bind("PreDialStr"),
                          textField("txtPostDial", text(3603), 30).bind("PostDialStr"),
                      }),
                group("FraVerify", text(3621),
                      {
                          passwordField("txtLogInName", text(3604), 40)
                              .bind("LogInName")
                              .check([this] { return checkPassword(); })
                              .to(m_logInName),
                          passwordField("txtPass1", text(3605), 10).bind("Password1").to(m_password1),
                          passwordField("txtPass2", text(3606), 10).bind("Password2").to(m_password2),
                      }),
            }),
            group("FraPort", text(3622),
                  {
                      dropDown("CboPort", text(3607), serialPorts()).bind("Port"),
                      dropDown("CboBaud", text(3608), baudRates()).bind("Baud").to(m_baud),
                      dropDown("CboStop", text(3609), stopBits()).bind("StopBits").to(m_stopBits),
                      dropDown("CboLength", text(3610), dataBits()).bind("Length").to(m_length),
                      dropDown("CboParity", text(3611), parities()).bind("Parity").to(m_parity),
                      comboBox("CboTimeout", text(3612), 2, timeouts()).bind("InActiveTimeout").to(m_timeout),
                  }),
        }),
        buttons({
            okButton("cmdOK", text(501), [this] { ok(); }),
            cancel,
            button("CmdApply", text(503), [this] { SaveForm(); }).disabled().to(m_apply),
        }),
    });
}

void frmSiteCom::showSettings() {
    if (hasSettings()) m_settings.edit();  // so that the update notices what others change from now on
    fields().show(m_settings);
    for (const auto &[list, column] : std::initializer_list<std::pair<DropDown *, const char *>>{
             {m_baud, "Baud"}, {m_stopBits, "StopBits"}, {m_length, "Length"}, {m_parity, "Parity"}})
        if (hasSettings() && list->currentIndex() < 0 && !m_settings[column].isNull())
            list->setCurrentIndex(0);

    if (!m_isR410) return;
    // An R410 has one password; older versions stored a placeholder where there was none.
    if (m_logInName->text() == "Waved") m_logInName->clear();
    for (TextField *password : {m_password1, m_password2}) {
        password->clear();
        password->setEnabled(false);
    }
}

bool frmSiteCom::checkPassword() {
    if (!m_isR410 || m_logInName->text().size() == 6) return true;
    showMessage(this, text(3630));
    return false;
}

bool frmSiteCom::SaveForm() {
    static const QRegularExpression number("^\\s*(\\d*)");
    const QString minutes = number.match(m_timeout->currentText()).captured(1);
    m_timeout->setEditText(QString::number(minutes.toInt()));
    const bool saved = showErrors("frmSiteCom/SaveForm", [this] {
        if (!hasSettings()) {
            m_settings.add();
            m_settings["SiteID"] = m_siteId;
        }
        fields().store(m_settings);
        m_settings.update();
        m_settings.moveToLastModified();
        showSettings();
    });
    m_apply->setEnabled(!saved);
    return saved;
}

void frmSiteCom::ok() {
    if (!fields().changed() || SaveForm()) accept();
}
