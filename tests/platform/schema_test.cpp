/*
 * Checks how a database is built from a schema text and how Schema changes one that already holds
 * records. Before each test the fixture builds the same three tables, with rows, relations, a
 * query and a property, into a fresh database. SchemaText and SchemaChange are two names for that
 * fixture: the first group tests the reading of the text and its error messages, the second the
 * changes. Several tests compare definitions, records or SQLite's integrity check afterwards,
 * since a change must carry along the data and whatever refers to it.
 */
#include "platform/database/schematext.h"
#include "scratch.h"

#include <functional>

namespace {
// In the rows an empty value is Null while "" is an empty string; inside quotation marks a doubled
// mark stands for one and a bar belongs to the value. No row gives Opened or Rank, so these show
// the defaults. SiteTanks cascades and TankReadings does not, on which the tests of relations
// rest.
constexpr const char *sites = R"(
# Sites, their tanks and what stands in them.
table Site
    SiteId  Text 3
    Name    Text 100 nonempty description "What the signs say"
    Opened  DateTime default 2001-02-03
    Closed  YesNo
    Rank    Integer required default 7
    Memo    Memo
    primary PrimaryKey SiteId
    unique ByName Name, Opened
table SiteProducts
    SiteId  Text 3
    TankId  Text 2
    Level   Double
    primary PrimaryKey SiteId, TankId
    index "By level" Level
table Reading
    ID      Counter
    SiteId  Text 3
    TankId  Text 2
    Gross   Double
    primary PrimaryKey ID
rows Site SiteId | Name | Closed | Memo
    001 | Mill Valley | Yes | ""
    002 | "Say ""hi"" | Inn" | No |
rows SiteProducts SiteId | TankId
    001 | 1
    001 | 2
    002 | 1
rows Reading SiteId | TankId | Gross
    001 | 1 | 12.5
    001 | 2 |
relation SiteTanks Site SiteId -> SiteProducts SiteId cascade
relation TankReadings SiteProducts SiteId, TankId -> Reading SiteId, TankId
query OpenSites
    SELECT SiteId, Name
    FROM Site WHERE Closed = FALSE
property DBVersion Integer 0
)";

// The members depend on each other in this order: db is opened from scratch and workspace, and
// schema works on db.
struct Sites : testing::Test {
    Scratch scratch;
    Workspace workspace;
    // This statement makes no table, so the text is built into a database without any.
    Database db = workspace.open(scratch.database("Sites.db", "PRAGMA user_version = 1"));
    Schema schema{db};

    // Runs before each test, so a test may change or destroy what it likes.
    void SetUp() override { build(db, sites); }
    // Gives the first field of the first row, so a test that wants several rows joins them with
    // group_concat.
    QString text(const char *select) { return db.value(select).toString(); }
    int count(const char *table) { return db.value("SELECT count(*) FROM " + quotedName(table)).toInt(); }
};
}  // namespace

using SchemaText = Sites;
using SchemaChange = Sites;

TEST_F(SchemaText, MakesWhatItNames) {
    EXPECT_EQ(schema.tables(), QStringList({"Reading", "Site", "SiteProducts"}));
    // The words of the text turn into flags: nonempty is the second false of Name, required the
    // true of Rank. What is left out here must have its default in the table too.
    const TableDef expected{
        "Site",
        {
            {"SiteId", FieldType::Text, 3},
            {"Name", FieldType::Text, 100, {}, "What the signs say", false, false},
            {"Opened", FieldType::DateTime, 0, "2001-02-03"},
            {"Closed", FieldType::YesNo},
            {"Rank", FieldType::Integer, 0, "7", {}, true},
            {"Memo", FieldType::Memo},
        },
        {{"PrimaryKey", {"SiteId"}, true, true}, {"ByName", {"Name", "Opened"}, true}},
    };
    // Names are found whatever their case, but the definition comes back as it was written.
    EXPECT_TRUE(schema.table("site") == expected);
    EXPECT_EQ(schema.table("SiteProducts").indexes[1], (IndexDef{"By level", {"Level"}}));
    // The one word cascade sets both flags at the end.
    EXPECT_EQ(schema.relations()[0],
              (RelationDef{"SiteTanks", "Site", "SiteProducts", {"SiteId"}, {"SiteId"}, true, true}));
    EXPECT_EQ(schema.property("dbversion").toInt(), 0);
    EXPECT_EQ(schema.queries(), QStringList("OpenSites"));

    // Site 001 is closed, so the query has one row, whose doubled quotation marks and bar have
    // been read as part of the name.
    EXPECT_EQ(text("SELECT Name FROM OpenSites"), "Say \"hi\" | Inn");
    // The empty string of site 001 leaves nothing before the comma, and the Null of site 002 is
    // spelled out.
    EXPECT_EQ(text("SELECT group_concat(coalesce(Memo, 'Null')) FROM Site"), ",Null");
    // This is site 001: the date, then Rank 7, then 1 for Yes.
    EXPECT_EQ(text("SELECT Opened || Rank || Closed FROM Site"), "2001-02-0371");
}

