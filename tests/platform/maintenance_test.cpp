/*
 * Checks copying, compacting, repairing, backing up and removing database files, also while other
 * processes use them or are killed. Each test starts from a freshly filled Tanks.db whose records
 * can be worked out again from their ID, so soundRows() can tell a whole file from a spoiled one
 * without a second copy. Damage is done by writing over pages or by planting single pages of a
 * changed copy. Several tests also compare the list of files, so that leftovers of the work are
 * noticed.
 */
#include "platform/database/maintenance.h"
#include "platform/database/schematext.h"
#include "scratch.h"

#include <sys/inotify.h>
#include <sys/resource.h>
#include <QDir>
#include <QFileInfo>
#include <QRandomGenerator>
#include <QThread>

namespace {
// Gives the tests something of each kind to lose: a counter, a long text, an index, a cascading
// relation, a query and a property. Only TankId is filled for the two tanks, so Name starts out
// null.
constexpr const char *readings = R"(
table Tank
    TankId  Text 4
    Name    Text 50
    primary PrimaryKey TankId
table Reading
    ID      Counter
    TankId  Text 4
    Gross   Double
    Notes   Memo
    index ByTank TankId, Gross
relation TankReadings Tank TankId -> Reading TankId cascade
query Full
    SELECT * FROM Reading WHERE Gross > 100
property DBVersion Integer 6
rows Tank TankId
    1
    2
)";

// Returns an empty array for a file that cannot be opened, the same as for an empty one.
QByteArray content(const QString &path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

/// What the tests do with a filled database of about 150 pages.
struct Maintenance : testing::Test {
    static constexpr int rows = 2000;
    Scratch scratch;
    QString path = scratch.path("Tanks.db");

    void SetUp() override {
        createDatabase(path);
        Workspace workspace;
        Database db = workspace.open(path);
        build(db, readings);
        for (int i = 0; i < 10; ++i)  // enough for the schema not to fit on the first page
            Schema(db).createTable({"Spare" + QString::number(i), {{"Name"}, {"Street"}, {"City"}}});
        Transaction transaction(workspace);
        // Record 7 gets tank 2, Gross 3.5 and "7" fifty times. Each hundredth record gets a text
        // that is longer than a page, such as 9000 characters for record 100, so it has to
        // continue on further pages. soundRows() repeats these formulas; change both together.
        for (int i = 1; i <= rows; ++i)
            db.execute("INSERT INTO Reading (TankId, Gross, Notes) VALUES (?, ?, ?)", 1 + i % 2, i / 2.0,
                       QString::number(i).repeated(i % 100 ? 50 : 3000));
        transaction.commit();
    }

    /// The number of readings, each of which holds what was stored in it; -1 where something is wrong.
    static int soundRows(const QString &path) {
        const Database db = Workspace().open(path);
        // The check of the structure comes first, but it cannot notice text that was overwritten
        // within a valid page. The comparison below does that.
        if (db.value("PRAGMA integrity_check").toString() != "ok") return -1;
        int count = 0;
        for (const Row &row : db.read("SELECT * FROM Reading")) {
            // The expected values come from the ID, which works because the counter numbers the
            // records from 1 in the order of insertion. Fields are looked up by name, so an added
            // column does no harm.
            const int id = row["ID"].toInt();
            const QString notes = QString::number(id).repeated(id % 100 ? 50 : 3000);
            if (row["Gross"].toDouble() != id / 2.0 || row["Notes"].toString() != notes) return -1;
            ++count;
        }
        return count;
    }

    void overwrite(const QString &file, qint64 page, int count = 1, char with = 'x') {
        QFile damaged(file);
        ASSERT_TRUE(damaged.open(QFile::ReadWrite));
        // Pages count from 1: page 30 starts at byte 29 * 4096 = 118784. Opening for reading and
        // writing keeps the rest of the file, which opening for writing alone would cut off.
        damaged.seek((page - 1) * 4096);
        damaged.write(QByteArray(count * 4096, with));
    }

    /// Writes the first page of a type that a change touches, as if none of the others had been written.
    void writeOnePage(const QString &file, const QString &change, char type) {
        const QString other = scratch.path("Other.db");
        copyDatabase(path, other);
        // The temporary database is gone at the end of this statement, before the file is read
        // below.
        Workspace().open(other).execute(change);
        const QByteArray before = content(path), after = content(other);
        // The search starts at the second page, because the first begins with the file header and
        // not with a page type. In SQLite the first byte of a table page is 13 for a leaf and 5
        // for an inner page. The change must touch a page of the wanted type, or the search finds
        // no end.
        qsizetype page = 4096;
        while (after[page] != type || before.mid(page, 4096) == after.mid(page, 4096)) page += 4096;
        QFile damaged(file);
        ASSERT_TRUE(damaged.open(QFile::ReadWrite) && damaged.seek(page));
        damaged.write(after.mid(page, 4096));
    }

    // Sorted by name and without hidden files; a journal left beside a database would be listed.
    QStringList files() { return QDir(scratch.path("")).entryList(QDir::Files); }
};
}  // namespace

