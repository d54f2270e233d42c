#pragma once

#include "frmtallix.h"
#include "reports/runner/reportservice.h"
#include "runqueue.h"

#include <QTimer>

namespace runner {

/// The runner as a whole. It lives for as long as a client has it open or the operator works with it.
/// It starts unseen; where no client turns up, it is the operator's.
class Program : public QObject, private ReportService::Host {
    Q_OBJECT
public:
    /// "/c": don't wait for a client; "/d": offer to change the database; "/e": stay beside another runner.
    explicit Program(const QStringList &switches = {});

    void shutDown();  // the system asks for it
    RunQueue &runs() { return m_runs; }

signals:
    void ended();

private:
    void start(const Run &run, const Run::Done &done) override;
    bool isRunning() const override { return m_runs.running(); }
    void showWindow(const DataFolder &data) override;
    bool isInteractive() const override;
    void serving() override { m_window.showServing(true); }
    void served() override;

    void stopWaiting();
    void endIfUnused();
    void end();

    RunQueue m_runs;
    frmTallix m_window{m_runs};
    ReportService m_service{*this};
    QTimer tmrTallix;
    bool m_handsOver = false;
    bool m_isOperators = false;
};

}  // namespace runner
