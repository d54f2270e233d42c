/*
 * Builds the database under its final name, compacts it there, and deletes it again when a step
 * fails with an Error.
 */
#include "maintenance.h"
#include "schematext.h"

#include <cstdio>
#include <QFile>

/// makedb DEFINITION DATABASE: builds a database file from its text definition.
int main(int argc, char *argv[]) {
    if (argc != 3) {
        std::fprintf(stderr, "usage: %s DEFINITION DATABASE\n", argv[0]);
        return 2;
    }
    QFile definition(QFile::decodeName(argv[1]));
    // Comes before removeDatabase(), so a definition that can't be opened leaves an existing
    // target alone.
    if (!definition.open(QIODevice::ReadOnly)) {
        std::fprintf(stderr, "%s: %s\n", argv[1], qPrintable(definition.errorString()));
        return 1;
    }
    const QString target = QFile::decodeName(argv[2]);
    try {
        removeDatabase(target);
        createDatabase(target);
        // Workspace and database are temporaries that end with this statement, before
        // compactDatabase() claims the file.
        build(Workspace().open(target), QString::fromUtf8(definition.readAll()));
        compactDatabase(target);
        return 0;
    } catch (const Error &error) {
        std::fprintf(stderr, "%s: %s\n", argv[1], qPrintable(error.text()));
        QFile::remove(target);
        return 1;
    }
}
