/*
 * Puts Recordset through moving, editing, searching and saving against a scratch SQLite database
 * that the fixture makes anew for each test. A test opens records with db.edit, changes them, and
 * often compares the recordset's view with what db.value reads straight from the tables. Where the
 * doings of another program matter, a second Workspace opens the same file and writes through it.
 * Failures are compared as numbers from errorOf, where 0 means that nothing was thrown.
 */
#include "platform/database/database.h"
#include "scratch.h"

namespace {
// The cards go in out of order, so Ids 1, 2 and 3 carry the Numbers 3, 1 and 2, and a result tells
// which order it came in. 'Ann' and 'ann' are equal to the NOCASE column. Transaction '0002' has
// no reason, which gives a Null in the lookup of ReasonText.
constexpr const char *tables = R"(
    CREATE TABLE Card (
        Id INTEGER PRIMARY KEY, Number TEXT(4) COLLATE NOCASE UNIQUE, Name TEXT(50) COLLATE NOCASE,
        Retries TINYINT DEFAULT 3, Modified BOOLEAN DEFAULT 0, StatCode TEXT(2) COLLATE NOCASE DEFAULT '00',
        ExpDate DATETIME, Odometer DOUBLE);
    INSERT INTO Card (Number, Name, Odometer) VALUES ('3', 'O''Brien "Bob"', 30), ('1', 'Ann', 10), ('2', 'ann', 20);
    CREATE TABLE ODReason (ODReason INT PRIMARY KEY, ReasonText TEXT(50) COLLATE NOCASE);
    INSERT INTO ODReason VALUES (1, 'Lower'), (2, 'Too high');
    CREATE TABLE Transactions (TransNum TEXT(4) COLLATE NOCASE, ODReason INT, BadOD BOOLEAN);
    INSERT INTO Transactions VALUES ('0001', 1, 1), ('0002', NULL, 1), ('0003', 2, 0), ('0004', 2, 1);
    CREATE VIEW Names AS SELECT Name FROM Card;
)";

class RecordsetTest : public testing::Test {
protected:
    // The order of these members matters: db is opened from the two before it, and as members are
    // destroyed in reverse it also goes first.
    Scratch scratch;
    Workspace workspace;
    Database db = workspace.open(scratch.database("Cards.db", tables));

    // Starts from the first row wherever the records stood, and leaves them behind the last one. A
    // Null comes out as an empty string.
    static QStringList all(Recordset &records, const char *field) {
        QStringList values;
        for (records.moveFirst(); !records.eof(); records.moveNext()) values << records[field].toString();
        return values;
    }
};
}  // namespace

TEST_F(RecordsetTest, MovesThroughSortedRowsAndKeepsAddedOnesLast) {
    Recordset cards = db.edit("SELECT * FROM Card ORDER BY Number");
    EXPECT_EQ(all(cards, "Number"), QStringList({"1", "2", "3"}));
    // The walk through the rows ended behind the last one, so there is no current record to leave
    // or to read.
    EXPECT_EQ(errorOf([&] { cards.moveNext(); }), ErrorNumber::NoCurrentRecord);
    EXPECT_EQ(errorOf([&] { cards.value(0); }), ErrorNumber::NoCurrentRecord);

    // Positions count from 0, so this is the card with Number 2.
    cards.moveTo(1);
    const Recordset::Bookmark second = cards.bookmark();
    cards.add();
    cards["Number"] = "0";
    // The defaults of the table can be read before the new record is written.
    EXPECT_EQ(cards["Retries"].toInt(), 3);
    EXPECT_EQ(cards["StatCode"].toString(), "00");
    cards.update();
    // Saving an added record returns to the one that was current before add().
    EXPECT_EQ(cards["Number"].toString(), "2");
    cards.moveToLastModified();
    // Ids 1 to 3 are taken, so SQLite gives out 4. The record stands at position 3, behind the
    // others, although its Number 0 sorts first.
    EXPECT_EQ(cards["Id"].toInt(), 4);
    EXPECT_EQ(cards["StatCode"].toString(), "00");
    EXPECT_EQ(cards.position(), 3);

    cards.requery();
    EXPECT_EQ(all(cards, "Number"), QStringList({"0", "1", "2", "3"}));
    // Requerying has sorted the new card to the front and pushed this one from position 1 to 2;
    // the bookmark follows the record, not the position.
    cards.moveTo(second);
    EXPECT_EQ(cards["Number"].toString(), "2");
    // Removing a record makes the next one current, and removing the last one leads to the end.
    // Two of the four cards remain.
    cards.remove();
    EXPECT_EQ(cards["Number"].toString(), "3");
    EXPECT_EQ(errorOf([&] { cards.moveTo(second); }), ErrorNumber::InvalidBookmark);
    cards.remove();
    EXPECT_TRUE(cards.eof());
    EXPECT_EQ(db.value("SELECT count(*) FROM Card").toInt(), 2);
}

