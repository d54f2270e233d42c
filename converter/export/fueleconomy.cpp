#include "fueleconomy.h"

#include "bycard.h"
#include "converter/core/messages.h"
#include "converter/core/odometer.h"
#include "domain/archive.h"
#include "domain/systemsettings.h"
#include "economycalculation.h"

namespace converter {

namespace {
constexpr char InPeriod[] = "(?1 IS NULL OR (Date > ?1 AND Date < ?2))";
constexpr char ProductCounts[] = "ProdId NOT IN (SELECT ProdId FROM Products WHERE NOT AffectsMPG)";
constexpr char TakeBack[] =
    "UPDATE Transactions SET BadOd = BadOd AND ODReason = 0, ODReason = NULL"
    " WHERE ODReason IN (0, 5, 6) AND ";

std::vector<Value> bounds(const std::optional<Period> &period) {
    if (!period) return {nullptr, nullptr};
    return {period->begin, period->end};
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
                                      .arg(Fuellings::Columns, isNew),
                                  newestCalculated, lastCalculated)) {
        const Reading reading = readings.of(row);
        const auto pair = cards.of(row);
        if (row.number(Fuellings::IsDue)) {
            for (Neighbours *neighbours : {pair.person, pair.vehicle})
                if (neighbours) neighbours->beginAt(reading);
        } else if (Neighbours *own = pair.ofOdometer()) {
            own->collect(reading, stale);
        }
    }
    if (stale.isEmpty()) return;
    db.execute(QString(TakeBack) + "rowid IN (SELECT value FROM json_each(?))", '[' + stale.join(',') + ']');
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
    calculateEconomy(database, fuellings, progress);
    if (progress.cancelRequested()) throw failure(Text::Cancelled);
}

}  // namespace converter
