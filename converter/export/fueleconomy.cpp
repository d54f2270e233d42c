#include "fueleconomy.h"

#include "converter/core/fleet.h"
#include "converter/core/messages.h"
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
constexpr char TakeBack[] =
    "UPDATE Transactions SET BadOd = BadOd AND ODReason = 0, ODReason = NULL"
    " WHERE ODReason IN (0, 5, 6) AND ";

constexpr char Columns[] = "Date, Card1, Card2, DrvrName, VehcName, Odometer, Qty, BadOd, ODReason";
enum Column { Date, Card1, Card2, Name1, Name2, Odometer, Qty, BadOd, ODReason, Id, IsDue };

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
    qint64 id = 0;  // 0 in the archive
    double odometer = 0;
    double quantity = 0;
    bool sound = false;  // it has an odometer entry, and the import found nothing wrong with it
};

Reading readingOf(const Row &row) {
    const int reason = int(row.number(ODReason));
    const bool doubted =
        row.number(BadOd) && !row.isNull(ODReason) && reason != UnfitEconomy && reason != RunsBackwards;
    const QByteArrayView odometer = bytes(row.text(Odometer));
    return {qint64(row.number(Id)), leadingNumber(odometer), row.number(Qty),
            !odometer.isEmpty() && !doubted};
}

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

/// Follows a card from a fuelling that is due to the later ones whose figures depend on it.
class Followers {
public:
    void beginAt(const Reading &due) {
        m_due = due.odometer;
        m_next.reset();
    }

    /// Whether this fuelling depends on the due one: all do, up to those at the next sound odometer reading.
    bool include(const Reading &reading) {
        if (m_due && reading.sound && m_next && reading.odometer != *m_next) m_due.reset();
        if (m_due && reading.sound && reading.odometer != *m_due) m_next = reading.odometer;
        return m_due.has_value();
    }

private:
    std::optional<double> m_due, m_next;
};

/// A late receipt or a mended entry changes the distance of the vehicle's next fuelling, which is
/// calculated already. That one becomes due too, before anything is calculated, so no cancel loses it.
/// A fuelling whose odometer the import doubts is never due, but its fuel counts: it is new as long as
/// none that was stored after it is calculated.
void takeBackFollowers(const QString &database) {
    Database db = Workspace().open(database);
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

    ByCard<Followers> cards(db);
    QStringList stale;
    for (const Row &row :
         db.read(QString("SELECT %1, rowid, %2 FROM Transactions"
                         " WHERE Date BETWEEN ?2 AND ?3 AND ODReason IS NOT -1 ORDER BY Date")
                     .arg(Columns, isNew),
                 newestCalculated, firstNew, lastCalculated)) {
        const Reading reading = readingOf(row);
        const auto pair = cards.of(row);
        if (row.number(IsDue)) {
            for (Followers *followers : {pair.person, pair.vehicle})
                if (followers) followers->beginAt(reading);
        } else if (Followers *own = pair.ofOdometer(); own && own->include(reading)) {
            stale += QString::number(reading.id);
        }
    }
    if (stale.isEmpty()) return;
    db.execute(QString(TakeBack) + "rowid IN (SELECT value FROM json_each(?))", '[' + stale.join(',') + ']');
}

/// The fuellings of one card so far, cut down to what the next one can reach back to.
class History {
public:
    struct Stretch {
        double odometer;      // at its start
        double quantity = 0;  // bought since
    };

    /// Back to the last sound reading that differs from this one.
    std::optional<Stretch> stretchTo(double odometer) const {
        return m_last && m_last->odometer == odometer ? m_before : m_last;
    }
    const std::optional<Reading> &latest() const { return m_latest; }

    void add(const Reading &reading) {
        m_latest = reading;
        if (m_last) m_last->quantity += reading.quantity;
        if (m_before) m_before->quantity += reading.quantity;
        if (!reading.sound) return;
        m_before = stretchTo(reading.odometer);
        m_last = Stretch{reading.odometer};
    }

private:
    std::optional<Stretch> m_last, m_before;
    std::optional<Reading> m_latest;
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
    Economy economyOf(const Reading &reading, const History &history, const Row &row);
    void calculate(Reading &reading, const History *history, const Row &row);
    void beginMoment(QByteArrayView date);

    Workspace m_writing;
    Database m_db;
    Fleet m_fleet;
    const bool m_checksEstimate;
    ByCard<History> m_cards;
    QByteArray m_moment;
    std::vector<std::pair<History *, Reading>> m_ofThisMoment;  // none counts as before another
};