TEST_F(RecordsetTest, HoldsAnEditUntilItIsWritten) {
    // The number 1 finds the text '1', because SQLite turns a bound value into text to compare it
    // with a TEXT column.
    Recordset card = db.edit("SELECT * FROM Card WHERE Number = ?", 1);
    card["Name"] = "Zoë";
    card["Odometer"] = " 12.5";
    card["ExpDate"] = "2/28/2027";
    card["Modified"] = true;
    // A TINYINT ends at 255. A refused assignment throws at once, not at update(), and leaves the
    // values assigned before it in the edit.
    EXPECT_EQ(errorOf([&] { card["Retries"] = 256; }), ErrorNumber::Overflow);
    EXPECT_EQ(errorOf([&] { card["Retries"] = "few"; }), ErrorNumber::WrongType);
    EXPECT_EQ(errorOf([&] { card["Colour"] = 1; }), ErrorNumber::ItemNotFound);
    EXPECT_EQ(card["Name"].toString(), QString::fromUtf8("Zoë"));
    // Until update() the table keeps the old name; only the recordset shows the new one.
    EXPECT_EQ(db.value("SELECT Name FROM Card WHERE Number = 1").toString(), "Ann");

    // Another card has Number 2. The failed update keeps the edit open, so correcting this one
    // field is enough to save the rest as well.
    card["Number"] = 2;
    EXPECT_EQ(errorOf([&] { card.update(); }), ErrorNumber::DuplicateKey);
    EXPECT_EQ(card.editMode(), Recordset::Editing);
    card["Number"] = 5;
    card.update();
    EXPECT_EQ(errorOf([&] { card.update(); }), ErrorNumber::UpdateWithoutEdit);
    // The values were converted on their way in: " 12.5" to 12.5, "2/28/2027" to 2027-02-28 and
    // true to 1, which are joined here behind the name.
    EXPECT_EQ(
        db.value("SELECT Name || Odometer || ExpDate || Modified FROM Card WHERE Number = '5'").toString(),
        QString::fromUtf8("Zoë12.52027-02-281"));

    card["Name"] = nullptr;
    card.cancel();
    EXPECT_EQ(card["Name"].toString(), QString::fromUtf8("Zoë"));
    // An empty string is a value of its own and must not be stored as Null.
    card["Name"] = "";
    card.update();
    EXPECT_FALSE(card["Name"].isNull());
}

