/*
 * Compares how long a poll takes with how long its bytes would need on the serial line. A
 * simulated site, a communication server and a client all live in this process; the client opens
 * the port, connects and logs on, and then the capture alone is timed. One call of measure()
 * yields both the seconds and the size of the capture file, which the two sides of the benchmark
 * share through a variable in main.
 */
#include "benchmark.h"

#include "commserver/core/server.h"
#include "domain/controllers.h"
#include "domain/protocol.h"
#include "tools/simsite/site.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QTemporaryDir>

/// A poll of 2,000 records, from the command until they are on the disk and cleared, against the time that
/// the bytes of the capture file need on the line. An R410's records are the shorter ones, so that what is
/// added to each weighs most.
namespace {
// On an asynchronous line a byte takes a start bit, eight data bits and a stop bit.
constexpr int recordCount = 2000, baud = 115'200, bitsOfAByte = 10;

struct Poll {
    double seconds = 0;
    qint64 bytes = 0;
};

Poll measure() {
    const QTemporaryDir folder;
    simsite::Site site({.model = simsite::Setup::R410, .cards = {{"1001"}, {"1002"}}, .baud = baud});
    site.dispense(recordCount);
    commserver::Server server({folder.path() + '/', {}, {}});
    MessageSocket client;
    if (!server.open() || !client.open("Skt_Bench")) qFatal("The server did not start.");

    QString answer;
    QObject::connect(&client, &MessageSocket::received,
                     [&](const Message &message) { answer = message.text; });
    // This signal doesn't carry the message, so it is fetched with next().
    QObject::connect(&client, &MessageSocket::notified, [&] { answer = client.next()->text; });
    // The last answer is not cleared between calls. That works because successive calls expect
    // different codes; the same code twice in a row would return at once.
    const auto ask = [&](const QString &text, int flags, int expected) {
        client.send(SocketName::Server, text, flags);
        while (protocolCode(answer) != expected) {
            if (protocolCode(answer) == RSP_ERR) qFatal("The server answered %s.", qPrintable(answer));
            // Waits by processing events instead of blocking, since the server is an object in
            // this process.
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
    };
    ConnectRequest request;
    request.ConnectWho = ConnectRequest::Controller;
    request.Systype = SystemCode::R410;
    request.SiteID = "001";
    request.SitePhone = site.listen();
    ask(protocolMessage(CMD_OPEN_SERVER), SendImmediate, RSP_PORT_OPENED);
    ask(protocolMessage(CMD_CONNECT, request.toRecord()), SendImmediate, RSP_CONNECTED);
    ask(protocolMessage(CMD_LOGON), SendQueued, RSP_LOGGED_ON);

    const QString file = folder.filePath("poll.trn");
    const double time =
        seconds([&] { ask(protocolMessage(CMD_CAPTURE, file, "Y"), SendQueued, RSP_COMPLETED); });
    // An empty site shows that the poll also cleared the records, not just wrote them down.
    if (!site.held().empty()) qFatal("The poll left transactions at the site.");
    return {time, QFileInfo(file).size()};
}
}  // namespace

int main(int argc, char **argv) {
    const QTemporaryDir sockets;
    qputenv("XDG_RUNTIME_DIR", sockets.path().toLocal8Bit());
    QCoreApplication application(argc, argv);
    Poll poll;
    // Does the whole poll and keeps the result, so it has to be called before the other side,
    // which only reads poll.seconds and would return 0. At 115,200 baud 11,520 bytes pass in a
    // second, so 100,000 bytes take about 8.7 s.
    const auto lineTime = [&] {
        poll = measure();
        return double(poll.bytes) * bitsOfAByte / baud;
    };
    return runBenchmarks({{"poll_line", 1.2, {"the line", lineTime}, [&] { return poll.seconds; }}}, argc,
                         argv);
}
