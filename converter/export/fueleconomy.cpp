#include "fueleconomy.h"

#include "converter/core/fleet.h"
#include "converter/core/messages.h"
#include "converter/core/odometer.h"
#include "domain/archive.h"
#include "domain/economyreason.h"
#include "domain/systemsettings.h"
#include "pictures.h"
#include "platform/database/schema.h"
#include "platform/database/turns.h"
#include "platform/system/files.h"

#include <cmath>

namespace converter {

namespace {
using namespace EconomyReason;

constexpr char InPeriod[] = "(?1 IS NULL OR (Date > ?1 AND Date < ?2))";
constexpr char ProductCounts[] = "ProdId NOT IN (SELECT ProdId FROM Products WHERE NOT AffectsMPG)";
constexpr char TakeBack[] =
    "UPDATE Transactions SET BadOd = BadOd AND ODReason = 0, ODReason = NULL"
    " WHERE ODReason IN (0, 5, 6) AND ";

constexpr char Columns[] =
    "Date, Card1, Card2, DrvrName, VehcName, Odometer, Qty, BadOd, ODReason, OdomMod, MilesTraveled";
enum Column { Date, Card1, Card2, Name1, Name2, Odometer, Qty, BadOd, ODReason, OdomMod, Miles, Id, IsDue };

QByteArrayView bytes(QUtf8StringView text) {
    return {text.data(), text.size()};
}

/// Keeps something for each card, apart for its uses by a person and by a vehicle.
template <class Kept>
class ByCard {
public:
    /// For the cards of one fuelling; nullptr without such a card.
    struct Pair {
        Kept *person, *vehicle;

        Kept *ofOdometer() const { return vehicle ? vehicle : person; }
    };

    explicit ByCard(const Database &db) {
        for (const Row &row :
             db.read("SELECT CardNumber, CardType = 'V', CardType = 'D', ShortName FROM Card"))
            if (Card *card = find(row.text(0)))
                *card = {true, row[1].toBool(), row[2].toBool(), bytes(row.text(3)).toByteArray()};
    }

    Pair of(const Row &row) {
        Card *first = find(row.text(Card1)), *second = find(row.text(Card2));
        if (isVehicleFirst(first, second, row)) std::swap(first, second);
        if (second && !second->isOnFile) second->wasVehicles = true;
        return {first ? &first->asPerson : nullptr, second ? &second->asVehicle : nullptr};
    }

private:
    struct Card {
        bool isOnFile = false, isVehicles = false, isDrivers = false;
        QByteArray shortName = {};
        bool wasVehicles = false;  // a deleted card, as its fuellings so far tell
        Kept asPerson = {}, asVehicle = {};
    };

    /// In any case of its letters.
    Card *find(QUtf8StringView number) {
        if (number.isEmpty()) return nullptr;
        std::string key(number.data(), number.size());
        for (char &character : key) character = char(std::toupper(uchar(character)));
        return &m_cards[key];
    }

    /// The rule of isOdometerOfFirstCard(), where cards may have been deleted. Numbers are given out again,
    /// so a driver's card counts only under the name that the fuelling has kept.
    static bool isVehicleFirst(const Card *first, const Card *second, const Row &row) {
        if (!first || (second && second->isVehicles)) return false;
        if (!second) return first->isVehicles || first->wasVehicles;
        const auto drove = [&](const Card *card, Column name) {
            return card->isDrivers && !row.isNull(name) && bytes(row.text(name)) == card->shortName;
        };
        return first->isVehicles || (drove(second, Name2) && !drove(first, Name1));
    }

    std::unordered_map<std::string, Card> m_cards;
};

std::vector<Value> bounds(const std::optional<Period> &period) {
    if (!period) return {nullptr, nullptr};
    return {period->begin, period->end};
}

/// What a later fuelling needs to know of an earlier one.
struct Reading {
    qint64 id = 0;   // 0 in the archive
    int minute = 0;  // counts the different dates
    double odometer = 0;
    double quantity = 0;
    bool sound = false;    // it has an odometer entry, and the import found nothing wrong with it
    bool isFinal = false;  // its distance stands in the archive, where nothing changes any more
};

/// Makes the readings of rows that come in the order of their dates.
class Readings {
public:
    Reading of(const Row &row) {
        if (const QByteArrayView date = bytes(row.text(Date)); date != m_date) {
            m_date = date.toByteArray();
            ++m_minute;
        }
        const int reason = int(row.number(ODReason));
        const bool doubted =
            row.number(BadOd) && !row.isNull(ODReason) && reason != UnfitEconomy && reason != RunsBackwards;
        const QByteArrayView odometer = bytes(row.text(Odometer));
        const qint64 id = qint64(row.number(Id));
        return {id,
                m_minute,
                leadingNumber(odometer),
                row.number(Qty),
                !odometer.isEmpty() && !doubted,
                id == 0 && row.number(Miles) > 0};
    }

private:
    QByteArray m_date;
    int m_minute = 0;
};

/// The fuellings of the database and of its archive together, in the order of their dates.
class Fuellings {
public:
    Fuellings(const QString &database, const QString &isDue, const std::vector<Value> &bounds);

