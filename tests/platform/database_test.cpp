/*
 * Runs the database layer against real SQLite files in scratch folders. Statements go through a
 * Database that a Workspace opened, and transactions belong to the workspace, so they span the
 * files it has open. Two workspaces in one test stand for two independent users of a file. Where
 * locks or sudden death matter, the other side is a thread, a child process or a separate program,
 * and semaphores, pipes or exit codes carry the order of events and the results back.
 */
#include "platform/database/connection.h"
#include "platform/database/lockwait.h"
#include "platform/system/files.h"
#include "scratch.h"

#include <QElapsedTimer>
#include <QFileInfo>
#include <QProcess>
#include <QSemaphore>
#include <QThread>
#include <thread>

namespace {
// Both CHECK constraints have names, and the failure cases expect a different error from each. The
// trigger refuses any update of Account. Card 2 has an empty name, which the check allows, and a
// null account, so that empty and null can be told apart.
constexpr const char *cards = R"(
    CREATE TABLE Account (AcctNum TEXT(20) COLLATE NOCASE PRIMARY KEY);
    CREATE TABLE Card (
        CardNumber TEXT(4) COLLATE NOCASE UNIQUE CONSTRAINT CardNumber_size CHECK (length(CardNumber) <= 4),
        Name TEXT(50) COLLATE NOCASE NOT NULL DEFAULT '' CONSTRAINT Name_empty CHECK (Name <> 'empty'),
        AcctNum TEXT(20) COLLATE NOCASE REFERENCES Account (AcctNum),
        Modified BOOLEAN, Odometer DOUBLE, ExpDate DATETIME);
    CREATE TRIGGER Renamed UPDATE ON Account BEGIN SELECT RAISE(ABORT, '3200 Cards belong to it.'); END;
    INSERT INTO Account VALUES ('A1'), ('A2');
    INSERT INTO Card VALUES ('1', 'Ann', 'A1', 1, 12.5, '2026-02-28'), ('2', '', NULL, 0, NULL, NULL);
)";
constexpr const char *numbers = "CREATE TABLE Number (N INT); CREATE TABLE Twin (N INT)";

// Gives nothing for a missing file or a folder, so callers may pass paths that cannot be opened.
QByteArray content(const QString &path) {
    QFile file(path);
    return QFileInfo(path).isFile() && file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}
}  // namespace

TEST(Database, ReadsAndWritesValues) {
    const Scratch scratch;
    Workspace workspace;
    Database db = workspace.open(scratch.database("Cards.db", cards));

    // In SQLite 2 means FULL, which syncs the log at each commit.
    EXPECT_EQ(db.value("PRAGMA synchronous").toInt(), 2) << "a commit has to survive a power cut";

    QStringList names;
    for (const Row &row : db.read("SELECT * FROM Card ORDER BY CardNumber")) {
        names << row["name"].toString();
        EXPECT_EQ(row["AcctNum"].isNull(), row[0] == Value("2"));
    }
    EXPECT_EQ(names, QStringList({"Ann", ""}));
    // ANN finds Ann because the column is declared NOCASE.
    EXPECT_EQ(db.value("SELECT Modified FROM Card WHERE Name = ?", "ANN").toString(), "1");
    EXPECT_EQ(db.value("SELECT ExpDate FROM Card").toDate(), QDate(2026, 2, 28));
    // The number 2 matches the text '2' through the column's text affinity. The name found is
    // empty but not null; card 3 has no row, and that gives null.
    EXPECT_FALSE(db.value("SELECT Name FROM Card WHERE CardNumber = ?", 2).isNull());
    EXPECT_TRUE(db.value("SELECT Name FROM Card WHERE CardNumber = ?", 3).isNull());

    // Quotes and a semicolon would break the statement if values were pasted into its text instead
    // of bound.
    const QString name = QString::fromUtf8("O'Brien; \"Zoë\"");
    EXPECT_EQ(
        db.execute("UPDATE Card SET Name = ?, Modified = ?, ExpDate = ?", name, false, QDate(2027, 1, 2)), 2);
    // Pins the stored forms: a false value equals FALSE, and a date is text in ISO form. The
    // update had no WHERE, so both cards match.
    EXPECT_EQ(
        db.value("SELECT count(*) FROM Card WHERE Name = ? AND Modified = FALSE AND ExpDate = '2027-01-02'",
                 name)
            .toInt(),
        2);
    // The text has three characters with a zero in the middle, so its length has to travel with
    // it; reading up to the zero would give only "a".
    const QString withZero = QString("a") + QChar(0) + 'b';
    EXPECT_EQ(db.value("SELECT ?", withZero).toString(), withZero);
    // A statement that touches no rows reports 0, not the 2 of the earlier update.
    EXPECT_EQ(db.execute("CREATE TABLE Other (X)"), 0);
}

