#pragma once

#include "page.h"

class QCheckBox;
class QPushButton;
class QTreeWidgetItem;

namespace scheduler {

/// The reports that an event prints: the selected ones, each with its parameters.
class ReportPage : public Page {
public:
    explicit ReportPage(const QString &errLogPath);

    void readDatabase(const Database &db);  // no report stays chosen

    void load(const KELTEvent &event) override;
    void store(KELTEvent &event) const override;
    bool IsSelectionComplete() const override;
    bool confirm() override;  // asks about each report that lacks its parameters

private:
    QList<QTreeWidgetItem *> chosenReports() const;  // in the order of the list
    bool ReportNeedsParameters() const;
    void editCurrentReport();
    void EditReportParameters(QTreeWidgetItem &report);

    const QString m_errLogPath;
    QString m_databasePath;
    QStringList m_names;  // of all its reports
    QTreeWidget *m_list;
    QPushButton *m_parameters;
    QCheckBox *m_mpg;
};

}  // namespace scheduler
