/*
 * Creates a SQLite file from a text definition: an old target is removed, an empty database is
 * made, the definition is built into it, and the journal mode is set last. The exit code is 0 for
 * success, 2 for wrong arguments and 1 for any other failure.
 */
#include "platform/schematext.h"

#include <sqlite3.h>
#include <cstdio>
#include <QFile>

static bool run(const QString &path, const char *sql) {
    sqlite3 *db = nullptr;
    const bool done = sqlite3_open(path.toUtf8(), &db) == SQLITE_OK &&
                      sqlite3_exec(db, sql, nullptr, nullptr, nullptr) == SQLITE_OK;
    // SQLite usually gives out a handle even when opening fails, so it is closed in every case;
    // closing null does nothing.
    sqlite3_close(db);
    return done;
}

/// makedb DEFINITION DATABASE: builds a database file from its text definition.
int main(int argc, char *argv[]) {
    if (argc != 3) {
        std::fprintf(stderr, "usage: %s DEFINITION DATABASE\n", argv[0]);
        return 2;
    }
    const QString source = QFile::decodeName(argv[1]), target = QFile::decodeName(argv[2]);
    QFile definition(source);
    if (!definition.open(QIODevice::ReadOnly)) {
        std::fprintf(stderr, "%s: %s\n", argv[1], qPrintable(definition.errorString()));
        return 1;
    }
    QFile::remove(target);
    if (!run(target, "PRAGMA user_version = 1")) {  // makes the file
        std::fprintf(stderr, "%s can't be written.\n", argv[2]);
        return 1;
    }
    try {
        // The workspace ends with this block, before run() opens the same file again or the
        // handler removes it.
        Workspace workspace;
        build(workspace.open(target), QString::fromUtf8(definition.readAll()));
    } catch (const Error &error) {
        std::fprintf(stderr, "%s: %s\n", argv[1], qPrintable(error.text()));
        // No half-built database stays behind for a later build step to pick up.
        QFile::remove(target);
        return 1;
    }
    // One file alone, which can be read where nothing may be written.
    return run(target, "PRAGMA journal_mode = DELETE") ? 0 : 1;
}