TEST(Database, TellsFailuresApart) {
    const Scratch scratch;
    Workspace workspace;
    Database db = workspace.open(scratch.database("Cards.db", cards));
    const struct {
        const char *sql;
        int error;
    } cases[] = {
        {"INSERT INTO Card (CardNumber) VALUES ('1')", ErrorNumber::DuplicateKey},
        {"INSERT INTO Card (CardNumber) VALUES ('12345')", ErrorNumber::TextTooLong},
        {"UPDATE Card SET Name = 'empty'", ErrorNumber::EmptyNotAllowed},
        {"UPDATE Card SET Name = NULL", ErrorNumber::ValueRequired},
        {"INSERT INTO Card (AcctNum) VALUES ('A3')", ErrorNumber::RelatedRecordMissing},
        {"UPDATE Card SET AcctNum = 'A3'", ErrorNumber::RelatedRecordMissing},
        {"UPDATE Account SET AcctNum = 'A3' WHERE AcctNum = 'A1'", ErrorNumber::RelatedRecords},
        {"DELETE FROM Account", ErrorNumber::RelatedRecords},
        {"DELETE FROM Missing", ErrorNumber::TableNotFound},
        {"DELETE FROM Card WHERE Missing = 1", ErrorNumber::UnknownName},
        {"DELETE FROM Card WHERE Name = \"Ann\"", ErrorNumber::UnknownName},
        {"DELETE FROM Card WHERE Name = ?", ErrorNumber::UnknownName},
        {"DELETE FROM Card; DROP TABLE Card", ErrorNumber::StatementFailed},
        {"CREATE TABLE Card (X)", ErrorNumber::TableExists},
        {"SELECT FROM", ErrorNumber::StatementFailed},
    };
    // All cases run on the same tables, so a failure must change nothing for the next one. The
    // pair of statements must be refused before its DELETE runs, or the final count would be 0
    // instead of 2. The account cases need foreign keys switched on, which SQLite by default
    // leaves off.
    for (const auto &[sql, error] : cases) EXPECT_EQ(errorOf([&] { db.execute(sql); }), error) << sql;
    EXPECT_EQ(errorOf([&] { db.read("SELECT * FROM Card").begin().operator*()["Missing"]; }),
              ErrorNumber::ItemNotFound);
    EXPECT_EQ(db.value("SELECT count(*) FROM Card").toInt(), 2);
}

TEST(Database, RefusesWrongFilesAndLeavesThemAlone) {
    const Scratch scratch;
    // Half of a sound file still starts with a valid header, so it has to be reported as damaged
    // and not as a foreign file.
    const QByteArray whole = content(scratch.database("Whole.db", cards));
    const struct {
        QString path;
        int error;
    } cases[] = {
        {scratch.path("Missing.db"), ErrorNumber::DatabaseNotFound},
        {scratch.path("nowhere/Missing.db"), ErrorNumber::InvalidPath},
        {scratch.path(""), ErrorNumber::InvalidPath},
        {"", ErrorNumber::InvalidPath},
        {scratch.file("Letter.db", QByteArray(5000, 'x')), ErrorNumber::NotADatabase},
        {scratch.file("Empty.db", ""), ErrorNumber::NotADatabase},
        {scratch.file("Short.db", whole.first(whole.size() / 2)), ErrorNumber::DatabaseDamaged},
    };
    for (const auto &[path, error] : cases) {
        // SQLite by itself would create a missing file and take an empty one for a new database,
        // so the bytes are compared around the attempt.
        const QByteArray before = content(path);
        EXPECT_EQ(errorOf([&] { Workspace().open(path); }), error) << path.toStdString();
        EXPECT_EQ(content(path), before);
    }
    EXPECT_FALSE(QFile::exists(scratch.path("Missing.db")));
    // The name differs in case from the file on disk, and on a case-sensitive file system it is
    // found only if open() looks for it.
    EXPECT_TRUE(Workspace().open(scratch.path("WHOLE.DB")).isOpen());
}