TEST_F(SchemaText, TellsTheLineOfAnError) {
    const struct {
        const char *definition;
        const char *error;
    } cases[] = {
        {"table A\n    X Text\n", "line 2: The size is missing."},
        {"\n\ntable A\n    X Word 3\n", "line 4: There is no field type \"Word\"."},
        {"table A\n    X Long\n    X Long\ntable B\n    Y Long\n",
         "line 1: The table already has a field X."},
        {"table Site\n    X Long\n", "line 1: The database already has a table or query Site."},
        {"table A\n    X Long sorted\n", "line 2: \"sorted\" is not expected here."},
        {"rows Site SiteId | Name\n    003 | Inn\n    004\n", "line 3: The row has 1 values for 2 fields."},
        {"rows Site SiteId\n    003\n    001\n", "line 3: Another record already has the same SiteId."},
        {"rows Site SiteId | Rank\n    003 | first\n", "line 2: \"first\" is not a number."},
        {"rows Site Id\n", "line 1: Table Site has no field Id."},
        {"relation A Site SiteId Reading\n", "line 1: \"->\" is missing."},
        {"property A Integer \"1\n", "line 1: A quotation mark is missing."},
        {"query A\n    SELECT Number FROM Site\n", "line 1: The database has no field Number."},
        {"tabel A\n", "line 1: \"tabel\" is not expected here."},
        {"    X Long\n", "line 1: This line belongs to nothing."},
    };
    for (const auto &[definition, error] : cases) {
        try {
            build(db, definition);
            // Without this, a definition accepted by mistake would pass unnoticed, as the
            // comparison is made only when something is thrown.
            ADD_FAILURE() << "accepted: " << definition;
        } catch (const Error &thrown) {
            EXPECT_EQ(thrown.text(), error);
        }
    }
}

TEST_F(SchemaChange, FieldsOfAFilledTable) {
    // A second connection stays open during the changes, as another program would.
    Workspace other;
    const Database elsewhere = other.open(db.path());
    const char *const everything = "SELECT * FROM Site";
    // Read once with the six old fields; the same statement is read again below and must then know
    // the new ones.
    EXPECT_EQ(elsewhere.read(everything).begin().operator*().size(), 6);
    schema.addField("site", {"Code", FieldType::Text, 2, "00", "Made later"});
    schema.addField("Site", {"Any", FieldType::YesNo});
    // The position counts from 0, so City comes third, behind SiteId and Name. Without a position
    // a field goes to the end.
    schema.addField("Site", {"City", FieldType::Text, 20}, 2);
    schema.renameField("Site", "Code", "Short code");
    schema.dropField("Site", "Memo");
    QStringList names;
    for (const FieldDef &field : schema.table("Site").fields) names << field.name;
    EXPECT_EQ(names,
              QStringList({"SiteId", "Name", "City", "Opened", "Closed", "Rank", "Short code", "Any"}));
    EXPECT_EQ(schema.field("Site", "short CODE"),
              (FieldDef{"Short code", FieldType::Text, 2, "00", "Made later"}));
    // Rows that were there before get the default 00, and a YesNo without one gets 0: Mill Valley,
    // 7, 00 and 0 make "Mill Valley7000".
    EXPECT_EQ(text("SELECT group_concat(Name || Rank || \"Short code\" || Any) FROM Site"),
              "Mill Valley7000,Say \"hi\" | Inn7000");
    // The limit of 2 characters must hold under the new name of the field as well.
    EXPECT_EQ(errorOf([&] { db.execute("UPDATE Site SET \"Short code\" = '123'"); }),
              ErrorNumber::TextTooLong);
    EXPECT_EQ(elsewhere.read(everything).begin().operator*()["Short code"], Value("00"));
    EXPECT_EQ(schema.table("Site").indexes.size(), 2);
    // The result counts the site alone, not the tank that the cascade deletes with it.
    EXPECT_EQ(db.execute("DELETE FROM Site WHERE SiteId = '002'"), 1);
    EXPECT_EQ(count("SiteProducts"), 2);  // the relation has outlived the changes
    EXPECT_EQ(text("PRAGMA integrity_check"), "ok");
}

