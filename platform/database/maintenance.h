#pragma once

#include "database.h"

/// Whole-file work on databases. Each of these leaves either the old or the new file, whenever the
/// program or the machine stops, and fails with an Error that tells why.

/// Copies a database as it stands at one moment, while others go on writing. A file that already is at
/// `destination` is replaced; DatabaseInUse while another program has that one open.
void copyDatabase(const QString &source, const QString &destination);

/// The same, but the copy is checked first: one of a damaged database replaces nothing (DatabaseDamaged).
void backUpDatabase(const QString &source, const QString &destination);

/// Writes a compacted copy; `destination` must not exist. Also makes a database from a template.
void compactDatabase(const QString &source, const QString &destination);

/// Compacts a database where it stands; DatabaseInUse while another program has it open.
void compactDatabase(const QString &path);

/// What a repair had to do.
struct Repair {
    QString damagedFile;     // as it was, beside the repaired one; empty where it needed no such repair
    QStringList losses;      // a line for each table that has lost rows, or may have
    QString report() const;  // for the operator; empty without a damaged file
};

/// Checks a database and, where it is damaged, saves every row that can still be read.
/// NotADatabase where nothing can be saved.
Repair repairDatabase(const QString &path);

/// Makes a database without tables.
void createDatabase(const QString &path);

/// Removes a database with the files that SQLite keeps beside it; DatabaseInUse while another program
/// has it open.
void removeDatabase(const QString &path);
