/*
 * Checks the modem and network links by the signals they emit, their state and their last error.
 * The modem tests let a scripted serial site supply the modem's words while the test itself sets
 * the carrier and the error counters, which shows which of the two decides. dial() has to run
 * before a test touches the link or its lines, and it notes every signal in one list, so that
 * order and number can be compared.
 */
#include "commserver/core/modemlink.h"
#include "commserver/core/networklink.h"
#include "fixtures.h"
#include "platform/system/error.h"

#include <gtest/gtest.h>

#include <QNetworkProxy>

using namespace commserver;

namespace {
/// A modem on a port whose lines the test sets.
class WiredModem : public ModemLink {
public:
    using ModemLink::ModemLink;
    // Tests change this while the link is up, and the link sees the change the next time it asks
    // for the line status.
    LineStatus lines;

protected:
    std::optional<LineStatus> lineStatus() override { return lines; }
};

struct ModemTest : testing::Test {
    // Order matters: the detail log is built on logs.secrets, and the link, declared further down,
    // is destroyed before the logs it was given.
    Logs logs;
    clsCommDetailLog detailLog{logs.secrets};
    SerialSite site{7};
    LinkSettings settings;
    std::unique_ptr<WiredModem> link;
    QStringList events;

    ModemTest() {
        settings.ConnectionType = CONNECT_MODEM;
        settings.PortNumber = "7";
        settings.BaudRate = "19200";
        settings.Parity = "E";
        settings.length = "7";
        settings.stopbits = "2";
        settings.PhoneNumber = "5550100";
        settings.PreDialString = "+++";
        settings.Pause = 1;
        // Short, because the first test waits for a carrier that never comes.
        settings.ConnectTimeout = 1;
        site.script = modem("CONNECT\r\n");
    }
    void dial() {
        // A second call destroys the earlier link here, before OpenComm() asks for the same port
        // again.
        link = std::make_unique<WiredModem>(settings, logs, detailLog);
        // The inner lambda outlives this call and therefore copies the event's name.
        const auto note = [this](const QString &event) { return [=, this] { events += event; }; };
        const auto noteError = [this](int number, const QString &text) {
            events += QString::number(number) + ' ' + text;
        };
        QObject::connect(link.get(), &Link::inited, note("inited"));
        QObject::connect(link.get(), &Link::established, note("connected"));
        QObject::connect(link.get(), &Link::disconnected, note("disconnected"));
        QObject::connect(link.get(), &Link::closing, note("closing"));
        QObject::connect(link.get(), &Link::modemError, noteError);
        QObject::connect(link.get(), &Link::commError, noteError);
        link->OpenComm();
        // Connect() may only follow once the port has reported, normally with "inited", which is
        // why that is the first event in every list.
        ASSERT_TRUE(happens([&] { return !events.isEmpty(); }));
        link->Connect();
    }
    bool waitFor(const QString &event) {
        return happens([&] { return events.contains(event); });
    }
};
}  // namespace

TEST_F(ModemTest, IsConnectedWhenTheCarrierComesUp) {
    dial();
    EXPECT_TRUE(waitFor("966 No answer, no response from modem"));  // CONNECT alone is not enough
    EXPECT_TRUE(site.received().startsWith("+++\r\nAT\r\n"));

    // waitFor() looks through the whole list, so events of the first call could satisfy the
    // second.
    events.clear();
    dial();
    link->lines.carrier = true;
    EXPECT_TRUE(waitFor("connected"));
    link->lines.carrier = false;
    EXPECT_TRUE(waitFor("disconnected"));
    EXPECT_EQ(link->CommState(), COMM_CLOSED);
    EXPECT_EQ(events, QStringList({"inited", "connected", "disconnected"}));
}

TEST_F(ModemTest, ALineErrorEndsTheLinkButParityErrorsOnlyCount) {
    dial();
    link->lines.carrier = true;
    EXPECT_TRUE(waitFor("connected"));
    link->lines.parityErrors = 3;
    // Two events, inited and connected, are there already. A third within 250 ms would mean that
    // parity errors had been reported.
    EXPECT_FALSE(happens([&] { return events.size() > 2; }, 250));
    link->lines.framingErrors = 1;
    EXPECT_TRUE(waitFor("disconnected"));
    // The error is told before the disconnection. Its signal carries 1004, while LastError() gives
    // the general port error.
    EXPECT_EQ(events.mid(2), QStringList({"1004 Framing Error", "disconnected"}));
    EXPECT_EQ(link->LastError(), ERR_PORT);
}

TEST_F(ModemTest, HangingUpBeforeTheCarrierIsNoDisconnection) {
    dial();
    link->Hangup();
    link->Hangup();
    // The second Hangup() adds nothing, and "disconnected" is kept for links that had been
    // established.
    EXPECT_EQ(events, QStringList({"inited", "closing"}));
}

TEST_F(ModemTest, APortThatIsNotThereIsAnError) {
    // No serial site has been set up under this number.
    settings.PortNumber = "250";
    link = std::make_unique<WiredModem>(settings, logs, detailLog);
    EXPECT_THROW(link->OpenComm(), Error);
    EXPECT_EQ(link->CommState(), COMM_CLOSED);
}

TEST(NetworkLinkTest, PassesTheProxyOfTheDesktopBy) {
    const NetworkSite site;
    LinkSettings settings;
    settings.NetworkAddress = "0.0.0.0";  // this machine too, but no address that Qt takes for local
    settings.NetworkPort = site.phone().section('/', 1).toInt();
    // A link that obeyed this proxy would go to port 1 instead of the site and not get connected.
    QNetworkProxy::setApplicationProxy({QNetworkProxy::HttpProxy, "127.0.0.1", 1});
    Logs logs;
    clsCommDetailLog detailLog{logs.secrets};
    NetworkLink link(settings, logs, detailLog);
    link.OpenComm();
    link.Connect();
    EXPECT_TRUE(happens([&] { return link.CommState() != COMM_CONNECTING; }));
    EXPECT_EQ(link.CommState(), COMM_CONNECTED);
    // The proxy holds for the whole process and would otherwise stay set for later tests.
    QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy);
}