TEST_F(SchemaChange, RulesOfAField) {
    schema.addField("Site", {"Code", FieldType::Text, 4, "0000"});
    // The stored rows now hold what the cases below trip over: the Code '0000' twice and '' once,
    // and a Null in Memo.
    db.execute("INSERT INTO Site (SiteId, Name, Code) VALUES ('003', 'Inn', '')");
    // Each of the first five changes contradicts a stored value: '0000' is longer than 3, '' is
    // forbidden or no number, a Memo is Null, and '001' lies outside the rule. The last names a
    // field that does not exist.
    const struct {
        FieldDef field;
        int error;
    } cases[] = {
        {{"Code", FieldType::Text, 3}, ErrorNumber::TextTooLong},
        {{"Code", FieldType::Text, 4, {}, {}, false, false}, ErrorNumber::EmptyNotAllowed},
        {{"Code", FieldType::Long}, ErrorNumber::WrongType},
        {{"Memo", FieldType::Memo, 0, {}, {}, true}, ErrorNumber::ValueRequired},
        {{"SiteId", FieldType::Text, 3, {}, {}, false, true, "BETWEEN '002' AND '009'"},
         ErrorNumber::RuleBroken},
        {{"Missing", FieldType::Long}, ErrorNumber::ItemNotFound},
    };
    for (const auto &[field, error] : cases)
        EXPECT_EQ(errorOf([&] { schema.changeField("Site", field); }), error) << qPrintable(field.name);

    // Rows keep the default that they were stored with.
    schema.changeField("Site", {"Code", FieldType::Text, 5, "11111"});
    // This range takes in the stored keys, so the rule is accepted, and from then on it also
    // guards new rows, such as '010' below.
    schema.changeField("Site",
                       {"SiteId", FieldType::Text, 3, {}, {}, false, true, "BETWEEN '001' AND '009'"});
    db.execute("INSERT INTO Site (SiteId, Name) VALUES ('004', 'Hill')");
    // The third value is the empty Code of site 003; only the site added last has the new default.
    EXPECT_EQ(text("SELECT group_concat(Code) FROM Site"), "0000,0000,,11111");
    EXPECT_EQ(errorOf([&] { db.execute("INSERT INTO Site (SiteId, Name) VALUES ('010', 'Late')"); }),
              ErrorNumber::RuleBroken);
}

TEST_F(SchemaChange, RenamingATableTakesEverythingAlong) {
    // The query names the table that is renamed next, so its text has to follow.
    schema.saveQuery("Levels", "SELECT Site.Name, SiteProducts.* FROM SiteProducts JOIN Site USING (SiteId)");
    schema.renameTable("siteproducts", "SiteTanks");
    schema.renameField("SiteTanks", "TankId", "Tank");
    // The old name is free again. SQLite allows an index name once in a database, yet here two
    // tables each have their own "By level".
    schema.createTable({"SiteProducts", {{"TankId"}}, {{"By level", {"TankId"}}}});
    EXPECT_EQ(
        schema.table("SiteTanks").indexes,
        (std::vector<IndexDef>{{"PrimaryKey", {"SiteId", "Tank"}, true, true}, {"By level", {"Level"}}}));
    // The query must still read the three renamed tanks, not the new and empty SiteProducts, which
    // has no field Tank.
    EXPECT_EQ(text("SELECT count(Tank) FROM Levels"), "3");
    EXPECT_EQ(errorOf([&] { db.execute("INSERT INTO SiteTanks VALUES ('009', '1', 2)"); }),
              ErrorNumber::RelatedRecordMissing);
    // Tank 1 of site 001 has a reading, and that relation does not cascade.
    EXPECT_EQ(errorOf([&] { db.execute("DELETE FROM SiteTanks WHERE Tank = '1'"); }),
              ErrorNumber::RelatedRecords);
    EXPECT_EQ(text("PRAGMA integrity_check"), "ok");
}

