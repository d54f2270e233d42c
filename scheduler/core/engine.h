#pragma once

#include "schedule.h"
#include "scheduler/runs/run.h"

#include <QObject>

namespace scheduler {

/// Runs the schedule, one event at a time, by a look at the clock each minute. It never asks or shows
/// anything: what goes wrong goes to the error log.
class Engine : public QObject, private Run::Listener {
    Q_OBJECT
public:
    enum State { Idle, Waiting, Executing, Delaying, Terminating };

    Engine(Schedule &schedule, const Services &services) : m_schedule(schedule), m_services(services) {}

    /// Events that were due before `cutoff` are missed; later ones run, however late.
    void start(const QDateTime &cutoff);
    void Reschedule();  // after a change of the schedule; a run goes on undisturbed
    void stop();        // cancels what runs; stopped() follows, perhaps at once

    State state() const { return m_state; }
    QString status() const;  // "Executing 'Night poll'"

signals:
    void stateChanged();
    void eventEnded();                   // its row has changed
    void noted(const QString &text);     // what a run is doing
    void converting(bool isConverting);  // the converter runs the event loop meanwhile
    void stopped();

private:
    void tick();
    bool wasClockPutBack();
    void chooseNext();
    void StartCurrentEvent();
    void refuse(const Obstacle &obstacle);
    void endTurn(TextEntry result, bool disables = false);
    void storeOutcome();
    bool withSchedule(const std::function<void()> &work);
    bool isRunning() const { return m_state >= Executing; }
    void setState(State state);
    void logFailure(const QString &description, const QString &source = {});

    void runEnded(TextEntry result) override;
    void runHasBegun(const QStringList &items) override;
    void runDelays(bool delays) override { setState(delays ? Delaying : Executing); }
    void runNotes(const QString &text) override { emit noted(text); }
    void runConverts(bool converts) override { emit converting(converts); }

    Schedule &m_schedule;
    const Services m_services;
    QDateTime m_cutoff;
    QDateTime m_lastTick;      // in UTC
    bool m_mayBeAhead = true;  // the schedule, of a clock that was put back
    Clock::Alarm m_oneMinute;

    State m_state = Idle;
    KELTEvent m_event;                            // the current one, unless idle
    std::unique_ptr<Run> m_run;                   // an ended run stays until the next begins
    std::optional<Schedule::Outcome> m_unstored;  // no event starts before this stands in the schedule
    bool m_scheduleFails = false;                 // each minute tries again
    bool m_stopping = false;
};

}  // namespace scheduler
