#include "fueleconomy.h"

#include "converter/core/fleet.h"
#include "converter/core/messages.h"
#include "domain/systemsettings.h"
#include "pictures.h"
#include "platform/database/turns.h"

#include <cmath>

namespace converter {

namespace {
enum Reason { Calculated = 0, UnfitEconomy = 5, RunsBackwards = 6 };  // of the table ODReason

constexpr char InPeriod[] = "(?1 IS NULL OR (Date > ?1 AND Date < ?2))";

std::vector<Value> bounds(const std::optional<Period> &period) {
    if (!period) return {nullptr, nullptr};
    return {period->begin, period->end};
}

/// What a later fuelling needs to know of an earlier one.
struct Reading {
    qint64 id = 0;
    double odometer = 0;
    double quantity = 0;
    bool sound = false;  // it has an odometer entry, and the import found nothing wrong with it
};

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
    Reason reason = Calculated;
};

/// One pass over the transactions in the order of their dates. It reads the database as it was at the
/// start, and writes through a connection of its own.
class Calculation {
public:
    explicit Calculation(const QString &database)
        : m_db(m_writing.open(database)),
          m_fleet(m_db),
          m_checksEstimate(GetSystemSettings(m_db).BadOd_EstMPG) {}

    static constexpr char Columns[] = "rowid, Date, Card1, Card2, Odometer, Qty, BadOd, ODReason";
    enum { Id, Date, Card1, Card2, Odometer, Qty, BadOd, ODReason, IsDue };

    void run(Rows &rows, Progress &progress);

private:
    Economy economyOf(const Reading &reading, const History &history, const Row &row);
    void calculate(Reading &reading, const History *history, const Row &row);
    void beginMoment(QByteArrayView date);

    using Histories = std::unordered_map<std::string, History>;
    static History *historyOf(Histories &histories, QUtf8StringView card);

    Workspace m_writing;
    Database m_db;
    Fleet m_fleet;
    const bool m_checksEstimate;
    Histories m_firstCards, m_secondCards;
    QByteArray m_moment;
    std::vector<std::pair<History *, Reading>> m_ofThisMoment;  // they don't see each other
};

QByteArrayView bytes(QUtf8StringView text) {
    return {text.data(), text.size()};
}

History *Calculation::historyOf(Histories &histories, QUtf8StringView card) {
    if (card.isEmpty()) return nullptr;
    std::string key(card.data(), card.size());
    for (char &character : key) character = char(std::toupper(uchar(character)));
    return &histories[key];
}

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
    m_db.execute(isBad ? flagging : plain, economy.mpg, economy.distance, int(economy.reason), reading.id,
                 row[Odometer]);
    reading.sound = reading.sound && (isBad || !row.number(BadOd));
}

void Calculation::run(Rows &rows, Progress &progress) {
    Turns turns(m_writing);
    while (!progress.cancelRequested() && progress.value() < progress.maximum() && rows.next()) {
        const Row &row = rows.row();
        beginMoment(bytes(row.text(Date)));
        const int reason = int(row.number(ODReason));
        const bool doubted =
            row.number(BadOd) && !row.isNull(ODReason) && reason != UnfitEconomy && reason != RunsBackwards;
        const QByteArrayView odometer = bytes(row.text(Odometer));
        Reading reading{qint64(row.number(Id)), leadingNumber(odometer), row.number(Qty),
                        !odometer.isEmpty() && !doubted};

        History *first = historyOf(m_firstCards, row.text(Card1)),
                *second = historyOf(m_secondCards, row.text(Card2));
        if (row.number(IsDue)) {
            calculate(reading, second ? second : first, row);
            progress.advance(progress.value() + 1);
        }
        for (History *history : {first, second})
            if (history && !m_moment.isEmpty()) m_ofThisMoment.push_back({history, reading});
        turns.giveWay();
    }
    turns.finish();
}
}  // namespace

void ClearMPGFields(const QString &database, const std::optional<Period> &period) {
    Workspace().open(database).executeWith(QString("UPDATE Transactions SET BadOd = BadOd AND ODReason = 0, "
                                                   "ODReason = NULL WHERE ODReason IN (0, 5, 6) AND ") +
                                               InPeriod,
                                           bounds(period));
}

void CalculateMPGFields(const QString &database, const std::optional<Period> &period, Progress &progress) {
    const Database db = Workspace().open(database);
    const QString isDue = QString("ODReason IS NULL AND ") + InPeriod;
    progress.start(
        db.valueWith("SELECT count(*) FROM Transactions WHERE " + isDue, bounds(period)).toLongLong());
    if (progress.maximum() == 0) return;

    Rows rows(db,
              QString("SELECT %1, %2 FROM Transactions WHERE ODReason IS NOT -1 ORDER BY Date")
                  .arg(Calculation::Columns, isDue),
              bounds(period));
    Calculation(database).run(rows, progress);
    if (progress.cancelRequested()) throw failure(Text::Cancelled);
}

}  // namespace converter
