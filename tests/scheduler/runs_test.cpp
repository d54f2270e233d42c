/*
 * Follows single events from their start to the stored result: the commands sent and their order,
 * the conversions, and the marks in the logs. A test saves an event, has the engine reschedule and
 * lets simulated time pass. Sites scripts the client's answers, where 0 is success, 2 a failure
 * that may be retried, 1 a critical and 3 a cancelled one. Printing plays the report runner over
 * message sockets, so there real waits for messages alternate with steps of simulated time.
 */
#include "fixture.h"
#include "platform/forms/waits.h"

#include <QSignalSpy>

using namespace scheduler;

namespace {
class Sites : public Scheduler {
protected:
    Sites() {
        // Notes a pause among the commands, so that one list shows both in order. Only the first
        // engine is watched; after another start() no pause is noted.
        QObject::connect(&*engine, &Engine::stateChanged, [this] {
            if (engine->state() == Engine::Delaying) client.sent += "pause";
        });
    }
    KELTEvent poll(const QString &options = "30") {
        KELTEvent event = daily("poll", Text::TypePollSite, "All Sites");
        event.Options = options;
        return event;
    }
    /// The marks of a column of the poll log, by site.
    QString marks(const QString &field) const {
        // The quotes let a keyword such as Update name a column. A row without a mark shows as
        // '-', while a site without a row doesn't show at all.
        return column(files.DefaultDBPath,
                      "SELECT coalesce(\"" + field + "\", '-') FROM SitePollLog ORDER BY SiteID")
            .join("");
    }
    QString memos() const { return column(files.DefaultDBPath, "SELECT Memo FROM SitePollLog").join(""); }
    /// Kinds and options that aren't offered run only after another event.
    QString resultAsFollower(KELTEvent event) {
        event.LinkToPrevious = schedule.save(daily("first"));
        return resultOf(event);
    }
};

// One case: the event's settings and the scripted statuses, then the expected commands, result and
// marks in the order of the sites. The fixture in night_test.cpp has the same name, which works
// because both are in unnamed namespaces.
struct Night {
    const char *name;
    int retries;
    bool gauges;
    std::map<QString, QString> script;
    const char *sent;
    const char *result, *polls, *gaugePolls;
};
class Nights : public Sites, public testing::WithParamInterface<Night> {};

// clang-format off
const Night nights[] = {
    {"AllWell", 3, false, {}, "201 001,201 002,201 003,149", "Success", "PPP", "---"},
    {"OneKeepsFailing", 2, false, {{"201 002", "222"}},
     "201 001,201 002,201 003,201 002,pause,201 002,149", "Failed", "PFP", "---"},
    {"NoRetries", 0, false, {{"201 002", "2"}}, "201 001,201 002,201 003,149", "Failed", "PFP", "---"},
    {"TwoTakeTurns", 2, false, {{"201 001", "220"}, {"201 003", "220"}},
     "201 001,201 002,201 003,201 001,201 003,201 001,201 003,149", "Success", "PPP", "---"},
    {"CriticalIsFinal", 3, false, {{"201 001", "21"}, {"201 002", "1"}},
     "201 001,201 002,201 003,201 001,149", "Failed", "FFP", "---"},
    {"CancelledIsFinal", 3, false, {{"201 001", "23"}}, "201 001,201 002,201 003,201 001,149", "Canceled", "PP", "--"},
    {"Gauges", 1, true, {}, "201 001,201 002,118 002,201 003,118 003,149", "Success", "PPP", "-PP"},
    {"GaugeAfterAFailure", 0, true, {{"201 002", "1"}, {"118 003", "1"}},
     "201 001,201 002,118 002,201 003,118 003,149", "Failed", "PFP", "-PF"},
    {"GaugeAloneIsRetried", 2, true, {{"118 002", "220"}},
     "201 001,201 002,118 002,201 003,118 003,118 002,pause,118 002,149", "Success", "PPP", "-PP"},
    {"LastSitesGaugeWaits", 1, true, {{"201 003", "2"}},
     "201 001,201 002,118 002,201 003,pause,201 003,118 003,149", "Success", "PPP", "-PP"},
    {"BothUseUpTheRetries", 1, true, {{"201 002", "2222"}, {"118 002", "2222"}},
     "201 001,201 002,118 002,201 003,118 003,201 002,118 002,149", "Failed", "PFP", "-FP"},
};
// clang-format on
}  // namespace

