/*
 * Checks RegistryInfo against the settings store. What SaveRegistryInfo writes has to come back
 * through a fresh load, a stored database path has to outlast a save made without a database, and
 * a due backup follows from the stored frequency and date. The tests share the entries under
 * DatabaseKey, so each one sets those it depends on.
 */
#include "console/shell/registry.h"
#include "console/shell/globals.h"
#include "platform/system/settings.h"

#include <gtest/gtest.h>

using namespace console;

static const QString DatabaseKey = "Software\\Tarnwell\\Halcyon\\Database";

TEST(RegistryInfo, ReadsWhatItWrites) {
    RegistryInfo info;
    // The comma here and the semicolon in the modem string have to survive storage as part of one
    // value.
    info.AssignTheDBPath = "/data/Fleet, North";
    info.AssignDefaltDBName = "HFW.mdb";
    info.AssignBackupPath = "/backup/";
    info.AssignBkpFrequency = 7;
    info.AssignLastTimeBackup = QDate(2026, 2, 3);
    info.AssignReqPrompt = true;
    info.AssignCurModemString = "AT&F;E0";
    info.SaveRegistryInfo();
    // Dates are stored as month/day/two-digit year, so the load below has to turn "26" back into
    // 2026.
    EXPECT_EQ(Settings(DatabaseKey).text("BackLast"), "02/03/26");
    EXPECT_EQ(Settings("Software\\Tarnwell\\Settings\\Com Server").text("Modem Init"), "AT&F;E0");

    const RegistryInfo read = RegistryInfo::load();
    EXPECT_EQ(read.AssignTheDBPath, info.AssignTheDBPath);
    EXPECT_EQ(read.AssignDefaltDBName, info.AssignDefaltDBName);
    EXPECT_EQ(read.AssignBackupPath, info.AssignBackupPath);
    EXPECT_EQ(read.AssignBkpFrequency, 7);
    EXPECT_EQ(read.AssignLastTimeBackup, info.AssignLastTimeBackup);
    EXPECT_TRUE(read.AssignReqPrompt);
}

TEST(RegistryInfo, KeepsTheDatabaseLocationWhileThereIsNoDatabase) {
    Settings(DatabaseKey).set("Db Path", "/net/unplugged");
    RegistryInfo info = RegistryInfo::load();
    info.NoDatabase = true;
    // Saving this empty path must not overwrite the stored one while NoDatabase is set.
    info.AssignTheDBPath.clear();
    info.SaveRegistryInfo();
    EXPECT_EQ(RegistryInfo::load().AssignTheDBPath, "/net/unplugged");

    info.AssignTheDBPath = "/chosen";
    // NoDatabase is still set, but this global lets the new path through. It is reset because
    // later tests share it.
    gDefaultDBChanged = true;
    info.SaveRegistryInfo();
    gDefaultDBChanged = false;
    EXPECT_EQ(RegistryInfo::load().AssignTheDBPath, "/chosen");
}

TEST(RegistryInfo, KnowsWhenABackupIsDue) {
    struct Case {
        int frequency;
        const char *last;
        bool due;
    };
    // Against 28 February, a frequency of 7 is due after 8 and after exactly 7 days, but not after
    // 6. Zero and negative frequencies are not due even for a very old date, while an unreadable
    // date is.
    const Case cases[] = {
        {7, "02/20/26", true},  {7, "02/21/26", true},   {7, "02/22/26", false},  {1, "02/28/26", false},
        {0, "01/01/00", false}, {-1, "01/01/00", false}, {7, "not a date", true},
    };
    for (const Case &c : cases) {
        Settings(DatabaseKey).set("BackFreq", c.frequency);
        Settings(DatabaseKey).set("BackLast", c.last);
        // Saving the date just loaded must not change the answer: an unreadable one still has to
        // count as due afterwards.
        RegistryInfo::load().saveLastTimeBackup();  // as each start does
        EXPECT_EQ(RegistryInfo::load().isBackupDue(QDate(2026, 2, 28)), c.due)
            << c.frequency << " " << c.last;
    }
    // Unlike an unreadable date, a missing one loads as today.
    Settings(DatabaseKey).remove("BackLast");
    EXPECT_EQ(RegistryInfo::load().AssignLastTimeBackup, QDate::currentDate());
}
