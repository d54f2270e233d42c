/*
 * Checks that Settings keeps, finds and removes values in an ini file of the test's own. The
 * fixture points HALCYON_SETTINGS at a path in a temporary folder before each test and puts the
 * former value back afterwards. Programs that a test starts inherit the variable, so they write to
 * the same file as the test. Several tests write through one Settings object and read through
 * another, to see that the value has reached the shared store.
 */
#include "platform/system/settings.h"
#include "platform/system/error.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

namespace {
/// Settings in a file of their own.
class SettingsTest : public testing::Test {
protected:
    void SetUp() override { qputenv("HALCYON_SETTINGS", file.toLocal8Bit()); }
    void TearDown() override { qputenv("HALCYON_SETTINGS", m_before); }

    QTemporaryDir folder;
    // Declared after folder, because its initializer asks folder for the path.
    QString file = folder.filePath("set-up/settings.ini");

private:
    // Read while the fixture is constructed, thus before SetUp replaces the variable.
    QByteArray m_before = qgetenv("HALCYON_SETTINGS");
};
}  // namespace

TEST_F(SettingsTest, ReadBackAsWritten) {
    Settings settings("Software\\Tarnwell\\Settings\\COM Server");
    // Texts that an ini file or a conversion could alter: quotes, separators, a closing backslash,
    // a line break, an escape like "%20"; "0012" must keep its zeros.
    const QStringList texts = {"",        " ",   "AT&FE0V1X4S7=120&C1", "C:\\Data\\", "a, b; \"c\"", "@x",
                               "äЖ\n%20", "0012"};
    for (const QString &text : texts) {
        settings.set("Modem Init", text);
        EXPECT_EQ(settings.find("Modem Init"), text);
    }
    settings.set("Height", -16777215);
    EXPECT_EQ(settings.number("Height"), -16777215);
}

TEST_F(SettingsTest, TellMissingFromEmpty) {
    Settings settings("Software\\Tarnwell\\Halcyon\\Database");
    EXPECT_FALSE(settings.exists());
    EXPECT_FALSE(settings.find("Db Path"));
    EXPECT_EQ(settings.text("Db Path", "Not Found"), "Not Found");

    settings.set("Db Path", "");
    EXPECT_TRUE(settings.exists());
    EXPECT_EQ(settings.text("Db Path", "Not Found"), "");
    // The value exists but its text is no number, so the default of 7 comes back.
    EXPECT_EQ(settings.number("Db Path", 7), 7);

    settings.remove("Db Path");
    EXPECT_FALSE(settings.exists());
}

TEST_F(SettingsTest, MatchKeysAndNamesWithoutRegardToCase) {
    Settings("Software\\Tarnwell\\Settings\\Com Server").set("Modem Init", "ATZ");
    Settings("SOFTWARE\\Tarnwell\\Settings\\COM Server\\Terminal").set("FontSize", 9);
    Settings settings("software\\tarnwell\\settings\\COM SERVER");
    // This must replace "ATZ". Kept as a second entry beside it, "ATH" could be missed by the read
    // under the first spelling.
    settings.set("MODEM INIT", "ATH");
    EXPECT_EQ(Settings("Software\\Tarnwell\\Settings\\Com Server").text("Modem Init"), "ATH");

    settings.remove("modem init");
    EXPECT_FALSE(settings.find("Modem Init"));
    settings.remove("Terminal");  // a key is no value
    EXPECT_EQ(Settings("Software\\Tarnwell\\Settings\\COM Server\\Terminal").number("fontsize"), 9);
}

TEST_F(SettingsTest, KeepWhatSeveralProgramsWriteAtOnce) {
    const int times = 25;
    std::vector<std::unique_ptr<QProcess>> writers;
    for (const char *name : {"One", "Two", "Three"}) {
        // The processes run at the same time. If one wrote back a stale copy of the file,
        // another's steps would be lost and a count would stay below 25.
        writers.push_back(std::make_unique<QProcess>());
        writers.back()->start(QCoreApplication::applicationDirPath() + "/platform_peer",
                              {"count", name, QString::number(times)});
    }
    for (const auto &writer : writers) ASSERT_TRUE(writer->waitForFinished());
    for (const char *name : {"One", "Two", "Three"})
        EXPECT_EQ(Settings("Software\\Tarnwell\\Counts").number(name), times) << name;
}

TEST_F(SettingsTest, TellThatTheFileCannotBeWritten) {
    QFile(folder.filePath("set-up")).open(QFile::WriteOnly);  // a file where the folder should be
    try {
        Settings("Software\\Tarnwell").set("Name", "x");
        FAIL() << "no error";
    } catch (const Error &error) {
        EXPECT_EQ(error.number(), ErrorNumber::PermissionDenied);
        // The message must name the path, so that the operator can tell which file is meant.
        EXPECT_TRUE(error.text().contains(file));
    }
}
