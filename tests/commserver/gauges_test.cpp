/*
 * Checks how a gauge's raw answers turn into report entries, and how a poll of the gauge runs from
 * client to file to database. The first two tests hand fixed or computed answers straight to the
 * parser. The others use a fixture that starts from the server's site call and aims the request at
 * the gauge, which a simulated site plays over the network, a modem, a cable or the controller's
 * passthrough. Each of these logs on or connects before it polls, and import() can only follow a
 * poll that has written its file.
 */
#include "commserver/devices/gaugeanswer.h"
#include "domain/settingskeys.h"
#include "platform/system/settings.h"
#include "scriptedmodem.h"
#include "sitecall.h"
#include "tests/platform/scratch.h"

using namespace commserver;

namespace {
// Each value is eight hex digits of an IEEE single after a two-digit hex count. Here 07 announces
// seven values, of which 459C4000 is 5000 and 42410000 is 48.25.
const QByteArray inventory =
    "\x01i201002603120215011000007459C4000459BDC0045DAC000424100003F0000004276000040400000&&EF34\x03";
// The count is hexadecimal here too: 0A stands before ten values, from 447A0000, which is 1000, to
// 42460000, which is 49.5.
const QByteArray deliveries =
    "\x01i20200260312021501101260311080026031108300A447A00004478C0003F0000004270000045A2800045A208003F000000"
    "426A0000417000004246000002200&&E611\x03";

// Frames data as the gauge would, so that a test can vary the contents and still pass the
// checksum.
QByteArray answerOf(const QByteArray &data) {
    const QByteArray summed = startOfHeading + data + "&&";
    quint16 sum = 0;
    // Subtracting from zero in 16 bits gives the two's complement, so the bytes and the checksum
    // add up to zero. Heading byte and "9999" sum to 1 + 4 * 57 = 229, or 00E5, which makes FF1B.
    for (const char character : summed) sum -= character;
    // QByteArray::number() pads nothing, so four digits come out only while the bytes add up to no
    // more than F000 hex. The short ASCII texts used here stay far below that.
    return summed + QByteArray::number(sum, 16).toUpper() + endOfText;
}

struct Gauge : SiteCall {
    simsite::Setup setup = setupOf(simsite::Setup::R7300);
    const QString poll = "118;" + path("Gauge.dat");

    // Starts from the request for the controller at the same phone and turns it to the gauge, so
    // that site and login details stay as the setup has them.
    ConnectRequest gaugeRequest(const QString &phone, int method = ConnectRequest::OwnPhone) const {
        ConnectRequest request = requestFor(setup, phone);
        request.ConnectWho = ConnectRequest::Gauge;
        request.ConnectMethod = method;
        request.GaugePhone = phone;
        return request;
    }
    void import() {
        Progress progress;
        EXPECT_EQ(ImportGauge(db.job("Gauge.dat"), progress).errText, "");
    }
};
}  // namespace

// Every number takes eight columns. 10000 would need nine with three decimals and loses one
// instead. An inventory entry has seven numbers: the tank with two is filled up with zeros, and of
// the sixteen that hex 10 announces, seven are kept.
TEST(GaugeAnswer, BecomesEntriesOfTheReport) {
    EXPECT_EQ(reportEntries(inventoryRequest, inventory).join('|'),
              "i2012603120215015000.0004987.5007000.000  48.250   0.500  61.500   3.000");
    EXPECT_EQ(
        reportEntries(deliveriesRequest, deliveries).join('|'),
        "i202260312021501260311080026031108301000.000 995.000   0.500  60.0005200.0005185.000   0.500  58.500"
        "  15.000  49.500");
    // Product codes "&", and lists that are shorter and longer than usual.
    EXPECT_EQ(reportEntries(inventoryRequest, answerOf("i20100260312021501&000002461C4000C2C7FAE112&000010" +
                                                       QByteArray("3F800000").repeated(16)))
                  .join('|'),
              "i20126031202150110000.00 -99.990" + QByteArray("   0.000").repeated(5) + "|i201260312021512" +
                  QByteArray("   1.000").repeated(7));
}

TEST(GaugeAnswer, IsRefusedWhenDamagedOrNonsense) {
    // 982 is for a checksum that is wrong or absent, 999 for a sound checksum around contents that
    // do not fit: a refusal, the answer to another request, a month 13, two values announced but
    // one sent, and 7FC00000, which is not a number. The literal before 9999 is split because
    // those digits would otherwise belong to the \x01 escape.
    const std::pair<QByteArray, int> cases[] = {
        {QByteArray(inventory).replace("459C", "459D"), 982},
        {"\x01\x03", 982},
        {"\x01"
         "9999FF1B\x03",
         999},
        {deliveries, 999},
        {answerOf("i201002613120215"), 999},
        {answerOf("i2010026031202150110000023F800000"), 999},
        {answerOf("i2010026031202150110000017FC00000"), 999},
    };
    for (const auto &[answer, number] : cases)
        EXPECT_EQ(errorOf([&, answer = answer] { reportEntries(inventoryRequest, answer); }), number)
            << answer.constData();
}