TEST_F(RecordsetTest, KeepsTheEditWhenTheTransactionAroundItFails) {
    // A deferred reference is checked at the commit, not at the INSERT, so a save can fail after
    // its statements have succeeded.
    db.execute("CREATE TABLE Used (Number INT REFERENCES Card (Number) DEFERRABLE INITIALLY DEFERRED)");
    Recordset cards = db.edit("SELECT * FROM Card");
    const qint64 count = cards.count();
    // Nothing here commits but update(), which is handed the transaction for that. The broken
    // reference therefore comes out of it.
    const auto save = [&](int used) {
        Transaction saving(workspace);
        db.execute("INSERT INTO Used VALUES (?)", used);
        cards.update(saving);
    };
    cards.add();
    cards["Number"] = 70;
    // No card has Number 71, so the commit fails and takes the new card back too. The recordset
    // must then return to the state before the save, or save(70) would have nothing left to write.
    EXPECT_EQ(errorOf([&] { save(71); }), ErrorNumber::RelatedRecordMissing);
    EXPECT_EQ(cards.count(), count);
    EXPECT_EQ(cards.editMode(), Recordset::Adding);
    save(70);
    EXPECT_EQ(cards.count(), count + 1);

    cards.moveToLastModified();
    cards["Number"] = 72;
    // The same for a record that exists already: the commit fails, and 72 must still wait in the
    // edit.
    EXPECT_EQ(errorOf([&] { save(71); }), ErrorNumber::RelatedRecordMissing);
    EXPECT_EQ(cards["Number"].toInt(), 72);
    EXPECT_EQ(cards.editMode(), Recordset::Editing);
}

TEST_F(RecordsetTest, NoticesWhatOthersDidToTheRow) {
    // A second workspace on the same file plays the other program.
    Workspace other;
    Database elsewhere = other.open(db.path());
    Recordset cards = db.edit("SELECT * FROM Card ORDER BY Number");
    cards["Name"] = "Mine";
    elsewhere.execute("UPDATE Card SET Name = 'ANN', Odometer = 99 WHERE Number = 1");
    // The first attempt reports the change instead of overwriting it; repeating it counts as
    // consent. Only the edited Name is written then, so the other program's 99 survives in
    // "Mine99.0".
    EXPECT_EQ(errorOf([&] { cards.update(); }), ErrorNumber::RecordChanged);
    cards.update();  // on purpose now, and without a change to the other fields
    EXPECT_EQ(db.value("SELECT Name || Odometer FROM Card WHERE Number = 1").toString(), "Mine99.0");

    cards["Name"] = "Gone";
    elsewhere.execute("DELETE FROM Card WHERE Number = 1");
    EXPECT_EQ(errorOf([&] { cards.update(); }), ErrorNumber::RecordDeleted);
    cards.cancel();
    // The deleted record keeps its place in the recordset: reading its field throws, valueAt gives
    // Null, and moveNext goes on to card 2.
    EXPECT_EQ(errorOf([&] { cards["Name"]; }), ErrorNumber::RecordDeleted);
    EXPECT_TRUE(cards.valueAt(0, 0).isNull());
    cards.moveNext();
    EXPECT_EQ(cards["Number"].toString(), "2");
}

// Without AUTOINCREMENT SQLite gives a new row the highest row id plus 1. Once the last row is
// deleted, the next one inserted takes over its id, so the id alone does not identify a record.
TEST_F(RecordsetTest, NeverTakesAStrangerWithTheSameRowIdForItsRecord) {
    db.execute("CREATE TABLE Site (SiteID TEXT PRIMARY KEY)");
    Workspace other;
    Database elsewhere = other.open(db.path());
    // With 3 sites, '3' has row id 3; deleting it and inserting '050' gives '050' the row id 3.
    // The same happens with 3000.
    for (const int sites : {3, 3000}) {
        db.execute("DELETE FROM Site");
        db.execute(
            "WITH N(i) AS (VALUES (1) UNION ALL SELECT i + 1 FROM N WHERE i < ?) "
            "INSERT INTO Site SELECT i FROM N",
            sites);
        Recordset seen = db.edit("Site"), unseen = db.edit("Site");
        seen.moveLast();
        const Recordset::Bookmark newest = seen.bookmark();
        seen["SiteID"] = "mine";
        elsewhere.execute("DELETE FROM Site WHERE SiteID = ?", sites);
        elsewhere.execute("INSERT INTO Site VALUES ('050')");

        // This recordset has not read the row before, and must still show a gap there instead of
        // '050'.
        EXPECT_TRUE(unseen.valueAt(sites - 1, 0).isNull());
        EXPECT_FALSE(unseen.findFirst("SiteID = '050'"));
        EXPECT_EQ(errorOf([&] { seen.update(); }), ErrorNumber::RecordDeleted);
        // Removing a record that is already gone throws nothing, and must not delete '050' in its
        // stead.
        seen.remove();
        EXPECT_EQ(db.value("SELECT count(*) FROM Site WHERE SiteID = '050'"), 1);
        seen.requery();
        EXPECT_EQ(errorOf([&] { seen.moveTo(newest); }), ErrorNumber::InvalidBookmark);
    }

    // Without a key, only what was seen of a record tells it from another.
    Recordset rows = db.edit("Transactions");
    // Here '0005' takes the row id of '0004'. As the table has no key, this looks like the same
    // record with other values, hence RecordChanged and not RecordDeleted.
    rows.moveLast();
    rows.edit();
    elsewhere.execute("DELETE FROM Transactions WHERE TransNum = '0004'");
    elsewhere.execute("INSERT INTO Transactions (TransNum) VALUES ('0005')");
    EXPECT_EQ(errorOf([&] { rows.remove(); }), ErrorNumber::RecordChanged);
    EXPECT_EQ(db.value("SELECT count(*) FROM Transactions"), 4);
}