void Calculation::beginMoment(QByteArrayView date) {
    if (date == m_moment) return;
    m_moment = date.toByteArray();
    for (const auto &[history, reading] : m_ofThisMoment) history->add(reading);
    m_ofThisMoment.clear();
}

Economy Calculation::economyOf(const Reading &reading, const History &history, const Row &row) {
    const auto stretch = history.stretchTo(reading.odometer);
    if (!stretch) return {};
    const double distance = std::nearbyint(reading.odometer) - std::nearbyint(stretch->odometer);
    if (distance < 0) return {.reason = row.text(Odometer).isEmpty() ? Calculated : RunsBackwards};
    if (distance == 0 || distance > std::numeric_limits<qint32>::max()) return {};

    const double mpg = distance / (stretch->quantity + reading.quantity);
    if (!(std::abs(mpg) <= std::numeric_limits<float>::max())) return {.distance = qint64(distance)};
    const auto card = [&](int field) { return m_checksEstimate ? row.text(field).toString() : QString(); };
    if (!m_fleet.IsMPGReasonable(float(mpg), card(Card1), card(Card2), m_checksEstimate))
        return {.distance = qint64(distance), .reason = UnfitEconomy};
    return {float(mpg), qint64(distance)};
}

void Calculation::calculate(Reading &reading, const History *history, const Row &row) {
    // A second fuelling at the same reading takes over the distance of the first.
    if (history && history->latest() && history->latest()->odometer == reading.odometer)
        m_db.execute("UPDATE Transactions SET MPG = NULL, MilesTraveled = 0 WHERE rowid = ?",
                     history->latest()->id);

    // An entry that the operator has corrected meanwhile waits for the next run.
    static const QString store =
        "UPDATE Transactions SET MPG = ?, MilesTraveled = ?, ODReason = ?%1"
        " WHERE rowid = ? AND ODReason IS NULL AND Odometer IS ?";
    static const QString plain = store.arg(""), flagging = store.arg(", BadOd = TRUE");
    const Economy economy = history ? economyOf(reading, *history, row) : Economy();
    const bool isBad = economy.reason != Calculated;
    m_db.execute(isBad ? flagging : plain, economy.mpg, economy.distance, economy.reason, reading.id,
                 row[Odometer]);
    reading.sound = reading.sound && (isBad || !row.number(BadOd));
}

void Calculation::run(Fuellings &fuellings, Progress &progress) {
    Turns turns(m_writing);
    while (!progress.cancelRequested() && progress.value() < progress.maximum()) {
        const Row *next = fuellings.next();
        if (!next) break;
        const Row &row = *next;
        beginMoment(bytes(row.text(Date)));
        Reading reading = readingOf(row);
        const auto pair = m_cards.of(row);
        if (row.number(IsDue)) {
            calculate(reading, pair.ofOdometer(), row);
            progress.advance(progress.value() + 1);
        }
        for (History *history : {pair.person, pair.vehicle})
            if (history && !m_moment.isEmpty()) m_ofThisMoment.push_back({history, reading});
        turns.giveWay();
    }
    turns.finish();
}
}  // namespace

void ClearMPGFields(const QString &database, const std::optional<Period> &period) {
    Workspace workspace;
    Database db = workspace.open(database);
    openArchive(workspace, db, Workspace::ReadOnly);  // fails if it is lost: figures could not be redone
    if (period) takeBackFollowers(database);          // first: afterwards new and cleared rows look alike
    db.executeWith(QString(TakeBack) + InPeriod, bounds(period));
}

void CalculateMPGFields(const QString &database, const std::optional<Period> &period, Progress &progress) {
    Workspace workspace;
    const Database db = workspace.open(database);
    openArchive(workspace, db, Workspace::ReadOnly);  // fails if it is lost: distances begin in there
    if (!period) takeBackFollowers(database);
    const QString isDue = QString("ODReason IS NULL AND ") + InPeriod;
    progress.start(
        db.valueWith("SELECT count(*) FROM Transactions WHERE " + isDue, bounds(period)).toLongLong());
    if (progress.maximum() == 0) return;

    Fuellings fuellings(database, isDue, bounds(period));
    Calculation(database).run(fuellings, progress);
    if (progress.cancelRequested()) throw failure(Text::Cancelled);
}

}  // namespace converter