TEST(Database, NeedsTheRightToWrite) {
    const Scratch scratch;
    const QString path = scratch.database("Cards.db", cards);
    QFile::setPermissions(path, QFile::ReadOwner | QFile::ReadGroup | QFile::ReadOther);
    // A child that gave up root is another user and must be able to enter the folder, so that the
    // refusal comes from the file's own permissions.
    QFile::setPermissions(scratch.path(""), QFile::Permissions(0x7777));
    // Expectations that fail in a child process would not reach this one, so each step has its own
    // exit code. The change of user also stays in the child.
    Child child([&] {
        if (geteuid() == 0 && seteuid(65534) != 0) _exit(2);  // the administrator may do everything
        if (errorOf([&] { Workspace().open(path); }) != ErrorNumber::CannotOpenFile) _exit(3);
        Database db = Workspace().open(path, Workspace::ReadOnly);
        if (db.value("SELECT count(*) FROM Card").toInt() != 2) _exit(4);
        if (errorOf([&] { db.execute("DELETE FROM Card"); }) != ErrorNumber::ReadOnly) _exit(5);
    });
    EXPECT_EQ(child.wait(), 0);
}

TEST(Database, ReadsOnWhileTheLoopWrites) {
    const Scratch scratch;
    Workspace workspace, other;
    Database db = workspace.open(scratch.database("Numbers.db", numbers));
    Database elsewhere = other.open(db.path());
    for (int i = 1; i <= 10; ++i) db.execute("INSERT INTO Number VALUES (?)", i);

    int rows = 0;
    // Every row adds one that is larger by ten, so a loop that saw its own inserts would go from 1
    // to 11 to 21 and never end. The other workspace writes first: in the mode with a log, SQLite
    // refuses a write from a connection still reading an older state, so the open loop must not
    // hold one.
    for (const Row &row : db.read("SELECT N FROM Number")) {
        ++rows;
        elsewhere.execute("INSERT INTO Twin VALUES (1)");
        db.execute("INSERT INTO Number VALUES (?)", row[0].toInt() + 10);
    }
    EXPECT_EQ(rows, 10);
    EXPECT_EQ(db.value("SELECT count(*) FROM Number").toInt(), 20);
}

TEST(Workspace, TransactionsCoverEveryFileAndNest) {
    const Scratch scratch;
    scratch.database("One.db", numbers);
    scratch.database("Two.db", numbers);
    Workspace workspace, other;
    Database one = workspace.open(scratch.path("One.db"));
    Database watching = other.open(scratch.path("One.db"));
    const auto count = [](const Database &db) { return db.value("SELECT count(*) FROM Number").toInt(); };

    workspace.begin();
    // Opened after begin(), the second file still has to join the running transaction.
    Database two = workspace.open(scratch.path("Two.db"));
    one.execute("INSERT INTO Number VALUES (1)");
    {
        // Ends without commit(), so the 2 disappears from both files while the 1 from the outer
        // level stays.
        Transaction inner(workspace);
        one.execute("INSERT INTO Number VALUES (2)");
        two.execute("INSERT INTO Number VALUES (2)");
    }
    {
        Transaction inner(workspace);
        two.execute("INSERT INTO Number VALUES (3)");
        inner.commit();
    }
    // One.db now holds 1 and Two.db holds 3. The other workspace sees nothing until the outermost
    // commit.
    EXPECT_EQ(count(one), 1);
    EXPECT_EQ(count(two), 1);
    EXPECT_EQ(count(watching), 0);
    // Closing the handles must not end the transaction: reopened in the same workspace, the file
    // still shows the uncommitted row, and the commit below covers it.
    one.close();
    two.close();
    EXPECT_EQ(count(workspace.open(scratch.path("One.db"))), 1);
    workspace.commit();
    EXPECT_EQ(count(watching), 1);

    {
        // A workspace that goes away with its transaction open rolls it back, so the row survives
        // the DELETE.
        Workspace unfinished;
        unfinished.begin();
        unfinished.open(scratch.path("One.db")).execute("DELETE FROM Number");
    }
    EXPECT_EQ(count(watching), 1);
    EXPECT_EQ(count(workspace.open(scratch.path("Two.db"))), 1);
}

