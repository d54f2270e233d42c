#include "platform/schematext.h"
#include "scratch.h"

namespace {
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

struct Sites : testing::Test {
    Scratch scratch;
    Workspace workspace;
    Database db = workspace.open(scratch.database("Sites.db", "PRAGMA user_version = 1"));
    Schema schema{db};

    void SetUp() override { build(db, sites); }
    QString text(const char *select) { return db.value(select).toString(); }
    int count(const char *table) { return db.value("SELECT count(*) FROM " + quotedName(table)).toInt(); }
};
}  // namespace

using SchemaText = Sites;

TEST_F(SchemaText, MakesWhatItNames) {
    EXPECT_EQ(schema.tables(), QStringList({"Reading", "Site", "SiteProducts"}));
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
    EXPECT_TRUE(schema.table("site") == expected);
    EXPECT_EQ(schema.table("SiteProducts").indexes[1], (IndexDef{"By level", {"Level"}}));
    EXPECT_EQ(schema.relations()[0],
              (RelationDef{"SiteTanks", "Site", "SiteProducts", {"SiteId"}, {"SiteId"}, true, true}));
    EXPECT_EQ(schema.property("dbversion").toInt(), 0);
    EXPECT_EQ(schema.queries(), QStringList("OpenSites"));

    EXPECT_EQ(text("SELECT Name FROM OpenSites"), "Say \"hi\" | Inn");
    EXPECT_EQ(text("SELECT group_concat(coalesce(Memo, 'Null')) FROM Site"), ",Null");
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
            ADD_FAILURE() << "accepted: " << definition;
        } catch (const Error &thrown) {
            EXPECT_EQ(thrown.text(), error);
        }
    }
}
