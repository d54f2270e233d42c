/*
 * Checks how the SystemSettings row travels between the database and the global
 * SystemSettingsFlags. InitSystemSettings reads it, SaveSystemSettings writes it back, and
 * CleanTheDeletedCardTable acts on one of its flags and clears it. These functions take no
 * arguments but depend on gDBPath and gWorkspace, which the fixture sets first, while the tests
 * look at the same tables through db.
 */
#include "console/shell/systemsettings.h"
#include "console/shell/globals.h"
#include "platform/database/maintenance.h"
#include "platform/forms/messages.h"
#include "platform/system/files.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

using namespace console;

namespace {
class SystemSettingsTest : public testing::Test {
protected:
    SystemSettingsTest() {
        gDBPath = folder.filePath("HFW.mdb");
        copyDatabase(programFolder() + "hfwtmplt.dat", gDBPath);
        gWorkspace = std::make_unique<Workspace>("MainWS");
        db = gWorkspace->open(gDBPath);
        // The flags are global, so values from an earlier test could otherwise pass for values
        // read here.
        SystemSettingsFlags = {};
    }
    ~SystemSettingsTest() override {
        // Closes the handle before the workspace that opened it is destroyed.
        db.close();
        gWorkspace.reset();
    }

    QTemporaryDir folder;
    Database db;
};
}  // namespace

TEST_F(SystemSettingsTest, ReadsBackWhatItWrote) {
    // Joined by AND, the four columns give true only while each of them is still true, so a single
    // query shows whether a save has changed one.
    const char *notOffered = "AutoPin AND UpdateCards AND UpdateAnyModifiedCard AND R410CrdUsedInQul2";
    db.execute(
        "UPDATE SystemSettings SET AutoPin = TRUE, UpdateCards = TRUE, UpdateAnyModifiedCard = TRUE,"
        " R410CrdUsedInQul2 = TRUE");
    InitSystemSettings();
    EXPECT_TRUE(SystemSettingsFlags.UOM);
    EXPECT_EQ(SystemSettingsFlags.Days2SaveTrans, "30");
    EXPECT_FALSE(SystemSettingsFlags.AutoPin) << "the console doesn't offer it";

    SystemSettingsFlags.UOM = false;
    SystemSettingsFlags.LogCom = true;
    // An empty text is stored as NULL and has to come back as an empty text.
    SystemSettingsFlags.Days2SaveTrans.clear();
    SaveSystemSettings();
    EXPECT_TRUE(db.value("SELECT Days2SaveTrans FROM SystemSettings").isNull());
    // AutoPin is false in the flags but true in the table, so a save that wrote it would clear it
    // here.
    EXPECT_TRUE(db.value(QString("SELECT %1 FROM SystemSettings").arg(notOffered)).toBool());

    // Clears the flags, so that what follows can only come from the database.
    SystemSettingsFlags = {};
    InitSystemSettings();
    EXPECT_TRUE(SystemSettingsFlags.LogCom && SystemSettingsFlags.CalcMPG);
    EXPECT_FALSE(SystemSettingsFlags.UOM);
    EXPECT_EQ(SystemSettingsFlags.Days2SaveTrans, "");
}

TEST_F(SystemSettingsTest, KeepsItsValuesAndAddsNoRowWhereThereIsNone) {
    db.execute("DELETE FROM SystemSettings");
    // With no row to read, this value has to stay as it is.
    SystemSettingsFlags.LogCom = true;
    InitSystemSettings();
    EXPECT_TRUE(SystemSettingsFlags.LogCom);

    QStringList told;
    const MessageAnswers answers([&](const ShownMessage &message) {
        told += message.text;
        return QMessageBox::Ok;
    });
    // Without a row to update, the save tells the operator once and inserts nothing.
    SaveSystemSettings();
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(db.value("SELECT COUNT(*) FROM SystemSettings").toInt(), 0);
}

TEST_F(SystemSettingsTest, EmptiesTheDeletedCardsOncePerRequest) {
    db.execute("INSERT INTO CardDeleted (CardNumber) VALUES ('0001'), ('0002')");
    // The request is a column in the database, which InitSystemSettings copies into the flags.
    db.execute("UPDATE SystemSettings SET DelDeletedCards = TRUE");
    InitSystemSettings();
    ASSERT_TRUE(SystemSettingsFlags.DelDeletedCards);
    CleanTheDeletedCardTable();
    EXPECT_EQ(db.value("SELECT COUNT(*) FROM CardDeleted").toInt(), 0);
    // The request has to be withdrawn in the flags and in the table, or cards deleted later would
    // be emptied out without a new request.
    EXPECT_FALSE(SystemSettingsFlags.DelDeletedCards);
    EXPECT_FALSE(db.value("SELECT DelDeletedCards FROM SystemSettings").toBool());
}
