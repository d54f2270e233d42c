#pragma once

#include "platform/database/database.h"

#include <optional>

/// Old transactions, deliveries and tank readings move from a main database into its archive, beside it.

struct ArchivedTable {
    const char *name;
    const char *dateField;
    const char *keyField;  // with the site and the date it names a row
};
inline constexpr ArchivedTable ArchivedTables[] = {
    {"Transactions", "Date", "TransNum"},
    {"SiteTankDeliveries", "DeliveryDate", "TankID"},
    {"SiteTankInventory", "InventoryDate", "TankID"},
};
QStringList archivedTables();  // their names
/// Whether a database has a row with the same site, date and key; the given one begins with these.
bool hasNamesake(const Database &db, const ArchivedTable &table, const Row &row);

QString archivePath(const QString &mainDatabase);

/// No later row has left the main database; none while no row has. It advances in the transaction that
/// removes the rows, so it also holds after an archiving that was interrupted.
QDate lastArchiveDate(const Database &main);
void setLastArchiveDate(const Database &main, QDate day);

/// Whether the main database has rows between two days that belong into the archive: those that an
/// interrupted archiving has left, or that were entered late. Without a day that end is open.
bool awaitsArchiving(const Database &main, QDate firstDay = {}, QDate lastDay = {});

Error archiveIsMissing(const Database &main);  // DatabaseNotFound, with the way out for the operator

/// The archive; none where nothing was ever archived. An Error where it should exist and doesn't.
std::optional<Database> openArchive(Workspace &workspace, const Database &main,
                                    Workspace::Access access = Workspace::ReadWrite);
