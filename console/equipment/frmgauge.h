#pragma once

#include "platform/database/database.h"
#include "platform/forms/form.h"

class QButtonGroup;
class QCheckBox;

namespace console {

/// The tank gauge of a site, and how the communication server reaches it. Saving no gauge type removes it.
class frmGauge : public Form {
    Q_OBJECT
public:
    frmGauge(const Database &db, const QString &siteId, const QString &siteName, int systemType,
             QWidget *parent);

private:
    LayoutItem content(const Database &db, const QString &siteName);
    std::vector<std::pair<const char *, TextField *>> textFields() const;
    std::vector<std::pair<const char *, DropDown *>> serialFields() const;
    bool isStored() const { return m_gauge.count() > 0; }
    int gaugeType() const;      // 0: none
    int connectMethod() const;  // a ConnectRequest::Method; 0: none

    void LoadForm();
    void chooseGaugeType();
    void chooseConnectMethod();
    void ClearGaugeInputs();
    void enableInputs();

    bool checkGaugeType();
    bool checkConnection();
    bool SaveForm();
    void store();
    bool removeGauge();

    const QString m_siteId;
    Recordset m_gauge;
    int m_method = 0;  // that the inputs are for

    DropDown *m_type;
    QButtonGroup *m_methods;
    TextField *m_securityCode, *m_switchCodes, *m_phone;
    QWidget *m_serialFrame;
    DropDown *m_port, *m_baud, *m_length, *m_stopBits, *m_parity;
    QCheckBox *m_reconciles;
    QPushButton *m_apply;
};

}  // namespace console
