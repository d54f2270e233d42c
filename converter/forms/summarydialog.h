#pragma once

#include "platform/database/recordset.h"
#include "platform/forms/form.h"

class QLabel;
class QPushButton;

namespace converter {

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

}  // namespace converter
