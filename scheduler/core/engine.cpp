/*
 * Takes the schedule's next event, waits for its time and runs it. tick() comes each minute and
 * starts the event when it is due, and the run reports back through the listener methods. Each
 * turn ends in endTurn(), which only notes the outcome; storeOutcome() writes it before
 * chooseNext() reads the schedule again. Access to the schedule goes through withSchedule(), so
 * that an error there leads to another try at the next tick.
 */
#include "engine.h"

#include "shared/logging.h"

using namespace std::chrono_literals;

namespace scheduler {

void Engine::start(const QDateTime &cutoff) {
    if (m_stopping) return;
    // A cutoff in the future is drawn back to the present, or events due in between would be
    // missed.
    m_cutoff = std::min(cutoff, m_services.clock.now());
    m_lastTick = m_services.clock.utc();
    m_oneMinute = m_services.clock.after(1min, [this] { tick(); });
    Reschedule();
}

void Engine::stop() {
    if (std::exchange(m_stopping, true)) return;
    m_oneMinute.reset();
    // With a run under way, stopped() has to wait for runEnded(). Otherwise the last outcome is
    // stored and the signal sent at once.
    if (isRunning()) {
        setState(Terminating);
        m_run->stop();
    } else {
        withSchedule([this] { storeOutcome(); });
        emit stopped();
    }
}

QString Engine::status() const {
    // Indexed by State, so the words must stay in the order of that enum.
    constexpr TextEntry words[] = {Text::StateIdle, Text::StateWaiting, Text::StateExecuting,
                                   Text::StateDelaying, Text::StateTerminating};
    return text(words[m_state]) + (m_state == Idle ? QString() : " '" + m_event.Name + "'");
}

void Engine::tick() {
    // Renewed first, because the code below can return early and the next minute must still come.
    m_oneMinute = m_services.clock.after(1min, [this] { tick(); });
    writeWaitingErrors();
    if (wasClockPutBack() || m_scheduleFails) Reschedule();

    // A released follower is always due: the clock may have been put back since the release.
    const auto isDue = [this] { return m_event.isLinked() || m_event.StartTime <= m_services.clock.now(); };
    while (m_state == Waiting && isDue()) {
        // With a cutoff of 22:00 and a look at 08:00, an event of 23:00 still runs, while one of
        // 21:00 is missed and the loop goes on to the next.
        if (m_event.StartTime >= m_cutoff) return StartCurrentEvent();
        LogDebug(OwnOrigin, "000", m_event.Name + " event missed, rescheduling...", m_services.ErrLogPath);
        endTurn(Text::ResultMissed);
        Reschedule();
    }
}

/// The cutoff goes back with it, or the nights to come would all be missed.
bool Engine::wasClockPutBack() {
    // If the last tick was at 10:00 and it is now 09:00, secsTo() gives -3600 and the cutoff moves
    // back an hour, though never past the present.
    const QDateTime now = m_services.clock.utc(), before = std::exchange(m_lastTick, now);
    if (now >= before) return false;
    m_cutoff = std::min(m_cutoff.addSecs(before.secsTo(now)), m_services.clock.now());
    return m_mayBeAhead = true;
}

void Engine::Reschedule() {
    if (isRunning() || m_stopping) return;
    if (!withSchedule([this] { chooseNext(); })) setState(Idle);
}

/// An invalid event is disabled as soon as it is the next one, while the operator may still be there.
void Engine::chooseNext() {
    // The flag is cleared only after takeBack() has returned, so an error there leaves it set for
    // the next try.
    if (m_mayBeAhead && m_schedule.takeBack()) emit eventEnded();
    m_mayBeAhead = false;
    while (true) {
        // The outcome of an event disabled below has to be stored before ReadDB() looks for the
        // next one.
        storeOutcome();
        const auto next = m_schedule.ReadDB();
        if (!next) return setState(Idle);
        m_event = *next;
        if (m_event.isLinked()) return setState(Waiting);

        if (m_event.kind() == Kind::Poll) {  // card updates aren't offered
            QStringList options = m_event.Options.split(',');
            options.removeAll("C");
            m_event.Options = options.join(',');
        }
        // This job is only a check and is dropped; StartCurrentEvent() prepares a fresh one. A
        // database out of reach doesn't disable the event here, as it may be back by the start.
        const auto prepared = prepareJob(m_event);
        const auto *obstacle = std::get_if<Obstacle>(&prepared);
        if (!obstacle || obstacle->cause == Obstacle::OutOfReach) return setState(Waiting);
        logFailure(obstacle->description, "KELT/KELTEvent/SetValues()");
        logFailure("Invalid event: '" + m_event.Name + "', disabled.", "KELT/frmMain/Reschedule()");
        endTurn(Text::ResultFailed, true);
    }
}

void Engine::StartCurrentEvent() {
    auto prepared = prepareJob(m_event);
    if (const auto *obstacle = std::get_if<Obstacle>(&prepared)) return refuse(*obstacle);
    if (m_event.Parameters.isEmpty()) {
        logFailure("Empty Parameters Field in Database");
        return runEnded(Text::ResultFailed);
    }
    QStringList begun;
    withSchedule([&] { begun = m_schedule.begunBy(m_event); });
    // An ended run is released here and not in runEnded(), which the run itself may still be
    // calling.
    m_run.reset();
    m_run = makeRun({std::get<Job>(std::move(prepared)), m_services, *this, begun});
    if (!m_run) {
        logFailure(text(Text::TypeUnknown));
        return runEnded(Text::ResultFailed);
    }
    // Set before start(), since a run that reports back from within it would otherwise have its
    // state overwritten.
    setState(Executing);
    m_run->start();
}

void Engine::refuse(const Obstacle &obstacle) {
    const QString because = "Invalid event: '" + m_event.Name + "', disabled (because of Halcyon DataBase ";
    logFailure(obstacle.cause == Obstacle::NoDatabase    ? because + "does not exist)."
               : obstacle.cause == Obstacle::BadDatabase ? because + "errors)."
                                                         : obstacle.description);
    // Every obstacle disables the event except a database that is merely out of reach.
    endTurn(Text::ResultFailed, obstacle.cause != Obstacle::OutOfReach);
    Reschedule();
}

void Engine::runHasBegun(const QStringList &items) {
    withSchedule([&] { m_schedule.noteBegun(m_event, items); });
}

void Engine::runEnded(TextEntry result) {
    endTurn(result);
    // Reschedule() does nothing while stopping, so the outcome is stored here instead.
    if (!m_stopping) return Reschedule();
    withSchedule([this] { storeOutcome(); });
    emit stopped();
}

// Needs no schedule, so a turn can end while the database fails. Going idle also lets Reschedule()
// pass its isRunning() test.
void Engine::endTurn(TextEntry result, bool disables) {
    m_unstored = {m_event, result, disables};
    setState(Idle);
}

void Engine::storeOutcome() {
    if (!m_unstored) return;
    // If this throws, m_unstored keeps its value and is written at a later try.
    m_schedule.UpdateDB(*m_unstored);
    m_unstored.reset();
    emit eventEnded();
}

/// Only the first of a series of failures is logged.
bool Engine::withSchedule(const std::function<void()> &work) {
    try {
        work();
        m_scheduleFails = false;
    } catch (const Error &error) {
        if (!std::exchange(m_scheduleFails, true))
            LogError(error.number(), error.text(), "R", m_services.ErrLogPath, "KELT/frmMain/Reschedule()");
    }
    return !m_scheduleFails;
}

void Engine::setState(State state) {
    m_state = state;
    emit stateChanged();
}

void Engine::logFailure(const QString &description, const QString &source) {
    LogError(0, description, "R", m_services.ErrLogPath, source);
}

}  // namespace scheduler
