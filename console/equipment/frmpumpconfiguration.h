#pragma once

#include "platform/forms/form.h"
#include "platform/system/texts.h"
#include "sitepumps.h"

class QGroupBox;
class QTreeWidget;

namespace console {

/// The pumps of a site with the tank behind each hose. A panel opens below the list while one is edited.
class frmPumpConfiguration : public Form {
    Q_OBJECT
public:
    frmPumpConfiguration(const Database &db, const QString &siteId, const QString &siteName, QWidget *parent);

private:
    LayoutItem content(const QString &siteName);
    LayoutItem editPanel();
    QString tankText(const QString &id) const;
    const Pump *selected() const;
    void LoadPumpListView(const QString &select);
    void ShowEditPanel(bool on);

    void add();
    void edit();
    void showSelected();
    void showPump(TextEntry caption, const Pump &pump);
    void save();
    void remove();

    SitePumps m_site;
    const std::vector<SitePumps::Tank> m_tanks;
    std::vector<Pump> m_pumps;  // as they are listed
    QString m_edited;           // the pump's number as it is stored; empty for a new one

    QTreeWidget *m_list;
    QPushButton *m_add, *m_edit, *m_delete, *m_close, *m_cancelEdit;
    QGroupBox *m_panel;
    DropDown *m_number;
    DropDown *m_hoses[Pump::Hoses];
};

}  // namespace console
