/*
 * Runs polls, backups, restores and log-ons through the server's message protocol against
 * simulated controllers. A case dispenses fuellings at a site, connects or logs on, sends numbered
 * commands, and compares the answers with the capture file, the imported rows and what the site
 * still holds or counts as unconfirmed. Faults set at the site damage, stall or cut the line in
 * the middle of a command. EachController cases run for the R410 and the R7300; AnyController
 * cases choose their own site.
 */
#include "domain/settingskeys.h"
#include "platform/system/settings.h"
#include "platform/system/wholefile.h"
#include "scriptedmodem.h"
#include "sitecall.h"

#include <QDir>
#include <QDirIterator>
#include <QThread>
#include <QTimer>

namespace {
// The members depend on their order: the site is built from the setup, and the request needs both
// the setup and the address that listen() returns.
struct EachController : SiteCall, testing::WithParamInterface<simsite::Setup::Model> {
    const simsite::Setup setup = setupOf(GetParam());
    simsite::Site site{setup};
    const ConnectRequest request = requestFor(setup, site.listen());
    const QString poll = "201;" + path("poll.trn") + ";Y";

    /// Imports the capture file, and tells how many fuellings the database then has just as they were
    /// dispensed.
    int imported() { return imported(site); }
    // Compares with the first stored.size() fuellings, so a poll that broke off passes as long as
    // its rows are an unbroken beginning of the list: with 7 rows of 20, fuellings 1 to 7 must
    // match. Duplicate or surplus rows fail; the caller judges the count.
    int imported(const simsite::Site &from) {
        Progress progress;
        EXPECT_EQ(ImportTransactions(db.job("poll.trn"), progress).errText, "");
        QStringList dispensed;
        for (const simsite::Fuelling &f : from.dispensed())
            dispensed += QStringList{request.SiteID,
                                     f.moment.toString("yyyy-MM-dd HH:mm:ss"),
                                     f.card1,
                                     f.card2,
                                     QString::number(f.quantity / 1000.0),
                                     QString::number(f.price / 1000.0),
                                     QString::number(f.odometer)}
                             .join('|');
        const QStringList stored = db.rows(
            "SELECT SiteID, datetime(Date), Card1, Card2, Qty + 0, PPG + 0, Odometer FROM Transactions ORDER "
            "BY TransNum");
        EXPECT_EQ(stored, dispensed.mid(0, stored.size()));
        return int(stored.size());
    }
};
INSTANTIATE_TEST_SUITE_P(, EachController, testing::Values(simsite::Setup::R410, simsite::Setup::R7300),
                         [](const auto &info) {
                             return info.param == simsite::Setup::R410 ? "R410" : "R7300";
                         });

using AnyController = SiteCall;
}  // namespace