TEST_F(SchemaChange, ThePrimaryKeyCanChange) {
    // SQLite by itself lets Null into a primary key that is not an INTEGER one, so this refusal
    // has to be asked for in the table.
    EXPECT_EQ(errorOf([&] { db.execute("INSERT INTO SiteProducts (SiteId) VALUES ('001')"); }),
              ErrorNumber::ValueRequired);
    schema.dropIndex("SiteProducts", "PrimaryKey");
    // Without the key, the tank with a Null is accepted. It becomes the fourth row.
    db.execute("INSERT INTO SiteProducts (SiteId) VALUES ('001')");
    const IndexDef key{"PrimaryKey", {"SiteId", "TankId"}, true, true};
    EXPECT_EQ(errorOf([&] { schema.createIndex("SiteProducts", key); }), ErrorNumber::ValueRequired);
    // This removes the Null but makes a second tank 2 of site 001, so the key fails for another
    // reason.
    db.execute("UPDATE SiteProducts SET TankId = '2' WHERE TankId IS NULL");
    EXPECT_EQ(errorOf([&] { schema.createIndex("SiteProducts", key); }), ErrorNumber::DuplicateKey);
    // Row 4 is the one inserted above; with tank 3 the pairs are unique and the key can be made.
    db.execute("UPDATE SiteProducts SET TankId = '3' WHERE rowid = 4");
    schema.createIndex("SiteProducts", key);
    // The key was made anew after "By level", so it now comes last.
    EXPECT_EQ(schema.table("SiteProducts").indexes.back(), key);
}

TEST_F(SchemaChange, RelationsCascadeOrRefuse) {
    // The order matters, as each case finds what those before it have left. The readings must be
    // gone before site 001 can be renamed, because the cascade changes the keys of its tanks, to
    // which the readings refer without cascading.
    const struct {
        const char *statement;
        int error;
    } cases[] = {
        {"INSERT INTO SiteProducts (SiteId, TankId) VALUES ('009', '1')", ErrorNumber::RelatedRecordMissing},
        {"UPDATE SiteProducts SET SiteId = '009' WHERE SiteId = '002'", ErrorNumber::RelatedRecordMissing},
        {"DELETE FROM SiteProducts", ErrorNumber::RelatedRecords},
        {"UPDATE SiteProducts SET TankId = '9' WHERE SiteId = '001'", ErrorNumber::RelatedRecords},
        {"DELETE FROM Site", ErrorNumber::RelatedRecords},  // for the readings of its tanks
        {"UPDATE SiteProducts SET TankId = '9' WHERE SiteId = '002'", 0},
        {"INSERT INTO Reading (SiteId, Gross) VALUES ('009', 1)", 0},  // an incomplete key belongs to nothing
        {"DELETE FROM Reading", 0},
        {"UPDATE Site SET SiteId = '00A' WHERE SiteId = '001'", 0},
        {"UPDATE Site SET SiteId = '00a' WHERE SiteId = '00A'", 0},
        {"DELETE FROM Site WHERE SiteId = '002'", 0},
    };
    for (const auto &[statement, error] : cases)
        EXPECT_EQ(errorOf([&] { db.execute(statement); }), error) << statement;
    // Even a change of case alone reaches the tanks, hence 00a and not 00A. The tank of site 002
    // went with its site.
    EXPECT_EQ(text("SELECT group_concat(SiteId || TankId) FROM SiteProducts"), "00a1,00a2");

    try {
        db.execute("INSERT INTO SiteProducts VALUES ('009', '1', 0)");
    } catch (const Error &error) {
        // The message names both tables, so a user can tell where the record is missing.
        EXPECT_EQ(error.text(),
                  "Table Site lacks the record that this one in table SiteProducts belongs to.");
    }
    schema.dropRelation("sitetanks");
    // With the relation gone, a tank without a site is accepted, and this very tank then keeps the
    // relation from being made again.
    db.execute("INSERT INTO SiteProducts VALUES ('009', '1', 0)");
    EXPECT_EQ(errorOf([&] {
                  schema.createRelation({"SiteTanks", "Site", "SiteProducts", {"SiteId"}});
              }),
              ErrorNumber::RelatedRecordMissing);
    // Only TankReadings is left; the refused relation has left no trace.
    EXPECT_EQ(schema.relations().size(), 1);
}

