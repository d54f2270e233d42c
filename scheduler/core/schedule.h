#pragma once

#include "event.h"

#include <vector>

namespace scheduler {

using Events = std::vector<KELTEvent>;
const KELTEvent *findEvent(const Events &events, int id);
/// Whether `event` would come to run after itself by following `predecessor`.
bool closesCircle(const Events &events, int event, int predecessor);

/// The table Events of the scheduler's database. The file is open only during a call, and each change is
/// one transaction on the rows as they stand then. Failures are Errors.
class Schedule {
public:
    Schedule(const QString &path, const Clock &clock) : m_path(path), m_clock(clock) {}

    QDateTime now() const { return m_clock.now(); }

    Events all() const;  // in the order of their starts
    /// The event whose turn comes next: a released follower, else the earliest that goes by the clock.
    std::optional<KELTEvent> ReadDB() const;
    Events dueEarlierToday() const;

    /// What an event's turn has begun and must not begin again, should the program be killed before the
    /// turn ends. A later turn knows nothing of it.
    void noteBegun(const KELTEvent &event, const QStringList &items);
    QStringList begunBy(const KELTEvent &event) const;

    /// How a turn of an event has ended.
    struct Outcome {
        KELTEvent event;  // as it was when its turn began
        TextEntry result;
        bool disables = false;
    };
    /// Stores the result and the next start, and releases the follower. What the operator has changed
    /// since the turn began stays.
    void UpdateDB(const Outcome &outcome);
    /// Gives the events their right starts again where the clock was ahead when UpdateDB() stored them.
    /// False: it wasn't.
    bool takeBack();

    int save(const KELTEvent &event);  // adds one without an AutoID; the links of the others follow
    void remove(int id);               // joins its neighbours; a follower left alone is disabled
    /// A missed event that runs once is due at once. `database`, where given, replaces the event's.
    void enable(int id, const QString &database = {});
    void disable(int id);

private:
    class Change;

    QString m_path;
    const Clock &m_clock;
};

}  // namespace scheduler
