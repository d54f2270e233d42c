/*
 * Chooses the class for an event's kind and drives the run from its start to its end. The start, a
 * stop and the alarms all lead through step(), which doesn't nest, turns an Error into a failed
 * end and tells the listener once the run has ended. Work inside a step only marks the end and the
 * result; the report follows when that work has returned.
 */
#include "run.h"

#include "commclient/twcomdll.h"
#include "shared/logging.h"

namespace scheduler {

namespace {
class ExportRun : public Run {
public:
    explicit ExportRun(const Setting &setting) : Run(setting, "ExecuteExportTr") {}

private:
    void begin() override {
        ExecuteExportTr();
        end();
    }
};
}  // namespace

std::unique_ptr<Run> makeRun(const Run::Setting &setting) {
    const Kind kind = setting.job.event.kind();
    if (worksOnSites(kind)) return makeSiteRun(setting);
    if (kind == Kind::Export) return std::make_unique<ExportRun>(setting);
    if (kind == Kind::Report) return makeReportRun(setting);
    if (kind == Kind::CmdFile) return makeCmdFileRun(setting);
    return nullptr;
}

Run::Run(const Setting &setting, const char *routine)
    : m_job(setting.job), m_services(setting.services), m_listener(setting.listener), m_routine(routine) {}

void Run::start() {
    step([this] { begin(); });
}

void Run::stop() {
    // The flag comes before step(): if a step is under way, the call below returns at once and the
    // running step finds the flag when its work is done. Otherwise the empty step gets to that
    // check itself.
    m_stopWanted = true;
    step([] {});
}

/// The converter keeps the event loop running within a step. Nothing is awaited then, so whatever comes
/// in meanwhile is a late reply.
void Run::step(const std::function<void()> &work) {
    if (m_ended || m_inStep) return;
    m_inStep = true;
    try {
        work();
        // A run may need further steps to close down after interrupt(), and m_stopWanted stays set
        // through them. The exchange keeps interrupt() from being called again in each.
        if (m_stopWanted && !m_ended && !std::exchange(m_interrupted, true)) {
            m_result = Text::ResultCanceled;
            interrupt();
        }
    } catch (const Error &error) {
        failWith(error, m_routine);
        end();
    }
    m_inStep = false;
    if (!m_ended) return;
    dropAlarm();
    // Comes last, after the pending alarm has been dropped; step() touches no member once the
    // listener has been told.
    m_listener.runEnded(m_result);
}

void Run::after(std::chrono::milliseconds delay, std::function<void()> work) {
    // There is one alarm for the whole run, so a delay and a watchdog can't be pending together:
    // whichever is set later replaces the other.
    m_alarm = m_services.clock.after(delay, [this, work] { step(work); });
}

void Run::StartWatchDog(int minutes, const std::function<void()> &timedOut) {
    after(std::chrono::minutes(minutes), [this, timedOut] {
        // The handler may call end() itself. The fail() after it still counts, because the
        // listener hears the result only when the step is over.
        if (timedOut) timedOut();
        fail();
        end();
    });
}

void Run::cancel() {
    if (m_result == Text::ResultSuccess) m_result = Text::ResultCanceled;
}

void Run::failWith(const Error &error, const char *routine) {
    logFailure(error.number(), error.text() + " ('" + routine + "' function in the frmMain)");
    fail();
}

TWComDLL &Run::preparedClient() {
    TWComDLL &client = m_services.client;
    // The client is shared through Services, so these fields are set anew for each link and don't
    // rely on what an earlier run left there.
    client.ShowFormRequested = false;
    client.LogCommunication = m_job.settings.LogCom;
    client.myDataBaseName = m_event.HFWDBName();
    client.myDataBasePath = m_event.HFWDBPath();
    client.myErrDataBase = m_services.ErrLogPath;
    return client;
}

void Run::logFailure(int number, const QString &description, const QString &source) const {
    LogError(number, description, "R", m_services.ErrLogPath, source);
}

void Run::logMessage(const char *origin, const QString &code, const QString &text) const {
    LogDebug(origin, code, text, m_services.ErrLogPath);
}

}  // namespace scheduler
