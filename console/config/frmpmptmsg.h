#pragma once

#include "domain/systemsettings.h"
#include "platform/forms/form.h"

class QRadioButton;
class QTreeWidget;

namespace console {

/// The editor of the prompts that a card can have the site controllers ask. Their ids stay as they are.
class frmPmptMsg : public Form {
    Q_OBJECT
public:
    frmPmptMsg(const Database &db, const SystemSettings &settings, QWidget *parent);

signals:
    void stored();

private:
    LayoutItem content();
    QString idField() const;  // of the kind of controller that is chosen
    void LoadPromptList();
    void showPrompt();
    QString complaint(const TextField *box) const;
    bool check(TextField *box);
    bool pFormSave();

    Database m_db;
    QTreeWidget *m_list;
    QRadioButton *m_multi, *m_tw6100;
    TextField *m_id, *m_prompt, *m_type, *m_length;
    QPushButton *m_apply;
};

}  // namespace console
