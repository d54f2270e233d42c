#pragma once

#include "platform/forms/form.h"
#include "platform/recordset.h"

class QLabel;
class QPushButton;

/// Shows the summaries of the import runs, from the newest on back.
class SummaryDialog : public Form {
public:
    SummaryDialog(const Database &db, const QString &logFileName);

    qint64 NumberOfReports() const { return m_summaries.count(); }

private:
    void go(void (Recordset::*move)());
    void showSummary();
    void purge();

    Database m_db;
    Recordset m_summaries;
    QLabel *m_type, *m_date;
    std::vector<QLabel *> m_counts;
    QPushButton *m_close, *m_previous, *m_next;
};