    const Row *next();  // nullptr at the end

private:
    enum { SiteID = IsDue + 1, TransNum };
    bool isAlsoInDatabase(const Row &archived) const;

    const Database m_db;
    Rows m_current;
    std::optional<Rows> m_archived;
    bool m_hasCurrent, m_hasArchived = false;
    const Row *m_given = nullptr;
};

/// The archive is read second, so that a row that is just moving there is not missed.
Fuellings::Fuellings(const QString &database, const QString &isDue, const std::vector<Value> &bounds)
    : m_db(Workspace().open(database)),
      m_current(m_db,
                QString("SELECT %1, rowid, %2 FROM Transactions WHERE ODReason IS NOT -1 ORDER BY Date")
                    .arg(Columns, isDue),
                bounds),
      m_hasCurrent(m_current.next()) {
    if (!fileExists(archivePath(database))) return;
    const Database archive = Workspace().open(archivePath(database), Workspace::ReadOnly);
    if (!Schema(archive).hasTable("Transactions")) return;
    m_archived.emplace(archive.read(QString("SELECT %1, 0, FALSE, SiteID, TransNum FROM Transactions"
                                            " WHERE ODReason IS NOT -1 ORDER BY Date")
                                        .arg(Columns)));
    m_hasArchived = m_archived->next();
}

const Row *Fuellings::next() {
    if (m_given == &m_current.row())
        m_hasCurrent = m_current.next();
    else if (m_given)
        m_hasArchived = m_archived->next();

    for (; m_hasArchived; m_hasArchived = m_archived->next()) {
        const Row &archived = m_archived->row();
        const int order =
            m_hasCurrent ? bytes(archived.text(Date)).compare(bytes(m_current.row().text(Date))) : -1;
        if (order > 0) break;
        if (order < 0 || !isAlsoInDatabase(archived)) return m_given = &archived;
    }
    return m_given = m_hasCurrent ? &m_current.row() : nullptr;
}

/// An interrupted archiving can leave a row in both files.
bool Fuellings::isAlsoInDatabase(const Row &archived) const {
    constexpr auto find = "SELECT 1 FROM Transactions WHERE SiteID = ? AND Date = ? AND TransNum = ?";
    return !m_db.value(find, archived[SiteID], archived[Date], archived[TransNum]).isNull();
}

/// Finds the calculated fuellings of a card whose figures depend on one that is due.
class Neighbours {
public:
    void beginAt(const Reading &due) {
        m_due = due.odometer;
        m_next.reset();
    }

