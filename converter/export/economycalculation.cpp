/*
 * Walks once through the fuellings and works out, for those that are due, the distance since an
 * earlier reading and the economy over the fuel bought on the way. A sound row first settles the
 * result still waiting for the previous reading; a due row is then measured against its card's
 * history, and only afterwards does a row join the histories of person and vehicle. A positive
 * distance from a sound reading waits for the next reading or the end of the rows; other results
 * are written at once. The order of the rows matters, as a history knows only those already taken.
 */
#include "economycalculation.h"

#include "bycard.h"
#include "converter/core/fleet.h"
#include "domain/economyreason.h"
#include "domain/systemsettings.h"
#include "platform/database/turns.h"

#include <cmath>

namespace converter {

namespace {
using namespace EconomyReason;
using enum Fuellings::Cell;

/// The fuellings of one card so far, cut down to what the next one can reach back to.
class History {
public:
    struct Stretch {
        Reading start;
        double quantity = 0;  // bought since
    };

    /// Since the last sound reading that differs from this one. Readings of the same minute don't count as
    /// before each other, unless they are the same.
    std::optional<Stretch> stretchTo(const Reading &reading) const {
        const bool isOfThisMinute = reading.minute == m_minute && !m_now.endsAt(reading.odometer);
        return (isOfThisMinute ? m_beforeMinute : m_now).stretchTo(reading.odometer);
    }
    const std::optional<Stretch> &last() const { return m_now.last; }

    void add(const Reading &reading) {
        // The copy must precede the add, so that it ends with an earlier minute. An unsound
        // reading never starts a stretch, so it only adds its fuel, to the copy as well.
        if (reading.minute != m_minute) m_beforeMinute = m_now;
        m_minute = reading.minute;
        m_now.add(reading);
        if (!reading.sound) m_beforeMinute.add(reading);  // the next one has its fuel
    }

private:
    // `last` starts at the latest sound reading, `before` at the latest one with another odometer.
    // Say 10 units are bought at 1300 after a reading of 1000, and then 5 more at 1300: the second
    // purchase reaches back through `before` and gets 300 / (10 + 5) = 20.
    struct Past {
        std::optional<Stretch> last, before;

        bool endsAt(double odometer) const { return last && last->start.odometer == odometer; }
        std::optional<Stretch> stretchTo(double odometer) const {
            if (!endsAt(odometer)) return last;
            return last->start.isFinal ? std::nullopt : before;
        }
        void add(const Reading &reading) {
            if (last) last->quantity += reading.quantity;
            if (before) before->quantity += reading.quantity;
            if (!reading.sound || (endsAt(reading.odometer) && last->start.isFinal)) return;
            // `before` is taken from the old `last`, so it is set first. The fuel of this reading
            // has gone to the stretch that ends here; the new one starts with none.
            before = stretchTo(reading.odometer);
            last = Stretch{reading};
        }
    };

    Past m_now, m_beforeMinute;
    int m_minute = 0;
};

struct Economy {
    Value mpg = {};
    qint64 distance = 0;
    int reason = Calculated;
};

class Calculation {
public:
    explicit Calculation(const QString &database)
        : m_db(m_writing.open(database)),
          m_fleet(m_db),
          m_checksEstimate(GetSystemSettings(m_db).BadOd_EstMPG),
          m_cards(m_db) {}

    void run(Fuellings &fuellings, Progress &progress);

private:
    struct Result {
        Value odometer;  // that it was calculated from
        Economy economy;
    };

    void take(const Row &row);
    Economy economyOf(const Reading &reading, const History &history, const Row &row);
    void settle(const Reading &previous, const Reading &next, bool isNextDue);
    void store(qint64 id, const Result &result);

