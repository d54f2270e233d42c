#pragma once

#include "database.h"

/// Tells whether a database has only been used normally since a backup, so that a new backup may replace that
/// one. A database bears a mark that its backups inherit. One that was made anew, has lost rows in a repair,
/// was put back from a backup, or was copied or moved has no valid mark until it is given a new one.

inline constexpr char LineageProperty[] = "Lineage";
inline constexpr char LineageOfBackup[] = "Backup of ";  // stands before the mark in a backup

/// Before a backup: gives the database a mark where it has none.
void markLineage(const QString &database);
/// False too where either is missing or can't be read.
bool descendsFrom(const QString &database, const QString &backup);
