/*
 * Drives the communication client through whole commands against a scripted server and checks
 * three things: the codes the server heard, the one result that ends a command, and the events
 * around it. A test changes server.script to choose the answers, then calls run(), or StartComLink
 * and outcome() where something must happen in between. The client keeps its connection from one
 * command to the next, so the order of the runs within a test matters.
 */
#include "domain/gaugetime.h"
#include "fixture.h"
#include "tests/startedprograms.h"

#include <QElapsedTimer>

using enum TWComDLL::Status;

TEST_F(ConduitTest, APollWalksTheRoadAndLeavesTheSiteConnected) {
    // LogCommunication makes the client send 212 where the other tests see 213. The poll ends
    // without a click although a form is requested, because the fixture's owner is not HFW.
    client->LogCommunication = client->ShowFormRequested = true;
    const TWComDLL::Result poll = run("201");
    EXPECT_EQ(
        std::tuple(poll.SiteID, poll.Status, poll.exeCmd, poll.NeedLogIn, poll.systype, poll.bUpdateCards),
        std::tuple("001", Success, "201", true, 1, true));
    EXPECT_EQ(server.codes(), "200 212 204 102 103 212 201");
    EXPECT_EQ(server.heardWith(201), path("r7300.trn") + ";Y");
    EXPECT_EQ(events.join(' '), "loaded connected busy free");

    // These are the values that the fixture stores for site 001. Comparing whole records catches a
    // field that is dropped or has changed places.
    const ConnectRequest site = {.ConnectWho = ConnectRequest::Controller,
                                 .Systype = 1,
                                 .SiteLine = {"2400", "E", "7", "1.5", "2"},
                                 .SiteID = "001",
                                 .PreDialStr = "before",
                                 .PostDialStr = "after",
                                 .SitePhone = "555-0100",
                                 .InActiveTimeout = "9",
                                 .isdirect = "N",
                                 .LoginName = "sesame",
                                 .Password1 = "open",
                                 .Password2 = "wide",
                                 .GaugeType = 7,
                                 .ConnectMethod = ConnectRequest::Passthrough,
                                 .GaugePhone = "555-0101",
                                 .GaugeLine = {"1200", "O", "8", "2", "3"},
                                 .SwitchStr = "switch",
                                 .SecCode = "123456",
                                 .SupportsRec = "1"};
    EXPECT_EQ(server.heardWith(102), site.toRecord());
    const Database log = database("log.mdb");
    // Both directions are logged: 7 requests and 12 answers, namely one each to 200, 212, 204, 103
    // and the second 212, three to 102 and four to 201.
    EXPECT_EQ(log.value("SELECT count(*) FROM RadEvavCmds").toInt(), 19);
    EXPECT_EQ(log.value("SELECT count(*) FROM RadEvavCmds WHERE CompletePacket LIKE '102%555-0100%'").toInt(),
              1);
    // The connect request is logged with its phone number but without the login name.
    EXPECT_EQ(log.value("SELECT count(*) FROM RadEvavCmds WHERE CompletePacket LIKE '%sesame%'").toInt(), 0);
}

