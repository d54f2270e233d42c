#pragma once

#include "database.h"

#include <functional>

/// Whole-file work on databases. Each of these leaves either the old or the new file, whenever the
/// program or the machine stops, and fails with an Error that tells why.

/// Fails with DatabaseDamaged or NotADatabase unless every page and index of the database is sound.
void checkDatabase(const QString &path);
bool needsRepair(const Error &error);  // whether it is one of these two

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

/// Gives a sound database with all that the damaged one should have: the tables, keys and relations, and the
/// rows without which the programs can't work. It is asked for by what is left of the damaged one: tables
/// without rows, and the properties.
using Model = std::function<Database(const Database &remains)>;

/// Checks a database and, where it is damaged, saves every row that can still be read.
/// NotADatabase where nothing can be saved.
Repair repairDatabase(const QString &path, const Model &model = {});
/// For a database without versions: the model is an empty one of its kind, such as the shipped archive.
Repair repairDatabase(const QString &path, const QString &empty);

/// Puts an empty database in the place of a damaged one, and gives the name under which that is kept beside
/// it. Nothing happens to a sound one.
QString beginAnew(const QString &path, const QString &empty);

/// Makes a database without tables.
void createDatabase(const QString &path);

/// Removes a database with the files that SQLite keeps beside it; DatabaseInUse while another program
/// has it open.
void removeDatabase(const QString &path);
