/*
 * Merges the transactions of a database and its archive into one stream ordered by date, and turns
 * such rows into readings. The constructor fetches the first row of each source; next() then gives
 * the earlier one and remembers whose it was. Readings::of() relies on that order, as it numbers
 * the dates by their changes.
 */
#include "fuellings.h"

#include "domain/archive.h"
#include "domain/economyreason.h"
#include "pictures.h"
#include "platform/database/schema.h"
#include "platform/system/files.h"

namespace converter {

static QByteArrayView bytes(QUtf8StringView text) {
    return {text.data(), text.size()};
}

/// The archive is read second, so that a row that is just moving there is not missed.
Fuellings::Fuellings(const QString &database, const QString &isDue, const std::vector<Value> &bounds)
    : m_db(Workspace().open(database)),
      m_current(m_db,
                QString("SELECT %1, rowid, %2 FROM Transactions WHERE ODReason IS NOT -1 ORDER BY Date")
                    .arg(Columns, isDue),
                bounds),
      m_hasCurrent(m_current.next()) {
    // Returning early leaves m_hasArchived false, so next() gives the rows of the database alone.
    if (!fileExists(archivePath(database))) return;
    const Database archive = Workspace().open(archivePath(database), Workspace::ReadOnly);
    if (!Schema(archive).hasTable("Transactions")) return;
    m_archived.emplace(archive.read(QString("SELECT %1, 0, FALSE, SiteID, TransNum FROM Transactions"
                                            " WHERE ODReason IS NOT -1 ORDER BY Date")
                                        .arg(Columns)));
    m_hasArchived = m_archived->next();
}

const Row *Fuellings::next() {
    // A source moves on only now, not when its row is given, so the caller can use that row until
    // the next call.
    if (m_given == &m_current.row())
        m_hasCurrent = m_current.next();
    else if (m_given)
        m_hasArchived = m_archived->next();

    for (; m_hasArchived; m_hasArchived = m_archived->next()) {
        const Row &archived = m_archived->row();
        // Once the database is used up, -1 lets the rest of the archive through.
        const int order =
            m_hasCurrent ? bytes(archived.text(Date)).compare(bytes(m_current.row().text(Date))) : -1;
        if (order > 0) break;
        // A copy has the same date, so the database is asked only when the dates are equal.
        if (order < 0 || !isAlsoInDatabase(archived)) return m_given = &archived;
    }
    return m_given = m_hasCurrent ? &m_current.row() : nullptr;
}

/// An interrupted archiving can leave a row in both files.
bool Fuellings::isAlsoInDatabase(const Row &archived) const {
    constexpr auto find = "SELECT 1 FROM Transactions WHERE SiteID = ? AND Date = ? AND TransNum = ?";
    return !m_db.value(find, archived[SiteID], archived[Date], archived[TransNum]).isNull();
}

Reading Readings::of(const Row &row) {
    using namespace EconomyReason;
    using enum Fuellings::Cell;
    // Rows dated A, A, B get the minutes 1, 1, 2.
    if (const QByteArrayView date = bytes(row.text(Date)); date != m_date) {
        m_date = date.toByteArray();
        ++m_minute;
    }
    // The flag makes a reading unsound only together with a reason, and not with either of the two
    // excepted below.
    const int reason = int(row.number(ODReason));
    const bool doubted =
        row.number(BadOd) && !row.isNull(ODReason) && reason != UnfitEconomy && reason != RunsBackwards;
    const QByteArrayView odometer = bytes(row.text(Odometer));
    const qint64 id = qint64(row.number(Id));
    return {id,
            m_minute,
            leadingNumber(odometer),
            row.number(Qty),
            leadingNumber(odometer) != 0 && !doubted,
            id == 0 && row.number(Miles) > 0};
}

}  // namespace converter