TEST_F(ConduitTest, EachCommandTakesOnlyTheStepsThatItNeeds) {
    write("CU001", "A1/\r\n");
    // The rows share one client, and each starts from the connection that the row before has left.
    // The gauge command 118 hangs up by itself, so the next poll connects again. The terminal,
    // 114, needs no log-on 103, and so the close after it sends 207 without a log-off 115.
    const struct {
        const char *code, *site, *messages;
    } commands[] = {
        {"149", "???", ""},
        {"201", "001", "200 213 204 102 103 213 201"},
        {"107", "001", "107"},
        {"118", "001", "102 103 213 118 115 207"},  // on the controller's line
        {"201", "001", "102 103 213 201"},
        {"201", "002", "115 207 102 103 213 201"},
        {"107", "002", ""},  // no card has changed
        {"115", "", "115 207"},
        {"115", "", ""},
        {"201", "002", "102 103 213 201"},
        {"149", "???", "115 207 149"},
        {"114", "002", "200 213 204 102 114"},
        {"149", "", "207 149"},
    };
    for (const auto &[code, site, messages] : commands) {
        server.heard.clear();
        const TWComDLL::Result result = run(code, site);
        EXPECT_EQ(std::tuple(result.exeCmd, result.Status, server.codes()),
                  std::tuple(code, Success, messages));
    }
    EXPECT_EQ(events.last(4).join(' '), "terminal no-terminal disconnected closed");
    // Of the three closes, the first alone comes before the server was loaded, and it still
    // succeeds.
    EXPECT_EQ(database("log.mdb").value("SELECT group_concat(Description) FROM Errors"),
              "Com. Server was never loaded");
}

TEST_F(ConduitTest, ChangedSettingsMakeANewConnection) {
    run("201");
    // The site stays the same, but its stored settings no longer match those of the open
    // connection, so it must be logged off and connected anew.
    database().execute("UPDATE SiteConnectInfo SET Password1 = 'other'");
    server.heard.clear();
    run("201");
    EXPECT_EQ(server.codes(), "115 207 102 103 213 201");
}

TEST_F(ConduitTest, AFailureEndsTheCommandOnceInWordsAndLeavesNoSiteConnected) {
    // Each row replaces the answers to one request of an otherwise normal poll. The same code can
    // mean different things: 502;927 is a cancel when it follows 503, but a lost connection when
    // it follows 152.
    const struct {
        int request;
        const char *answers;
        int status;
        const char *words;
    } failures[] = {
        {102, "503 504 502;925", NonCritical, "line is busy"},
        {102, "503 502;964", NonCritical, "no carrier"},
        {102, "502;932", NonCritical, "could not be reached"},
        {102, "519", NonCritical, "currently busy, and cannot connect to site 001"},
        {102, "502;913", NonCritical, "server is busy with another site"},
        {102, "502;906", NonCritical, "group dialout"},
        {102, "503 502;927", Cancelled, ""},  // in the server's own window
        {103, "502;975", Critical, "main password"},
        {103, "152 502;959", NonCritical, "was lost"},
        {103, "502;918", NonCritical, "Terminal currently in use"},
        {201, "509 521 502;910", NonCritical, "checksum"},
        {201, "509 502;920", Critical, "can't write"},
        {201, "509 502;4711", Critical, "error 4711"},
        {201, "509 502;987;002", Critical, "calls itself site 002, not 001."},
        {201, "509 152 502;927", NonCritical, "was lost"},
        {201, "509 521 151", NonCritical, "has ended"},
        {213, "die", NonCritical, "has ended"},
        {102, "503 die", NonCritical, "has ended"},
        {201, "509 521 die", NonCritical, "has ended"},
    };
    for (const auto &[request, answers, status, words] : failures) {
        SCOPED_TRACE(answers);
        const QString usual = std::exchange(server.script[request], answers);
        const TWComDLL::Result result = run("201");
        EXPECT_EQ(result.Status, status);
        EXPECT_TRUE(result.Reason.contains(words)) << qPrintable(result.Reason);
        EXPECT_FALSE(result.NeedLogIn);
        // LinkTaken marks just the failures where somebody else holds the server, the line or the
        // terminal.
        EXPECT_EQ(result.LinkTaken, QStringList({"519", "502;913", "502;918"}).contains(answers));
        EXPECT_EQ(events.count("connected"), events.count("disconnected"));
        EXPECT_EQ(events.count("busy"), events.count("free"));

        server.script[request] = usual;
        // "die" has closed the socket, and the next poll needs a server to talk to.
        if (server.name().isEmpty()) server.open(SocketName::Server);
        EXPECT_EQ(run("201").Status, Success);
        // Closing makes the next row start without a connection, so that its request is sent
        // again.
        run("149");
    }
    // There are 19 rows, and the cancelled one is not logged as an error.
    EXPECT_EQ(database("log.mdb").value("SELECT count(*) FROM RadEvavErrors WHERE SiteID = '001'").toInt(),
              18);
    EXPECT_TRUE(told.isEmpty());
}