TEST(Workspace, LeavesNothingOfAFailedTransaction) {
    const Scratch scratch;
    Workspace workspace;
    Database db = workspace.open(
        scratch.database("Numbers.db",
                         "CREATE TABLE Number (N INT UNIQUE);"
                         "CREATE TABLE Later (N INT REFERENCES Number (N) DEFERRABLE INITIALLY DEFERRED)"));
    // The foreign key is deferred, so the 2 without a partner is accepted at first and fails only
    // at the commit. SQLite leaves the transaction open after such a failure, so the workspace has
    // to end it.
    Transaction refused(workspace);
    db.execute("INSERT INTO Number VALUES (1)");
    db.execute("INSERT INTO Later VALUES (2)");
    EXPECT_EQ(errorOf([&] { refused.commit(); }), ErrorNumber::RelatedRecordMissing);
    EXPECT_FALSE(workspace.inTransaction());

    // After a grave failure, such as a full disk, SQLite rolls back by itself.
    Transaction undone(workspace);
    db.execute("INSERT INTO Number VALUES (1)");
    EXPECT_EQ(errorOf([&] { db.execute("INSERT OR ROLLBACK INTO Number VALUES (1)"); }),
              ErrorNumber::DuplicateKey);
    // SQLite has no transaction any more at this point. Were this insert let through, it would be
    // committed on its own, although the row before it is lost.
    EXPECT_NE(errorOf([&] { db.execute("INSERT INTO Number VALUES (3)"); }), 0);
    EXPECT_NE(errorOf([&] { undone.commit(); }), 0);
    EXPECT_EQ(db.value("SELECT count(*) FROM Number").toInt(), 0);
    // The failed commit ends the broken state, and the workspace can write again.
    EXPECT_EQ(db.execute("INSERT INTO Number VALUES (4)"), 1);
}

TEST(Workspace, DoesNotWaitForItsOwnThread) {
    const Scratch scratch;
    Workspace workspace, other;
    Database db = workspace.open(scratch.database("Numbers.db", numbers));
    Database elsewhere = other.open(db.path());
    Transaction transaction(workspace);
    db.execute("INSERT INTO Number VALUES (1)");

    QElapsedTimer timer;
    timer.start();
    // The lock belongs to a transaction on this same thread, which cannot finish while the thread
    // waits. The failure therefore has to come at once and not after a full waiting time.
    EXPECT_EQ(errorOf([&] { elsewhere.execute("INSERT INTO Number VALUES (2)"); }), ErrorNumber::Locked);
    EXPECT_LT(timer.elapsed(), 2000);
    transaction.commit();
    EXPECT_EQ(elsewhere.execute("INSERT INTO Number VALUES (2)"), 1);
}

TEST(Workspace, OpensAFileForItselfAlone) {
    const Scratch scratch;
    const QString path = scratch.database("Numbers.db", numbers);
    Workspace workspace, other;
    Database db = workspace.open(path);
    // The two refusals differ: DatabaseInUse when others hold the file, OpenedExclusively when one
    // user has claimed it.
    EXPECT_EQ(errorOf([&] { other.open(path, Workspace::Exclusive); }), ErrorNumber::DatabaseInUse);
    db.close();
    db = other.open(path, Workspace::Exclusive);
    db.execute("INSERT INTO Number VALUES (1)");
    EXPECT_EQ(errorOf([&] { workspace.open(path); }), ErrorNumber::OpenedExclusively);
    db.close();
    EXPECT_EQ(workspace.open(path).value("SELECT N FROM Number").toInt(), 1);
}

