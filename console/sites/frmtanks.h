#pragma once

#include "platform/forms/datasource.h"
#include "platform/forms/form.h"
#include "siterecords.h"
#include "sitetanks.h"

class Grid;
class QGroupBox;

namespace console {

/// The tanks of a site. The fields of one can be changed only while it is added or edited.
class frmTanks : public Form {
    Q_OBJECT
public:
    frmTanks(Workspace &workspace, const Database &db, const Site &site, QWidget *parent);

private:
    LayoutItem content();
    void fillLists();
    void showTank();
    void arrangeForType();
    void offerTanks(DropDown *list, const std::vector<TankType> &types) const;

    void SetEditMode(bool editing);
    void remove();
    void ok();
    bool isComplete();
    bool SaveTheForm();
    void storeTank();

    bool isNew() const { return m_tanks.isNew(); }
    double percentage() const;
    TankType type() const { return TankType(m_type->currentIndex()); }

    const QString m_siteId;
    Workspace &m_workspace;
    const Database m_db;
    const SiteTanks m_site;
    const bool m_hasGroups;
    DataSource m_tanks;
    bool m_editing = false;
    QString m_storedNumber;  // of the tank that is edited

    Grid *m_list;
    QGroupBox *m_blend;
    DropDown *m_primary, *m_secondary, *m_percentage;
    QPushButton *m_add, *m_edit, *m_delete, *m_close;
    QWidget *m_details;
    DropDown *m_number, *m_group, *m_type, *m_product;
    QPushButton *m_ok;
};

}  // namespace console