TEST_P(EachController, BringsItsFuellingsIntoTheDatabase) {
    site.dispense(30);
    connect(request);
    EXPECT_EQ(run(poll), "502;935");
    EXPECT_EQ(run("103"), "516");
    EXPECT_EQ(run("118;" + path("Gauge.dat")), "502;998");
    EXPECT_EQ(run("201;" + path("nowhere/poll.trn") + ";Y"), "502;902");

    EXPECT_EQ(client->ask("201;" + path("poll.trn") + ";N", SendQueued), "509;CMD_CAPTURE");
    EXPECT_EQ(finish(), "511");
    EXPECT_EQ(records, 30);
    // With N the site keeps its records, yet a second poll does not bring them again: 0 records
    // while 30 are held.
    EXPECT_EQ(run("201;" + path("poll.trn") + ";N"), "511");
    EXPECT_EQ(records, 0);
    EXPECT_EQ(site.held().size(), 30u);

    site.setPrice(1, 10'999);
    site.dispense(5);
    EXPECT_EQ(run(poll), "511");
    EXPECT_EQ(records, 5);
    EXPECT_EQ(site.held().size(), 0u);
    EXPECT_EQ(run(poll), "511");
    EXPECT_EQ(records, 0);
    // Polls append to the file, so the 30 records of the first and the 5 of the later one are both
    // there.
    EXPECT_EQ(imported(), 35);

    // A last line without an end gets one before the new record is appended; otherwise the two
    // would run together.
    db.write("poll.trn", "no line end");
    site.dispense(1);
    EXPECT_EQ(run(poll), "511");
    EXPECT_TRUE(content("poll.trn").startsWith("no line end\r\n"));

    EXPECT_EQ(run("115"), "501");
    EXPECT_EQ(run(poll), "502;935");
    for (const QString &password : setup.passwords) EXPECT_FALSE(logs().contains(password.toLatin1()));
}

TEST_P(EachController, LosesNothingWhateverTheLineDoes) {
    site.dispense(20);
    logOn(request);
    // Damage that comes twice ends the poll with 910, while the single damage further down is made
    // good and ends with 511. What arrived before the failure must be in the file all the same.
    site.setFaults({.garble = 6, .garbleTimes = 2});
    EXPECT_EQ(run(poll), "502;910");
    EXPECT_GE(imported(), 4);

    site.setFaults({.stall = 9});
    client->send(poll, SendQueued);
    // Seven progress messages must be in before the cancel, hence at least 7 rows after it. The
    // cancel is sent as immediate, not queued like the poll that it is to stop.
    for (int i = 0; i < 7; ++i) client->until(RSP_IN_PROGRESS);
    client->send("112");
    EXPECT_TRUE(client->until(RSP_ERR).endsWith("502;927"));
    EXPECT_GE(imported(), 7);

    site.setFaults({.hangUp = 14});
    EXPECT_EQ(protocolCode(run(poll)), RSP_ERR);
    EXPECT_EQ(site.unconfirmed().size(), 20u);

    site.setFaults({.garble = 17});
    logOn(request);
    EXPECT_EQ(run(poll), "511");
    EXPECT_EQ(records, 20);
    // The file has been through three broken polls and a whole one; a record that was brought more
    // than once must still make one row.
    EXPECT_EQ(imported(), 20);
    EXPECT_EQ(site.held().size(), 0u);
}

TEST_P(EachController, ConfirmsOnlyWhatIsOnTheDisk) {
    site.dispense(5);
    logOn(request);
    // Holds a poll at the stall, changes something meanwhile, then lifts the fault so that the
    // poll can end. The wait for a progress message makes sure that the poll has begun.
    const auto pollWhile = [&](const QString &name, const std::function<void()> &meanwhile) {
        site.setFaults({.stall = 4});
        client->send("201;" + path(name) + ";Y", SendQueued);
        client->until(RSP_IN_PROGRESS);
        meanwhile();
        site.setFaults({});
        return finish();
    };
    // A folder takes the name of the capture file while the poll runs, so the file cannot be
    // written and all 5 records must stay unconfirmed.
    EXPECT_EQ(pollWhile("blocked", [&] { QDir().mkdir(path("blocked")); }), "502;920");
    EXPECT_EQ(site.unconfirmed().size(), 5u);
    EXPECT_EQ(pollWhile("poll.trn", [&] { site.dispense(2); }), "511");
    EXPECT_EQ(site.unconfirmed().size(), 2u);
    EXPECT_EQ(imported(), 5);
}

TEST_P(EachController, ConfirmsWhatItCannotClear) {
    site.dispense(3);
    logOn(request);
    site.setFaults({.networkPending = true});
    // The records are written and confirmed although the site does not clear them: it still holds
    // 3, but the next poll brings 0.
    EXPECT_EQ(run(poll), "502;978");
    EXPECT_EQ(site.held().size(), 3u);
    EXPECT_EQ(run(poll), "511");
    EXPECT_EQ(records, 0);
    EXPECT_EQ(imported(), 3);
    EXPECT_TRUE(content("commerr.log").contains("The controller keeps its transactions"));
}

TEST_P(EachController, SkipsNoRecordWhenItDropsItsOldestBeforeWeAskAgain) {
    simsite::Setup small = setup;
    small.capacity = 8;
    simsite::Site full(small);
    full.dispense(8);
    logOn(requestFor(small, full.listen()));
    full.setFaults({.garble = 5, .stall = 5});
    client->send(poll, SendQueued);
    for (int i = 0; i < (GetParam() == simsite::Setup::R410 ? 4 : 3); ++i) client->until(RSP_IN_PROGRESS);
    QThread::msleep(200);  // until half of the damaged record is on the line
    // The site was full with fuellings 1 to 8; two more push out 1 and 2 and leave 3 to 10. The
    // fifth place then holds fuelling 7, so asking again by place would pass over 5 and 6.
    full.dispense(2);
    full.setFaults({});
    EXPECT_EQ(finish(), "511");
    EXPECT_EQ(imported(full), 10);
    EXPECT_EQ(content("poll.trn").count('\n'), GetParam() == simsite::Setup::R410 ? 10 : 13);
    EXPECT_TRUE(full.held().empty());
}

TEST_P(EachController, RestoresItsSystemFromAWholeBackupOnly) {
    logOn(request);
    EXPECT_EQ(run("104;" + path("bs")), "511");
    const QByteArray backup = content("bs");
    site.setPrice(1, 1);
    site.setFaults({.garble = 3, .garbleTimes = 2});
    EXPECT_EQ(run("104;" + path("bs")), "502;910");
    EXPECT_EQ(content("bs"), backup);

    // An empty file, two that are cut short and one with altered content are refused while records
    // is still 0.
    const std::pair<QByteArray, const char *> unusable[] = {
        {"", "502;928"},
        {backup.chopped(1 + 4), "502;929"},
        {backup.chopped(4), "502;929"},
        {QByteArray(backup).replace("/R", "/X"), "502;929"}};
    for (const auto &[file, answer] : unusable) {
        EXPECT_EQ(run("105;" + path(db.write("bad", file))), answer);
        EXPECT_EQ(records, 0);
    }
    site.setFaults({.garble = 3, .garbleTimes = 2});
    EXPECT_EQ(run("105;" + path("bs")), "502;960");
    EXPECT_EQ(site.prices()[1], 1);
    site.setFaults({.garble = 3});
    EXPECT_EQ(run("105;" + path("bs")), "511");
    EXPECT_EQ(site.prices(), setup.prices);

    // The addition goes in before the first carriage return, so the number of lines stays the same
    // and records can be compared with the line count of the unaltered backup.
    const qsizetype firstLine = backup.indexOf('\r');
    db.write("other", QByteArray(backup).insert(firstLine, "OTHER/"));  // which it refuses at the end
    EXPECT_EQ(run("105;" + path("other")), "502;976");
    EXPECT_EQ(records, backup.count('\n'));
}

TEST_P(EachController, TellsWhichPasswordIsWrong) {
    ConnectRequest wrong = request;
    wrong.LoginName = "guess";
    connect(wrong);
    EXPECT_EQ(run("103"), GetParam() == simsite::Setup::R410 ? "502;975" : "502;973");
    wrong = request;
    wrong.Password2 = "";
    connect(wrong);
    // The R410 logs on without a second password; the R7300 refuses.
    EXPECT_EQ(run("103"), GetParam() == simsite::Setup::R410 ? "516" : "502;975");
}

TEST_F(AnyController, NoFileOfOursTakesThePlaceOfADatabaseOrTheSettings) {
    const simsite::Setup setup = setupOf(simsite::Setup::R7300);
    simsite::Site site(setup);
    site.dispense(1);
    logOn(requestFor(setup, site.listen()));
    Settings("Key").set("Name", "kept");
    // The names do not give these two away: one is a copy of the database called a text file, the
    // other a link that leads to the settings file.
    QFile::copy(path("HFW.mdb"), path("copy.txt"));
    QFile::link(Settings::file(), path("link.CAP"));
    for (const char *code : {"250;", "201;", "104;", "106;"})
        for (const QString &file : {path("hfw.MDB"), path("HFW.mdb-wal"), path("KELTerr.mdb"),
                                    path("copy.txt"), Settings::file(), path("link.CAP")})
            EXPECT_EQ(run(code + file), "502;902") << code << qPrintable(file);
    EXPECT_EQ(Settings("Key").text("Name"), "kept");

    EXPECT_EQ(run("250;" + path(db.write("r410.trn", "polled"))), "502;902");
    for (const QString &file : {path(db.write("old.CAP", "traffic")), path("new.dat")})
        EXPECT_EQ(run("250;" + file) + run("251"), "501501");
}

TEST_F(AnyController, AnR410ThatCallsItselfByAnotherNumberBringsNothingUntilSomeLineHasTheSites) {
    const simsite::Setup setup = setupOf(simsite::Setup::R410);
    simsite::Site site(setup);
    site.dispense(3);
    ConnectRequest request = requestFor(setup, site.listen());
    request.SiteID = "010";
    logOn(request);
    const QString poll = "201;" + path("poll.trn") + ";Y";
    EXPECT_EQ(run(poll), "502;987;003");
    EXPECT_EQ(content("poll.trn"), "missing");
    EXPECT_EQ(site.unconfirmed().size(), 3u);
    // A damaged answer must count as trouble on the line, not as the number of another site.
    site.setFaults({.garble = 2, .garbleTimes = 2});
    EXPECT_EQ(run(poll), "502;910") << "a try later may do";

    site.setFaults({});
    site.setId(10);
    site.dispense(1);
    EXPECT_EQ(run(poll), "511");
    const QByteArrayList lines = content("poll.trn").trimmed().split('\n');
    EXPECT_EQ(lines.size(), 4);
    // The three fuellings dispensed under the old number must end in 10 too, not just the new one.
    for (const QByteArray &line : lines) EXPECT_TRUE(line.trimmed().endsWith("10")) << line.constData();
    EXPECT_TRUE(site.held().empty());
}

TEST_F(AnyController, WhatWasPolledIsInTheBackupFolderBeforeTheControllerForgetsIt) {
    const simsite::Setup setup = setupOf(simsite::Setup::R410);
    simsite::Site site(setup);
    site.dispense(2);
    logOn(requestFor(setup, site.listen()));
    Settings settings(SettingsKey::Database);
    settings.set(SettingName::BackupFolder, path("unplugged"));
    const QString poll = "201;" + path("r410.trn") + ";Y";
    EXPECT_EQ(run(poll), "511");
    EXPECT_TRUE(logs().contains("No copy in the backup folder"));
    EXPECT_FALSE(QDir(path("unplugged")).exists());

    QDir().mkdir(path("backup"));
    settings.set(SettingName::BackupFolder, path("backup"));
    for (int time = 0; time < 2; ++time) {
        site.dispense(1);
        EXPECT_EQ(run(poll), "511");
    }
    // Two polls leave a single copy, equal to the whole capture file with the records from before
    // the folder was there.
    QDirIterator copies(path("backup"), QDir::Files, QDirIterator::Subdirectories);
    ASSERT_TRUE(copies.hasNext());
    EXPECT_EQ(readWholeFile(copies.next()), content("r410.trn"));
    EXPECT_FALSE(copies.hasNext());
    settings.remove(SettingName::BackupFolder);
}

TEST_F(AnyController, ALongPollOverAModemIsNotTakenForAnIdleLine) {
    const simsite::Setup setup = setupOf(simsite::Setup::R7300);
    simsite::Site site(setup);
    site.dispense(10);
    const ScriptedModem modem(site.listen().section('/', 1).toUShort());
    Settings(SettingsKey::ServerPorts).set("COM1", modem.device());
    logOn(requestFor(setup, "555-0100"));
    site.setFaults({.stall = 5});
    client->send("201;" + path("poll.trn") + ";Y", SendQueued);
    client->until(RSP_IN_PROGRESS);
    // Raised by hand, so that the case need not wait for a real silence. During the poll it must
    // not disturb anything; the same signal after the poll brings 161.
    emit server->port().inactive();
    site.setFaults({});
    EXPECT_EQ(finish(), "511");
    emit server->port().inactive();
    EXPECT_EQ(client->next(), "161");
}

TEST_F(AnyController, APasswordTypedAtTheTerminalStandsInNoLog) {
    const simsite::Setup setup = setupOf(simsite::Setup::R410);
    simsite::Site site(setup);
    connect(requestFor(setup, site.listen()));
    EXPECT_EQ(run("114"), "501");
    for (const char key : QByteArray("sesame")) server->port().Output(QByteArray(1, key));
    // The keys go out one at a time, so a log would show them singly; a search for the whole word
    // would miss them even if each were logged.
    EXPECT_FALSE(logs().contains("SEND: s\r"));
}

TEST_F(AnyController, CardsThatStillStreamInFromAnEarlierCallStandInNoLog) {
    SerialSite site(1);
    connect(requestFor(setupOf(simsite::Setup::R7300), ""));
    site.send("7:1001/00000010/0001/9753/*1234\r\n");
    // The stray card must already be in the buffer when the log-on begins, and WaitFor leaves it
    // there.
    ASSERT_TRUE(happens([&] { return server->port().deviceLink().WaitFor("*1234", 0); }));
    site.script = [](const QByteArray &) { return QByteArray("8:1002/00000010/0001/8642/*4321\r\nr>"); };
    EXPECT_EQ(run("103"), "516");
    EXPECT_FALSE(logs().contains("/9753") || logs().contains("/8642"));

    site.script = [](const QByteArray &) { return QByteArray("hello\r\nr>"); };
    EXPECT_EQ(run("103"), "516");
    EXPECT_TRUE(logs().contains("hello"));
}

TEST_F(AnyController, ALongListOfAnEarlierCallIsStoppedAndStandsInNoLog) {
    SerialSite site(1);
    connect(requestFor(setupOf(simsite::Setup::R7300), ""));
    const QByteArray card = "7:1001/00000010/0001/9753/";
    const auto isStopped = [&] { return site.received().contains('\x1b'); };
    // The prompt comes only after an escape character has arrived, so the log-on cannot succeed
    // unless the server stops the list.
    site.script = [&](const QByteArray &) { return QByteArray(isStopped() ? "r>" : ""); };
    QTimer list;
    list.callOnTimeout([&] {
        if (!isStopped()) site.send(card + QString::asprintf("*%04X\r\n", qChecksum(card)).toLatin1());
    });
    list.start(20);
    EXPECT_EQ(run("103"), "516");
    EXPECT_FALSE(logs().contains("/9753"));
}

TEST_F(AnyController, SendsAnUnknownDeviceNothingButCarriageReturns) {
    NetworkSite stranger;
    connect(networkRequest(stranger));
    const std::pair<QByteArray, const char *> cases[] = {{"\r\nrouter# ", "502;908"},
                                                         {QByteArray(8, '\a'), "502;977"}};
    for (const auto &[says, answer] : cases) {
        stranger.script = [says = says](const QByteArray &) { return says; };
        EXPECT_EQ(run("103"), answer);
    }
    stranger.script = [](const QByteArray &) { return QByteArray(); };
    run("209;0.5");
    EXPECT_EQ(run("103"), "502;926");
    EXPECT_EQ(run("115"), "501");
    // Equal counts mean that nothing but carriage returns was sent, the failed log-ons and the
    // disconnect included.
    EXPECT_EQ(stranger.received().count('\r'), stranger.received().size());
}