TEST_F(RecordsetTest, ListsNoStrangerAmongOldRowsThatItHasNotLookedAt) {
    db.execute("CREATE TABLE Fleet (Card TEXT PRIMARY KEY, Account TEXT)");
    // Makes 3000 rows with the keys ours1 to ours3000; ?1 stands in two places but is bound once.
    const QString fill =
        "WITH N(i) AS (VALUES (1) UNION ALL SELECT i + 1 FROM N WHERE i < 3000) "
        "INSERT INTO Fleet SELECT ?1 || i, ?1 FROM N";
    db.execute(fill, "ours");
    Recordset ours = db.edit("SELECT * FROM Fleet WHERE Account = ?", "ours");
    Workspace other;
    Database elsewhere = other.open(db.path());
    elsewhere.execute("UPDATE Fleet SET Account = 'moved' WHERE Card = 'ours10'");
    // The key is unchanged, so this is still the same record, and its new value is shown although
    // it no longer meets the condition of the recordset.
    EXPECT_EQ(ours.valueAt(9, 1), "moved");

    // Row ids 101 to 3100 now go to the rows of theirs, so from position 100 on the ids in the old
    // list belong to strangers.
    elsewhere.execute("DELETE FROM Fleet WHERE _rowid_ > 100");
    elsewhere.execute(fill, "theirs");
    EXPECT_EQ(ours.valueAt(99, 0), "ours100");
    EXPECT_TRUE(ours.valueAt(100, 0).isNull());
    EXPECT_FALSE(ours.findFirst("Account = 'theirs'"));
    ours.moveTo(qint64(200));
    // Position 200 holds row id 201, now one of theirs. Editing is refused and removing leaves the
    // stranger alone, which the count of 3000 proves.
    EXPECT_EQ(errorOf([&] { ours.edit(); }), ErrorNumber::RecordDeleted);
    ours.remove();
    EXPECT_EQ(db.value("SELECT count(*) FROM Fleet WHERE Account = 'theirs'"), 3000);
}

TEST_F(RecordsetTest, DropsNoEditSilently) {
    Recordset cards = db.edit("Card");
    cards["Name"] = "Changed";
    // While an edit is pending, leaving the record, adding another and requerying are refused, and
    // the edit stays to be saved.
    EXPECT_EQ(errorOf([&] { cards.moveNext(); }), ErrorNumber::EditPending);
    EXPECT_EQ(errorOf([&] { cards.add(); }), ErrorNumber::EditPending);
    EXPECT_EQ(errorOf([&] { cards.requery(); }), ErrorNumber::EditPending);
    cards.update();
    EXPECT_EQ(db.value("SELECT Name FROM Card WHERE Id = 1"), "Changed");
    cards["Name"] = "Changed";  // as it is
    // Assigning the value that a field already has leaves nothing to save, so moving on is
    // allowed.
    EXPECT_EQ(errorOf([&] { cards.moveNext(); }), 0);
}

