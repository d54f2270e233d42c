/*
 * Tells an import which rows have already gone to the archive. The constructor locks the main
 * database, then opens the archive or notes that it is missing and up to which day. The look-ups
 * rely on that, and those for a single row first pass requireFor.
 */
#include "archivedrows.h"

#include "domain/archive.h"
#include "platform/database/schema.h"
#include "platform/system/files.h"

namespace converter {

ArchivedRows::ArchivedRows(const ImportJob &job, const Database &main) {
    main.value("SELECT 1");  // takes the lock
    const QString path = archivePath(job.database());
    if (!fileExists(path)) {
        // With no valid archive date the missing file is no error, and the look-ups come back
        // empty.
        m_lastMissingDay = lastArchiveDate(main);
        if (m_lastMissingDay.isValid()) m_missing = archiveIsMissing(main);
        return;
    }
    m_archive = Workspace().open(path, Workspace::ReadOnly);
    m_reading.emplace(m_archive);
    const Schema schema(m_archive);
    m_hasFuellings = schema.hasTable("Transactions");
    m_hasReadings = schema.hasTable("SiteTankInventory");
    m_hasDeliveries = schema.hasTable("SiteTankDeliveries");
}

// Days after the last archived one can't be in the missing archive, so they pass.
void ArchivedRows::requireFor(const Moment &date) const {
    if (m_missing && date.date <= m_lastMissingDay) throw MissingArchive(*m_missing, date);
}

// For a missing archive the whole last day counts, hence its last minute.
Value ArchivedRows::lastFuellingDate() const {
    if (m_missing) return Moment{m_lastMissingDay, QTime(23, 59)};
    return m_hasFuellings ? m_archive.value("SELECT max(Date) FROM Transactions") : Value();
}

bool ArchivedRows::hasFuelling(const FuellingKey &fuelling) const {
    requireFor({fuelling.date.toDate(), fuelling.date.toTime()});
    return m_hasFuellings && fuelling.isIn(m_archive);
}

bool ArchivedRows::hasReading(const QString &siteId, const QString &tankId, const Moment &date) const {
    requireFor(date);
    constexpr auto find =
        "SELECT 1 FROM SiteTankInventory WHERE SiteID = ? AND TankID = ? AND InventoryDate = ?";
    return m_hasReadings && !m_archive.value(find, siteId, tankId, date).isNull();
}

bool ArchivedRows::hasDelivery(const DeliveryKey &delivery) const {
    requireFor(delivery.start);
    return m_hasDeliveries && delivery.isIn(m_archive);
}

}  // namespace converter
