/*
 * Runs the scheduler as a process of its own and judges it by what it leaves in databases and
 * files. Night sets up twenty simulated sites, starts hurried_scheduler, kills it at a random
 * point and starts it again, then compares the poll log, the transactions, the event results and
 * the exports. Program starts Kelt and checks that it runs once, waits for a locked database and
 * ends in order when told to. Sites, events and settings are written before the process that reads
 * them starts.
 */
#include "commserver/core/server.h"
#include "domain/settingskeys.h"
#include "fixture.h"
#include "platform/forms/waits.h"
#include "platform/system/settings.h"
#include "tools/simsite/site.h"

#include <deque>
#include <QProcess>
#include <QRandomGenerator>

using namespace scheduler;

namespace {
// None of the three failing sites is an R410: those are 2, 7, 12 and 17. The other 17 sites must
// succeed.
constexpr int Sites = 20, Fuellings = 10, Dead = 4, WrongPassword = 9, DropsTheLine = 15;
constexpr int Patience = 550000;  // milliseconds: nearly all that a test program is given

/// The scheduler's engine in a process of its own, the server with a short rest between two calls, and
/// twenty simulated sites, every fifth an R410.
class Night : public testing::Test, public DataFolder {
protected:
    Night() {
        EXPECT_TRUE(server.open());
        Database db = main();
        db.execute("DELETE FROM SiteGauge");
        db.execute("DELETE FROM Site WHERE SiteId <> '999'");
        db.execute("INSERT INTO Account (AcctNum) VALUES ('1')");
        db.execute("INSERT INTO Card (CardNumber, CardType, AcctNum) VALUES ('1001', 'S', '1')");
        for (int number = 1; number <= Sites; ++number) {
            const bool isR410 = number % 5 == 2;
            simsite::Site &site = sites.emplace_back(
                simsite::Setup{.model = isR410 ? simsite::Setup::R410 : simsite::Setup::R7300,
                               .siteId = number,
                               .passwords = {"sesame"},
                               .cards = {{"1001"}},
                               .seed = unsigned(number)});
            site.dispense(Fuellings);
            if (number == DropsTheLine) site.setFaults({.hangUp = Fuellings / 2});
            db.execute("INSERT INTO Site (SiteId, System, ClearTransAftrPoll) VALUES (?, ?, 1)", idOf(number),
                       isR410 ? "5" : "1");
            // For the dead site listen() isn't even called, and the login name of site 9 isn't
            // among the passwords given to its simulation.
            db.execute("INSERT INTO SiteConnectInfo (SiteID, SitePhone, LogInName) VALUES (?, ?, ?)",
                       idOf(number), number == Dead ? "127.0.0.1/1" : site.listen(),
                       number == WrongPassword ? "barley" : "sesame");
        }
    }
    static QString idOf(int number) { return QString::number(number).rightJustified(3, '0'); }

    int add(TextEntry type, const QString &parameters, int predecessor = 0, bool onlyAfterSuccess = false) {
        KELTEvent event;
        event.Name = parameters;
        event.EventType = text(type);
        event.Parameters = parameters;
        // With P the polled data are imported although some sites fail, as the cases in
        // runs_test.cpp show. The exports below depend on that.
        event.Options = "3,P";
        event.Retries = 1;
        event.MainDBPath = files.DefaultDBPath;
        event.StartTime = clock.now();
        event.LinkToPrevious = predecessor;
        event.OnlyAfterSuccess = onlyAfterSuccess;
        return schedule.save(event);
    }
    int addExport(const char *file, int predecessor, bool onlyAfterSuccess) {
        return add(Text::TypeExport, "True;;;False;False;False;False;1;" + scratch.path(file), predecessor,
                   onlyAfterSuccess);
    }
    qsizetype linesOf(const char *name) const {
        QFile file(scratch.path(name));
        return file.open(QFile::ReadOnly) ? file.readAll().count('\n') : -1;
    }

    // A deque leaves its elements in place as it grows, so a site that already listens isn't moved
    // when the next is added.
    std::deque<simsite::Site> sites;
    Clock clock;
    Schedule schedule{files.SchedDBPath, clock};
    commserver::Server server{{files.MainDBFolder, {}, {.retryWait = 250, .endWait = 600000, .link = {}}}};
};
}  // namespace

