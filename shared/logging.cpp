#include "logging.h"

#include "platform/database/database.h"
#include "platform/database/maintenance.h"
#include "platform/database/schema.h"
#include "platform/system/files.h"

#include <deque>
#include <mutex>
#include <QThread>

namespace {
void createLog(const QString &path) {
    const QString empty = moduleFolder(reinterpret_cast<const void *>(&createLog)) + "errtmplt.dat";
    for (int tries = 0; tries < 200 && !fileExists(path); ++tries) {
        try {
            compactDatabase(empty, path);
        } catch (const Error &error) {
            if (error.number() != ErrorNumber::DatabaseInUse) return;
            QThread::msleep(5);  // another program is making it
        }
    }
}

struct Entry {
    QString logDatabase;
    const char *insert;
    std::vector<Value> values;
    bool waitsForRoom;
};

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
            db.execute("PRAGMA synchronous = NORMAL");
        }
        return db;
    }

    void writeWaiting() {
        for (; !waiting.empty(); waiting.pop_front()) {
            const Entry &entry = waiting.front();
            try {
                open(actualPath(entry.logDatabase)).executeWith(entry.insert, entry.values);
            } catch (const Error &error) {
                // Whoever logs a failure can't do anything about another one.
                if (error.number() == ErrorNumber::DatabaseFull) break;
            }
        }
        constexpr size_t most = 1000;
        std::erase_if(waiting, [](const Entry &entry) { return !entry.waitsForRoom; });
        if (waiting.size() > most) waiting.pop_back();  // the first ones tell the cause
    }
};

Log &theLog() {
    static Log log;
    return log;
}

enum Kind { Trace, Failure };

template <class... Args>
void append(Kind kind, const QString &logDatabase, const char *insert, const Args &...values) {
    const std::scoped_lock lock(theLog().mutex);
    const QDateTime now = QDateTime::currentDateTime();
    theLog().waiting.push_back(
        {logDatabase, insert, {Value(values)..., Value(now.date()), Value(now.time())}, kind == Failure});
    theLog().writeWaiting();
}
}  // namespace

void writeWaitingErrors() {
    const std::scoped_lock lock(theLog().mutex);
    theLog().writeWaiting();
}

void LogError(int number, const QString &description, const QString &type, const QString &logDatabase,
              const QString &source) {
    append(
        Failure, logDatabase,
        "INSERT INTO Errors (ErrorNum, Description, Source, ErrorType, Date, Time) VALUES (?, ?, ?, ?, ?, ?)",
        number, description, source.isEmpty() ? Value() : Value(source), type);
}

void LogAppError(const QString &origin, const QString &code, int number, const QString &description,
                 const QString &siteId, const QString &logDatabase) {
    append(Failure, logDatabase,
           "INSERT INTO RadEvavErrors (Orig, Cmd, Cmd_Err, Cmd_Err_Desc, SiteID, Date, Time)"
           " VALUES (?, ?, ?, ?, ?, ?, ?)",
           origin, code, number, description, siteId);
}

void LogDebug(const QString &origin, const QString &code, const QString &text, const QString &logDatabase) {
    append(Trace, logDatabase,
           "INSERT INTO RadEvavCmds (Orig, Cmd, CompletePacket, Date, Time) VALUES (?, ?, ?, ?, ?)", origin,
           code, text);
}

void clearLog(Database logDatabase, const QString &table) {
    logDatabase.execute("DELETE FROM " + quotedName(table));
}
