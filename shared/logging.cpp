/*
 * Turns failures and traces into INSERT statements with their values and writes them to a logging
 * database through one queue for the whole process. The Log functions make an Entry and hand it to
 * append, which queues it and then writes all that waits, oldest first. A damaged log is replaced
 * on the way and the entry tried again. Queue and connection belong to the one Log, whose methods
 * expect the caller to hold its mutex.
 */
#include "logging.h"

#include "platform/database/database.h"
#include "platform/database/maintenance.h"
#include "platform/database/schema.h"
#include "platform/system/files.h"

#include <deque>
#include <mutex>
#include <QDir>
#include <QThread>

namespace {
QString emptyLog() {
    return moduleFolder(reinterpret_cast<const void *>(&emptyLog)) + "errtmplt.dat";
}

void createLog(const QString &path) {
    // At 5 ms a try, this waits about a second for the other program. After any other error it
    // gives up quietly and leaves the outcome to the open that follows.
    for (int tries = 0; tries < 200 && !fileExists(path); ++tries) {
        try {
            compactDatabase(emptyLog(), path);
        } catch (const Error &error) {
            if (error.number() != ErrorNumber::DatabaseInUse) return;
            QThread::msleep(5);  // another program is making it
        }
    }
}

struct Entry {
    QString logDatabase;
    // Only the pointer is kept while the entry waits, so it must be a string literal or live as
    // long.
    const char *insert;
    std::vector<Value> values;
    bool waitsForRoom;
};

enum Kind { Trace, Failure };

template <class... Args>
Entry entryOf(Kind kind, const QString &logDatabase, const char *insert, const Args &...values) {
    // Read once, so that date and time can't fall on two sides of midnight. They are bound last,
    // so each statement must end with the columns Date and Time. An entry that waits keeps the
    // moment it was made.
    const QDateTime now = QDateTime::currentDateTime();
    return {logDatabase, insert, {Value(values)..., Value(now.date()), Value(now.time())}, kind == Failure};
}

Entry errorEntry(int number, const QString &description, const QString &type, const QString &logDatabase,
                 const QString &source = {}) {
    return entryOf(
        Failure, logDatabase,
        "INSERT INTO Errors (ErrorNum, Description, Source, ErrorType, Date, Time) VALUES (?, ?, ?, ?, ?, ?)",
        number, description, source.isEmpty() ? Value() : Value(source), type);
}

/// The log stays open between entries, and doesn't wait for the disk: a trace writes many a second.
struct Log {
    std::mutex mutex;
    Workspace workspace{"Logging"};
    Database db;
    std::deque<Entry> waiting;

    Database &open(const QString &path) {
        createLog(path);
        const Database now = workspace.open(path);  // a new connection only if the file was replaced
        if (!db.isOpen() || &db.connection() != &now.connection()) {
            db = now;
            // SQLite keeps this setting per connection, so each new one needs it again.
            db.execute("PRAGMA synchronous = NORMAL");
        }
        return db;
    }

    QString renew(const QString &path) {
        db.close();
        const QString damaged = beginAnew(path, emptyLog());
        if (damaged.isEmpty()) return {};
        const QString text =
            QString("The error log was damaged and has been begun anew. The old one is kept as %1.")
                .arg(QDir::toNativeSeparators(damaged));
        // Goes through insert and not write, or damage in the new file would lead back into renew.
        insert(errorEntry(ErrorNumber::DatabaseDamaged, text, "U", path));
        return text;
    }

    void insert(const Entry &entry) {
        open(actualPath(entry.logDatabase)).executeWith(entry.insert, entry.values);
    }

    void write(const Entry &entry) {
        try {
            insert(entry);
        } catch (const Error &error) {
            const QString path = actualPath(entry.logDatabase);
            const bool isLog = path.endsWith("err.mdb", Qt::CaseInsensitive);  // and not somebody else's file
            // The order matters: renew runs only if the first two tests let it. An empty answer
            // means that nothing was replaced, and the first error goes on to the caller.
            if (!isLog || !needsRepair(error) || renew(path).isEmpty()) throw;
            insert(entry);
        }
    }

    void writeWaiting() {
        // A break skips pop_front, so on a full disk the entry at hand stays first in the queue.
        // After any other Error it is popped and lost.
        for (; !waiting.empty(); waiting.pop_front()) {
            try {
                write(waiting.front());
            } catch (const Error &error) {
                // Whoever logs a failure can't do anything about another one.
                if (error.number() == ErrorNumber::DatabaseFull) break;
            }
        }
        constexpr size_t most = 1000;
        std::erase_if(waiting, [](const Entry &entry) { return !entry.waitsForRoom; });
        // Each append adds one entry, so taking one off keeps the limit: with 1000 failures
        // waiting, the 1001st is pushed, meets the full disk and is dropped again.
        if (waiting.size() > most) waiting.pop_back();  // the first ones tell the cause
    }
};

Log &theLog() {
    static Log log;
    return log;
}

void append(Entry entry) {
    const std::scoped_lock lock(theLog().mutex);
    theLog().waiting.push_back(std::move(entry));
    theLog().writeWaiting();
}
}  // namespace

QString renewDamagedLog(const QString &logDatabase) {
    // Held from the check to the renewal, so that no other thread writes an entry in between.
    const std::scoped_lock lock(theLog().mutex);
    try {
        checkDatabase(logDatabase);  // a sound one may be in use
        return {};
    } catch (const Error &error) {
        if (!needsRepair(error)) throw;
    }
    return theLog().renew(actualPath(logDatabase));
}

void writeWaitingErrors() {
    const std::scoped_lock lock(theLog().mutex);
    theLog().writeWaiting();
}

void LogError(int number, const QString &description, const QString &type, const QString &logDatabase,
              const QString &source) {
    append(errorEntry(number, description, type, logDatabase, source));
}

void LogAppError(const QString &origin, const QString &code, int number, const QString &description,
                 const QString &siteId, const QString &logDatabase) {
    append(entryOf(Failure, logDatabase,
                   "INSERT INTO RadEvavErrors (Orig, Cmd, Cmd_Err, Cmd_Err_Desc, SiteID, Date, Time)"
                   " VALUES (?, ?, ?, ?, ?, ?, ?)",
                   origin, code, number, description, siteId));
}

void LogDebug(const QString &origin, const QString &code, const QString &text, const QString &logDatabase) {
    append(entryOf(Trace, logDatabase,
                   "INSERT INTO RadEvavCmds (Orig, Cmd, CompletePacket, Date, Time) VALUES (?, ?, ?, ?, ?)",
                   origin, code, text));
}

void clearLog(Database logDatabase, const QString &table) {
    logDatabase.execute("DELETE FROM " + quotedName(table));
}