    Workspace m_writing;
    Database m_db;
    Fleet m_fleet;
    const bool m_checksEstimate;
    ByCard<History> m_cards;
    Readings m_readings;
    std::unordered_map<qint64, Result> m_waiting;  // for the vehicle's next reading
};

Economy Calculation::economyOf(const Reading &reading, const History &history, const Row &row) {
    const auto stretch = history.stretchTo(reading);
    if (!stretch) return {};
    // Both ends are rounded before they are subtracted: 1000.4 to 1300.6 gives 1301 - 1000 = 301,
    // not 300.
    const double distance = std::nearbyint(reading.odometer) - std::nearbyint(stretch->start.odometer);
    if (distance < 0) return {.reason = row.text(Odometer).isEmpty() ? Calculated : RunsBackwards};
    if (distance == 0 || distance > std::numeric_limits<qint32>::max()) return {};

    const double mpg = distance / (stretch->quantity + reading.quantity);
    // Without fuel the quotient is infinite, and beyond the range of float the casts below would
    // be undefined. The distance still counts then.
    if (!(std::abs(mpg) <= std::numeric_limits<float>::max())) return {.distance = qint64(distance)};
    const auto card = [&](int field) { return m_checksEstimate ? row.text(field).toString() : QString(); };
    if (!m_fleet.IsMPGReasonable(float(mpg), card(Card1), card(Card2), m_checksEstimate))
        return {.distance = qint64(distance), .reason = UnfitEconomy};
    return {float(mpg), qint64(distance)};
}

/// An entry that the operator has corrected meanwhile waits for the next run.
void Calculation::store(qint64 id, const Result &result) {
    // `IS` also matches an odometer that was null when read, where `=` would not. Once ODReason is
    // written, this statement leaves the entry alone.
    static const QString store =
        "UPDATE Transactions SET MPG = ?, MilesTraveled = ?, ODReason = ?%1"
        " WHERE rowid = ? AND ODReason IS NULL AND Odometer IS ?";
    static const QString plain = store.arg(""), flagging = store.arg(", BadOd = TRUE");
    const Economy &economy = result.economy;
    m_db.execute(economy.reason == Calculated ? plain : flagging, economy.mpg, economy.distance,
                 economy.reason, id, result.odometer);
}

/// Once the vehicle's next reading is known, so is whether the previous fuelling keeps its distance: one at
/// the same reading takes it over, and with it the question whether the economy fits.
void Calculation::settle(const Reading &previous, const Reading &next, bool isNextDue) {
    const bool keepsDistance = previous.odometer != next.odometer;
    if (const auto waiting = m_waiting.find(previous.id); waiting != m_waiting.end()) {
        if (!keepsDistance) waiting->second.economy = {};
        store(previous.id, waiting->second);
        m_waiting.erase(waiting);
    } else if (!keepsDistance && isNextDue) {
        // The previous fuelling isn't waiting, so its distance is taken back in the table itself.
        // SQLite uses the old ODReason on the right of each assignment, so BadOd is cleared only
        // where the reason was UnfitEconomy; a flag with another reason stays.
        m_db.execute(
            "UPDATE Transactions SET MPG = NULL, MilesTraveled = 0, BadOd = BadOd AND ODReason IS NOT ?2,"
            " ODReason = iif(ODReason = ?2, ?3, ODReason) WHERE rowid = ?1",
            previous.id, UnfitEconomy, Calculated);
    }
}

void Calculation::take(const Row &row) {
    Reading reading = m_readings.of(row);
    const auto pair = m_cards.of(row);
    const History *own = pair.ofOdometer();
    const bool isDue = row.number(IsDue);
    // This has to come before the adds at the end, which can replace the last reading.
    if (own && own->last() && reading.sound) settle(own->last()->start, reading, isDue);
    if (isDue) {
        Result result{row[Odometer], own ? economyOf(reading, *own, row) : Economy()};
        if (row.number(OdomMod)) result.economy.reason = Calculated;  // the operator has confirmed the entry
        // A reading that this calculation finds at fault stays sound and can still start the next
        // stretch. One that has BadOd set without a fault found here does not: only its fuel
        // counts.
        reading.sound = reading.sound && (result.economy.reason != Calculated || !row.number(BadOd));
        if (result.economy.distance > 0 && reading.sound)
            m_waiting.emplace(reading.id, std::move(result));
        else
            store(reading.id, result);
    }
    for (History *history : {pair.person, pair.vehicle})
        if (history && !row.text(Date).isEmpty()) history->add(reading);
}

void Calculation::run(Fuellings &fuellings, Progress &progress) {
    Turns turns(m_writing);
    while (!progress.cancelRequested()) {
        const Row *row = fuellings.next();
        if (!row) {
            // No reading came to take over these distances, so they stand. A cancel leaves them
            // unwritten, with ODReason still null.
            for (const auto &[id, result] : m_waiting) store(id, result);
            break;
        }
        take(*row);
        if (row->number(IsDue)) progress.advance(progress.value() + 1);
        turns.giveWay();
    }
    turns.finish();
}
}  // namespace

void calculateEconomy(const QString &database, Fuellings &fuellings, Progress &progress) {
    Calculation(database).run(fuellings, progress);
}

}  // namespace converter
