#include "platform/database/database.h"
#include "scratch.h"

namespace {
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
constexpr const char *reasons =
    "SELECT * FROM Transactions LEFT JOIN ODReason ON Transactions.ODReason = ODReason.ODReason "
    "WHERE BadOD = TRUE ORDER BY TransNum";

class RecordsetTest : public testing::Test {
protected:
    Scratch scratch;
    Workspace workspace;
    Database db = workspace.open(scratch.database("Cards.db", tables));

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
    EXPECT_EQ(errorOf([&] { cards.moveNext(); }), ErrorNumber::NoCurrentRecord);
    EXPECT_EQ(errorOf([&] { cards.value(0); }), ErrorNumber::NoCurrentRecord);

    cards.moveTo(1);
    const Recordset::Bookmark second = cards.bookmark();
    cards.add();
    cards["Number"] = "0";
    EXPECT_EQ(cards["Retries"].toInt(), 3);
    EXPECT_EQ(cards["StatCode"].toString(), "00");
    cards.update();
    EXPECT_EQ(cards["Number"].toString(), "2");
    cards.moveToLastModified();
    EXPECT_EQ(cards["Id"].toInt(), 4);
    EXPECT_EQ(cards["StatCode"].toString(), "00");
    EXPECT_EQ(cards.position(), 3);