TEST_F(Night, BringsEveryFuellingOnceThoughSitesFailAndTheSchedulerIsKilled) {
    // The innermost call is made first, so the poll is saved before first.csv and that before
    // second.csv. first.csv runs even after a failed poll, second.csv only because first.csv
    // succeeds.
    addExport("second.csv", addExport("first.csv", add(Text::TypePollSite, "All Sites"), false), true);
    addExport("never.csv", add(Text::TypePollSite, idOf(Dead)), true);

    // A failing test names its seed; with SEED set to it, the kill comes after the same number of
    // messages again.
    const quint32 seed = qEnvironmentVariableIsSet("SEED") ? qEnvironmentVariableIntValue("SEED")
                                                           : QRandomGenerator::system()->bounded(1 << 30);
    SCOPED_TRACE("SEED=" + std::to_string(seed));
    const int messagesBeforeKill = QRandomGenerator(seed).bounded(1, 100);  // within the first few sites
    QProcess program;
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    const auto start = [&] { program.start(programFolder() + "hurried_scheduler", {files.MainDBFolder}); };

    start();
    ASSERT_TRUE(waitUntil([&] { return messages() >= messagesBeforeKill; }, Patience));
    // A killed process can't tidy up, so the second one has to go by what is on disk. The first
    // must have ended before start() can use the same QProcess again.
    program.kill();
    program.waitForFinished();
    start();
    ASSERT_TRUE(waitUntil([&] { return program.state() == QProcess::NotRunning; }, Patience));

    QStringList marks, counts;
    for (int number = 1; number <= Sites; ++number) {
        const bool fails = number == Dead || number == WrongPassword || number == DropsTheLine;
        marks += fails ? "F" : "P";
        // arg() fills both places: site 1 expects "001 10 10", ten rows with ten different
        // numbers, so a fuelling brought twice would show.
        if (!fails) counts += idOf(number) + QString(" %1 %1").arg(Fuellings);
        EXPECT_EQ(sites[number - 1].held().empty(), !fails) << number;
    }
    const auto values = [this](const QString &sql) { return column(files.DefaultDBPath, sql); };
    // Beside max(), SQLite takes the other columns from the row with the latest date, so a site
    // polled before and after the kill counts by its last mark.
    EXPECT_EQ(values("SELECT TransPoll FROM (SELECT SiteID, TransPoll, max(Date) FROM SitePollLog"
                     " WHERE TransPoll NOT NULL GROUP BY SiteID)"),
              marks);
    EXPECT_EQ(values("SELECT DISTINCT SiteID FROM SitePollLog WHERE Memo LIKE '%failed critical%'"),
              QStringList(idOf(WrongPassword)));
    // Site 15 is left out, since it may have handed over part of its fuellings before it failed.
    EXPECT_EQ(values("SELECT SiteID || ' ' || count(*) || ' ' || count(DISTINCT TransNum) FROM Transactions"
                     " WHERE SiteID <> '" +
                     idOf(DropsTheLine) + "' GROUP BY SiteID"),
              counts);
    // In the order of saving: the poll of all sites, its two exports, the poll of the dead site,
    // and the export that waits for that poll's success and so never runs.
    EXPECT_EQ(column(files.SchedDBPath, "SELECT LastResult FROM Events ORDER BY AutoID"),
              QStringList({"Failed", "Success", "Success", "Failed", "Unknown"}))
        << errors().join('\n').toStdString();
    EXPECT_GE(linesOf("second.csv"), 17 * Fuellings);
    EXPECT_EQ(linesOf("never.csv"), -1);
}

namespace {
class Program : public testing::Test, public DataFolder {
protected:
    /// Until it has made its log anew, and writes to it from its event loop.
    void start(const std::function<void()> &meanwhile = [] {}) {
        Settings settings(SettingsKey::Database);
        settings.set(SettingName::DatabaseFolder, scratch.path({}));
        settings.set(SettingName::DatabaseName, "HFW.mdb");
        // DataFolder has already made a log; with that one gone, a message found later must come
        // from the program.
        QFile::remove(files.ErrLogPath);
        program.start(programFolder() + "Kelt", {"-hidden"});
        meanwhile();
        MessageSocket probe;
        probe.open("probe");
        ASSERT_TRUE(waitUntil([&] { return probe.send("Skt_KELTTallix", "888"); }, Patience));
        ASSERT_TRUE(waitUntil([this] { return messages() > 0; }, Patience));
    }
    void terminate() {
        program.terminate();
        // waitForFinished() is false for a process that has already ended, so this also proves
        // that the program was still running.
        ASSERT_TRUE(program.waitForFinished(Patience));
        EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
        EXPECT_EQ(program.exitCode(), 0) << program.readAllStandardError().toStdString();
    }

    QProcess program;
};
}  // namespace

TEST_F(Program, RunsOnce) {
    start();
    QProcess second;
    second.start(programFolder() + "Kelt", {});
    EXPECT_TRUE(second.waitForFinished(Patience));
    terminate();
}

TEST_F(Program, StartsOnceTheDatabaseIsCompacted) {
    Workspace console;
    // Held exclusively until the callback closes it, so the program has to take the message "show"
    // while it can't open its database yet.
    Database compacting = console.open(files.DefaultDBPath, Workspace::Exclusive);
    start([&] {
        MessageSocket probe;
        probe.open("early probe");
        ASSERT_TRUE(waitUntil([&] { return probe.send("Skt_KELT", "show"); }, Patience));
        waitFor(12'000);  // longer than a program waits for a database, twice
        compacting.close();
    });
    terminate();
}

TEST_F(Program, EndsOnASignalWhileItAsks) {
    Workspace()
        .open(files.SchedDBPath)
        .execute("INSERT INTO Events (Name, Type, Enabled, Start) VALUES ('due', 'Poll Site', 1, ?)",
                 QDate::currentDate());
    start();
    terminate();
    // Ending the program decides nothing about the due event, which stays enabled.
    EXPECT_EQ(column(files.SchedDBPath, "SELECT Enabled FROM Events"), QStringList("1"));
}