    /// All later ones do, up to the next sound odometer reading and those of the same minute or reading. The
    /// last one before the due one does if it has that reading too, as it has passed its distance on.
    void collect(const Reading &reading, QStringList &stale) {
        if (m_due && reading.sound && m_next && reading.odometer != m_next->odometer &&
            reading.minute != m_next->minute)
            m_due.reset();
        if (m_due) {
            if (reading.sound && reading.odometer != *m_due) m_next = reading;
            if (reading.sound && m_last && m_last->odometer == reading.odometer)
                stale += QString::number(m_last->id);
            stale += QString::number(reading.id);
        }
        if (reading.sound) m_last = reading;
    }

private:
    std::optional<double> m_due;
    std::optional<Reading> m_next, m_last;
};

/// A late receipt or a mended entry changes the distances of the vehicle's fuellings around it, which are
/// calculated already. They become due too, before anything is calculated, so no cancel loses them.
/// A fuelling whose odometer the import doubts is never due, but its fuel counts: it is new as long as
/// none that was stored after it is calculated.
void takeBackNeighbours(Database &db) {
    Value lastCalculated;
    qint64 newestCalculated = 0;
    for (const Row &row :
         db.read("SELECT max(Date), max(rowid) FROM Transactions WHERE ODReason IN (0, 5, 6)")) {
        lastCalculated = row[0];
        newestCalculated = row[1].toLongLong();
    }
    if (lastCalculated.isNull()) return;
    const QString isNew = "(ODReason IS NULL OR rowid > ?1)";
    const Value firstNew =
        db.value("SELECT min(Date) FROM Transactions NOT INDEXED WHERE ODReason IS NOT -1 AND " + isNew,
                 newestCalculated);
    if (firstNew.isNull() || firstNew.toString() > lastCalculated.toString()) return;

    ByCard<Neighbours> cards(db);
    Readings readings;
    QStringList stale;
    for (const Row &row : db.read(QString("SELECT %1, rowid, %2 FROM Transactions"
                                          " WHERE Date <= ?2 AND ODReason IS NOT -1 ORDER BY Date")
                                      .arg(Columns, isNew),
                                  newestCalculated, lastCalculated)) {
        const Reading reading = readings.of(row);
        const auto pair = cards.of(row);
        if (row.number(IsDue)) {
            for (Neighbours *neighbours : {pair.person, pair.vehicle})
                if (neighbours) neighbours->beginAt(reading);
        } else if (Neighbours *own = pair.ofOdometer()) {
            own->collect(reading, stale);
        }
    }
    if (stale.isEmpty()) return;
    db.execute(QString(TakeBack) + "rowid IN (SELECT value FROM json_each(?))", '[' + stale.join(',') + ']');
}

/// The fuellings of one card so far, cut down to what the next one can reach back to.
class History {
public:
    struct Stretch {
        Reading start;
        double quantity = 0;  // bought since
    };

    /// Since the last sound reading that differs from this one. Fuellings of the same minute don't count as
    /// before each other, unless they have the same reading.
    std::optional<Stretch> stretchTo(const Reading &reading) const {
        const bool isOfThisMinute = reading.minute == m_minute && !m_now.endsAt(reading.odometer);
        return (isOfThisMinute ? m_beforeMinute : m_now).stretchTo(reading.odometer);
    }
    const std::optional<Stretch> &last() const { return m_now.last; }

    void add(const Reading &reading) {
        if (reading.minute != m_minute) m_beforeMinute = m_now;
        m_minute = reading.minute;
        m_now.add(reading);
    }

private:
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

/// One pass over the transactions in the order of their dates. It reads the database as it was at the
/// start, and writes through a connection of its own.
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
    const double distance = std::nearbyint(reading.odometer) - std::nearbyint(stretch->start.odometer);
    if (distance < 0) return {.reason = row.text(Odometer).isEmpty() ? Calculated : RunsBackwards};
    if (distance == 0 || distance > std::numeric_limits<qint32>::max()) return {};