TEST_F(RecordsetTest, ShowsFieldsOfOtherTablesAndWritesOnlyItsOwn) {
    // Why is looked up for each transaction, and the order can use it. SQLite counts Null as the
    // smallest value, so in descending order '0002' comes last.
    Recordset rows = db.edit(
        Query{.table = "Transactions",
              .where = "BadOD = ?",
              .order = "Why DESC",
              .shown = {{"Why", "SELECT ReasonText FROM ODReason WHERE ODReason = Transactions.ODReason"}}},
        true);
    EXPECT_EQ(all(rows, "Why"), QStringList({"Too high", "Lower", ""}));
    rows.moveLast();
    EXPECT_EQ(errorOf([&] { rows["Why"] = "None"; }), ErrorNumber::ReadOnly);
    // A field may be named with its table, which is needed to tell it from the table ODReason.
    rows["Transactions.ODReason"] = 2;
    rows["BadOD"] = false;
    rows.update();
    // Why is looked up again after the update, now for reason 2. The record stays in the recordset
    // although its BadOD no longer fits the condition.
    EXPECT_EQ(rows["Why"].toString(), "Too high");

    ASSERT_TRUE(rows.findFirst("Why = ?", "Lower"));
    // Takes away transaction '0001' alone; the reason shown with it stays in ODReason.
    rows.remove();
    EXPECT_EQ(db.value("SELECT count(*) FROM Transactions").toInt(), 3);
    EXPECT_EQ(db.value("SELECT count(*) FROM ODReason").toInt(), 2);
}

TEST_F(RecordsetTest, FindsByConditionAndKeepsTheRowWhenThereIsNone) {
    // The recordset has a parameter of its own, 100, beside those of the conditions below. Its
    // rows come as 3, 2, 1.
    Recordset cards = db.edit("SELECT * FROM Card WHERE Odometer < ? ORDER BY Number DESC", 100);
    EXPECT_TRUE(cards.findFirst("Name = ?", "o'brien \"BOB\""));
    EXPECT_EQ(cards["Number"].toString(), "3");
    EXPECT_TRUE(cards.findFirst("Name = ? OR Odometer = ?", "ANN", 5));
    EXPECT_EQ(cards["Number"].toString(), "2");
    // The search begins behind the current row, so it finds card 1 and not card 2 again. When it
    // finds nothing, the current row stays.
    EXPECT_TRUE(cards.findNext("Name = 'ann'"));
    EXPECT_EQ(cards["Number"].toString(), "1");
    EXPECT_FALSE(cards.findNext("Name = 'ann'"));
    EXPECT_EQ(cards["Number"].toString(), "1");

    // Odometer is 100 for the Numbers 100, 400 and 700. The recordset leaves out 700 and runs
    // backwards, so 400 must come before 100.
    db.execute(
        "WITH N(i) AS (VALUES (10) UNION ALL SELECT i + 1 FROM N WHERE i < 999) "
        "INSERT INTO Card (Number, Odometer) SELECT i, i % 300 FROM N");
    Recordset many = db.edit("SELECT * FROM Card WHERE Number <> '700' ORDER BY Id DESC");
    QStringList found;
    while (many.findNext("Odometer = 100")) found << many["Number"].toString();
    EXPECT_EQ(found, QStringList({"400", "100"}));
}

