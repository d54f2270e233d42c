/*
 * Sends card updates, backups and restores through the server to a simulated site and compares the
 * answer codes, the files and the site's own cards. A test logs on with a ConnectRequest made from
 * the site's setup, then runs 106 to back up, 107 to update or 117 to restore. The update file is
 * the shared state to watch: a card's line may leave it only when the site has confirmed that
 * card. Some tests also search the logs for card data that must not appear there.
 */
#include "domain/settingskeys.h"
#include "platform/system/settings.h"
#include "sitecall.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>

namespace {
// Builds one line of an update file: a letter for add, change or delete, then the card's fields
// padded to their widths. Without the letter it is the line of a backup. The tests look for its
// "/8642" in the logs.
QByteArray cardLine(char letter, const QByteArray &number, const QByteArray &name = "NAME") {
    const QByteArray blanks = QByteArray(21, ' ') + '/';
    return letter + number.leftJustified(19) +
           "/00010001/0001/12312040/000000/000000/8642  /001234/00/02/03/" + name.leftJustified(9) +
           "/000100/000200/4/05/06/7/10111111/" + QByteArray("O123").leftJustified(21) + '/' + blanks +
           blanks + "AB       /\r\n";
}

struct R7300 : SiteCall {
    const simsite::Setup setup = setupOf(simsite::Setup::R7300);
    simsite::Site site{setup};
    // Members are initialised in the order of their declaration, so the site must stand after its
    // setup and before the request, which needs the address it listens on.
    const ConnectRequest request = requestFor(setup, site.listen());
    const QString update = "107;" + path("CU012");

    QString cards() const {
        QStringList cards;
        for (const simsite::Card &card : site.cards()) cards += card.number + ' ' + card.name;
        return cards.join(", ");
    }
};
using R410 = SiteCall;
using SmallR7300 = SiteCall;
}  // namespace

TEST_F(R410, BacksUpAndRestoresBanksOverASerialCable) {
    const simsite::Setup setup = setupOf(simsite::Setup::R410);
    simsite::Site site(setup);
    Settings(SettingsKey::ServerPorts).set("COM1", site.plugIn());
    logOn(requestFor(setup, ""));
    // Refused are a mask without letters, one that is a letter short, and one with a letter other
    // than Y or N.
    for (const char *mask : {"", "YYYYYYYYYYYYY", "YYYYYYYYYYYYYX"})
        EXPECT_EQ(run("106;" + db.folder() + ';' + mask), "502;970");
    EXPECT_EQ(run("106;" + db.folder() + ";NYNNNNNNNNYNNN"), "511");
    // Two Y in the mask give two files, each named after its bank and the site number 003.
    EXPECT_EQ(QDir(db.folder()).entryList({"R*.DAT"}), QStringList({"RA0003.DAT", "RC1003.DAT"}));
    const QByteArray cards = content("RC1003.DAT");
    // A bank is 250 records of 66 characters, so the offset 4 * 66 + 40 below lies in the fifth
    // record.
    EXPECT_EQ(cards.size(), 250 * 66);
    EXPECT_EQ(cards.mid(16, 16), "9000000000975301");  // a valid driver's card with its PIN and account
    EXPECT_EQ(content("RA0003.DAT").mid(4 * 66 + 40, 10), "4349545920");  // "CITY "
    EXPECT_FALSE(logs().contains("09753"));

    // The content is good here, but the name does not tell which bank it belongs to.
    EXPECT_EQ(run("117;" + path(db.write("cards.dat", cards))), "502;929");
    // Three characters too many make the length something other than 250 whole records.
    EXPECT_EQ(run("117;" + path(db.write("RC5003.DAT", cards + "0\r\n"))), "502;929");
    EXPECT_EQ(run("117;" + path(db.write("rc5003.001", cards))), "511");
    // The name decides where the cards go: the content of bank 1 restored from rc5003.001 ends in
    // card 5001. Small letters and the ending of an older generation are accepted.
    EXPECT_EQ(site.cards().back().number, "5001");
    EXPECT_EQ(run("107;" + path("CU003")), "502;998");
}

TEST_F(R7300, UpdatesBacksUpAndRestoresCards) {
    logOn(request);
    // A missing file, an empty one and one with an unknown letter give three different errors.
    EXPECT_EQ(run(update), "502;902");
    db.write("CU012", "");
    EXPECT_EQ(run(update), "502;928");
    db.write("CU012", cardLine('A', "3001") + cardLine('X', "3002"));
    EXPECT_EQ(run(update), "502;929");
    EXPECT_TRUE(logs().contains("error with this card update record >X3002"));

    // 3002 was added and deleted again, 1001 deleted and added again.
    db.write("CU012", cardLine('A', "3001") + cardLine('A', "3002") + "\r\n" + cardLine('C', "2001", "VAN") +
                          cardLine('D', "3002") + cardLine('D', "1001") + cardLine('A', "1001", "NEW"));
    EXPECT_EQ(run(update), "511");
    EXPECT_EQ(cards(), "1001 NEW, 2001 VAN, 3001 NAME");
    EXPECT_EQ(content("CU012"), "");

    EXPECT_EQ(run("106;" + path("bc012")), "511");
    const QByteArray backup = content("bc012");
    EXPECT_TRUE(backup.startsWith("SIMSITE/012/abcdghijklmnqrstu-vwxyz/\r\n0001/00000100/"));
    // The backup has the cards in the form of the update file less the first letter, and ends with
    // a line of two slashes.
    EXPECT_TRUE(backup.endsWith(cardLine('A', "3001").mid(1) + "//\r\n"));

    db.write("CU012", cardLine('D', "3001") + cardLine('A', "4001"));
    EXPECT_EQ(run(update), "511");
    // The site's cards differ from the backup by now. A copy with a field cut out of its lines is
    // refused, and the whole one brings the old cards back.
    EXPECT_EQ(run("117;" + path(db.write("bad", QByteArray(backup).replace("/AB       /", "")))), "502;929");
    EXPECT_EQ(records, 0);
    EXPECT_EQ(run("117;" + path("bc012")), "511");
    EXPECT_EQ(cards(), "1001 NEW, 2001 VAN, 3001 NAME");
    EXPECT_FALSE(logs().contains("/8642"));
}