// POSIX drops all locks of a process on a file as soon as the process closes any descriptor of
// that file. Another program would then get in while a transaction is still running here.
TEST(Workspace, KeepsItsLocksUntilItsLastConnectionCloses) {
    const Scratch scratch;
    const QString path = scratch.database("Numbers.db", numbers);
    // Such locks never conflict within one process, so the check needs a separate program. Its
    // exit code is compared with SQLite's result codes.
    const auto inAnotherProgram = [&](const QString &sql) {
        return QProcess::execute(programFolder() + "platform_peer", {"sql", path, sql});
    };
    // The first needs the write lock; the second leaves the mode with a log, which SQLite permits
    // only when no other connection has the file open.
    const QString write = "INSERT INTO Number VALUES (2)", claim = "PRAGMA journal_mode = DELETE";

    Workspace().open(path);  // brings the file into the mode with a log
    // The workspaces are temporary and gone after each statement, so the handles must keep their
    // connections alive.
    Database reader = Workspace().open(path, Workspace::ReadOnly);
    Database writer = Workspace().open(path);
    {
        Transaction transaction(writer);
        writer.execute("INSERT INTO Number VALUES (1)");
        for (const char *ending : {"", "-shm", "-wal"}) content(path + ending);  // as a file dialog does
        EXPECT_EQ(inAnotherProgram(write), SQLITE_BUSY);
        transaction.commit();
    }
    EXPECT_EQ(inAnotherProgram(write), SQLITE_OK);

    reader.close();  // it took the lock that both shared
    EXPECT_EQ(inAnotherProgram(claim), SQLITE_BUSY);
    EXPECT_EQ(writer.value("SELECT count(*) FROM Number").toInt(), 2);
    writer.close();
    EXPECT_EQ(inAnotherProgram(claim), SQLITE_OK);
}

TEST(Workspace, TwoProcessesWriteAtOnce) {
    const Scratch scratch;
    const QString path = scratch.database("Numbers.db", numbers);
    constexpr int times = 50;
    const auto write = [&] {
        Workspace workspace;
        Database db = workspace.open(path);
        for (int i = 0; i < times; ++i) {
            Transaction transaction(workspace);
            // The read and the insert must be one unit across processes. If both read 7, both
            // would write 8 and the maximum would end below 100. On the empty table max(N) is
            // null, which counts as 0.
            const int last = db.value("SELECT max(N) FROM Number").toInt();
            db.execute("INSERT INTO Number VALUES (?)", last + 1);
            transaction.commit();
            for (const Row &row : db.read("SELECT N FROM Number")) {
                db.execute("INSERT INTO Twin VALUES (?)", row[0]);
                // Leaves a read unfinished, which must not hold up the next transaction of either
                // process.
                break;
            }
        }
    };
    // Starts before write() opens its connection here, since an SQLite connection must not be
    // carried into a forked process.
    Child child(write);
    write();
    EXPECT_EQ(child.wait(), 0);
    Workspace workspace;
    Database db = workspace.open(path);
    EXPECT_EQ(db.value("SELECT max(N) FROM Number").toInt(), 2 * times);
    EXPECT_EQ(db.value("SELECT count(*) FROM Twin").toInt(), 2 * times);
}

TEST(Workspace, KeepsWhatWasCommittedWhenTheProcessIsKilled) {
    const Scratch scratch;
    const QString path = scratch.database("Numbers.db", numbers);
    int committed = 0;
    for (int round = 0; round < 10; ++round) {
        int report[2];
        ASSERT_EQ(pipe(report), 0);
        Child child([&] {
            Workspace workspace;
            Database db = workspace.open(path);
            for (int i = committed + 1;; ++i) {
                Transaction transaction(workspace);
                db.execute("INSERT INTO Number VALUES (?)", i);
                db.execute("INSERT INTO Twin VALUES (?)", i);
                transaction.commit();
                // Reports a number only after its commit, so whatever arrives in the pipe has to
                // be found in the file.
                if (write(report[1], &i, sizeof i) != sizeof i) return;
            }
        });
        // While this process kept its own writing end open, the draining loop below would never
        // see the end of the pipe.
        close(report[1]);
        // Waits for the first commit, so even round 0, which does not sleep, kills a child that is
        // already writing.
        ASSERT_EQ(read(report[0], &committed, sizeof committed), ssize_t(sizeof committed));
        QThread::msleep(3 * round);
        child.kill();
        EXPECT_EQ(child.wait(), -SIGKILL);
        // Reads the reports left in the pipe; committed ends as the last number the child
        // announced.
        while (read(report[0], &committed, sizeof committed) > 0) {
        }
        close(report[0]);

        Workspace workspace;
        Database db = workspace.open(path);
        const int last = db.value("SELECT max(N) FROM Number").toInt();
        EXPECT_GE(last, committed);
        EXPECT_LE(last, committed + 1);  // committed, but killed before it could say so
        // Numbers run from 1 without gaps, so the count equals the maximum. The same count in Twin
        // shows that no transaction was kept by halves.
        EXPECT_EQ(db.value("SELECT count(*) FROM Number").toInt(), last);
        EXPECT_EQ(db.value("SELECT count(*) FROM Twin").toInt(), last);
        EXPECT_EQ(db.value("PRAGMA integrity_check").toString(), "ok");
        // Goes on from what the file holds, not from the last report: with 41 reported and 42
        // found, the next child starts at 43 and does not insert 42 twice.
        committed = last;
    }
}

