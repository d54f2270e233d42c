#pragma once

#include "scheduler/core/job.h"

class ReporterLink;
class Transmute;
class TWComDLL;

namespace scheduler {

/// Who does the events' work.
struct Services {
    Clock &clock;
    TWComDLL &client;
    ReporterLink &reporter;
    std::function<std::unique_ptr<Transmute>()> newConverter;
    QString ErrLogPath;
};

/// How the log of messages names the scheduler and the communication client.
inline constexpr char OwnOrigin[] = "KELT app";
inline constexpr char ClientOrigin[] = "Conduit DLL";

/// One run of an event; each kind of event has a class of its own. A run goes on in steps, from replies
/// and alarms, and ends exactly once: whatever comes later is not heard.
class Run {
public:
    class Listener {
    public:
        virtual void runEnded(TextEntry result) = 0;
        virtual void runHasBegun(const QStringList &items) = 0;  // all so far; none may run twice
        virtual void runDelays(bool delays) = 0;
        virtual void runNotes(const QString &text) = 0;
        virtual void runConverts(bool converts) = 0;

    protected:
        ~Listener() = default;
    };
    struct Setting {
        Job job;
        const Services &services;
        Listener &listener;
        QStringList begun;  // items that this turn began before the program was killed
    };

    /// `routine` names the run in the log where a step of it fails.
    Run(const Setting &setting, const char *routine);
    virtual ~Run() = default;

    void start();
    void stop();  // as soon as the step under way is done

protected:
    virtual void begin() = 0;
    virtual void interrupt() { end(); }

    /// Every way into a run leads through here. An Error ends the run as failed.
    void step(const std::function<void()> &work);
    void after(std::chrono::milliseconds delay, std::function<void()> work);  // in place of the last alarm
    void StartWatchDog(int minutes, const std::function<void()> &timedOut = {});  // then the run has failed
    void dropAlarm() { m_alarm.reset(); }

    void fail() { m_result = Text::ResultFailed; }
    void cancel();  // the result is "cancelled", unless the run has failed
    void end() { m_ended = true; }
    TextEntry result() const { return m_result; }
    bool isStopping() const { return m_interrupted; }

    // The converter's work. What fails is logged and fails the run; the answer is False then.
    bool ExecuteExportTr();
    bool CalculateMPG();
    bool GenerateCardUpdateFiles();  // but True where some sites have their files
    void ImportPolledTransactions();
    void ImportGaugeData();

    TWComDLL &preparedClient();
    void logFailure(int number, const QString &description, const QString &source = {}) const;
    void logMessage(const char *origin, const QString &code, const QString &text) const;

    const Job m_job;
    const KELTEvent &m_event = m_job.event;
    const Services &m_services;
    Listener &m_listener;

private:
    struct Conversion;
    bool convert(const Conversion &conversion, const std::function<int(Transmute &)> &method);
    void failWith(const Error &error, const char *routine);

    const char *m_routine;
    Clock::Alarm m_alarm;
    TextEntry m_result = Text::ResultSuccess;
    bool m_inStep = false;
    bool m_stopWanted = false;
    bool m_interrupted = false;
    bool m_ended = false;
};

std::unique_ptr<Run> makeRun(const Run::Setting &setting);  // none for an unknown kind

std::unique_ptr<Run> makeSiteRun(const Run::Setting &setting);
std::unique_ptr<Run> makeReportRun(const Run::Setting &setting);
std::unique_ptr<Run> makeCmdFileRun(const Run::Setting &setting);

}  // namespace scheduler
