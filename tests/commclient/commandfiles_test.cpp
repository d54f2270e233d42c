#include "fixture.h"

namespace {
class CommandFileTest : public ConduitTest {
protected:
    QString ask(const QString &code, const QString &file, const QString &lastEvent) {
        events.clear();
        client->StartHCLink(code, "Skt_TestHC", file);
        EXPECT_TRUE(happens([&] { return events.contains(lastEvent); }));
        return events.join(' ');
    }
    StandIn clerk{SocketName::CommandFiles, {{2, "501"}, {116, "514 515"}, {149, "501"}}};
};
}  // namespace

TEST_F(CommandFileTest, RunsFilesOfTheDatabaseFolderAndOfAnyOther) {
    // A bare name is sent with the database folder in front of it, but the event shows it as it
    // was given.
    EXPECT_EQ(ask("116", "night.cmd", "passed"), "loaded night.cmd passed");
    clerk.script[116] = "514 502;916";
    EXPECT_EQ(ask("116", "/srv/day.cmd", "failed"), "/srv/day.cmd failed");
    EXPECT_EQ(ask("149", {}, "closed"), "closed");
    EXPECT_EQ(clerk.heard,
              (QStringList{"002;Tarnwell", "116;" + path("night.cmd"), "116;/srv/day.cmd", "149"}));
}

TEST_F(CommandFileTest, ACloseDoesNotWaitForTheFile) {
    // 514 alone leaves the file running, so the close must report it as failed first.
    clerk.script[116] = "514";
    ask("116", "a.cmd", "a.cmd");
    EXPECT_EQ(ask("149", {}, "closed"), "failed closed");
}

TEST_F(CommandFileTest, FailsWhenTheProgramIsBusyEndsOrIsMissing) {
    clerk.script[116] = "519";
    EXPECT_EQ(ask("116", "a.cmd", "failed"), "loaded failed");
    clerk.script[116] = "die";
    EXPECT_EQ(ask("116", "a.cmd", "failed"), "closed failed");
    EXPECT_EQ(ask("116", "a.cmd", "failed"), "failed");
    EXPECT_EQ(told, QStringList());
    client->CmdFileHandlerOwnerShip = "HFW";
    ask("116", "a.cmd", "failed");
    EXPECT_TRUE(happens([&] { return told.size() == 1; }));
    EXPECT_EQ(ask("149", {}, "closed"), "closed");
}