TEST_F(Gauge, BringsLevelsAndOneKindOfDeliveriesIntoTheDatabase) {
    for (const char *reconciles : {"0", "1"}) {
        simsite::Site site(setup);
        site.dispense({.card1 = "1001", .pump = 3, .quantity = 25'500});
        site.deliver(1, 2000, QDateTime({2026, 3, 11}, {8, 0}));
        ConnectRequest request = gaugeRequest(site.listen(simsite::Site::Gauge));
        request.SupportsRec = reconciles;
        logOn(request);
        // Polls append to the file, so the first round's report would be imported again in the
        // second.
        QFile::remove(path("Gauge.dat"));
        // The row of the first round would otherwise still be there when the second looks for a
        // single delivery.
        db.open().execute("DELETE FROM SiteTankDeliveries");
        EXPECT_EQ(run(poll), "511");
        EXPECT_EQ(records, 3);
        import();
        EXPECT_EQ(db.row("SELECT DISTINCT SiteID, TankID, InventoryGross FROM SiteTankInventory ORDER BY 2"),
                  "012|1|11000\n012|2|8974.5");
        EXPECT_EQ(
            db.row("SELECT TankID, Delivered, DeliveryTime, ChangedOrRecGauge + 0 FROM SiteTankDeliveries"),
            QString("1|2000|08:25:00|") + reconciles);
        // 201 polls a controller and is unknown to the gauge that this link leads to.
        EXPECT_EQ(run("201;" + path("poll.trn")), "502;939");
        client->ask("207");
    }
    EXPECT_FALSE(logs().contains("c0de42"));
}

TEST_F(Gauge, WritesNothingUnlessAllHasCome) {
    // The site cannot do what SupportsRec claims, so the gauge answers the inventory but refuses
    // the request for deliveries.
    setup.reconciles = false;
    simsite::Site site(setup);
    ConnectRequest request = gaugeRequest(site.listen(simsite::Site::Gauge));
    request.SupportsRec = "1";
    connect(request);
    site.setFaults({.garble = 1});
    EXPECT_EQ(run(poll), "502;999");  // the inventory at the second try, then the refusal
    // The two tanks have been counted although the poll failed afterwards.
    EXPECT_EQ(records, 2);
    run("208;0");
    site.setFaults({.garble = 4});
    EXPECT_EQ(run(poll), "502;982");
    site.setFaults({.stall = 5});
    run("209;3");
    EXPECT_EQ(run(poll), "502;986");
    // None of the three polls left a file, not even the first, which had a complete inventory in
    // hand.
    EXPECT_EQ(content("Gauge.dat"), "missing");

    site.setFaults({});
    request.SecCode = "guess!";
    connect(request);
    run("209;0.3");
    EXPECT_EQ(run("103"), "502;981");
}

TEST_F(Gauge, IsReachedOverAModemOnItsOwnNumberAndThroughTheController) {
    simsite::Site site(setup);
    // The first round calls the gauge directly, the second calls the controller and goes through
    // its passthrough port.
    for (const auto &[device, method] : {std::pair(simsite::Site::Gauge, ConnectRequest::OwnPhone),
                                         {simsite::Site::Controller, ConnectRequest::Passthrough}}) {
        // The phone has the form address/port, and the modem needs the port alone.
        const ScriptedModem modem(site.listen(device).section('/', 1).toUShort());
        Settings(SettingsKey::ServerPorts).set("COM1", modem.device());
        ConnectRequest request = gaugeRequest("555-0100", method);
        request.GaugeLine = request.SiteLine;
        logOn(request);
        EXPECT_EQ(run(poll), "511");
        // Both answers are awaited before the round ends, because the modem and its terminal go
        // away with it.
        EXPECT_EQ(run("115") + client->ask("207"), "501501");
    }
    // Two tanks in each of two polls, one after the other in the same file.
    EXPECT_EQ(content("Gauge.dat").count("i201"), 4);
}

TEST_F(Gauge, IsReachedOnItsOwnCableWhereTheSiteIsDialled) {
    simsite::Site site(setup);
    Settings(SettingsKey::ServerPorts).set("COM1", site.plugIn(simsite::Site::Gauge));
    ConnectRequest request = gaugeRequest("555-0100", ConnectRequest::OwnLine);
    // The cable's settings move to GaugeLine and leave SiteLine empty, so the gauge has to be
    // found by its own line.
    request.GaugeLine = std::exchange(request.SiteLine, {});
    logOn(request);
    EXPECT_EQ(run(poll), "511");
}

TEST_F(Gauge, IsReachedThroughTheControllerBetweenTwoPolls) {
    simsite::Site site(setup);
    site.dispense(3);
    const ConnectRequest gauge = gaugeRequest(site.listen(), ConnectRequest::Passthrough);
    ConnectRequest controller = gauge;
    controller.ConnectWho = ConnectRequest::Controller;
    logOn(gauge);
    EXPECT_EQ(run(poll), "511");
    for (const auto &[request, command] :
         {std::pair(controller, "201;" + path("poll.trn") + ";Y"), {gauge, poll}}) {
        // No 207 is sent in between: the new request alone turns the existing link from gauge to
        // controller and back.
        client->send(connectMessage(request));
        client->until(RSP_CONNECTED);
        EXPECT_EQ(run(command), "511");
    }
    EXPECT_EQ(run("115") + client->ask("207"), "501501");
    EXPECT_FALSE(content("commerr.log").contains("Error")) << content("commerr.log").constData();
    // The controller's poll has taken all that was dispensed, even though it ran between two gauge
    // polls on one link.
    EXPECT_EQ(site.held().size(), 0u);
    EXPECT_EQ(content("Gauge.dat").count("***END***"), 2);
    import();
}
