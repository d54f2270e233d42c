/*
 * Times 50,000 messages from 50 clients to another process, which is either the real server or a
 * socket that echoes them. The program starts itself again with "--serve" or "--echo", and main
 * branches on that before any benchmark runs. Each client collects its answers in order of
 * arrival, and after the clock has stopped they are compared one by one with what request() should
 * have brought back.
 */
#include "benchmark.h"

#include "commserver/core/server.h"
#include "domain/protocol.h"

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>

using namespace commserver;

/// 50 clients each send 1,000 immediate messages to another process and get every answer, in order.
/// The other process is this program too: the server, or a socket that only sends messages back.
namespace {
constexpr int clientCount = 50, messageCount = 1000;

// Runs until the measuring process kills it; if the server can't open, the process ends with 1.
int serve() {
    QTemporaryDir folder;
    Server server({folder.path() + '/', {}, {}});
    return server.open() ? QCoreApplication::exec() : 1;
}

int echo() {
    MessageSocket socket;
    QObject::connect(&socket, &MessageSocket::received, [&](const Message &message) {
        socket.send(message.sender, message.text, message.flags);
    });
    return socket.open(SocketName::Server) ? QCoreApplication::exec() : 1;
}

/// Every second message is one that the server doesn't know, so that mixed up answers show.
QString request(int number) {
    return protocolMessage(number % 2 ? CMD_QUERY_ACTIVE : 998);
}

// The slot keeps a pointer to the object, so a client must not move; measure() therefore holds
// each one by unique_ptr.
struct Client {
    MessageSocket socket;
    QStringList answers;
    explicit Client(int number) {
        socket.open(QStringLiteral("Skt_Bench%1").arg(number));
        QObject::connect(&socket, &MessageSocket::received, [this](const Message &m) { answers += m.text; });
    }
    void await(int count) const {
        while (answers.size() < count) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
};

double measure(const QString &kind, const QString &odd, const QString &even) {
    QProcess other;
    other.start(QCoreApplication::applicationFilePath(), {kind});
    std::vector<std::unique_ptr<Client>> clients;
    for (int i = 0; i < clientCount; ++i) clients.push_back(std::make_unique<Client>(i));
    // Sending is repeated until the other process listens. The answer to this greeting is awaited
    // and dropped, so that answers[i] later belongs to request i.
    for (const auto &client : clients) {
        while (!client->socket.send(SocketName::Server, "200;Tarnwell", SendImmediate)) QThread::msleep(1);
        client->await(1);
        client->answers.clear();
    }

    const double time = seconds([&] {
        for (int i = 0; i < messageCount; ++i) {
            for (const auto &client : clients)
                client->socket.send(SocketName::Server, request(i), SendImmediate);
            // Takes in what has already arrived without waiting, so that answers are read while
            // the sending goes on. The rest is awaited below.
            QCoreApplication::processEvents();
        }
        for (const auto &client : clients) client->await(messageCount);
    });

    // The next measurement starts a process that uses the same socket name, so this one has to be
    // gone first.
    other.kill();
    other.waitForFinished();
    // The index can't run past the end, since await() returned only when each client had at least
    // 1,000 answers.
    for (const auto &client : clients)
        for (int i = 0; i < messageCount; ++i)
            if (client->answers[i] != (i % 2 ? odd : even)) qFatal("An answer is missing or out of order.");
    return time;
}
}  // namespace

int main(int argc, char **argv) {
    QCoreApplication application(argc, argv);
    const QString kind = application.arguments().value(1);
    if (kind == "--serve") return serve();
    if (kind == "--echo") return echo();
    // An echo returns the request itself, so requests 1 and 0 stand for the odd and even answers.
    // The server answers the same two with "501" and "502;998".
    const auto echoed = [] { return measure("--echo", request(1), request(0)); };
    const auto ours = [] { return measure("--serve", "501", "502;998"); };
    return runBenchmarks({{"server_messages", 3, ourOwn(echoed), ours}}, argc, argv);
}
