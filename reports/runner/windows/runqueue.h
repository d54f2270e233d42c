#pragma once

#include "reports/runner/run.h"

#include <deque>
#include <QPointer>

class QPrinter;
class QProgressDialog;

namespace runner {

class frmViewReport;

/// Makes the reports of the clients and of the operator one after the other, each into a preview or to the
/// printer. It logs a run that failed, and keeps the first pages of one that didn't as the last report.
class RunQueue : public QObject {
    Q_OBJECT
public:
    RunQueue();
    ~RunQueue() override;  // closes the previews

    void add(const Run &run, const Run::Done &done);
    const Run *running() const { return m_runs.empty() ? nullptr : &m_runs.front().first; }
    bool isBusy() const;  // also while a preview prints

    void printToFile(const QString &path) { m_printFile = path; }  // in place of the printer, for a test

signals:
    void changed();
    void idle();  // and whoever asked for the last run knows how it ended

private:
    std::unique_ptr<QPrinter> printerForOneRun() const;
    void startFirst();
    void preview(const Run &run, const ReportOrder &order);
    void print(const Run &run, const ReportOrder &order);
    void abort();
    void finish(std::optional<Error> failure);
    void tellWhenIdle();

    std::deque<std::pair<Run, Run::Done>> m_runs;
    QString m_printFile;
    std::unique_ptr<ReportJob> m_job;  // of the run under way, as are the two windows
    QPointer<frmViewReport> m_preview;
    std::unique_ptr<QProgressDialog> m_progress;
    std::vector<QPointer<frmViewReport>> m_previews;
};

}  // namespace runner