TEST_F(Maintenance, CopiesOneMomentWhileAnotherProcessWrites) {
    Child child([&] {
        Workspace workspace;
        Database db = workspace.open(path);
        for (;;) {
            Transaction transaction(workspace);
            // Both updates belong to one transaction, so in any committed state the rise in Gross
            // equals the number in Name. After three rounds record 10 has Gross 8, which is 3
            // above its original 5, and Name is 3. A copy that mixed two moments would show
            // different numbers.
            db.execute("UPDATE Reading SET Gross = Gross + 1 WHERE ID <= 1000");
            db.execute("UPDATE Tank SET Name = coalesce(Name, 0) + 1");
            transaction.commit();
        }
    });
    QString last;
    for (int i = 0; i < 10; ++i) {
        copyDatabase(path, scratch.path("Copy.db"));
        // The other spelling of the name is intended: opening finds the file whatever the case of
        // its letters.
        const Database copy = Workspace().open(scratch.path("COPY.DB"), Workspace::ReadOnly);
        const Value steps = copy.value("SELECT coalesce(max(Name), 0) FROM Tank");
        EXPECT_EQ(copy.value("SELECT max(Gross - ID / 2.0) FROM Reading").toInt(), steps.toInt());
        // The maximum shows that no record is ahead of the tanks, the minimum that none of the
        // first thousand is behind.
        EXPECT_EQ(copy.value("SELECT min(Gross - ID / 2.0) FROM Reading WHERE ID <= 1000").toInt(),
                  steps.toInt());
        EXPECT_EQ(copy.value("PRAGMA integrity_check").toString(), "ok");
        last = steps.toString();
    }
    // Without a single committed round during the copies the comparisons above would have proved
    // nothing.
    EXPECT_NE(last, "0");
    child.kill();
}

TEST_F(Maintenance, CompactsAndMakesNewDatabases) {
    const qint64 size = QFileInfo(path).size();
    {
        // The block closes the database before it is compacted.
        Database db = Workspace().open(path);
        db.execute("DELETE FROM Reading WHERE ID > 1000");
    }
    compactDatabase(path);
    // Half of the records are gone, yet deleting alone does not make the file smaller. The limit
    // of two thirds leaves room for the schema and for uneven pages.
    EXPECT_LT(QFileInfo(path).size(), size * 2 / 3);
    compactDatabase(path, scratch.path("New.db"));
    EXPECT_EQ(soundRows(path), 1000);
    EXPECT_EQ(soundRows(scratch.path("New.db")), 1000);
    // "new.DB" counts as the existing New.db, since names are compared without regard to case.
    EXPECT_EQ(errorOf([&] { compactDatabase(path, scratch.path("new.DB")); }), ErrorNumber::DatabaseExists);
    removeDatabase(path);
    EXPECT_EQ(files(), QStringList("New.db"));
}

TEST_F(Maintenance, LeavesAloneWhatAnotherProgramHasOpen) {
    copyDatabase(path, scratch.path("Copy.db"));
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    Child child([&] {
        const Database db = Workspace().open(path);
        // The byte tells the parent that the database is open; pause() then keeps it open until
        // the kill. Without this signal the parent might try its work too early and succeed.
        if (write(ready[1], "", 1) == 1) pause();
    });
    char byte;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    EXPECT_EQ(errorOf([&] { compactDatabase(path); }), ErrorNumber::DatabaseInUse);
    EXPECT_EQ(errorOf([&] { repairDatabase(path); }), ErrorNumber::DatabaseInUse);
    EXPECT_EQ(errorOf([&] { removeDatabase(path); }), ErrorNumber::DatabaseInUse);
    // An open database is refused as the target of a copy, but the next line shows that it may
    // still be the source.
    EXPECT_EQ(errorOf([&] { copyDatabase(scratch.path("Copy.db"), path); }), ErrorNumber::DatabaseInUse);
    copyDatabase(path, scratch.path("Copy.db"));
    child.kill();
    child.wait();
    EXPECT_EQ(soundRows(path), rows);
}

