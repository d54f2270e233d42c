#pragma once

#include "platform/forms/datasource.h"
#include "platform/forms/form.h"

class QListWidget;

namespace console {

/// The suppliers that deliver fuel to the sites.
class frmFuelProvider : public Form {
    Q_OBJECT
public:
    explicit frmFuelProvider(const Database &db);

signals:
    void providersChanged();

private:
    LayoutItem content();
    bool isNew() const { return m_providers.isNew(); }
    void FillProviderList();
    void showProvider();
    void updateButtons();

    bool checkName();
    bool offerToSave();
    bool SaveForm();
    void cmdNew_Click();
    void CmdDelete_Click();

    Database m_db;
    DataSource m_providers;
    QListWidget *m_list;
    QWidget *m_frame;
    TextField *m_name;
    QPushButton *m_new, *m_delete, *m_ok, *m_apply;
};

/// The lowest that no provider has and no site names.
int newProviderId(const Database &db);

}  // namespace console
