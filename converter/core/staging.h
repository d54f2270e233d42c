#pragma once

#include "fuelling.h"
#include "importsummary.h"
#include "platform/system/progress.h"

#include <functional>

namespace converter {

class ArchivedRows;
struct FuellingKey;

/// Keeps the fuellings of a run apart until its file is read to the end, so that others find the
/// database locked only for the moment in which all of them move in.
class Staging {
public:
    explicit Staging(const Database &db);
    ~Staging();
    Staging(const Staging &) = delete;

    void add(const Fuelling &fuelling);
    void finish();  // nothing more comes
    /// Within a transaction: moves the rows to Transactions or TransIncomplete, unless they stand in one of
    /// the two or in the archive. The fleet, if any, learns of those that come into Transactions. Takes the
    /// progress from where it stands to its end.
    void moveIn(const ArchivedRows &archived, Fleet *fleet, ImportSummary &summary, Progress &progress);

private:
    void dropWaiting();
    void dropArchived(const ArchivedRows &archived, qint64 after, qint64 last);
    void dropStoredIncomplete(qint64 after, qint64 last);
    void drop(Rows rows, const std::function<bool(const FuellingKey &)> &isStored);
    void noteUses(Fleet &fleet, qint64 newRows) const;

    Database m_db;
    QString m_insert;
    bool m_open = false;
    bool m_hasIncomplete = false;
    qint64 m_records = 0;
    qint64 m_rows = 0;
};

}  // namespace converter
