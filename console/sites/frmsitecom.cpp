/*
 * Edits the one SiteConnectInfo row of a site: dialing strings, passwords and serial port
 * settings. The constructor builds the bound controls, reads the row and shows it; later edits
 * enable Apply. Apply and OK both save through SaveForm, which writes the fields to the recordset
 * and then shows the stored row again. A site without a row starts on an empty recordset, and its
 * first save adds the row. Whether the controller is an R410 is fixed at construction and decides
 * if one password or three can be entered.
 */
#include "frmsitecom.h"

#include "console/shell/common.h"
#include "serialsettings.h"
#include "texts/console/sites.h"

#include <QPushButton>

namespace console {

namespace {
std::vector<ListEntry> timeouts() {
    std::vector<ListEntry> minutes;
    // The step depends on the value reached so far: one up to 10, then five, which gives 1, 2 and
    // so on to 10, then 15, 20 and on to 60.
    for (int i = 1; i <= 60; i += i < 10 ? 1 : 5) minutes.push_back({QString::number(i)});
    return minutes;
}
}  // namespace

frmSiteCom::frmSiteCom(const Database &db, const Site &site, int systemType, QWidget *parent)
    : Form("frmSiteCom", site.titled(text(Text::DialUpTitle)), parent),
      m_siteId(site.id),
      m_isR410(systemType == SystemCode::R410) {
    setContent(content());
    fields().letEnterPressOK();
    fields().setOrder({"CboBaud", "CboStop", "CboLength", "CboParity", "CboTimeout", "cmdOK", "cmdCancel",
                       "CmdApply", "CboPort", "txtLogInName", "txtPass1", "txtPass2", "txtPhone",
                       "txtPreDial", "txtPostDial"});
    m_settings = db.edit("SELECT * FROM SiteConnectInfo WHERE SiteID = ?", site.id);
    showSettings();
    // Connected after the first showing, so that filling the fields there cannot enable Apply.
    connect(&fields(), &Fields::edited, this, [this] { m_apply->setEnabled(true); });
    m_baud->setFocus();
}

LayoutItem frmSiteCom::content() {
    return column({
        row({
            column({
                group("FraDial", text(Text::DialingInformation),
                      {
                          textField("txtPhone", text(Text::DialUpPhone), 25).keys(DialKeys).bind("SitePhone"),
                          textField("txtPreDial", text(Text::PreDialString), 30).bind("PreDialStr"),
                          textField("txtPostDial", text(Text::PostDialString), 30).bind("PostDialStr"),
                      }),
                group("FraVerify", text(Text::SiteVerifications),
                      {
                          passwordField("txtLogInName", text(Text::Password1), 40)
                              .bind("LogInName")
                              .check([this] { return checkPassword(); })
                              .to(m_logInName),
                          passwordField("txtPass1", text(Text::Password2), 10)
                              .bind("Password1")
                              .to(m_password1),
                          passwordField("txtPass2", text(Text::Password3), 10)
                              .bind("Password2")
                              .to(m_password2),
                      }),
            }),
            group("FraPort", text(Text::PortInformation),
                  {
                      dropDown("CboPort", text(Text::PortNumber), serialPorts()).bind("Port").to(m_port),
                      dropDown("CboBaud", text(Text::BaudRate), baudRates()).bind("Baud").to(m_baud),
                      dropDown("CboStop", text(Text::StopBits), stopBits()).bind("StopBits").to(m_stopBits),
                      dropDown("CboLength", text(Text::DataLength), dataBits()).bind("Length").to(m_length),
                      dropDown("CboParity", text(Text::Parity), parities()).bind("Parity").to(m_parity),
                      comboBox("CboTimeout", text(Text::InactivityTimeout), 2, timeouts())
                          .wholeNumber()
                          .keys(Keys::Printable)
                          .bind("InActiveTimeout")
                          .to(m_timeout),
                  }),
        }),
        buttons({
            okButton("cmdOK", text(Text::OK), [this] { ok(); }),
            cancelButton("cmdCancel", text(Text::Cancel)).holdsClicks(),  // where the password is wrong
            button("CmdApply", text(Text::Apply), [this] { SaveForm(); }).disabled().to(m_apply),
        }),
    });
}

void frmSiteCom::showSettings() {
    if (hasSettings()) m_settings.edit();  // so that the update notices what others change from now on
    fields().show(m_settings);
    // A second pass over lists that are already filled: a stored value that a list doesn't have,
    // such as a baud rate of 300, becomes the first entry. Null columns are left as they were
    // shown. The port is not among these lists, because SaveForm tests it for having no choice and
    // a first entry would hide that.
    for (const auto &[list, column] : std::initializer_list<std::pair<DropDown *, const char *>>{
             {m_baud, "Baud"}, {m_stopBits, "StopBits"}, {m_length, "Length"}, {m_parity, "Parity"}})
        if (hasSettings() && !m_settings[column].isNull()) selectOrFirst(*list, m_settings[column]);

    // What follows has to come after fields().show(), which fills the same fields from the row. As
    // each successful save shows the row again, it is repeated then.
    if (!m_isR410) return;
    // An R410 has one password; older versions stored a placeholder where there was none.
    if (m_logInName->text() == "Waved") m_logInName->clear();
    for (TextField *password : {m_password1, m_password2}) {
        password->clear();
        password->setEnabled(false);
    }
}

bool frmSiteCom::checkPassword() {
    // An R410 needs exactly six characters, so an empty entry is refused too. Other controllers
    // take any length.
    if (!m_isR410 || m_logInName->text().size() == 6) return true;
    showMessage(this, text(Text::R410PasswordLength));
    return false;
}

bool frmSiteCom::SaveForm() {
    // Brings the typed timeout into plain form before it is stored: "07" becomes 7, and empty text
    // becomes 0, because toInt() gives 0 for what is no number.
    m_timeout->setEditText(QString::number(m_timeout->currentText().toInt()));
    const bool saved = showErrors("frmSiteCom/SaveForm", [this] {
        if (!hasSettings()) {
            m_settings.cancel();  // what a failed save has begun
            m_settings.add();
            m_settings["SiteID"] = m_siteId;
        }
        fields().store(m_settings);
        m_settings.update();
        // showSettings() reads the row that was just written. After an add, being on that row is
        // also what makes hasSettings() true, so that the next save updates it instead of adding
        // another.
        m_settings.moveToLastModified();
        showSettings();
    });
    // A separate step, because the settings are stored by now: the error is shown, but saved stays
    // true and OK still closes the window.
    showErrors("frmSiteCom/SaveForm", [&] {
        if (saved && m_port->currentIndex() < 0)
            throw Error(ErrorNumber::TypeMismatch,
                        "The site can't be reached: its port is none of COM1 to COM255. The other settings "
                        "were saved.");
    });
    // After a failed save Apply stays enabled for another try.
    m_apply->setEnabled(!saved);
    return saved;
}

void frmSiteCom::ok() {
    // Without a change nothing is written, so a site without settings still has none after OK. A
    // failed save keeps the window open.
    if (!fields().changed() || SaveForm()) accept();
}

}  // namespace console