TEST_F(ConduitTest, APollHasSucceededWhereOnlyTheClearingIsRefused) {
    // The transactions have arrived by the time 978 comes, so the poll counts as a success. The
    // refusal survives as the Reason and as a row in the error log.
    server.script[201] = "509 521 502;978";
    const TWComDLL::Result poll = run("201");
    EXPECT_EQ(std::tuple(poll.Status, poll.NeedLogIn, poll.bUpdateCards), std::tuple(Success, true, true));
    EXPECT_TRUE(poll.Reason.contains("controller keeps its transactions")) << qPrintable(poll.Reason);
    EXPECT_EQ(database("log.mdb").value("SELECT group_concat(Cmd_Err_Desc) FROM RadEvavErrors"), poll.Reason);
    server.script[201] = "511";
    EXPECT_EQ(run("201").Reason, "");
    // The site has stayed connected, so the second poll sends nothing but its own request.
    EXPECT_TRUE(server.codes().endsWith("201 201"));
}

TEST_F(ConduitTest, WhatCannotBeDoneFailsWithoutTheServer) {
    const struct {
        const char *code, *site, *words;
    } commands[] = {{"201", "077", "no site"},
                    {"201", "999", "no site"},
                    {"201", "003", "no communication settings"},
                    {"118", "002", "no tank gauge"},
                    {"106", "002", "No bank"},
                    {"105", "001", "No file"},
                    {"203", "001", "no such command"}};
    for (const auto &[code, site, words] : commands) {
        const TWComDLL::Result result = run(code, site);
        EXPECT_EQ(result.Status, Critical);
        EXPECT_TRUE(result.Reason.contains(words)) << qPrintable(result.Reason);
    }
    QFile::rename(path("HFW.mdb"), path("gone.mdb"));
    EXPECT_EQ(run("201").Status, Critical);
    // The server's list was not cleared in between, so this covers the commands above and the poll
    // without a database.
    EXPECT_EQ(server.codes(), "");
}

TEST_F(ConduitTest, ASilentServerIsGivenUpSomeTimeAfterItsLastProgress) {
    makeClient(5);
    server.script[201] = "509";
    // One second lasts 5 ms for this client, so 600 seconds of patience take 3000 ms. The 521
    // after 2000 ms must start the wait again: the end comes at about 5000 ms, where a wait
    // counted from the start would end at 3000.
    constexpr int patience = 600 * 5, progress = 2000;
    QTimer::singleShot(progress, &server, [this] { server.say("521"); });
    QElapsedTimer watch;
    watch.start();
    const TWComDLL::Result result = run("201");
    EXPECT_EQ(std::tuple(result.Status, result.Reason),
              std::tuple(NonCritical, "The communication server does not answer."));
    EXPECT_GT(watch.elapsed(), progress + patience * 0.9);
}

TEST_F(ConduitTest, AGaugeHasAllTheTimeThatTheServerGivesIt) {
    server.script[118] = "509";
    QElapsedTimer watch;
    // On a busy machine a client that is hurried so may give up before it has come to the gauge.
    for (int tries = 0; tries < 20 && !server.codes().endsWith("118"); ++tries) {
        makeClient(5);
        // The watch starts anew with each try, so the check below measures the last one, which
        // reached the gauge.
        watch.start();
        EXPECT_EQ(run("118").Status, NonCritical);
    }
    EXPECT_GT(watch.elapsed(), LongestGaugeCommand * 5);
}

