#pragma once

#include "platform/database/database.h"
#include "platform/forms/form.h"
#include "siterecords.h"

namespace console {

/// How the communication server reaches a site and logs on to its controller.
class frmSiteCom : public Form {
    Q_OBJECT
public:
    frmSiteCom(const Database &db, const Site &site, int systemType, QWidget *parent);

    bool hasSettings() const { return m_settings.position() >= 0; }  // else saving makes them

private:
    LayoutItem content();
    void showSettings();
    bool SaveForm();
    void ok();
    bool checkPassword();

    const QString m_siteId;
    const bool m_isR410;
    Recordset m_settings;
    TextField *m_logInName, *m_password1, *m_password2;
    DropDown *m_port, *m_baud, *m_parity, *m_length, *m_stopBits, *m_timeout;
    QPushButton *m_apply;
};

}  // namespace console