    const double mpg = distance / (stretch->quantity + reading.quantity);
    if (!(std::abs(mpg) <= std::numeric_limits<float>::max())) return {.distance = qint64(distance)};
    const auto card = [&](int field) { return m_checksEstimate ? row.text(field).toString() : QString(); };
    if (!m_fleet.IsMPGReasonable(float(mpg), card(Card1), card(Card2), m_checksEstimate))
        return {.distance = qint64(distance), .reason = UnfitEconomy};
    return {float(mpg), qint64(distance)};
}

/// An entry that the operator has corrected meanwhile waits for the next run.
void Calculation::store(qint64 id, const Result &result) {
    static const QString store =
        "UPDATE Transactions SET MPG = ?, MilesTraveled = ?, ODReason = ?%1"
        " WHERE rowid = ? AND ODReason IS NULL AND Odometer IS ?";
    static const QString plain = store.arg(""), flagging = store.arg(", BadOd = TRUE");
    const Economy &economy = result.economy;
    m_db.execute(economy.reason == Calculated ? plain : flagging, economy.mpg, economy.distance,
                 economy.reason, id, result.odometer);
}

/// Once the vehicle's next reading is known, so is whether the previous fuelling keeps its distance: one at
/// the same reading takes it over.
void Calculation::settle(const Reading &previous, const Reading &next, bool isNextDue) {
    const bool keepsDistance = previous.odometer != next.odometer;
    if (const auto waiting = m_waiting.find(previous.id); waiting != m_waiting.end()) {
        if (!keepsDistance) waiting->second.economy = {.reason = waiting->second.economy.reason};
        store(previous.id, waiting->second);
        m_waiting.erase(waiting);
    } else if (!keepsDistance && isNextDue) {
        m_db.execute("UPDATE Transactions SET MPG = NULL, MilesTraveled = 0 WHERE rowid = ?", previous.id);
    }
}

void Calculation::take(const Row &row) {
    Reading reading = m_readings.of(row);
    const auto pair = m_cards.of(row);
    const History *own = pair.ofOdometer();
    const bool isDue = row.number(IsDue);
    if (own && own->last() && reading.sound) settle(own->last()->start, reading, isDue);
    if (isDue) {
        Result result{row[Odometer], own ? economyOf(reading, *own, row) : Economy()};
        if (row.number(OdomMod)) result.economy.reason = Calculated;  // the operator has confirmed the entry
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
            for (const auto &[id, result] : m_waiting) store(id, result);
            break;
        }
        take(*row);
        if (row->number(IsDue)) progress.advance(progress.value() + 1);
        turns.giveWay();
    }
    turns.finish();
}

struct DoubtedEntry {
    qint64 id;
    int reason;
};

int doubtOf(QString odometer, const SystemSettings &settings) {
    try {
        return GetBadOdometerReason(odometer, settings);
    } catch (const Error &) {  // it is no number, and counts as 0
        return 0;
    }
}

/// The import doubts no odometer entry of a product that doesn't count. Here that is made up for, except for
/// what an operator has entered.
std::vector<DoubtedEntry> doubtedOfCountingAgain(const Database &db, const std::optional<Period> &period) {
    const SystemSettings settings = GetSystemSettings(db);
    const QString countingAgain =
        QString(
            "SELECT rowid, Odometer FROM Transactions WHERE ODReason = -1 AND Odometer <> ''"
            " AND NOT OdomMod AND NOT ManualEntry AND %1 AND %2")
            .arg(ProductCounts, InPeriod);
    std::vector<DoubtedEntry> doubted;
    for (const Row &row : Rows(db, countingAgain, bounds(period)))
        if (const int reason = doubtOf(row[1].toString(), settings); reason > 0)
            doubted.push_back({row[0].toLongLong(), reason});
    return doubted;
}
}  // namespace

void ClearMPGFields(const QString &database, const std::optional<Period> &period) {
    Workspace workspace;
    Database db = workspace.open(database);
    openArchive(workspace, db, Workspace::ReadOnly);  // fails if it is lost: figures could not be redone
    Transaction together(workspace);
    const std::vector<DoubtedEntry> doubted = doubtedOfCountingAgain(db, period);
    db.executeWith(QString("UPDATE Transactions SET BadOd = FALSE, ODReason = NULL"
                           " WHERE (ODReason IS -1) = (%1) AND %2")
                       .arg(ProductCounts, InPeriod),
                   bounds(period));
    if (period) takeBackNeighbours(db);  // now: afterwards new and cleared rows look alike
    db.executeWith(QString("UPDATE Transactions SET ODReason = -1, MPG = NULL, MilesTraveled = NULL"
                           " WHERE ODReason IS NULL AND NOT (%1) AND %2")
                       .arg(ProductCounts, InPeriod),
                   bounds(period));
    for (const auto &[id, reason] : doubted)
        db.execute("UPDATE Transactions SET BadOd = TRUE, ODReason = ? WHERE rowid = ?", reason, id);
    db.executeWith(QString(TakeBack) + InPeriod, bounds(period));
    together.commit();
}

void CalculateMPGFields(const QString &database, const std::optional<Period> &period, Progress &progress) {
    Workspace workspace;
    Database db = workspace.open(database);
    openArchive(workspace, db, Workspace::ReadOnly);  // fails if it is lost: distances begin in there
    if (!period) takeBackNeighbours(db);
    const QString isDue = QString("ODReason IS NULL AND ") + InPeriod;
    progress.start(
        db.valueWith("SELECT count(*) FROM Transactions WHERE " + isDue, bounds(period)).toLongLong());
    if (progress.maximum() == 0) return;

    Fuellings fuellings(database, isDue, bounds(period));
    Calculation(database).run(fuellings, progress);
    if (progress.cancelRequested()) throw failure(Text::Cancelled);
}

}  // namespace converter
