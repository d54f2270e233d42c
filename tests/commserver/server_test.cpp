/*
 * Runs the whole server inside the test's thread and speaks to it as client programs do, with
 * numbered messages and numbered replies. Scripted sites on serial ports, modems and network
 * sockets stand at the other end of the link. Server and test share one thread, so the server gets
 * its turn while a helper waits for a reply or a condition. Replies arrive in order, so a harmless
 * request that gets its own answer at once proves that nothing else had been sent before.
 */
#include "commserver/core/server.h"

#include "fixtures.h"

#include <gtest/gtest.h>

#include <sys/resource.h>
#include <sys/stat.h>
#include <csignal>
#include <ctime>
#include <QElapsedTimer>
#include <QSemaphore>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QThread>

using namespace commserver;

namespace {
/// A controller that logs on, polls until the site says "END", and opens its passthrough port.
class ScriptedController : public clsDevice {
public:
    using clsDevice::clsDevice;

    DeviceReply DispatchCommand(const DeviceCommand &command) override {
        DeviceLink &link = m_host.link();
        switch (command.code) {
            case CMD_LOGON: {
                // Drops what came earlier, so that an old prompt cannot pass for the answer to
                // this login.
                link.Flush();
                m_host.detailLog().setWithheld(false);
                link.Transmit("LOGIN " + command.request.LoginName.toLatin1() + '\r');
                return link.WaitFor("r>", -1, true) ? DeviceReply{RSP_LOGGED_ON} : DeviceReply{RSP_ERR, 908};
            }
            case CMD_LOGOFF:
            case CMD_PASSTHRU_OPEN:
            case CMD_PASSTHRU_CLOSE:
                // The site sees just the command's number and a CR, which lets tests read the
                // order of steps from what it received, such as 217 before 115.
                link.Transmit(QByteArray::number(command.code) + '\r');
                return {RSP_OK};
            case CMD_CAPTURE:
                return poll(command);
            default:
                return {RSP_ERR, ERR_UNKNOWN_COMMAND};
        }
    }

private:
    DeviceReply poll(const DeviceCommand &command) {
        // Goes out before the result that the method returns, so a client sees 509, one 521 for
        // each record and then 511.
        m_host.SocketSend(command.client, RSP_STARTED, protocolName(command.code));
        m_host.link().Transmit("POLL\r");
        // rest holds what has come but is not used up, and each round removes one line up to its
        // CR. With "one", "two" and "END" the client gets 521 twice and then 511. The LF left at
        // the front of the next line is trimmed away before the comparison.
        for (QByteArray rest;; rest.remove(0, rest.indexOf('\r') + 1)) {
            while (!rest.contains('\r')) {
                // A line may arrive in several pieces. An empty piece means that the time has run
                // out.
                const QByteArray more = m_host.link().ReceiveSome(Timeout());
                if (more.isEmpty()) return {RSP_ERR, ERR_PORT_TIMEOUT};
                rest += more;
            }
            if (rest.trimmed().startsWith("END")) return {RSP_COMPLETED};
            m_host.SocketSend(command.client, RSP_IN_PROGRESS);
        }
    }
};

struct ServerTest : testing::Test {
    // Declared first, because the options take their path from it and the server, declared last,
    // must be gone before the folder is removed.
    QTemporaryDir folder;
    Server::Options options{folder.path() + '/', {}, {}};
    std::unique_ptr<Server> server;

    ServerTest() {
        options.timing.retryWait = 300;
        options.timing.link.Pause = 5;
        // Keeps the test of a silent modem to about a second.
        options.timing.link.InitTimeout = 1000;
        // Only a controller is supplied. A gauge can be connected, but it answers every command as
        // unknown.
        options.devices.controller = [](int, DeviceHost &host) {
            return std::make_unique<ScriptedController>(host);
        };
    }
    // The server gets the options when it is constructed, so a test that wants other timings
    // resets it, changes them and calls this again.
    void start() {
        server = std::make_unique<Server>(options);
        ASSERT_TRUE(server->open());
    }
    void SetUp() override { start(); }

    QString log(const QString &name) const {
        QFile file(folder.filePath(name));
        // A file that cannot be opened reads as empty, so checking that something is absent from a
        // log says nothing about whether the log exists.
        return file.open(QIODevice::ReadOnly) ? QString::fromLatin1(file.readAll()) : QString();
    }
};
}  // namespace