TEST_F(ConduitTest, AServerThatIsEndingIsStartedAnew) {
    const StartedProgram successor("Gantry");
    server.script[200] = "502;972 die";
    database().execute("UPDATE SiteConnectInfo SET Port = '250'");
    EXPECT_TRUE(run("201").Reason.contains("serial port"));
    EXPECT_EQ(events.join(' '), "loaded");
}

TEST_F(ConduitTest, ALinkThatTheServerStillHoldsForOurNameIsHungUp) {
    // With no answer to 102 the command stays under way until the test itself says 519. The client
    // then hangs up with 207 and tries 102 once more; a second 519 would end the command as busy.
    server.script[102] = "";
    client->StartComLink("201", "Skt_Test", "001");
    ASSERT_TRUE(happens([&] { return server.codes().endsWith("102"); }));
    server.script[102] = "505";
    server.say("519");
    EXPECT_EQ(outcome().Status, Success);
    EXPECT_EQ(server.codes(), "200 213 204 102 207 102 103 213 201");
}

TEST_F(ConduitTest, ASessionThatTheControllerHasEndedIsOpenedAgainButNotForEver) {
    server.script[201] = "502;935";  // another client's log-off came between our log-on and the poll
    QObject::connect(&server, &MessageSocket::notified, [&] {
        if (server.codes().endsWith("201")) server.script[201] = "511";
    });
    EXPECT_EQ(run("201").Status, Success);
    EXPECT_EQ(server.codes(), "200 213 204 102 103 213 201 103 213 201");

    server.heard.clear();
    server.script[104] = "502;935";
    EXPECT_EQ(run("104").Status, NonCritical);
    // Two new log-ons are tried, and after the third refusal of 104 the client hangs up.
    EXPECT_EQ(server.codes(), "104 103 213 104 103 213 104 207");
}

TEST_F(ConduitTest, AnIdleSiteIsLeftAfterItsTimeOutUnlessTheTerminalIsOpen) {
    // With 20 ms to the second a minute takes 1200 ms. A stored "2" gives 2400 ms, while "0" and a
    // null both count as one minute.
    constexpr int second = 20, minute = 60 * second;
    makeClient(second);
    const std::pair<Value, int> timeOuts[] = {{"2", 2}, {"0", 1}, {Value(), 1}};
    for (const auto &[stored, minutes] : timeOuts) {
        database().execute("UPDATE SiteConnectInfo SET InActiveTimeout = ?", stored);
        QElapsedTimer watch;
        watch.start();
        ASSERT_EQ(run("201", "002").Status, Success);
        ASSERT_TRUE(happens([&] { return events.last() == "disconnected"; }));
        EXPECT_GT(watch.elapsed(), minutes * minute * 0.9);
        EXPECT_TRUE(server.codes().endsWith("201 115 207"));
        // Leaving an idle site is no command, so it must not hand out a result.
        EXPECT_TRUE(results.isEmpty());
    }

    run("114", "002");
    // The time-out left by the loop is one minute, so an open terminal outlasts it twice over.
    EXPECT_FALSE(waitUntil([&] { return server.codes().endsWith("207"); }, 2 * minute));
    // Without an answer to 207 the site is still being left when the next command arrives, which
    // has to wait for the 501.
    server.script[207] = "";
    server.say(protocolMessage(MSG_TERMINAL_CLOSED));
    ASSERT_TRUE(happens([&] { return server.codes().endsWith("114 207"); }));
    client->StartComLink("201", "Skt_Test", "002");  // while the site is being left
    server.say("501");
    EXPECT_EQ(outcome().Status, Success);
}

