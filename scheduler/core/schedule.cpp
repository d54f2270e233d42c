/*
 * Reads and writes the table Events and works out when each event runs next. Readers copy all rows
 * into a vector and close the file again. Writers go through Change, which opens the file, begins
 * a transaction and reads the rows; what they store takes effect with commit(). Properties of the
 * database hold further state: the items that the present turn has begun, and for each event a
 * turn record that moveOn() writes and takeBack() uses once the clock has been set back.
 */
#include "schedule.h"

#include "domain/datafolder.h"
#include "domain/exportparameters.h"
#include "platform/database/database.h"
#include "platform/database/schema.h"
#include "platform/system/files.h"

#include <algorithm>
#include <QFileInfo>

namespace scheduler {

namespace {
using Member =
    std::variant<int KELTEvent::*, bool KELTEvent::*, QString KELTEvent::*, QDateTime KELTEvent::*>;
// Reading and storing both walk this table, so a new column needs one entry here, and a new type
// of member also an alternative in Member and an overload of take(). AutoID and LastUpdated stay
// out because store() treats them apart.
const std::pair<const char *, Member> columns[] = {
    {"Name", &KELTEvent::Name},
    {"Description", &KELTEvent::Description},
    {"Enabled", &KELTEvent::Enabled},
    {"LastResult", &KELTEvent::LastResult},
    {"Type", &KELTEvent::EventType},
    {"Parameters", &KELTEvent::Parameters},
    {"Options", &KELTEvent::Options},
    {"Retries", &KELTEvent::Retries},
    {"PollATGAfterSiteController", &KELTEvent::PollATG},
    {"MainDBPath", &KELTEvent::MainDBPath},
    {"Start", &KELTEvent::StartTime},
    {"ExecuteEvery", &KELTEvent::Every},
    {"ExecuteInterval", &KELTEvent::Interval},
    {"RepeatForever", &KELTEvent::Forever},
    {"End", &KELTEvent::EndTime},
    {"LinkToPrevious", &KELTEvent::LinkToPrevious},
    {"LinkToNext", &KELTEvent::LinkToNext},
    {"OnlyAfterSuccess", &KELTEvent::OnlyAfterSuccess},
};

void take(int &member, const Value &value) {
    member = value.toInt();
}
void take(bool &member, const Value &value) {
    member = value.toBool();
}
void take(QString &member, const Value &value) {
    member = value.toString();
}
void take(QDateTime &member, const Value &value) {
    member = wallTime(value.toDate(), value.toTime());
}

OwnPaths pathsBeside(const Database &db) {
    return OwnPaths(QFileInfo(db.path()).path());
}

/// The event with its database, and the file that it exports to, in their full or their stored form.
KELTEvent withPaths(KELTEvent event, const OwnPaths &paths,
                    QString (OwnPaths::*form)(const QString &) const) {
    event.MainDBPath = (paths.*form)(event.MainDBPath);
    // The file has to be the last field: its length is cut off the end and the other form
    // appended, which leaves the fields before it as they are.
    const QString file = event.Parameters.section(';', ExportParameters::File);
    if (event.kind() == Kind::Export && !file.isEmpty())
        event.Parameters = event.Parameters.chopped(file.size()) + (paths.*form)(file);
    return event;
}

Events readEvents(const Database &db) {
    const OwnPaths paths = pathsBeside(db);
    Events events;
    // Of those with the same start, reports come last: what the others bring in belongs on them.
    for (const Row &row : db.read("SELECT * FROM Events ORDER BY Start, Type = ?, AutoID",
                                  text(Text::TypePrintReport))) {
        KELTEvent &event = events.emplace_back();
        event.AutoID = row["AutoID"].toInt();
        for (const auto &column : columns)
            std::visit([&](auto member) { take(event.*member, row[column.first]); }, column.second);
        event = withPaths(event, paths, &OwnPaths::full);
    }
    return events;
}

bool hasTurns(const KELTEvent &event) {
    return event.Enabled && (event.isLinked() ? event.isReleased() : event.isAvailable());
}

/// A property of the database: the turn under way, and a line for each item that it has begun.
constexpr char Begun[] = "Begun";

QString turnOf(const KELTEvent &event) {
    return QString::number(event.AutoID) + ' ' + event.StartTime.toString(Qt::ISODate);
}

QStringList readBegun(const Database &db, const KELTEvent &event) {
    const auto begun = Schema(db).findProperty(Begun);
    if (!begun) return {};
    // The first line names the turn by AutoID and start, the rest are its items. A list from
    // another turn counts as none, so what a killed turn leaves behind doesn't hold back a later
    // one.
    const QStringList lines = begun->toString().split('\n');
    return lines.first() == turnOf(event) ? lines.mid(1) : QStringList();
}

/// How an event came to its start: a property of the database for each event.
struct Turn {
    QDateTime chosen;      // the operator's start, from which all later ones follow
    QDateTime start;       // the event's present one, unless the operator has changed it since
    QDateTime storedAt;    // in UTC
    bool wasLast = false;  // and so has disabled the event
};

QString turnProperty(int event) {
    return "Turn " + QString::number(event);
}

Turn readTurn(const Database &db, int event) {
    const Value stored = Schema(db).findProperty(turnProperty(event)).value_or(Value());
    const QStringList fields = stored.toString().split(' ');
    // A field beyond the end reads as an empty string and gives an invalid time. An event without
    // a record therefore differs from turn.start, and moveOn() takes its start as the operator's
    // choice.
    const auto time = [&](int field) { return QDateTime::fromString(fields.value(field), Qt::ISODate); };
    return {time(0), time(1), time(2), fields.value(3) == "last"};
}

void storeTurn(const Database &db, int event, const Turn &turn) {
    // Fields are known by their position. An ISO time holds no blank, and an invalid one becomes
    // an empty field, so the others keep their places.
    QStringList fields;
    for (const QDateTime &time : {turn.chosen, turn.start, turn.storedAt})
        fields += time.toString(Qt::ISODate);
    if (turn.wasLast) fields += "last";
    Schema(db).setProperty(turnProperty(event), fields.join(' '));
}

void ComputeNextDue(KELTEvent &event, const QDateTime &now) {
    // A repetition exactly at EndTime still counts. Where none is left, the event is disabled and
    // keeps its old start.
    const auto next = event.repetitionAfter(now);
    if (next && (event.Forever || *next <= event.EndTime))
        event.StartTime = *next;
    else
        event.Enabled = false;
}
}  // namespace

const KELTEvent *findEvent(const Events &events, int id) {
    const auto found = std::ranges::find(events, id, &KELTEvent::AutoID);
    return found == events.end() ? nullptr : &*found;
}

bool closesCircle(const Events &events, int event, int predecessor) {
    const KELTEvent *earlier = findEvent(events, predecessor);
    // If 3 follows 2 and 2 follows 1, asking whether 1 may follow 3 visits 3, 2 and 1 and gives
    // true. The limit on the steps ends the walk in a stored circle that doesn't contain the
    // event.
    for (size_t steps = 0; earlier && steps < events.size(); ++steps) {
        if (earlier->AutoID == event) return true;
        earlier = findEvent(events, earlier->LinkToPrevious);
    }
    return false;
}

/// One transaction, with the events as they stand at its beginning.
class Schedule::Change {
public:
    explicit Change(const Schedule &schedule)
        : m_db(m_workspace.open(actualPath(schedule.m_path))),
          m_now(schedule.now()),
          m_utc(schedule.m_clock.utc()) {
        events = readEvents(m_db);
    }