// In "OneKeepsFailing" site 002 is tried 1 + 2 times. The first retry comes after site 003 and
// needs no pause; the second would follow site 002 itself, so a pause goes before it. In
// "TwoTakeTurns" two sites alternate without one. Polls and gauges count their retries apart:
// "BothUseUpTheRetries" sends each of them twice for site 002.
TEST_P(Nights, GoInOrder) {
    const Night &night = GetParam();
    KELTEvent event = poll();
    event.Retries = night.retries;
    event.PollATG = night.gauges;
    client.script = night.script;
    const int id = schedule.save(event);
    follower("if well", id, true);
    engine->Reschedule();
    clock.pass(10min);
    EXPECT_EQ(stored(id).LastResult, night.result);
    EXPECT_EQ(converted.contains("if well"), night.result == QString("Success"));
    EXPECT_EQ(client.sent.join(','), night.sent);
    EXPECT_EQ(marks("TransPoll"), night.polls);
    EXPECT_EQ(marks("GaugePoll"), night.gaugePolls);
}
INSTANTIATE_TEST_SUITE_P(Sites, Nights, testing::ValuesIn(nights),
                         [](const auto &info) { return info.param.name; });

TEST_F(Sites, ImportsFollowTheResultAndTheOptions) {
    for (const char *file : {"r7300.trn", "r410.trn", "Gauge.dat"}) scratch.file(file, "x");
    // P lets a failed poll be imported, but not a cancelled one; a failed tank gauge is imported
    // without it. An import that fails with 8501 doesn't hold back the remaining files. The
    // converter is asked for 30 even where the options say 5; 30 is also what DataFolder puts in
    // the system settings.
    const struct {
        TextEntry type;
        const char *options, *status, *failing, *imported, *result;
    } cases[] = {
        {Text::TypePollSite, "30", "0", "", "r7300.trn 30,r410.trn 30,Gauge.dat 30", "Success"},
        {Text::TypePollSite, "30", "1", "", "", "Failed"},
        {Text::TypePollSite, ",P", "1", "", "r7300.trn 30,r410.trn 30,Gauge.dat 30", "Failed"},
        {Text::TypePollSite, "5,P", "3", "", "", "Canceled"},
        {Text::TypePollSite, "5", "0", "r7300.trn 30", "r7300.trn 30,r410.trn 30,Gauge.dat 30", "Failed"},
        {Text::TypeTankGauge, "5", "0", "", "Gauge.dat 30", "Success"},
        {Text::TypeTankGauge, "5", "1", "", "Gauge.dat 30", "Failed"},
        {Text::TypeTankGauge, "5", "3", "", "", "Canceled"},
        {Text::TypeCardsBackup, "YNNNNNNNNNNNNY", "0", "", "", "Success"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        KELTEvent event = daily("event", c.type, "002");
        event.Options = c.options;
        event.PollATG = true;
        client.script = {{c.type == Text::TypeTankGauge ? "118 002" : "201 002", c.status}};
        converted.clear();
        onConvert = [&](const QString &what) { return what == c.failing ? 8501 : 0; };
        EXPECT_EQ(resultOf(event), c.result);
        EXPECT_EQ(converted.join(','), c.imported);
    }
    EXPECT_EQ(client.R410BankString, "YNNNNNNNNNNNNY");
    EXPECT_EQ(errors().filter("Import Polled Data on Failed Event").size(), 1);

    // The missing r7300.trn is no failure here. Gauge.dat is still there, but poll() doesn't ask
    // for gauges, so only r410.trn is imported.
    QFile::remove(scratch.path("r7300.trn"));  // a fleet of R410s only
    main().execute("UPDATE Site SET System = '5'");
    converted.clear();
    EXPECT_EQ(resultOf(poll()), "Success");
    EXPECT_EQ(converted, QStringList("r410.trn 30"));
}

TEST_F(Sites, AllSitesAreThoseAtTheStart) {
    schedule.save(daily("gauges", Text::TypeTankGauge, "All Sites"));
    engine->Reschedule();
    // Changed after Reschedule() but before the event starts a minute later: the commands show
    // that the sites are looked up at that start.
    main().execute("UPDATE SiteGauge SET SiteID = '001' WHERE SiteID = '003'");
    clock.pass(5min);
    EXPECT_EQ(client.sent.join(','), "118 001,118 002,149");
}

TEST_F(Sites, CardUpdatesFollowOnlyALinkedPoll) {
    main().execute("UPDATE Site SET UpdateCrdAftrPoll = SiteId <> '003'");
    EXPECT_EQ(resultOf(poll("30,C")), "Success");
    EXPECT_EQ(std::exchange(client.sent, {}).join(','), "201 001,201 002,201 003,149");

    KELTEvent event = poll("30,C");
    event.Retries = 3;
    event.PollATG = true;
    // A failed card update isn't repeated, in spite of the three retries: 107 001 goes out once
    // and the event moves on to site 002.
    client.script = {{"107 001", "2"}};
    EXPECT_EQ(resultAsFollower(event), "Failed");
    EXPECT_EQ(std::exchange(client.sent, {}).join(','),
              "201 001,107 001,201 002,107 002,118 002,201 003,118 003,149");
    EXPECT_EQ(marks("Update"), "FP-");

    onConvert = [](const QString &what) { return what == "cards" ? 76 : 0; };
    EXPECT_EQ(resultAsFollower(poll("30,C")), "Failed");
    EXPECT_EQ(resultAsFollower(daily("update", Text::TypeUpdateCards, "All Sites")), "Failed");
    EXPECT_EQ(client.sent.join(','), "201 001,201 002,201 003,149");
    // Sites 001 and 002, once for the linked poll and once for the update event, make 2 x 2 = 4.
    // Without a file no 107 is sent.
    EXPECT_EQ(memos().count("CMD_UPDATE_CARD: File not created (KELT)"), 4);

    client.sent.clear();
    onConvert = [](const QString &) { return Transmute::SitesPassedOver; };
    EXPECT_EQ(resultAsFollower(daily("update", Text::TypeUpdateCards, "All Sites")), "Failed");
    EXPECT_EQ(client.sent.join(','), "107 001,107 002,149");
}

TEST_F(Sites, AnUnknownReplyFailsItsSiteAndALateOneNothing) {
    client.script = {{"201 001", "-"}, {"201 002", "-"}};
    const int id = schedule.save(poll());
    engine->Reschedule();
    clock.pass(2min);
    // Site 001 is being awaited, so the reply to the unknown command 777 fails it and the engine
    // turns to 002. A late failure for 001 and a stray 149 must leave 002 waiting until the last
    // reply completes it. Site 003 has no script and succeeds.
    for (const TWComDLL::Result &reply : {TWComDLL::Result{"001", 0, "777"},
                                          {"001", 1, "201"},
                                          {"", 0, "149"},
                                          {.SiteID = "002", .exeCmd = "201", .Reason = "Remark."}}) {
        client.ComSvrExecutionStatus(reply);
        clock.pass(5s);
    }
    EXPECT_EQ(marks("TransPoll"), "FPP");
    EXPECT_EQ(memos(), "; 777 failed critical, unknown response from Conduit.DLL (KELT); Remark.");
    EXPECT_EQ(stored(id).LastResult, "Failed");
}

TEST_F(Sites, ATakenLinkIsAwaitedTenMinutesInAllAndCostsNoRetry) {
    client.script = {{"201 001", "9999999"}, {"201 002", "9999"}};
    const int id = schedule.save(poll());
    engine->Reschedule();
    clock.pass(20min);
    // Each 1 or 2 is a try that met a taken link, with the pause after it. Site 001 uses seven
    // pauses and 002 the remaining three of ten, so the fourth 9 fails 002. "222201 002" thus
    // reads as 222 and then 201 002.
    EXPECT_EQ(client.sent.join(',').replace("201 001,pause,", "1").replace("201 002,pause,", "2"),
              "1111111201 001,222201 002,201 003,149");
    EXPECT_EQ(marks("TransPoll"), "PFP");
    EXPECT_EQ(stored(id).LastResult, "Failed");
}

TEST_F(Sites, AnExitCancelsThePollAndWaitsAMinuteAtMost) {
    scratch.file("r7300.trn", "x");
    // The exit comes while a poll goes unanswered, while a taken link is awaited, and while not
    // even 149 is answered. In the last case the minute runs out and the result is Failed instead
    // of Canceled.
    for (const auto &[polled, close, result] :
         {std::tuple("-", "0", "Canceled"), {"9", "0", "Canceled"}, {"-", "-", "Failed"}}) {
        client.script = {{"201 002", polled}, {"149", close}};
        const int id = schedule.save(poll("30,P"));
        start();
        const QSignalSpy stopped(&*engine, &Engine::stopped);
        clock.pass(2min);
        engine->stop();
        EXPECT_EQ(engine->status(), "Terminating 'poll'");
        clock.pass(1min);
        EXPECT_EQ(stopped.size(), 1);
        EXPECT_EQ(stored(id).LastResult, result);
    }
    EXPECT_EQ(marks("TransPoll"), "PF");
    EXPECT_TRUE(memos().endsWith("201 event interrupted in Form.QueryUnload (KELT)"));
    EXPECT_TRUE(converted.isEmpty());
}

TEST_F(Sites, CommandFilesHaveFailedIfAnyHas) {
    // A failed file doesn't keep the next from being sent, and the later success doesn't make up
    // for it.
    client.script = {{"116 /a.cmd", "1"}};
    EXPECT_EQ(resultAsFollower(daily("files", Text::TypeCmdFile, "/a.cmd,/b.cmd")), "Failed");
    EXPECT_EQ(client.sent.join(','), "116 /a.cmd,116 /b.cmd,149");
    EXPECT_EQ(resultAsFollower(daily("files", Text::TypeCmdFile, "/b.cmd")), "Success");
}

namespace {
/// With a report runner that says what the test tells it to.
class Printing : public Scheduler {
protected:
    Printing() {
        reporter.open("Skt_KELTTallix");
        runner.open("Tallix");
        main().execute("INSERT INTO CannedControl (RptName) VALUES ('A'), ('B'), ('C')");
        QObject::connect(&reporter, &ReporterLink::replied, [this] { ++m_replies; });
    }
    int begin(const QString &reports, const QString &options = "C") {
        KELTEvent event = daily("print", Text::TypePrintReport, reports);
        event.Options = options;
        const int id = schedule.save(event);
        engine->Reschedule();
        // pass() includes calls due at its very end, so an event that starts after 60 seconds has
        // begun by now.
        clock.pass(1min);
        return id;
    }
    QString request() {
        return waitUntil([this] { return runner.waiting(); }, 20000) ? runner.next()->text : "none";
    }
    void reply(const QString &text) {
        runner.send("Skt_KELTTallix", text);
        // before is read once, when the lambda is made. Waiting for the count to rise ensures that
        // the reply has come in before the test lets time pass again.
        ASSERT_TRUE(waitUntil([this, before = m_replies] { return m_replies > before; }, 20000));
    }
    void opens() {
        EXPECT_EQ(request(), "003;" + files.MainDBFolder.chopped(1) + ";HFW.mdb");
        reply("501;003");
    }

    MessageSocket runner;

private:
    int m_replies = 0;
};
}  // namespace

TEST_F(Printing, AFailedReportLeavesTheOthersToBePrinted) {
    // Commas separate the reports but also occur within their options: "A;C;P;M,1;M,1" is one
    // report, followed by "B;P" and "C".
    const int id = begin("A;C;P;M,1;M,1,B;P,C", "C,MPG");
    opens();
    for (const auto &[asked, answer] : {std::pair("302;cA.vsr;C;P;M,1;M,1", "501;302"),
                                        {"302;cB.vsr;P", "502;942;cB.vsr"},
                                        {"302;cC.vsr", "501;302"}}) {
        EXPECT_EQ(request(), asked);
        // Three times 59 minutes is 177, far beyond the watchdog's 60, so the limit holds for each
        // request and not for the whole event.
        clock.pass(59min);
        reply(answer);
    }
    EXPECT_EQ(request(), "149");
    EXPECT_EQ(stored(id).LastResult, "Failed");
    EXPECT_EQ(errors(), QStringList("502;942;cB.vsr"));
    EXPECT_EQ(column(files.ErrLogPath, "SELECT Cmd_Err_Desc FROM RadEvavErrors"),
              QStringList("502;942;cB.vsr: Tallix, Can't open canned report"));
    EXPECT_EQ(converted, QStringList("MPG"));
}

TEST_F(Printing, TheWatchdogEndsOneEventAndItsLateRepliesNoOther) {
    const int first = begin("A;P");
    opens();
    request();
    reply("888;what");
    clock.pass(60min);
    EXPECT_EQ(stored(first).LastResult, "Failed");
    EXPECT_EQ(errors(), QStringList("Timed-out Reporter: 302;cA.vsr;P"));
    EXPECT_EQ(request(), "149");

    const int second = begin("B;P");
    request();
    // Two late replies to the first event arrive after the second has begun. They must not decide
    // its result: the database is still opened for it and B is printed.
    reply("502;946;302;cA.vsr;P");
    reply("501;149");
    opens();
    EXPECT_EQ(request(), "302;cB.vsr;P");
    reply("501;302");
    clock.pass(2h);
    EXPECT_EQ(stored(second).LastResult, "Success");
}

TEST_F(Printing, AfterAKillOnlyTheRestIsPrintedAndTheNextTurnPrintsAll) {
    KELTEvent event = daily("print", Text::TypePrintReport, "A;P,B;P,C;P");
    event.Every = 0;
    const int id = schedule.save(event);
    const auto printsAfterAStart = [this](const QStringList &names, bool isKilled) {
        start();
        clock.pass(1min);
        opens();
        for (const QString &name : names) {
            EXPECT_EQ(request(), "302;c" + name + ".vsr;P");
            // B has been requested but not answered when the next start() replaces the engine.
            // That one can't know the outcome, so it goes on with C and the event counts as
            // Failed.
            if (isKilled && name == names.last()) return;
            reply("501;302");
        }
        EXPECT_EQ(request(), "149");
    };
    printsAfterAStart({"A", "B"}, true);
    printsAfterAStart({"C"}, false);
    EXPECT_EQ(stored(id).LastResult, "Failed") << "nobody knows whether B came out";
    EXPECT_TRUE(errors().value(0).endsWith("A;P, B;P"));

    // A new turn starts from A again, whatever the last one had got done.
    schedule.enable(id);
    printsAfterAStart({"A", "B", "C"}, false);
    EXPECT_EQ(stored(id).LastResult, "Success");
}

TEST_F(Printing, FailsWithoutFuelEconomyDatabaseOrRunner) {
    onConvert = [](const QString &) { return 3260; };
    // The failed fuel economy has ended the event by the time begin() returns, without a reply
    // from the runner.
    EXPECT_EQ(stored(begin("A;P", "C,MPG")).LastResult, "Failed");

    const int refused = begin("A;P");
    request();
    reply("502;943;003");
    EXPECT_EQ(request(), "149");
    EXPECT_EQ(stored(refused).LastResult, "Failed");

    const int left = begin("A;P");
    opens();
    request();
    runner.close();
    // No simulated time passes here, so it is the closed socket and not the watchdog that ends the
    // event.
    ASSERT_TRUE(waitUntil([this] { return engine->state() == Engine::Waiting; }, 20000));
    EXPECT_EQ(stored(left).LastResult, "Failed");
}