TEST_F(SchemaChange, FailuresHaveNumbersAndChangeNothing) {
    // The joined SQL of the whole schema serves as a fingerprint: a failure that changed any
    // definition would alter it.
    const QString before = text("SELECT group_concat(sql) FROM sqlite_schema");
    // The functions capture the fixture and run one after another in the loop below, on the same
    // database.
    const std::pair<int, std::function<void()>> cases[] = {
        {ErrorNumber::TableNotFound, [&] { schema.table("Sites"); }},
        {ErrorNumber::TableNotFound, [&] { schema.dropTable("Sites"); }},
        {ErrorNumber::TableExists,
         [&] {
             // Differs from the existing table in case alone, which is not enough for a new name.
             schema.createTable({"SITE", {{"A"}}});
         }},
        {ErrorNumber::TableExists, [&] { schema.renameTable("Reading", "Site"); }},
        {ErrorNumber::FieldExists,
         [&] {
             schema.createTable({"New", {{"A"}, {"a"}}});
         }},
        {ErrorNumber::FieldExists, [&] { schema.addField("Site", {"name"}); }},
        {ErrorNumber::FieldExists, [&] { schema.renameField("Site", "Memo", "Name"); }},
        {ErrorNumber::ValueRequired,
         [&] {
             // The existing rows would have no value for a required field without a default.
             schema.addField("Site", {"New", FieldType::Long, 0, {}, {}, true});
         }},
        {ErrorNumber::ItemNotFound, [&] { schema.dropField("Site", "Street"); }},
        {ErrorNumber::ItemInUse, [&] { schema.dropField("Site", "Name"); }},
        {ErrorNumber::ItemInUse, [&] { schema.dropTable("Site"); }},
        {ErrorNumber::ItemNotFound, [&] { schema.dropIndex("Site", "ByCity"); }},
        {ErrorNumber::ObjectExists,
         [&] {
             schema.createIndex("Site", {"BYNAME", {"Name"}});
         }},
        {ErrorNumber::ItemNotFound,
         [&] {
             schema.createIndex("Site", {"ByCity", {"City"}});
         }},
        {ErrorNumber::ItemNotFound, [&] { schema.dropRelation("Tanks"); }},
        {ErrorNumber::ObjectExists,
         [&] {
             schema.createRelation({"SiteTanks", "Site", "Reading", {"SiteId"}});
         }},
        {ErrorNumber::ItemNotFound,
         [&] {
             // Site would refer to Reading by SiteId, but no index of Reading makes SiteId alone
             // unique, which SQLite demands of the side referred to.
             schema.createRelation({"New", "Reading", "Site", {"SiteId"}});
         }},
        {ErrorNumber::ObjectExists, [&] { schema.saveQuery("opensites", "SELECT 1"); }},
        {ErrorNumber::TableNotFound, [&] { schema.saveQuery("New", "SELECT * FROM Missing"); }},
        {ErrorNumber::PropertyNotFound, [&] { schema.property("Version"); }},
    };
    for (const auto &[error, work] : cases) EXPECT_EQ(errorOf(work), error) << &work - &cases[0].second;
    EXPECT_EQ(text("SELECT group_concat(sql) FROM sqlite_schema"), before);
}

TEST_F(SchemaChange, BelongsToTheCallersTransaction) {
    const QString before = text("SELECT group_concat(sql) FROM sqlite_schema");
    {
        // Nothing commits this transaction, so the end of the block takes back whatever was done
        // in it.
        Transaction transaction(workspace);
        db.execute("UPDATE Site SET Rank = 9");
        schema.addField("Site", {"New", FieldType::Text, 3});
        schema.addField("Site", {"Newer", FieldType::Text, 3}, 1);
        // A change that fails inside the transaction undoes itself alone: the Rank of 9 and the
        // field New from before are still there below.
        EXPECT_EQ(errorOf([&] { schema.addField("Site", {"New"}); }), ErrorNumber::FieldExists);
        schema.renameTable("Site", "Place");
        schema.dropRelation("SiteTanks");
        schema.setProperty("DBVersion", 1);
        // One query covers three steps at once: the new name, the new field with Null in it, and
        // the changed Rank.
        EXPECT_EQ(text("SELECT DISTINCT Rank FROM Place WHERE New IS NULL"), "9");
    }
    // Definitions, records and the property are all back as they were, so Schema has committed
    // nothing on its own.
    EXPECT_EQ(text("SELECT group_concat(sql) FROM sqlite_schema"), before);
    EXPECT_EQ(text("SELECT DISTINCT Rank FROM Site"), "7");
    EXPECT_EQ(schema.property("DBVersion").toInt(), 0);
}

TEST_F(SchemaChange, TakesTablesMadeByOtherHands) {
    // CREATE TABLE AS copies columns and rows but no key or constraint, so this table lacks what
    // those made by Schema have.
    db.execute("CREATE TABLE Copy AS SELECT SiteId, Name, Rank FROM Site");
    db.execute("CREATE INDEX ByRank ON Copy (Rank)");
    schema.addField("Copy", {"Code", FieldType::Text, 2, "00"});
    schema.createIndex("Copy", {"PrimaryKey", {"SiteId"}, true, true});
    // Both copied rows get the default: 001, Rank 7 and Code 00 make "001700".
    EXPECT_EQ(text("SELECT group_concat(SiteId || Rank || Code) FROM Copy"), "001700,002700");
    // The index made by plain SQL must be found beside the new key, and outlast the changes.
    EXPECT_EQ(schema.table("Copy").indexes.size(), 2);
    EXPECT_EQ(text("PRAGMA integrity_check"), "ok");
}
