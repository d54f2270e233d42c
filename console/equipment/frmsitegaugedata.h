#pragma once

#include "platform/forms/datasource.h"
#include "platform/forms/form.h"

class Grid;
class QRadioButton;

namespace console {

/// The inventory readings and deliveries that a site's gauge has reported.
class frmSiteGaugeData : public Form {
    Q_OBJECT
public:
    frmSiteGaugeData(const Database &db, const QString &caption);
    ~frmSiteGaugeData() override;

    void refresh();  // once no operation is under way

private:
    void FillSiteCombobox();
    void FillDBGrid();
    void enableAction();
    void ModifyCurrentRow();
    void DeleteInventoryRecord();

    Database m_db;
    DataSource m_rows;
    DropDown *m_sites;
    QRadioButton *m_inventory;
    QPushButton *m_action;
    QWidget *m_gridPlace;
    std::unique_ptr<Grid> m_grid;  // of the view that is chosen
};

}  // namespace console
