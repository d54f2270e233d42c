/*
 * Checks which database folder is in force after a data folder was copied, moved or chosen
 * elsewhere. The fixture builds the folder "live" in a temporary root, and copy() duplicates it
 * and enters the duplicate. The environment variable HALCYON_SETTINGS says whose settings are
 * read, so it decides where each later call looks.
 */
#include "domain/datafolder.h"
#include "domain/settingskeys.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

namespace {
class DataFolder : public testing::Test {
protected:
    /// The folder "live" with a database, and the settings that an earlier version wrote.
    DataFolder() {
        QDir(root.path()).mkpath("live");
        EXPECT_TRUE(QFile(at("live/HFW.mdb")).open(QFile::WriteOnly));
        // Comes before the first set(), so that the values land in live/settings.ini, which copy()
        // takes along.
        enter("live");
        settings.set(SettingName::DatabaseFolder, at("live/"));
        settings.set(SettingName::DatabaseName, "HFW.mdb");
    }
    ~DataFolder() override { qputenv("HALCYON_SETTINGS", usual); }

    QString at(const QString &name) const { return root.filePath(name); }
    void enter(const QString &name) { qputenv("HALCYON_SETTINGS", at(name + "/settings.ini").toUtf8()); }
    void copy(const QString &from, const QString &to) {
        QDir(root.path()).mkpath(to);
        for (const QString file : {"/HFW.mdb", "/settings.ini"}) QFile::copy(at(from + file), at(to + file));
        enter(to);
    }

    // Members are initialized before the constructor's body, so this still holds the value from
    // before enter().
    const QByteArray usual = qgetenv("HALCYON_SETTINGS");
    const QTemporaryDir root;
    Settings settings{SettingsKey::Database};
};
}  // namespace

TEST_F(DataFolder, IsItsOwnWhenCopiedOrMovedWithTheFullPathsOfAnEarlierVersion) {
    copy("live", "trial");
    EXPECT_EQ(databaseFolder(), at("trial/"));
    // The answer must not depend on whether the original still exists.
    EXPECT_TRUE(QDir(at("live")).removeRecursively());
    EXPECT_EQ(databaseFolder(), at("trial/"));

    setDatabaseFolder(databaseFolder());
    copy("trial", "third");
    EXPECT_EQ(databaseFolder(), at("third/"));
    EXPECT_EQ(OwnPaths().full(at("live/HFW.mdb")), at("third/HFW.mdb"))
        << "an event that was never saved again";
    // The name "live2" begins like "live" but is another folder. A bare comparison of prefixes
    // would turn it into a path under "third".
    EXPECT_EQ(OwnPaths().full(at("live2/HFW.mdb")), at("live2/HFW.mdb"));
}

TEST_F(DataFolder, KeepsADatabaseThatWasChosenElsewhere) {
    QDir(root.path()).mkpath("elsewhere");
    // The second folder doesn't exist, and the choice is kept all the same.
    for (const QString &chosen : {at("elsewhere"), QString("/media/ann/unplugged")}) {
        settings.set(SettingName::DatabaseFolder, chosen);
        EXPECT_EQ(databaseFolder(), chosen);
    }
    // The same folder is chosen twice: from within "live" it is the own one, from within "trial" a
    // foreign one that has to stay.
    setDatabaseFolder(at("live"));
    copy("live", "trial");
    setDatabaseFolder(at("live"));
    EXPECT_EQ(databaseFolder(), at("live"));
}
