#pragma once

#include "platform/forms/datasource.h"
#include "platform/forms/form.h"

class QPushButton;

namespace console {

/// What was answered to the prompts at the pump for the current transaction, and its messages.
class frmUserPrompts : public Form {
    Q_OBJECT
public:
    frmUserPrompts(const Database &db, DataSource &transactions, bool editable, QWidget *parent);
    ~frmUserPrompts() override;

private:
    struct Box {
        QString field;
        TextField *control = nullptr;
        QString prefix = {};  // of the stored text: the prompt's id and "-"
    };

    LayoutItem answerBox(int slot);
    LayoutItem box(const QString &name, const QString &label, const QString &shown, Box box);
    QString GetCurrentCaption(const QString &promptId) const;
    bool SaveTheForm();

    Database m_db;
    DataSource &m_transactions;
    const bool m_editable;
    std::vector<Box> m_boxes;
    QPushButton *m_apply = nullptr;
};

}  // namespace console
