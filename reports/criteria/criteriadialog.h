#pragma once

#include "cantallixinfo.h"
#include "part.h"
#include "platform/forms/form.h"

class QCheckBox;
class QPushButton;

namespace criteria {

/// The dialog of every kind of criteria. A row of its table says what it asks for.
class CriteriaDialog : public Form {
public:
    static bool exists(const QString &GuiLink);

    /// Reads its lists from the database. Fails where it can't, or where the report's MenuItem doesn't
    /// go with its GuiLink.
    CriteriaDialog(const CanTallixInfo &report, QWidget *parent);

    QString parameters() const;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void preset(const CanTallixInfo &report);
    void limitDates();
    void ok();

    std::vector<std::unique_ptr<Part>> m_parts;
    QDate m_archivedUpTo;
    QCheckBox *m_archive = nullptr;
    QCheckBox *m_print = nullptr;
    QPushButton *m_ok = nullptr;
};

}  // namespace criteria