    Events events;
    // Points into `events`, so it holds only while that vector isn't resized.
    KELTEvent *find(int id) { return const_cast<KELTEvent *>(findEvent(events, id)); }

    /// Gives the AutoID. `writer` goes into LastUpdated with the time; without one that field stays.
    int store(const KELTEvent &event, const char *writer = nullptr) {
        // AutoID 0 stands for a new event, which gets a row of its own; moving to the last
        // modified row then makes its new AutoID readable.
        Recordset row = m_db.edit("SELECT * FROM Events WHERE AutoID = ?", event.AutoID);
        if (!event.AutoID) row.add();
        const KELTEvent stored = withPaths(event, pathsBeside(m_db), &OwnPaths::stored);
        for (const auto &column : columns)
            std::visit([&](auto member) { row[column.first] = Value(stored.*member); }, column.second);
        if (writer) row["LastUpdated"] = m_now.toString("MM/dd/yyyy hh:mm:ss AP ") + writer;
        row.update();
        row.moveToLastModified();
        return row["AutoID"].toInt();
    }
    void remove(int id) { m_db.execute("DELETE FROM Events WHERE AutoID = ?", id); }
    void forgetBegun(const KELTEvent &event) {
        if (!readBegun(m_db, event).isEmpty()) Schema(m_db).setProperty(Begun, {});
    }
    void moveOn(KELTEvent &event);
    bool takeBack(KELTEvent &event);
    void commit() { m_transaction.commit(); }

private:
    // Members are built in this order and destroyed in reverse, so the transaction begins after
    // the database is open and ends before it closes.
    Workspace m_workspace;
    Database m_db;
    Transaction m_transaction{m_workspace};
    QDateTime m_now, m_utc;
};

/// To the event's next turn.
void Schedule::Change::moveOn(KELTEvent &event) {
    const bool wasEnabled = event.Enabled;
    Turn turn = readTurn(m_db, event.AutoID);
    // Must come before ComputeNextDue() changes the start. A start equal to the recorded one came
    // from an earlier moveOn(), so the operator's original choice is kept; a different one is a
    // new choice.
    if (turn.start != event.StartTime) turn.chosen = event.StartTime;
    ComputeNextDue(event, m_now);
    // wasLast is set only where running out of repetitions disables the event here. One that came
    // in disabled stays unmarked, so takeBack() won't enable it.
    storeTurn(m_db, event.AutoID, {turn.chosen, event.StartTime, m_utc, wasEnabled && !event.Enabled});
}

/// An event that has run less than an hour ahead of its time doesn't run again.
bool Schedule::Change::takeBack(KELTEvent &event) {
    const Turn turn = readTurn(m_db, event.AutoID);
    const bool wasMissed = event.LastResult == text(Text::ResultMissed);
    // A record from the future means that the clock has been set back. Stored at 15:00 and checked
    // at 13:30, it lies beyond 14:30 and counts; checked at 14:10, it doesn't reach 15:10. For a
    // missed event any lead is enough.
    const bool wasAhead = turn.storedAt > m_utc.addSecs(wasMissed ? 0 : 3600);
    if (!wasAhead || turn.start != event.StartTime || (event.Every < 1 && !wasMissed)) return false;

    const bool wasEnabled = event.Enabled;
    if (turn.wasLast) event.Enabled = true;
    event.StartTime = turn.chosen;
    // Where the operator's start has already passed, a repeating event goes to its next
    // repetition, which can disable it again.
    if (event.Every > 0 && event.StartTime <= m_now) ComputeNextDue(event, m_now);
    if (event.StartTime == turn.start && event.Enabled == wasEnabled) return false;

    if (wasMissed) event.LastResult = text(Text::ResultUnknown);
    // Recording the present time ends the lead, so a second call finds nothing to take back.
    storeTurn(m_db, event.AutoID, {turn.chosen, event.StartTime, m_utc, turn.wasLast && !event.Enabled});
    store(event, "Event.UpdateDB");
    return true;
}

Events Schedule::all() const {
    return readEvents(Workspace().open(actualPath(m_path)));
}

std::optional<KELTEvent> Schedule::ReadDB() const {
    Events events = all();
    // Linked events move to the front and both groups keep the order of their starts, so a
    // released follower goes before an unlinked event that is due earlier.
    std::ranges::stable_partition(events, &KELTEvent::isLinked);
    const auto next = std::ranges::find_if(events, hasTurns);
    return next == events.end() ? std::nullopt : std::optional(*next);
}

Events Schedule::dueEarlierToday() const {
    Events events = all();
    std::erase_if(events, [now = now()](const KELTEvent &event) {
        return !hasTurns(event) || event.StartTime.date() != now.date() || event.StartTime >= now;
    });
    return events;
}

void Schedule::noteBegun(const KELTEvent &event, const QStringList &items) {
    // Replaces the whole list, so `items` must hold everything that the turn has begun so far, not
    // just the latest.
    Schema(Workspace().open(actualPath(m_path))).setProperty(Begun, turnOf(event) + '\n' + items.join('\n'));
}

QStringList Schedule::begunBy(const KELTEvent &event) const {
    return readBegun(Workspace().open(actualPath(m_path)), event);
}

void Schedule::UpdateDB(const Outcome &outcome) {
    Change change(*this);
    KELTEvent *event = change.find(outcome.event.AutoID);
    if (!event) return;

    change.forgetBegun(outcome.event);
    event->LastResult = text(outcome.result);
    if (outcome.disables) event->Enabled = false;
    // A start that differs from the one at the beginning of the turn was changed meanwhile and
    // stays. So does a start still ahead when the outcome disables the event.
    const bool isMoved = event->StartTime != outcome.event.StartTime;
    const bool wasNotDue = outcome.disables && event->StartTime > now();
    if (event->isLinked())
        event->StartTime = KELTEvent::linkedStart();
    else if (!isMoved && !wasNotDue)
        change.moveOn(*event);
    change.store(*event, "Event.UpdateDB");

    const auto follower = std::ranges::find(change.events, event->AutoID, &KELTEvent::LinkToPrevious);
    if (follower != change.events.end() && follower->Enabled &&
        (!follower->OnlyAfterSuccess || outcome.result == Text::ResultSuccess)) {
        // The present time as its start releases the follower. It is committed together with the
        // result, so neither is stored without the other.
        follower->StartTime = now();
        change.store(*follower);
    }
    change.commit();
}

bool Schedule::takeBack() {
    Change change(*this);
    bool any = false;
    // `|=` doesn't stop at the first success, so each unlinked event gets its check.
    for (KELTEvent &event : change.events) any |= !event.isLinked() && change.takeBack(event);
    change.commit();
    return any;
}

int Schedule::save(const KELTEvent &edited) {
    Change change(*this);
    const KELTEvent *stored = change.find(edited.AutoID);
    if (edited.AutoID && !stored) throw Error(ErrorNumber::RecordDeleted, "The event has been deleted.");

    KELTEvent event = edited;
    event.LastResult = text(Text::ResultUnknown);
    event.LinkToNext = stored ? stored->LinkToNext : 0;
    // Behind the same predecessor an enabled event keeps its stored start, and with it a release
    // already given. Otherwise it begins by waiting.
    const bool keepsTurn = stored && stored->LinkToPrevious == event.LinkToPrevious && event.Enabled;
    if (event.isLinked()) event.StartTime = keepsTurn ? stored->StartTime : KELTEvent::linkedStart();
    const int id = change.store(event, "Event Editor");

    for (KELTEvent &other : change.events) {
        const bool precedes = other.AutoID == event.LinkToPrevious;
        // Only rows whose forward link disagrees are written. If event 5 moves from behind 2 to
        // behind 3, event 2 gets 0 and event 3 gets 5.
        if (other.AutoID == id || precedes == (other.LinkToNext == id)) continue;
        other.LinkToNext = precedes ? id : 0;
        change.store(other);
    }
    change.commit();
    return id;
}

void Schedule::remove(int id) {
    Change change(*this);
    const KELTEvent *event = change.find(id);
    if (!event) return;
    if (KELTEvent *previous = change.find(event->LinkToPrevious)) {
        previous->LinkToNext = event->LinkToNext;
        change.store(*previous);
    }
    if (KELTEvent *next = change.find(event->LinkToNext)) {
        next->LinkToPrevious = event->LinkToPrevious;
        // A follower without a predecessor has no start of its own to run by.
        if (!next->isLinked()) next->Enabled = false;
        change.store(*next);
    }
    change.remove(id);
    change.commit();
}

void Schedule::enable(int id, const QString &database) {
    Change change(*this);
    KELTEvent *event = change.find(id);
    if (!event) return;
    event->Enabled = true;
    if (!event->isLinked() && event->Every < 1 && event->LastResult == text(Text::ResultMissed))
        event->StartTime = now();
    if (!database.isEmpty()) event->MainDBPath = database;
    change.store(*event, "Toggle Enabled");
    change.commit();
}

void Schedule::disable(int id) {
    Change change(*this);
    KELTEvent *event = change.find(id);
    if (!event) return;
    event->Enabled = false;
    // Withdraws a release, so that the event waits for its predecessor again once it is enabled.
    if (event->isLinked()) event->StartTime = KELTEvent::linkedStart();
    change.store(*event, "Toggle Enabled");
    change.commit();
}

}  // namespace scheduler