    cards.requery();
    EXPECT_EQ(all(cards, "Number"), QStringList({"0", "1", "2", "3"}));
    cards.moveTo(second);
    EXPECT_EQ(cards["Number"].toString(), "2");
    cards.remove();
    EXPECT_EQ(cards["Number"].toString(), "3");
    EXPECT_EQ(errorOf([&] { cards.moveTo(second); }), ErrorNumber::InvalidBookmark);
    cards.remove();
    EXPECT_TRUE(cards.eof());
    EXPECT_EQ(db.value("SELECT count(*) FROM Card").toInt(), 2);
}

TEST_F(RecordsetTest, HoldsAnEditUntilItIsWritten) {
    Recordset card = db.edit("SELECT * FROM Card WHERE Number = ?", 1);
    card["Name"] = "Zoë";
    card["Odometer"] = " 12.5";
    card["ExpDate"] = "2/28/2027";
    card["Modified"] = true;
    EXPECT_EQ(errorOf([&] { card["Retries"] = 256; }), ErrorNumber::Overflow);
    EXPECT_EQ(errorOf([&] { card["Retries"] = "few"; }), ErrorNumber::WrongType);
    EXPECT_EQ(errorOf([&] { card["Colour"] = 1; }), ErrorNumber::ItemNotFound);
    EXPECT_EQ(card["Name"].toString(), QString::fromUtf8("Zoë"));
    EXPECT_EQ(db.value("SELECT Name FROM Card WHERE Number = 1").toString(), "Ann");

    card["Number"] = 2;
    EXPECT_EQ(errorOf([&] { card.update(); }), ErrorNumber::DuplicateKey);
    EXPECT_EQ(card.editMode(), Recordset::Editing);
    card["Number"] = 5;
    card.update();
    EXPECT_EQ(errorOf([&] { card.update(); }), ErrorNumber::UpdateWithoutEdit);
    EXPECT_EQ(
        db.value("SELECT Name || Odometer || ExpDate || Modified FROM Card WHERE Number = '5'").toString(),
        QString::fromUtf8("Zoë12.52027-02-281"));

    card["Name"] = nullptr;
    card.cancel();
    EXPECT_EQ(card["Name"].toString(), QString::fromUtf8("Zoë"));
    card["Name"] = "";
    card.update();
    EXPECT_FALSE(card["Name"].isNull());
}

TEST_F(RecordsetTest, KeepsTheEditWhenTheTransactionAroundItFails) {
    db.execute("CREATE TABLE Used (Number INT REFERENCES Card (Number) DEFERRABLE INITIALLY DEFERRED)");
    Recordset cards = db.edit("SELECT * FROM Card");
    const qint64 count = cards.count();
    const auto save = [&](int used) {
        Transaction saving(workspace);
        db.execute("INSERT INTO Used VALUES (?)", used);
        cards.update(saving);
    };
    cards.add();
    cards["Number"] = 70;
    EXPECT_EQ(errorOf([&] { save(71); }), ErrorNumber::RelatedRecordMissing);
    EXPECT_EQ(cards.count(), count);
    EXPECT_EQ(cards.editMode(), Recordset::Adding);
    save(70);
    EXPECT_EQ(cards.count(), count + 1);

    cards.moveToLastModified();
    cards["Number"] = 72;
    EXPECT_EQ(errorOf([&] { save(71); }), ErrorNumber::RelatedRecordMissing);
    EXPECT_EQ(cards["Number"].toInt(), 72);
    EXPECT_EQ(cards.editMode(), Recordset::Editing);
}

TEST_F(RecordsetTest, NoticesWhatOthersDidToTheRow) {
    Workspace other;
    Database elsewhere = other.open(db.path());
    Recordset cards = db.edit("SELECT * FROM Card ORDER BY Number");
    cards["Name"] = "Mine";
    elsewhere.execute("UPDATE Card SET Name = 'ANN', Odometer = 99 WHERE Number = 1");
    EXPECT_EQ(errorOf([&] { cards.update(); }), ErrorNumber::RecordChanged);
    cards.update();  // on purpose now, and without a change to the other fields
    EXPECT_EQ(db.value("SELECT Name || Odometer FROM Card WHERE Number = 1").toString(), "Mine99.0");

    cards["Name"] = "Gone";
    elsewhere.execute("DELETE FROM Card WHERE Number = 1");
    EXPECT_EQ(errorOf([&] { cards.update(); }), ErrorNumber::RecordDeleted);
    cards.cancel();
    EXPECT_EQ(errorOf([&] { cards["Name"]; }), ErrorNumber::RecordDeleted);
    EXPECT_TRUE(cards.valueAt(0, 0).isNull());
    cards.moveNext();
    EXPECT_EQ(cards["Number"].toString(), "2");
}

TEST_F(RecordsetTest, EditsTheTablesOfAJoin) {
    Recordset rows = db.edit(reasons);
    EXPECT_EQ(all(rows, "ReasonText"), QStringList({"Lower", "", "Too high"}));
    rows.moveTo(1);
    EXPECT_TRUE(rows["ODReason"].isNull());
    rows["Transactions.ODReason"] = 2;
    rows["BadOD"] = false;
    rows.update();
    EXPECT_EQ(rows["ReasonText"].toString(), "Too high");
    EXPECT_EQ(rows["ODReason.ODReason"].toInt(), 2);
    rows["ReasonText"] = "High";
    rows.update();

    rows.add();
    rows["TransNum"] = "0005";
    rows["ODReason"] = 1;
    rows.update();
    rows.moveToLastModified();
    EXPECT_EQ(rows["ReasonText"].toString(), "Lower");
    rows.remove();
    rows.requery();
    EXPECT_EQ(all(rows, "ReasonText"), QStringList({"Lower", "High"}));
    EXPECT_EQ(db.value("SELECT count(*) FROM ODReason").toInt(), 2);
}

TEST_F(RecordsetTest, FindsByConditionAndKeepsTheRowWhenThereIsNone) {
    Recordset cards = db.edit("SELECT * FROM Card WHERE Odometer < ? ORDER BY Number DESC", 100);
    EXPECT_TRUE(cards.findFirst("Name = ?", "o'brien \"BOB\""));
    EXPECT_EQ(cards["Number"].toString(), "3");
    EXPECT_TRUE(cards.findFirst("Name = ? OR Odometer = ?", "ANN", 5));
    EXPECT_EQ(cards["Number"].toString(), "2");
    EXPECT_TRUE(cards.findNext("Name = 'ann'"));
    EXPECT_EQ(cards["Number"].toString(), "1");
    EXPECT_FALSE(cards.findNext("Name = 'ann'"));
    EXPECT_EQ(cards["Number"].toString(), "1");

    Recordset sums = db.edit("SELECT Name, sum(Odometer) AS Total FROM Card GROUP BY Name ORDER BY Name");
    EXPECT_TRUE(sums.findFirst("Total = ?", 30));
    EXPECT_EQ(sums.position(), 0);
    EXPECT_TRUE(sums.findNext("Total = 30"));
    EXPECT_EQ(sums.position(), 1);
}

TEST_F(RecordsetTest, OpensWhateverCanBeSelected) {
    const struct {
        const char *sql;
        const char *values;  // of the first field
        bool writable;
    } cases[] = {
        {"Card", "1 2 3", true},
        {"select Id -- ORDER BY Name\nfrom [Card] as C /* WHERE */ where C.Number <> '1' order by C.Number;",
         "3 1", true},
        {"SELECT Number FROM Card ORDER BY 1", "1 2 3", true},
        {"SELECT Number, -Odometer AS Number2 FROM Card ORDER BY Number2", "3 2 1", true},
        {"SELECT Odometer * 2 AS Twice FROM Card ORDER BY Twice LIMIT 2", "20 40", false},
        {"SELECT T.ODReason AS ODReason, R.ReasonText FROM Transactions T, ODReason R WHERE R.ODReason = "
         "T.ODReason "
         "ORDER BY ODReason, TransNum",
         "1 2 2", true},
        {"SELECT Id, (SELECT count(*) FROM ODReason) FROM Card ORDER BY \"Odometer\" DESC", "1 3 2", true},
        {"SELECT A.Id FROM Card AS A JOIN Card AS B ON A.Odometer < B.Odometer ORDER BY A.Id, B.Id", "2 2 3",
         false},
        {"SELECT DISTINCT ODReason FROM Transactions WHERE ODReason > 0", "1 2", false},
        {"SELECT max(Id) FROM Card", "3", false},
        {"SELECT Id FROM Card WHERE Id = 1 UNION SELECT 7", "1 7", false},
        {"SELECT Number FROM (SELECT Number FROM Card WHERE Id = 2)", "1", false},
        {"Names", "O'Brien_\"Bob\" Ann ann", false},
        {"SELECT Id FROM Card WHERE Id > 5", "", true},
    };
    for (const auto &[sql, values, writable] : cases) {
        Recordset records = db.edit(sql);
        QStringList found;
        for (; !records.eof(); records.moveNext()) found << records[0].toString().replace(' ', '_');
        EXPECT_EQ(found.join(' '), values) << sql;
        const auto write = [&] {
            records.add();
            records[0] = 1;
        };
        EXPECT_EQ(errorOf(write), writable ? 0 : int(ErrorNumber::ReadOnly)) << sql;
    }
    EXPECT_EQ(errorOf([&] { db.edit("SELECT Colour FROM Card"); }), ErrorNumber::UnknownName);
    EXPECT_EQ(errorOf([&] { db.edit("Cards; DROP TABLE Card"); }), ErrorNumber::TableNotFound);

    Recordset chosen =
        db.edit("SELECT ? || Name AS Title, Name FROM Card WHERE Number = ? ORDER BY Name", "Mr ", 1);
    EXPECT_EQ(chosen["Title"].toString(), "Mr Ann");
    EXPECT_TRUE(chosen.findFirst("Title = ?", "Mr Ann"));
}

TEST_F(RecordsetTest, FollowsASchemaThatAnotherTaskChanges) {
    Recordset before = db.edit("Card");
    Workspace other;
    Database elsewhere = other.open(db.path());
    elsewhere.execute("ALTER TABLE Card ADD COLUMN Colour TEXT DEFAULT 'red'");
    EXPECT_TRUE(before.findFirst("Number = 2"));
    EXPECT_EQ(before["Name"].toString(), "ann");
    EXPECT_EQ(db.edit("Card")["Colour"].toString(), "red");
}