TEST_F(R7300, KeepsTheCardsThatWereNotConfirmed) {
    logOn(request);
    db.write("CU012", cardLine('A', "3001") + cardLine('A', "3002") + cardLine('A', "3003"));
    site.setFaults({.refusedCards = {"3002"}});
    EXPECT_EQ(run(update), "502;976");
    // The cards before and after the refused one were accepted, so its line alone waits for the
    // next update.
    EXPECT_EQ(content("CU012"), cardLine('A', "3002"));

    const QByteArray waiting = cardLine('C', "3001") + cardLine('A', "3002") + cardLine('A', "3004");
    const QByteArray later = cardLine('A', "3005"), rebuilt = later + waiting;
    // The first change appends a card while the update runs: the line of 3002, which the site has
    // confirmed, goes and the new one stays. The second puts the new card in front, so the file no
    // longer begins with what was sent, and it is left as it is.
    const std::pair<QByteArray, QByteArray> changes[] = {
        {waiting + later, cardLine('C', "3001") + cardLine('A', "3004") + later}, {rebuilt, rebuilt}};
    for (const auto &[meanwhile, left] : changes) {
        db.write("CU012", waiting);
        site.setFaults({.stall = 2});
        logOn(request);
        client->send(update, SendQueued);
        client->until(RSP_IN_PROGRESS);
        EXPECT_EQ(content("CU012"), waiting);  // what a kill would leave
        db.write("CU012", meanwhile);
        client->send("112");
        EXPECT_TRUE(client->until(RSP_ERR).endsWith("502;927"));
        EXPECT_EQ(content("CU012"), left);
    }
    EXPECT_FALSE(logs().contains("/8642"));
}

TEST_F(R7300, LosesNothingWhenTheServerIsKilled) {
    // The server inside the test has to give up its name before the separate program can take it.
    server.reset();
    site.dispense(10);
    const QByteArray waiting = cardLine('A', "3001") + cardLine('A', "3002") + cardLine('A', "3003");
    db.write("CU012", waiting);
    const QString poll = "201;" + path("r7300.trn") + ";N";
    // The killed rounds come first, so the complete ones must cope with what they have left
    // behind.
    for (const bool killed : {true, false})
        for (const QString &command : {poll, update}) {
            QProcess program;
            program.start(QCoreApplication::applicationDirPath() + "/Gantry", QStringList());
            MessageSocket probe;
            probe.open("Skt_Probe");
            // Sending fails until the program has opened its socket, so this waits for it to be
            // ready.
            ASSERT_TRUE(happens([&] { return probe.send(SocketName::Server, "211"); }, 60'000));
            client.reset();
            client = std::make_unique<Client>("Skt_HFWCom");
            client->ask("200");
            site.setFaults({.stall = killed ? 3 : 0});
            logOn(request);
            client->send(command, SendQueued);
            client->until(killed ? RSP_IN_PROGRESS : RSP_COMPLETED);
            program.kill();
            program.waitForFinished();
            site.setFaults({});
            // A killed poll leaves the ten transactions unconfirmed at the site, and the killed
            // update does not change that. The first complete poll brings the count to 0.
            EXPECT_EQ(site.unconfirmed().size(), killed ? 10u : 0u);
            // The complete update alone may empty the file. After a poll or a kill the cards are
            // still waiting.
            EXPECT_EQ(content("CU012"), killed || command == poll ? waiting : "");
        }
    EXPECT_FALSE(QFile::permissions(path("r7300.trn")) & (QFile::ReadGroup | QFile::ReadOther));
    Progress progress;
    EXPECT_EQ(ImportTransactions(db.job("r7300.trn"), progress).errText, "");
    // The transactions were polled twice, once cut short and once in full, yet they are imported
    // without loss or doubles.
    EXPECT_EQ(db.row("SELECT count(*) FROM Transactions"), "10");
    // The two cards the site starts with and the three from the file, although the update was
    // begun twice.
    EXPECT_EQ(site.cards().size(), 5u);
}

TEST_F(SmallR7300, GetsOnlyTheCardFieldsThatItAsksFor) {
    simsite::Setup setup = setupOf(simsite::Setup::R7300);
    // The site names the fields it wants. The same full card line is sent as above, but the backup
    // holds the few fields chosen here, in the site's order with the name first.
    setup.cardFields = "nabtu";
    simsite::Site site(setup);
    logOn(requestFor(setup, site.listen()));
    EXPECT_EQ(run("107;" + path(db.write("CU012", cardLine('A', "3001")))), "511");
    EXPECT_EQ(run("106;" + path("bc012")), "511");
    EXPECT_TRUE(content("bc012").contains("\nNAME     /3001               /00010001/05/06/7/\r\n"));
}