/// A file server refuses to replace a file that is open, and may lose it all the same.
TEST_F(Maintenance, LetsGoOfTheOldCopyBeforeItReplacesIt) {
    const QString copy = scratch.path("Copy.db");
    copyDatabase(path, copy);
    // The watch stays with the old file itself and not with its name, so it tells what happens to
    // that file while a new one takes its place.
    const int watch = inotify_init();
    ASSERT_GE(inotify_add_watch(watch, qPrintable(copy), IN_CLOSE | IN_ATTRIB), 0);
    copyDatabase(path, copy);
    inotify_event event;
    // Skips the closings that come before the replacement. Losing its name changes the link count
    // of the file, which is reported as IN_ATTRIB. The buffer has room for one event without a
    // name, so each read yields exactly one.
    do ASSERT_GT(read(watch, &event, sizeof event), 0);
    while (event.mask & IN_CLOSE);
    EXPECT_EQ(event.mask, IN_ATTRIB) << "it has lost its name";
    // IN_IGNORED comes once the file is really gone. Were it still open when replaced, an IN_CLOSE
    // would arrive here first.
    ASSERT_GT(read(watch, &event, sizeof event), 0);
    EXPECT_EQ(event.mask, IN_IGNORED);
    close(watch);
}

TEST_F(Maintenance, AStaleJournalDoesNotSpoilTheNewFile) {
    const QString old = scratch.path("Old.db");
    copyDatabase(path, old);
    Child child([&] {
        Database db = Workspace().open(old);
        db.execute("UPDATE Reading SET Notes = 'old'");
        // Dying without closing the database leaves the update in the journal beside it.
        raise(SIGKILL);
    });
    EXPECT_EQ(child.wait(), -SIGKILL);
    // Makes sure that there is a stale journal at all, as the rest depends on it.
    ASSERT_TRUE(QFile::exists(old + "-wal"));
    const QByteArray journal = content(old + "-wal");
    copyDatabase(path, old);
    // If the old journal were applied to the new file, Notes would read 'old' and the result would
    // be -1.
    EXPECT_EQ(soundRows(old), rows);

    removeDatabase(old);  // or where only the journal is left of a database
    QFile left(old + "-wal");
    ASSERT_TRUE(left.open(QFile::WriteOnly));
    left.write(journal);
    left.close();
    copyDatabase(path, old);
    EXPECT_EQ(soundRows(old), rows);
}

TEST_F(Maintenance, KilledWorkLeavesTheOldOrTheNewFile) {
    const QString damaged = scratch.path("Damaged.db"), copy = scratch.path("Copy.db");
    for (const QString &file : {damaged, copy}) copyDatabase(path, file);
    const struct {
        const char *name;
        QString file;
        std::function<void()> work;
    } cases[] = {
        // First, as kills move the pages: nothing tells that the end of a long text has been overwritten.
        {"repair", damaged,
         [&] {
             copyDatabase(path, damaged);
             overwrite(damaged, 30);
             repairDatabase(damaged);
         }},
        {"copy", copy, [&] { copyDatabase(path, copy); }},
        {"compact", path, [&] { compactDatabase(path); }},
        {"schema", path,
         [&] {
             Schema schema(Workspace().open(path));
             const FieldDef field{"Checked", FieldType::YesNo};
             // addField fails when the field is already there, be it from the last turn or from a
             // killed child, and then the field is dropped. So the work can be repeated from
             // either state, and each turn changes the table.
             if (errorOf([&] { schema.addField("Reading", field, 1); }))
                 schema.dropField("Reading", "Checked");
         }},
    };
    for (const auto &[name, file, work] : cases) {
        for (int round = 0; round < 8; ++round) {
            // Before C++20 a lambda cannot capture a structured binding, hence the pointer. The
            // child repeats the work without end, so the kill after 1 to 149 milliseconds can
            // strike at any step.
            Child child([&, work = &work] {
                for (;;) (*work)();
            });
            QThread::msleep(QRandomGenerator::global()->bounded(1, 150));
            child.kill();
            ASSERT_EQ(child.wait(), -SIGKILL);
            // The kill may have come right after the overwriting, so this file is repaired before
            // it is judged.
            if (file == damaged) repairDatabase(file);
            // The damaged page may cost fewer than 100 records, while the other files must still
            // have all 2000: more than 1999.
            EXPECT_GT(soundRows(file), file == damaged ? rows - 100 : rows - 1) << name;
        }
        // Runs once undisturbed, to show that whatever the last kill left does not hinder later
        // work.
        work();
        EXPECT_GT(soundRows(file), rows - 100) << name;
    }
    // Repairs keep the damaged file under a name that contains "Damaged ". With the blank the
    // filter passes over Damaged.db itself.
    for (const QString &kept : files().filter("Damaged ")) QFile::remove(scratch.path(kept));
    EXPECT_EQ(files(), QStringList({"Copy.db", "Damaged.db", "Tanks.db"}));  // nothing else is left lying
}

