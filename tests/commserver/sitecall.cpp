/*
 * Gives tests a running server and a client that talks to it in numbered commands. A site is
 * described once by setupOf, requestFor turns that description into a matching connection request,
 * and connect or logOn sends it. Commands then go through run, while finish reads answers up to
 * the last one and leaves the count of records in a member for the test.
 */
#include "sitecall.h"

#include <QFile>

SiteCall::SiteCall() {
    commserver::Server::Options options{path(""), {}, {}};
    options.timing.retryWait = 0;
    server = std::make_unique<commserver::Server>(options);
    EXPECT_TRUE(server->open());
    client = std::make_unique<Client>("Skt_HFWCom");
    client->ask("200");
    client->ask("212");
}

simsite::Setup SiteCall::setupOf(simsite::Setup::Model model) {
    using simsite::Card;
    return {.model = model,
            .siteId = model == simsite::Setup::R410 ? 3 : 12,
            .passwords = {"sesame", "second", "thirdly"},
            .securityCode = "c0de42",
            .cards = {{"1001", Card::Driver, "A RIVERA", 1, "9753"}, {"2001", Card::Vehicle, "TRUCK 1", 1}},
            .accounts = {{1, "CITY WKS"}}};
}

ConnectRequest SiteCall::requestFor(const simsite::Setup &setup, const QString &phone) {
    ConnectRequest request = serialRequest(1);
    request.Systype = setup.model == simsite::Setup::R410 ? 5 : 1;
    // Padded to three digits: 3 becomes "003" and 12 becomes "012".
    request.SiteID = QString::number(setup.siteId).rightJustified(3, '0');
    request.isdirect = phone.isEmpty() ? "Y" : "N";
    request.SitePhone = phone;
    request.LoginName = setup.passwords.value(0);
    request.Password1 = setup.passwords.value(1);
    request.Password2 = setup.passwords.value(2);
    request.GaugeType = 7;
    request.SecCode = setup.securityCode;
    return request;
}

void SiteCall::connect(const ConnectRequest &request) {
    client->send("207");
    client->until(RSP_OK);
    client->send(connectMessage(request));
    const QString answers = client->until(RSP_CONNECTED);
    EXPECT_TRUE(answers.endsWith("505")) << answers.toStdString();
}

void SiteCall::logOn(const ConnectRequest &request) {
    connect(request);
    EXPECT_EQ(run("103"), "516");
}

QString SiteCall::run(const QString &command) {
    // Zeroed before sending, because finish only adds to the count.
    records = 0;
    client->send(command, SendQueued);
    return finish();
}

QString SiteCall::finish() {
    // The answers 152, 521, 521, 516 give two records and return "516".
    while (true) {
        const QString answer = client->next();
        if (answer == "521")
            ++records;
        else if (protocolCode(answer) != RSP_STARTED && answer != "152")
            return answer;
    }
}

QByteArray SiteCall::content(const QString &name) const {
    QFile file(path(name));
    // An absent file reads as "missing", which tells it from an empty one.
    return file.open(QFile::ReadOnly) ? file.readAll() : "missing";
}

QByteArray SiteCall::logs() const {
    return content("commdet.log") + content("commerr.log") + content("debug.log") + content("socket.log");
}