TEST_F(ConduitTest, LeavingCancelsTheCommandUnderWayUnlessItIsDoneAlready) {
    // The request named first gets no answer, and the cancel 112 gets the answers of the row. A
    // connection or log-on completed just before the cancel (505, 516) still ends as Cancelled,
    // but a finished poll (511) keeps its success.
    const struct {
        const char *waitsAt, *answersToCancel;
        int status;
    } moments[] = {{"102", "501 502;927", Cancelled},
                   {"102", "505 501", Cancelled},
                   {"103", "516 501", Cancelled},
                   {"201", "501 502;927", Cancelled},
                   {"201", "511 501", Success}};
    for (const auto &[waitsAt, answersToCancel, status] : moments) {
        SCOPED_TRACE(QString(waitsAt).toStdString() + answersToCancel);
        const int request = atoi(waitsAt);
        const QString usual = std::exchange(server.script[request], "");
        server.script[112] = answersToCancel;
        client->StartComLink("201", "Skt_Test", "001");
        ASSERT_TRUE(happens([&, code = waitsAt] { return server.codes().endsWith(code); }));
        EXPECT_EQ(run("201", "002").Status, NonCritical);  // refused meanwhile

        client->StartComLink("149", "Skt_Test");
        ASSERT_TRUE(happens([&] { return results.size() == 2; }));
        // The poll's result comes before that of the close. Taking it out leaves the single result
        // that outcome() expects.
        const TWComDLL::Result poll = results.takeFirst();
        EXPECT_EQ(std::tuple(poll.exeCmd, poll.Status, poll.NeedLogIn),
                  std::tuple("201", status, status == Success));
        EXPECT_EQ(outcome().exeCmd, "149");
        EXPECT_EQ(events.last(), "closed");
        server.script[request] = usual;
    }
}

TEST_F(ConduitTest, AFailedGaugePollBelongsInThePollLog) {
    server.script[118] = "509 502;982";
    const TWComDLL::Result result = run("118");
    // Unlike the failed polls of the controller above, this one sets NeedLogIn.
    EXPECT_EQ(std::tuple(result.Status, result.NeedLogIn, result.bUpdateCards),
              std::tuple(NonCritical, true, false));
    EXPECT_EQ(server.heardWith(118), path("Gauge.dat"));
}

TEST_F(ConduitTest, TheCardUpdateFileGoesOnlyWhenAllOfItWasSent) {
    write("CU001", "A1/\r\n");
    EXPECT_EQ(run("107").Status, Success);
    EXPECT_EQ(read("CU001"), "A1/\r\n");  // as if it was added meanwhile

    QObject::connect(&server, &MessageSocket::notified, [&] { write("CU001", ""); });
    EXPECT_TRUE(run("107").NeedLogIn);
    EXPECT_EQ(read("CU001"), "missing");
}

TEST_F(ConduitTest, BackupsKeepFiveGenerationsAndAFailedOneCostsNone) {
    int number = 0;
    QObject::connect(&server, &MessageSocket::notified, [&] {
        // The message names the file to write. It is a full path, which QDir::filePath returns
        // unchanged. The number tells which backup a file holds.
        if (server.heard.last().startsWith("106"))
            write(server.heard.last().mid(4), QByteArray::number(++number));
    });
    while (number < 7) ASSERT_EQ(run("106").Status, Success);
    server.script[106] = "509 502;917";
    EXPECT_EQ(run("106").Status, NonCritical);

    QStringList files;
    for (const QString &name : QDir(folder.path()).entryList({"bc*", "*.new"}))
        files += name + '=' + read(name);
    // Seven good backups leave 7 down to 2, and 1 has dropped out. The failed eighth had written
    // its file too, yet it moved no generation and left no *.new behind.
    EXPECT_EQ(files.join(' '), "bc001=7 bc001.001=6 bc001.002=5 bc001.003=4 bc001.004=3 bc001.005=2");
}

TEST_F(ConduitTest, AHandlerMayEndTheClient) {
    // The handler destroys the client from inside the client's own call, so the caller must not
    // touch its members afterwards. The server is still told with 149.
    client->ComServerBusy = [&](const QString &, bool) { client.reset(); };
    client->StartComLink("201", "Skt_Test", "001");
    EXPECT_TRUE(happens([&] { return server.codes().endsWith("201 149"); }));
}