TEST_F(Maintenance, SavesWhatDamageHasLeft) {
    // Asks SQLite's dbstat table which page belongs to what. The numbers are read from Tanks.db
    // but used on its copies, so they count on a copy keeping pages in place.
    const auto page = [&](const char *where) {
        return Workspace().open(path).value(QString("SELECT pageno FROM dbstat WHERE ") + where).toInt();
    };
    const int leaf = page("name = 'Reading' AND pagetype = 'leaf' ORDER BY pageno LIMIT 1 OFFSET 20");
    // Inner pages of a table hold keys and references to other pages but no records, which is why
    // damage to this one may not cost any.
    const int inner = page("name = 'Reading' AND pagetype = 'internal'");
    const int index = page("name = 'Reading.ByTank' AND pagetype = 'leaf' LIMIT 1 OFFSET 5");
    const int pages = int(QFileInfo(path).size() / 4096);
    const struct {
        const char *name;
        std::function<void(const QString &)> harm;
        int least;
    } cases[] = {
        {"nothing", [&](const QString &) {}, rows},
        {"leaves of the table", [&](const QString &file) { overwrite(file, leaf, 3); }, rows - 100},
        {"blank leaves", [&](const QString &file) { overwrite(file, leaf, 3, 0); }, rows - 100},
        {"the root of the table", [&](const QString &file) { overwrite(file, inner); }, rows},
        {"the head of the file", [&](const QString &file) { overwrite(file, 1); }, rows},
        {"a number in the head",
         [&](const QString &file) {
             QFile damaged(file);
             ASSERT_TRUE(damaged.open(QFile::ReadWrite));
             // Byte 44 lies within the 100 bytes of the SQLite file header, so the pages
             // themselves stay whole.
             damaged.seek(44);
             damaged.write("xxxx");
         },
         rows},
        {"an index", [&](const QString &file) { overwrite(file, index); }, rows},
        {"a leaf alone",
         [&](const QString &file) { writeOnePage(file, "DELETE FROM Reading WHERE ID = 1999", 13); },
         rows - 1},
        {"an inner page alone",
         [&](const QString &file) { writeOnePage(file, "DELETE FROM Reading WHERE ID > 1000", 5); }, rows},
        {"cut short", [&](const QString &file) { QFile::resize(file, (pages / 2) * 4096 + 100); }, rows / 4},
        {"an index without a row",
         [&](const QString &file) {
             // Points the index at the root page of the new and empty table Other. The table
             // Reading is untouched and must come back complete, although its index no longer
             // knows the records.
             Database db = Workspace().open(file);
             db.execute("CREATE TABLE Other (TankId TEXT(4) COLLATE NOCASE, Gross DOUBLE)");
             db.execute("PRAGMA writable_schema = ON");
             db.execute(
                 "UPDATE sqlite_schema SET rootpage = (SELECT rootpage FROM sqlite_schema WHERE name = "
                 "'Other') "
                 "WHERE name = 'Reading.ByTank'");
         },
         rows},
    };
    for (const auto &[name, harm, least] : cases) {
        const QString file = scratch.path("Damaged.db");
        copyDatabase(path, file);
        harm(file);
        // Taken before the repair, to compare with the file that the repair puts aside.
        const QByteArray damaged = content(file);
        Repair repair;
        ASSERT_EQ(errorOf([&] { repair = repairDatabase(file); }), 0) << name;
        const int saved = soundRows(file);
        EXPECT_GE(saved, least) << name;
        // The comparison counts as 1 or 0: one message about Reading if records are missing, none
        // otherwise.
        EXPECT_EQ(repair.losses.filter("Reading: ").size(), saved < rows) << name;
        if (saved < rows) {
            // The header may differ and the kept file may be longer, but what follows the first
            // 100 bytes must begin with the damaged content.
            EXPECT_TRUE(content(repair.damagedFile).mid(100).startsWith(damaged.mid(100))) << name;
        }
        // In these cases nothing but records of Reading may be reported. They must lose at least
        // one, as the message is expected whatever the number. With 1960 saved it speaks of 40
        // lost.
        if (least == rows - 100 || least == rows - 1) {
            EXPECT_EQ(
                repair.losses,
                QStringList(QString("Reading: %1 of %L2 records are lost.").arg(rows - saved).arg(rows)));
        }
        // Whole records are not enough. From here on the repaired file has to show its property,
        // table definition and query, and to work as a database again.
        Database db = Workspace().open(file);
        EXPECT_EQ(Schema(db).property("DBVersion").toInt(), 6) << name;
        EXPECT_EQ(Schema(db).table("Reading"), Schema(Workspace().open(path)).table("Reading")) << name;
        EXPECT_EQ(db.value("SELECT count(*) FROM Full").toInt() > 0, true) << name;
        db.execute("INSERT INTO Reading (TankId) VALUES ('1')");
        // A new record must get a number above 2000 even when the last records were lost, so that
        // no old number is given out twice.
        EXPECT_GT(db.value("SELECT max(ID) FROM Reading").toInt(), rows) << name;
        // Deleting the tanks must take the readings along, which shows that the cascading relation
        // has survived.
        db.execute("DELETE FROM Tank");
        EXPECT_EQ(db.value("SELECT count(*) FROM Reading").toInt(), 0) << name;
    }
}