// Two files are committed one after the other, so a kill in between can separate them. The row may
// then be in both files, but never in neither.
TEST(Workspace, NeverLosesARowThatMovesBetweenFiles) {
    for (const bool sourceFirst : {true, false}) {
        const Scratch scratch;
        const QString from =
            scratch.database("From.db", "CREATE TABLE Number (N INT); INSERT INTO Number VALUES (7)");
        const QString to = scratch.database("To.db", numbers);
        Child child([&] {
            Workspace workspace;
            // Varies which file the workspace opens first, because that order must not decide
            // which one is committed first.
            Database first = workspace.open(sourceFirst ? from : to);
            Database source = workspace.open(from), target = workspace.open(to);
            Transaction transaction(workspace);
            target.execute("INSERT INTO Number VALUES (?)", source.value("SELECT N FROM Number"));
            source.execute("DELETE FROM Number");
            // The first of the two commits succeeds, the second one never comes to its end.
            static int commits = 0;
            // SQLite calls the hook just before a commit takes effect, and 0 lets it go on. The
            // counter is shared by both files, so whichever commits second dies there.
            const auto die = [](void *) { return ++commits < 2 ? 0 : raise(SIGKILL); };
            sqlite3_commit_hook(source.connection().handle(), die, nullptr);
            sqlite3_commit_hook(target.connection().handle(), die, nullptr);
            transaction.commit();
        });
        EXPECT_EQ(child.wait(), -SIGKILL);
        Workspace workspace;
        // The new row was committed first and the deletion was lost, hence one row in each file.
        EXPECT_EQ(workspace.open(to).value("SELECT count(*) FROM Number").toInt(), 1);
        EXPECT_EQ(workspace.open(from).value("SELECT count(*) FROM Number").toInt(), 1);
    }
}

TEST(Workspace, AWaitIsShownForAsLongAsItLasts) {
    const Scratch scratch;
    const QString path = scratch.database("Numbers.db", numbers);
    Database db = Workspace().open(path);
    for (const bool inTransaction : {false, true}) {
        QSemaphore locked, shown;
        // Watches the object handed to the waiting code without owning it, so it expires once that
        // code lets go.
        std::weak_ptr<void> sign;
        showLockWaits([&] {
            const auto made = std::make_shared<int>();
            sign = made;
            shown.release();
            return made;
        });
        // Holds the write lock until the wait has been shown, or for five seconds at most. Then
        // the transaction is rolled back, which releases the lock and lets the main thread go on.
        const std::jthread other([&] {
            Database its = Workspace().open(path);
            Transaction holding(its);
            its.execute("DELETE FROM Number");
            locked.release();
            EXPECT_TRUE(shown.tryAcquire(1, 5000));
        });
        // Without this the insert could come before the other thread has its lock, and there would
        // be no wait to show.
        locked.acquire();
        std::optional<Transaction> saving;
        // Covers a wait inside an explicit transaction as well as one for a single statement.
        if (inTransaction) saving.emplace(db);
        db.execute("INSERT INTO Number VALUES (1)");
        EXPECT_TRUE(sign.expired());
        // The callback refers to locals of this round, so it has to be removed before they are
        // destroyed.
        showLockWaits({});
    }
}