TEST_F(ServerTest, AFailureInTheHeartbeatIsLoggedAndTheServerGoesOn) {
    bool failed = false;
    QObject::connect(&server->status(), &Status::showable, [&] {
        // std::exchange returns the old value, so only the first call throws and later heartbeats
        // pass.
        if (!std::exchange(failed, true)) throw Error(ERR_INTERNAL, "Out of order");
    });
    NetworkSite site;
    Client client("Skt_HFWCom");
    client.ask("200");
    client.send(connectMessage(networkRequest(site)));
    EXPECT_EQ(client.until(RSP_CONNECTED), "503 504 505");
    EXPECT_TRUE(log("commerr.log").contains("Out of order [932] at: frmMain.tmrHeartbeat_Timer"));
    // The lambda refers to a local variable, and the fixture's server would outlive it.
    server.reset();
}

TEST_F(ServerTest, AnswersEveryMessage) {
    Client client("Skt_HFWCom");
    EXPECT_EQ(client.ask("200;Tarnwell"), "522");
    // The rows run in order on one client. Immediate and queued messages have separate sets of
    // commands, so 103 is unknown as the one and merely lacks a link as the other. For queued
    // messages the link is checked first: even an empty one gets 951, not 998.
    const struct {
        QString message;
        int flags;
        QString answer;
    } cases[] = {
        {"211", SendImmediate, "501"},
        {"215", SendImmediate, "501"},
        {"112", SendImmediate, "501"},
        {"212", SendImmediate, "501"},
        {"213", SendImmediate, "501"},
        {"204", SendImmediate, "501"},
        {"207", SendImmediate, "501"},
        {"", SendImmediate, "502;998"},
        {"abc", SendImmediate, "502;998"},
        {"103", SendImmediate, "502;998"},
        {";;;;", SendImmediate, "502;998"},
        {"103", SendQueued, "502;951"},
        {"", SendQueued, "502;951"},
        {"201", SendQueued, "502;951"},
        {"102", SendImmediate, "502;904"},
        {"200", SendImmediate, "522"},
        {"149", SendImmediate, "523"},
        {"211", SendImmediate, "501"},
        {"102;\u00ff", SendImmediate, "502;904"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(client.ask(c.message, c.flags), c.answer) << c.message.toStdString();
}

TEST_F(ServerTest, KnowsOnlyClientsThatOpenedIt) {
    Client stranger("Skt_Stranger"), client("Skt_HFWCom");
    // Neither the immediate nor the queued message of an unregistered client gets a reply.
    stranger.send("211");
    stranger.send("103", SendQueued);
    EXPECT_EQ(client.ask("200;Tarnwell"), "522");
    EXPECT_EQ(stranger.ask("200"), "522");  // and nothing before it
    EXPECT_TRUE(log("socket.log").contains("ProcessMessage, No client!"));
}

TEST_F(ServerTest, PollsOverASerialCable) {
    SerialSite site(1);
    ConnectRequest request = serialRequest(1);
    request.LoginName = "oper;tor";  // also the character between the fields
    // The prompt comes only if the name arrives whole, semicolon included.
    site.script = [](const QByteArray &line) -> QByteArray {
        return line.startsWith("LOGIN oper;tor") ? "r>" : line == "POLL\r" ? "one\r\ntwo\r\nEND\r\n" : "";
    };
    Client client("Skt_HFWCom");
    client.ask("200");
    client.ask("212");
    // A cable needs no dialling, so 504 is missing between 503 and 505.
    EXPECT_EQ(client.ask(connectMessage(request)), "503");
    EXPECT_EQ(client.next(), "505");
    EXPECT_EQ(client.ask("103", SendQueued), "516");
    client.send("201;r7300.trn;Y", SendQueued);
    EXPECT_EQ(client.until(RSP_COMPLETED), "509;CMD_CAPTURE 521 521 511");
    EXPECT_EQ(client.ask("115", SendQueued), "501");
    EXPECT_EQ(client.ask("207"), "501");
    // 207 has ended the link, so the same command that worked before is now refused.
    EXPECT_EQ(client.ask("103", SendQueued), "502;951");

    const QString detail = log("commdet.log");
    // The eight characters of the name are replaced by eight asterisks.
    EXPECT_TRUE(detail.contains("SEND: LOGIN ********(13)")) << detail.toStdString();
    EXPECT_TRUE(detail.contains("REC1: one(13)(10)"));
    EXPECT_FALSE(log("socket.log").contains("secret1"));
}

TEST_F(ServerTest, RunsCommandFileVerbs) {
    SerialSite site(2);
    const QString capture = folder.filePath("line.cap");
    Client client("GantryCMD"), other("Skt_KELTCom");
    client.ask("200");
    other.ask("200");
    client.send(connectMessage(serialRequest(2)));
    client.until(RSP_CONNECTED);
    // In a 203 text, quotes enclose literal characters, a number in brackets is a character code,
    // and a final ! leaves off the line end. So 'ATZ' sends ATZ with CR LF, and 'AT' (90) ! sends
    // ATZ alone, 90 being Z. An open quote or a code above 255 gives 961. Opening the same capture
    // file twice is allowed to the client that has it.
    const struct {
        QString message;
        QString answer;
    } cases[] = {
        {"250;" + capture, "501"},  {"250;" + capture, "501"}, {"203;'ATZ'", "501"},
        {"203;'AT' (90) !", "501"}, {"203;\"open", "502;961"}, {"203;(256)", "502;961"},
        {"206;'never'", "502;921"}, {"205;0.001", "501"},      {"205;x", "502;13"},
        {"205;9999999", "502;6"},   {"208;2", "501"},          {"208;9", "502;956"},
        {"209;1", "501"},           {"209;x", "502;957"},      {"209;61", "502;957"},
        {"210;0.5", "501"},         {"210;", "502;958"},       {"214;1340", "501"},
        {"214;1341", "502;957"},    {"999", "502;998"},
    };
    // Keeps 206;'never' from waiting long for a text that does not come.
    client.ask("209;0", SendQueued);
    for (const auto &c : cases)
        EXPECT_EQ(client.ask(c.message, SendQueued), c.answer) << c.message.toStdString();
    EXPECT_TRUE(happens([&] { return site.received() == "ATZ\r\nATZ"; })) << site.received().toStdString();

    // The capture belongs to the first client, so another can neither start one nor stop this one.
    EXPECT_EQ(other.ask("250;x", SendQueued), "502;902");
    EXPECT_EQ(other.ask("251", SendQueued), "502;902");
    client.send("206;'READY'", SendQueued);
    // The awaited text may stand in the middle of what arrives.
    site.send("not READY yet");
    EXPECT_EQ(client.next(), "501");
    EXPECT_EQ(client.ask("251", SendQueued), "501");
    // The capture holds both sends and the site's text in the order in which they passed.
    EXPECT_EQ(log("line.cap"), "ATZ\r\nATZnot READY yet");
}

TEST_F(ServerTest, DialsWithAModem) {
    // Modems answer in words or in digits, and both are understood. RING is not a result, so the
    // wait goes on to BUSY.
    const struct {
        QByteArray answer;
        QString replies;
    } cases[] = {
        {"CONNECT 9600\r\n", "503 504 505"},
        {"1\r\n", "503 504 505"},
        {"RING\r\nBUSY\r\n", "503 504 502;925"},
        {"\r\nNO DIALTONE\r\n", "503 504 502;963"},
        {"\r\nNO DIAL TONE\r\n", "503 504 502;963"},
        {"NO CARRIER\r\n", "503 504 502;964"},
        {"8\r\n", "503 504 502;965"},
        {"5\r\n", "503 504 502;926"},
    };
    SerialSite site(3);
    Client client("Skt_HFWCom");
    client.ask("200");
    for (const auto &c : cases) {
        site.forget();
        site.script = modem(c.answer);
        client.send(connectMessage(modemRequest(3)));
        // Waits for the kind of reply that the row expects at its end, since a failed call never
        // brings 505.
        EXPECT_EQ(client.until(c.replies.endsWith("505") ? RSP_CONNECTED : RSP_ERR), c.replies);
        // The blank line comes first, then AT, the setup string and the number, which ends in CR
        // without LF.
        EXPECT_EQ(site.received(), "\r\nAT\r\nAT&FE0V1X4S7=120&C1\r\nATDT555-0100\r");
        // Frees the link, so that the next row dials anew.
        client.ask("207");
    }
}

TEST_F(ServerTest, ASilentModemHoldsNobodyUp) {
    SerialSite site(4);
    Client client("Skt_HFWCom"), other("Skt_KELTCom");
    client.ask("200");
    other.ask("200");
    client.ask("212");
    client.send(connectMessage(modemRequest(4)));
    while (site.received().isEmpty()) EXPECT_EQ(other.ask("215"), "501");
    EXPECT_EQ(client.next(), "502;966");
    EXPECT_TRUE(log("commdet.log").contains("Init timer has fired!"));

    site.forget();
    client.send(connectMessage(modemRequest(4)));
    // The modem has been addressed, so this cancels a call that is truly under way. 112 is
    // answered first, and the cancelled connect gets its 927 after it.
    ASSERT_TRUE(happens([&] { return site.received().contains("AT"); }));
    EXPECT_EQ(client.ask("112"), "501");
    EXPECT_EQ(client.next(), "502;927");
    client.send(connectMessage(modemRequest(4)));  // cancelled before the server has looked at it
    EXPECT_EQ(client.ask("112"), "501");
    EXPECT_EQ(client.next(), "502;927");
}

TEST_F(ServerTest, ACableThatIsPulledWhileConnectingFailsTheCallOnce) {
    SerialSite site(9);
    // The cable goes in the very moment the port is up, before the server has told the client. The
    // client may then get one failure, but neither 505 nor a disconnection.
    QObject::connect(&server->port(), &Port::established, [&] { site.unplug(); });
    Client client("Skt_HFWCom");
    client.ask("200");
    client.send(connectMessage(serialRequest(9)));
    EXPECT_EQ(client.until(RSP_ERR), "503 502;906");
    EXPECT_EQ(client.ask("211"), "501");  // and no 152 before it
    EXPECT_TRUE(log("commerr.log").contains("Ignoring a Disconnect event in wrong state"));
}

TEST_F(ServerTest, TellsWhenTheNetworkLinkIsLost) {
    NetworkSite site;
    Client client("Skt_HFWCom");
    client.ask("200");
    client.send(connectMessage(networkRequest(site)));
    EXPECT_EQ(client.until(RSP_CONNECTED), "503 504 505");
    // The client has its connection already and is told so, without a second call.
    EXPECT_EQ(client.ask(connectMessage(networkRequest(site))), "519");
    site.hangUp();
    EXPECT_EQ(client.next(), "152");

    ConnectRequest closed = networkRequest(site);
    // Port 1 of this machine, where no site listens.
    closed.SitePhone = "127.0.0.1/1";
    client.send(connectMessage(closed));
    EXPECT_EQ(client.until(RSP_ERR), "503 504 502;932");
}

TEST_F(ServerTest, ClientsShareTheLinkToTheirSite) {
    NetworkSite site;
    Client first("Skt_HFWCom"), second("Skt_KELTCom");
    first.ask("200");
    second.ask("200");
    first.send(connectMessage(networkRequest(site)));
    first.until(RSP_CONNECTED);

    // Each round changes just one of the three fields, and each alone makes it a different site,
    // which cannot share the link.
    for (QString ConnectRequest::*const field :
         {&ConnectRequest::SiteID, &ConnectRequest::SitePhone, &ConnectRequest::PostDialStr}) {
        ConnectRequest elsewhere = networkRequest(site);
        elsewhere.*field = "002";
        EXPECT_EQ(second.ask(connectMessage(elsewhere)), "502;913");
    }
    ConnectRequest gauge = networkRequest(site);
    gauge.ConnectWho = ConnectRequest::Gauge;
    gauge.ConnectMethod = ConnectRequest::OwnPhone;
    // A gauge with its own phone would need a second call while the link is in use.
    EXPECT_EQ(second.ask(connectMessage(gauge)), "502;980");
    second.send(connectMessage(networkRequest(site)));
    // No new call is made, yet the second client sees the same sequence of replies as the first
    // did.
    EXPECT_EQ(second.until(RSP_CONNECTED), "503 504 505");
    gauge.ConnectMethod = ConnectRequest::Passthrough;
    EXPECT_EQ(first.ask(connectMessage(gauge)), "519");

    EXPECT_EQ(first.ask("207"), "501");
    // The link stays up while one client still uses it and ends when the last one leaves.
    EXPECT_TRUE(site.isConnected());
    EXPECT_EQ(second.ask("207"), "501");
    EXPECT_TRUE(happens([&] { return !site.isConnected(); }));
}

TEST_F(ServerTest, ReachesTheGaugeThroughTheController) {
    NetworkSite site;
    // Answers each login with the prompt and says nothing to the other commands.
    site.script = [](const QByteArray &line) { return line.startsWith("LOGIN") ? "r>" : ""; };
    Client client("Skt_HFWCom");
    client.ask("200");
    ConnectRequest controller = networkRequest(site), gauge = controller;
    controller.ConnectMethod = gauge.ConnectMethod = ConnectRequest::Passthrough;
    gauge.ConnectWho = ConnectRequest::Gauge;
    gauge.PostDialStr = "'HELLO' (13)";

    client.send(connectMessage(gauge));
    EXPECT_EQ(client.until(RSP_CONNECTED), "503 504 505");
    // First the text to send after dialling, whose (13) is a CR, then the login to the controller,
    // then 216 to open the passthrough.
    EXPECT_EQ(site.received(), "HELLO\rLOGIN operator\r216\r");
    EXPECT_EQ(client.ask("118;Gauge.dat", SendQueued), "502;939");  // the gauge knows no commands yet
    EXPECT_EQ(client.ask("114", SendQueued), "502;939");

    site.forget();
    EXPECT_EQ(client.ask(connectMessage(controller)), "505");
    EXPECT_EQ(client.ask(connectMessage(gauge)), "505");
    EXPECT_EQ(client.ask("207"), "501");
    // Going to the controller closes the passthrough with 217. Going back to the gauge logs on
    // again and reopens it with 216. Leaving closes it once more and only then logs off with 115.
    EXPECT_TRUE(happens([&] { return site.received() == "217\rLOGIN operator\r216\r217\r115\r"; }))
        << site.received().toStdString();
}

TEST_F(ServerTest, CancelsOnlyTheClientsOwnWork) {
    NetworkSite site;
    Client client("Skt_HFWCom"), other("Skt_KELTCom");
    client.ask("200");
    other.ask("200");
    client.send(connectMessage(networkRequest(site)));
    client.until(RSP_CONNECTED);
    client.send("201;r7300.trn;N", SendQueued);
    EXPECT_EQ(client.next(), "509;CMD_CAPTURE");
    // 215 tells whether work is under way: 519 while the poll runs, 501 when idle.
    EXPECT_EQ(other.ask("215"), "519");
    // The other client has nothing to cancel. It gets its 501, and the poll goes on to report the
    // next record.
    EXPECT_EQ(other.ask("112"), "501");
    site.send("record\r");
    EXPECT_EQ(client.next(), "521");

    other.send("205;wrong", SendQueued);  // waits for its turn
    EXPECT_EQ(other.ask("112"), "501");
    EXPECT_EQ(other.next(), "502;927");
    other.send("205;wrong", SendQueued);
    // Registering again drops what the client still had waiting, so the faulty 205 never gets a
    // reply.
    EXPECT_EQ(other.ask("200"), "522");  // as after a restart

    EXPECT_EQ(client.ask("112"), "501");
    EXPECT_EQ(client.next(), "502;927");
    EXPECT_EQ(client.ask("215"), "501");
    EXPECT_EQ(other.ask("211"), "501");  // and nothing before it
}

TEST_F(ServerTest, OutlivesAClientThatDiesInTheMiddle) {
    NetworkSite site;
    Client other("Skt_KELTCom");
    other.ask("200");
    auto client = std::make_unique<Client>("Skt_HFWCom");
    client->ask("200");
    client->send(connectMessage(networkRequest(site)));
    client->until(RSP_CONNECTED);
    client->send("205;3600", SendQueued);
    // The long wait must have begun, or the client would vanish before there was anything to clean
    // up.
    EXPECT_TRUE(happens([&] { return other.ask("215") == "519"; }));
    client.reset();
    // The server is idle again long before the 3600 seconds are over.
    EXPECT_TRUE(happens([&] { return other.ask("215") == "501"; }));
    EXPECT_TRUE(log("socket.log").contains("SDBL:   Skt_HFWCom"));
}

TEST_F(ServerTest, TheOperatorCancelsWhateverIsUnderWay) {
    SerialSite line(5);
    NetworkSite site;
    Client client("Skt_HFWCom");
    client.ask("200");
    client.send(connectMessage(modemRequest(5)));
    // The call must have reached the modem before it is cancelled.
    ASSERT_TRUE(happens([&] { return !line.received().isEmpty(); }));
    // Called on the server itself, with no request from a client. The client whose work it was
    // still gets its 927.
    server->cancelWork();
    EXPECT_EQ(client.next(), "502;927");

    client.send(connectMessage(networkRequest(site)));
    client.until(RSP_CONNECTED);
    client.send("205;3600", SendQueued);
    ASSERT_TRUE(happens([&] { return client.ask("215") == "519"; }));
    server->cancelWork();
    EXPECT_EQ(client.next(), "502;927");
}

TEST_F(ServerTest, LeavesTheLinkToTheTerminalWindow) {
    SerialSite site(6);
    Client client("Skt_HFWCom");
    client.ask("200");
    client.send(connectMessage(serialRequest(6)));
    client.until(RSP_CONNECTED);
    EXPECT_EQ(client.ask("114", SendQueued), "501");
    // While the terminal has the link, queued commands are refused, a second 114 included.
    EXPECT_EQ(client.ask("103", SendQueued), "502;918");
    EXPECT_EQ(client.ask("114", SendQueued), "502;918");
    // Made only now, so that it counts nothing from the connection itself.
    QSignalSpy shown(&server->status(), &Status::online);
    // Cancelling takes the link back from the terminal. The client hears 150 for that and then the
    // 501 for its request.
    EXPECT_EQ(client.ask("112"), "150");
    EXPECT_EQ(client.next(), "501");
    EXPECT_EQ(shown.count(), 1);  // the status window is back
    site.unplug();
    EXPECT_EQ(client.next(), "152");
}

TEST_F(ServerTest, HangsUpADialledLinkThatNobodyUses) {
    SerialSite site(8);
    site.script = modem("CONNECT\r\n");
    Client client("Skt_HFWCom");
    client.ask("200");
    // Has to exist before the connection, whose first signal is examined.
    QSignalSpy shown(&server->status(), &Status::online);
    client.send(connectMessage(modemRequest(8)));
    client.until(RSP_CONNECTED);
    EXPECT_EQ(shown.value(0).value(2), "COM8");
    // Emits the port's signal directly instead of waiting for a real idle period. The client hears
    // 161, and the hang-up that follows must not count as a lost link.
    emit server->port().inactive();
    EXPECT_EQ(client.next(), "161");
    EXPECT_TRUE(happens([&] { return !server->port().IsConnected(); }));
    EXPECT_EQ(client.ask("211"), "501");  // and no 152 before it
}

/// What this thread, which is also the server's, has worked so far, however busy the machine is.
static double workedSeconds() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

TEST_F(ServerTest, StaysResponsiveWhileASiteSendsNoise) {
    NetworkSite site;
    Client client("Skt_HFWCom"), other("Skt_KELTCom");
    client.ask("200");
    client.ask("212");
    other.ask("200");
    client.send(connectMessage(networkRequest(site)));
    client.until(RSP_CONNECTED);
    client.send("201;r7300.trn;N", SendQueued);
    client.next();

    // 65536 characters without a line end, a few blank lines and a thousand bell characters. No
    // line says END, so the poll goes on and 215 keeps getting 519.
    const QByteArray noise = QByteArray(1 << 16, '~') + "\r\n\r\n\r\n" + QByteArray(1000, '\a');
    std::vector<double> times;
    for (int i = 0; i < 101; ++i) {
        site.send(noise);
        const double start = workedSeconds();
        EXPECT_EQ(other.ask("215"), "519");
        times.push_back(workedSeconds() - start);
    }
    // With 101 times the one at index 50 is the median, so a few slow rounds do not decide the
    // result.
    std::nth_element(times.begin(), times.begin() + 50, times.end());
    EXPECT_LT(times[50], 0.1);
}

TEST_F(ServerTest, PollsOnWhileItsClientReadsNothing) {
    NetworkSite site;
    Client other("Skt_KELTCom");
    other.ask("200");
    // Each message is paired with the answer to look for in the socket log, since the client
    // itself never reads one.
    const std::pair<QString, QString> steps[] = {
        {"200", "522"}, {connectMessage(networkRequest(site)), "505"}, {"201;r7300.trn;N", "509"}};
    QSemaphore next;
    const std::unique_ptr<QThread> deaf(QThread::create([&] {  // no event runs here
        MessageSocket socket;
        socket.open("Skt_HFWCom");
        for (const auto &[message, answer] : steps) {
            socket.send(SocketName::Server, message, message.startsWith("201") ? SendQueued : SendImmediate);
            // Blocks without running events, so messages to this socket stay unread. The test
            // releases it for the next step.
            next.acquire();
        }
    }));
    deaf->start();
    for (const auto &[message, answer] : steps) {
        EXPECT_TRUE(happens([&] { return log("socket.log").contains(" : " + answer); }));
        // Not released after the last step, which keeps the socket open and unread during the
        // whole poll.
        if (answer != "509") next.release();
    }
    // Each of the 3000 records causes a progress message that nobody takes. A long wait for each
    // would break the ten-second limit below.
    site.send(QByteArray("record\r").repeated(3000) + "END\r");
    QElapsedTimer time;
    time.start();
    EXPECT_TRUE(happens([&] { return other.ask("215") == "501"; }));
    EXPECT_LT(time.elapsed(), 10000);
    EXPECT_TRUE(log("socket.log").contains("SEND:   Skt_HFWCom :     QUEUED : 511"));
    next.release();
    // The thread uses local variables of the test and must end before they do.
    deaf->wait();
}

TEST_F(ServerTest, EndsWhenTheLastClientHasGone) {
    server.reset();
    options.timing.endWait = 200;
    start();
    bool ended = false;
    QObject::connect(server.get(), &Server::ended, [&] { ended = true; });
    Client client("Skt_HFWCom");
    client.ask("200");
    // Waits 500 ms, well beyond the 200 ms of endWait, to show that a registered client keeps the
    // server alive.
    EXPECT_FALSE(happens([&] { return ended; }, 500));
    server.reset();
    // The new server does not know the client, which has not registered with it, so the waiting
    // time runs out.
    start();
    QObject::connect(server.get(), &Server::ended, [&] { ended = true; });
    EXPECT_TRUE(happens([&] { return ended; }));
    EXPECT_TRUE(log("debug.log").endsWith("=== CLOSING DEBUG LOG ===\r\n"));
}

namespace {
// Registers the client and returns when it is connected. The replies on the way are read and
// dropped, so the next one belongs to the caller's own request.
void join(Client &client, const ConnectRequest &request) {
    client.ask("200");
    client.send(connectMessage(request));
    client.until(RSP_CONNECTED);
}
}  // namespace

TEST_F(ServerTest, TheFirstToAskBetweenTwoCallsChoosesTheSiteOfTheNext) {
    server.reset();
    // Long enough for several requests to arrive during the pause between two calls.
    options.timing.retryWait = 1000;
    start();
    NetworkSite site, another;
    ConnectRequest elsewhere = networkRequest(another);
    elsewhere.SiteID = "002";
    auto first = std::make_unique<Client>("Skt_KELTCom");
    Client second("Skt_HFWCom"), third("Skt_HC");
    // The client leaves its site and at once asks for the other. 211 being answered first shows
    // that the new call is still waiting. The choice is already made, though, and a request for a
    // different site gets 913.
    const auto waitForTheNextCall = [&] {
        first->ask("207");
        first->send(connectMessage(networkRequest(site)));
        EXPECT_EQ(first->ask("211"), "501");
        EXPECT_EQ(second.ask(connectMessage(elsewhere)), "502;913");
    };
    second.ask("200");
    third.ask("200");
    join(*first, elsewhere);

    waitForTheNextCall();
    // A client that asks for the chosen site during the pause shares the coming call.
    third.send(connectMessage(networkRequest(site)));
    EXPECT_EQ(first->until(RSP_CONNECTED), "503 504 505");
    EXPECT_EQ(third.until(RSP_CONNECTED), "503 504 505");
    EXPECT_TRUE(site.isConnected());

    third.ask("207");
    waitForTheNextCall();
    first.reset();  // nobody waits for a program that has gone
    // Asks again and again, since the server needs a while to find out that the chooser has gone.
    // 503 then shows that the second client may choose.
    EXPECT_TRUE(happens([&] { return second.ask(connectMessage(elsewhere)) == "503"; }, 8000));
}

TEST_F(ServerTest, CapturesIntoRegularFilesOnlyAndTellsOfAFailedWrite) {
    SerialSite site(1);
    Client client("Skt_HC");
    join(client, serialRequest(1));
    mkfifo(qPrintable(folder.filePath("fifo")), 0600);
    // A pipe, a device, and a name with a zero character, at which system calls would stop reading
    // and so reach debug.log itself.
    for (const QString &name :
         {folder.filePath("fifo"), QString("/dev/null"), folder.filePath("debug.log") + QChar(0) + ".CAP"})
        EXPECT_EQ(client.ask("250;" + name, SendQueued), "502;902");
    // The log's beginning is still there, so the last name has not emptied it.
    EXPECT_TRUE(log("debug.log").contains("=== STARTING DEBUG LOG ==="));

    EXPECT_EQ(client.ask("250;" + folder.filePath("full.CAP"), SendQueued), "501");
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit small{100'000, usual.rlim_max};
    // Exceeding the limit raises this signal, which would end the process by default. Ignored, it
    // lets the write fail with an error instead.
    signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    // Three texts of 40'000 characters make 120'000, so the third goes past the limit of 100'000.
    for (int i = 0; i < 3; ++i) client.ask("203;'" + QString(40'000, 'x') + "'", SendQueued);
    // The limit holds for the whole process, logs included, and is lifted before anything else is
    // checked.
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_TRUE(log("commerr.log").contains("frmPort.Capture"));
    // The failed write has already ended the capture, so there is nothing left to stop.
    EXPECT_EQ(client.ask("251", SendQueued), "502;902");
}

TEST_F(ServerTest, TakesTerminalAndCaptureFileFromAClientThatHasGone) {
    SerialSite site(1);
    Client stays("Skt_KELTCom");
    join(stays, serialRequest(1));
    const QString capture = "250;" + folder.filePath("a.CAP");
    // One round for a client that leaves with the terminal, one for a client that leaves with a
    // capture file.
    for (const QString &command : {QString("114"), capture}) {
        auto goes = std::make_unique<Client>("Skt_Goes" + command.left(3));
        join(*goes, serialRequest(1));
        EXPECT_EQ(goes->ask(command, SendQueued), "501");
        // While the owner lives, the capture is refused to the other client, whichever of the two
        // things the owner has.
        EXPECT_NE(stays.ask(capture, SendQueued), "501");
        goes.reset();
        const QDeadlineTimer end(30'000);
        // The server needs some time to notice the loss, so the request is repeated for up to 30
        // seconds.
        while (stays.ask(capture, SendQueued) != "501" && !end.hasExpired()) {
        }
        // Succeeds only if the capture was really obtained, and closes it for the next round.
        EXPECT_EQ(stays.ask("251", SendQueued), "501");
    }
}

TEST_F(ServerTest, HangsUpOnASiteThatTakesNothing) {
    QTcpServer deaf;  // its calls are never read
    deaf.listen(QHostAddress::LocalHost);
    // The system still completes the connection, but nobody reads from it, so sent data piles up.
    deaf.pauseAccepting();
    ConnectRequest request = modemRequest(1);
    request.SitePhone = QStringLiteral("127.0.0.1/%1").arg(deaf.serverPort());
    Client client("Skt_HC");
    join(client, request);
    QString answer = "501";
    // At most 500 times 60'000 characters, about 30 million, to fill the buffers on the way. The
    // loop ends with the first answer other than 501.
    for (int i = 0; i < 500 && answer == "501"; ++i)
        answer = client.ask("203;'" + QString(60'000, 'x') + "'", SendQueued);
    // The client first hears that the link is lost, then that its own command has failed.
    EXPECT_EQ(answer, "152");
    EXPECT_EQ(client.next(), "502;917");
}