TEST_F(Maintenance, ADamagedDatabaseDoesNotReplaceItsBackup) {
    const QString backup = scratch.path("Backup.db");
    backUpDatabase(path, backup);
    // Blanks three pages in the middle of the source. The backup made before must stay as it was,
    // and the refused attempt may leave no file behind.
    overwrite(path, 60, 3, 0);
    EXPECT_EQ(errorOf([&] { backUpDatabase(path, backup); }), ErrorNumber::DatabaseDamaged);
    EXPECT_EQ(soundRows(backup), rows);
    EXPECT_EQ(files(), QStringList({"Backup.db", "Tanks.db"}));
}

TEST_F(Maintenance, FailuresChangeNothing) {
    const QString letter = scratch.file("Letter.txt", QByteArray(9000, 'x'));
    const QString missing = scratch.path("Missing.db"), copy = scratch.path("Copy.db");
    EXPECT_EQ(errorOf([&] { repairDatabase(letter); }), ErrorNumber::NotADatabase);
    EXPECT_EQ(errorOf([&] { copyDatabase(letter, path); }), ErrorNumber::NotADatabase);
    EXPECT_EQ(errorOf([&] { copyDatabase(missing, path); }), ErrorNumber::DatabaseNotFound);
    EXPECT_EQ(errorOf([&] { copyDatabase(path, scratch.path("Missing/Copy.db")); }),
              ErrorNumber::InvalidPath);
    // A database cannot be its own target.
    EXPECT_EQ(errorOf([&] { copyDatabase(path, path); }), ErrorNumber::InvalidPath);
    EXPECT_EQ(content(letter), QByteArray(9000, 'x'));

    // A disk without room, and a folder where nothing may be written.
    Child full([&] {
        // By default a process dies of SIGXFSZ when it exceeds the file size limit. With the
        // signal ignored the write fails instead, much as on a full disk. The limit of 200000
        // bytes is about 49 pages, well below the size of the database.
        signal(SIGXFSZ, SIG_IGN);
        const rlimit room{200000, 200000};
        setrlimit(RLIMIT_FSIZE, &room);
        if (!errorOf([&] { copyDatabase(path, copy); })) _exit(2);
        if (!errorOf([&] { compactDatabase(path); })) _exit(3);
    });
    EXPECT_EQ(full.wait(), 0);
    // Takes the right to write from everybody, the owner included, and leaves reading and
    // entering.
    QFile::setPermissions(scratch.path(""), QFile::Permissions(0x5555));
    Child stranger([&] {
        // Permission bits do not hold back root, so a child with these rights first takes on
        // another user.
        if (geteuid() == 0 && seteuid(65534) != 0) _exit(2);
        if (errorOf([&] { copyDatabase(path, copy); }) != ErrorNumber::PermissionDenied) _exit(3);
    });
    EXPECT_EQ(stranger.wait(), 0);
    // Gives the owner full access again, so that the folder can be changed afterwards.
    QFile::setPermissions(scratch.path(""), QFile::Permissions(0x7000));
    EXPECT_EQ(soundRows(path), rows);
    // No half-written Copy.db may remain from the failed attempts.
    EXPECT_EQ(files(), QStringList({"Letter.txt", "Tanks.db"}));
}