TEST_F(RecordsetTest, OpensTheRecordsOfOneTableAndRefusesAllElse) {
    // Empty values mean an accepted query without rows, a null pointer a refused one. DISTINCT,
    // FROM and GROUP BY also stand inside the conditions of accepted queries, so looking for the
    // bare words cannot decide the matter.
    const struct {
        const char *sql;
        const char *values;  // of the first field; none: refused
    } cases[] = {
        {"Card", "1 2 3"},
        {"select Id, [Name]\nfrom \"Card\" where Card.Number <> '1' order by Number DESC", "1 3"},
        {"SELECT * FROM Card WHERE Number IS DISTINCT FROM '1'", "1 3"},
        {"SELECT * FROM Card WHERE Number IN (SELECT max(ODReason) FROM Transactions GROUP BY BadOD)", "3"},
        {"SELECT Id FROM Card WHERE Id > 5", ""},
        {"SELECT Card.* FROM ODReason JOIN Card", nullptr},
        {"SELECT * FROM Transactions LEFT JOIN ODReason USING (ODReason)", nullptr},
        {"SELECT * FROM (Transactions JOIN ODReason)", nullptr},
        {"SELECT row_number() OVER () FROM Card", nullptr},
        {"SELECT DISTINCT Name FROM Card", nullptr},
        {"SELECT Name FROM Card WHERE Id > 0 GROUP BY Name", nullptr},
        {"SELECT Id FROM Card WHERE Id = 1 UNION SELECT 7", nullptr},
        {"SELECT Number FROM Card ORDER BY 1", nullptr},
        {"SELECT Number FROM Card WHERE Id > 0 ORDER BY 1", nullptr},
        {"Names", nullptr},
    };
    for (const auto &[sql, values] : cases) {
        QStringList found;
        const int error = errorOf([&, sql = sql] {
            for (Recordset rows = db.edit(sql); !rows.eof(); rows.moveNext()) found << rows[0].toString();
        });
        EXPECT_EQ(error, values ? 0 : int(ErrorNumber::StatementFailed)) << sql;
        // A null QString equals an empty one, so for a refused query this checks that no row was
        // read.
        EXPECT_EQ(found.join(' '), QString(values)) << sql;
    }
    // A window function in a shown field is refused just as in a SELECT.
    EXPECT_EQ(errorOf([&] {
                  db.edit(Query{.table = "Card", .shown = {{"Rank", "row_number() OVER ()"}}});
              }),
              ErrorNumber::StatementFailed);
    EXPECT_EQ(errorOf([&] { db.edit("SELECT Colour FROM Card"); }), ErrorNumber::UnknownName);
    // Text that is no SELECT is taken whole as the name of a table, and there is none of that
    // name.
    EXPECT_EQ(errorOf([&] { db.edit("Cards; DROP TABLE Card"); }), ErrorNumber::TableNotFound);
}

TEST_F(RecordsetTest, SavesNothingIntoADatabaseThatWasRemoved) {
    Recordset cards = db.edit("Card");
    cards["Name"] = "Changed";
    // Linux lets a program go on writing to a file that has been removed, so without a check the
    // change would vanish with no error. The other two are SQLite's companions of a database in
    // WAL mode.
    for (const char *ending : {"", "-wal", "-shm"}) QFile::remove(db.path() + ending);
    EXPECT_EQ(errorOf([&] { cards.update(); }), ErrorNumber::DatabaseNotFound);
    // The edit is still there, not lost with the file.
    EXPECT_EQ(cards.editMode(), Recordset::Editing);
    EXPECT_EQ(errorOf([&] { db.execute("DELETE FROM Card"); }), ErrorNumber::DatabaseNotFound);
}

TEST_F(RecordsetTest, FollowsASchemaThatAnotherTaskChanges) {
    Recordset before = db.edit("Card");
    Workspace other;
    Database elsewhere = other.open(db.path());
    // SQLite also shows the default of an added column in the rows stored before it.
    elsewhere.execute("ALTER TABLE Card ADD COLUMN Colour TEXT DEFAULT 'red'");
    // The older recordset goes on working with its own fields, while one opened now has the new
    // column as well.
    EXPECT_TRUE(before.findFirst("Number = 2"));
    EXPECT_EQ(before["Name"].toString(), "ann");
    EXPECT_EQ(db.edit("Card")["Colour"].toString(), "red");
}
