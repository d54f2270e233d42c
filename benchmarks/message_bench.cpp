/*
 * Measures the mean time of a short message to another process and back, through MessageSocket and
 * through a bare QLocalSocket. The program starts itself again as the other side, where main sees
 * "--echo" and runs an event loop that returns whatever arrives. On the measuring side a slot
 * counts the answers, and roundTrip sends the next message only after that count has changed.
 * Nothing limits the wait, so a lost answer would stop the run.
 */
#include "benchmark.h"

#include "platform/messages/messagesocket.h"

#include <QCoreApplication>
#include <QLocalServer>
#include <QLocalSocket>
#include <QProcess>
#include <QThread>

/// A short message there and back between two processes. The other process is this program too,
/// started with "--echo messages" or "--echo bytes" and a name.
namespace {
const QString text = QStringLiteral("215;Skt_Benchmark");
constexpr int times = 20000;

// Runs until the parent kills the process; a name that can't be opened ends it at once with 1.
int echoMessages(const QString &name) {
    MessageSocket socket;
    QObject::connect(&socket, &MessageSocket::received, [&](const Message &message) {
        socket.send(message.sender, message.text, message.flags);
    });
    return socket.open(name) ? QCoreApplication::exec() : 1;
}

int echoBytes(const QString &name) {
    QLocalServer server;
    QObject::connect(&server, &QLocalServer::newConnection, [&] {
        QLocalSocket *peer = server.nextPendingConnection();
        // The pointer is captured by value, because the local variable is gone by the time data
        // arrives.
        QObject::connect(peer, &QLocalSocket::readyRead, [peer] { peer->write(peer->readAll()); });
    });
    return server.listen(name) ? QCoreApplication::exec() : 1;
}

/// The other process, for as long as the object lives.
struct Echo : QProcess {
    explicit Echo(const QString &kind) {
        // The name is ready here although it is declared below: member initializers run before the
        // constructor's body.
        start(QCoreApplication::applicationFilePath(), {"--echo", kind, name});
        waitForStarted();
    }
    ~Echo() override {
        // Both kinds of echo use the same name, so this process has to be gone before the next one
        // listens.
        kill();
        waitForFinished();
    }
    const QString name = "halcyon-benchmark-" + QString::number(QCoreApplication::applicationPid());
};

/// Microseconds between sending and the answer, which the caller counts.
double roundTrip(const std::function<void()> &send, const int &answers) {
    // The count is read before sending, so an answer that is handled during send() isn't missed.
    // As answers is a reference, the loop sees what the caller's slot adds while events are
    // processed.
    const auto once = [&] {
        const int before = answers;
        send();
        while (answers == before) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    };
    // One exchange ahead of the clock, so that first-time costs stay out of the mean.
    once();
    // Total seconds become microseconds per message: 0.4 s for 20,000 messages is 50 * 0.4 = 20.
    return 1e6 / times * seconds([&] {
               for (int i = 0; i < times; ++i) once();
           });
}

double messages() {
    Echo echo("messages");
    MessageSocket socket;
    int answers = 0;
    QObject::connect(&socket, &MessageSocket::received, [&] { ++answers; });
    socket.open("Skt_Benchmark");
    while (!socket.send(echo.name, text)) QThread::msleep(1);  // until the other process is there
    return roundTrip([&] { socket.send(echo.name, text); }, answers);
}

double bytes() {
    Echo echo("bytes");
    QLocalSocket socket;
    int answers = 0;
    // A stream can deliver an answer in pieces. Only a piece that ends in 'k', the last letter of
    // the text, adds 1; one that stops after "Bench" adds 0.
    QObject::connect(&socket, &QLocalSocket::readyRead, [&] { answers += socket.readAll().endsWith('k'); });
    // The first check fails because nothing has been connected yet; after that each failure means
    // another attempt a millisecond later.
    while (!socket.waitForConnected()) {
        QThread::msleep(1);
        socket.connectToServer(echo.name);
    }
    const QByteArray sent = text.toUtf8();
    return roundTrip([&] { socket.write(sent); }, answers);
}
}  // namespace

int main(int argc, char **argv) {
    QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.value(1) == "--echo")
        return arguments.value(2) == "messages" ? echoMessages(arguments.value(3))
                                                : echoBytes(arguments.value(3));
    return runBenchmarks({{"message_round_trip", 10, bare(bytes), messages}}, argc, argv);
}
