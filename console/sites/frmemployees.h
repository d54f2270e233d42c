/*
 * Declares a form for one site's employees; it keeps the site's id and a data source of rows, and
 * whether an employee is being added is asked of that source rather than kept in a flag of the
 * form.
 */
#pragma once

#include "platform/forms/datasource.h"
#include "platform/forms/form.h"
#include "siterecords.h"

class QListWidget;

namespace console {

/// The employees of a site.
class frmEmployees : public Form {
    Q_OBJECT
public:
    frmEmployees(const Database &db, const Site &site, QWidget *parent);

private:
    LayoutItem content();
    void LoadMyList();
    void showEmployee();
    void updateButtons();
    void choose(int row);
    bool offerToSave();
    void addNew();
    bool FormSave();
    void ok();
    void remove();
    bool isNew() const { return m_employees.isNew(); }

    const QString m_siteId;
    DataSource m_employees;
    QListWidget *m_list;
    TextField *m_lastName, *m_id;
    QPushButton *m_new, *m_delete, *m_ok, *m_apply;
};

}  // namespace console
