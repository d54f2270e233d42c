/*
 * Runs the real Gantry executable from the test's own folder and speaks to it through message
 * sockets. The tests cover a second copy that gives way to the first, an orderly stop, and the
 * starting of the server by a client's request. Sending as such starts nothing: that takes the
 * starting flag, the server's socket and a message that opens it.
 */
#include "fixtures.h"
#include "platform/system/settings.h"
#include "tests/startedprograms.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QProcess>

namespace {
class Program : public QProcess {
public:
    Program() {
        // What the program prints appears among the test's own output.
        setProcessChannelMode(ForwardedChannels);
        start(QCoreApplication::applicationDirPath() + "/Gantry", QStringList());
    }
    ~Program() override {
        // Also runs when a test fails halfway, so that no server is left holding the socket name.
        kill();
        waitForFinished();
    }
    // -1 stands for a program that is still running when Qt's default wait of 30 seconds is over.
    int exitStatus() { return waitForFinished() ? exitCode() : -1; }
};
}  // namespace

TEST(Program, RunsOnceAndTellsItsClientsWhenItIsStopped) {
    Program program;
    MessageSocket probe;
    ASSERT_TRUE(probe.open("Skt_Probe"));
    // The process needs a moment before its socket exists, so sending is repeated until it
    // succeeds.
    ASSERT_TRUE(happens([&] { return probe.send(SocketName::Server, "211"); }));

    Client client("Skt_HFWCom");
    EXPECT_EQ(client.ask("200;Tarnwell"), "522");
    // The second copy ends by itself with 0, and the first goes on answering its client.
    EXPECT_EQ(Program().exitStatus(), 0);
    EXPECT_EQ(client.ask("215"), "501");

    program.terminate();
    EXPECT_EQ(client.next(), "151");
    EXPECT_EQ(program.exitStatus(), 0);
    QFile log(Settings::folder() + "commerr.log");
    ASSERT_TRUE(log.open(QIODevice::ReadOnly));
    const QByteArray lines = log.readAll();
    // One start line for two starts: the second copy left the log alone.
    EXPECT_EQ(lines.count("Start of Gantry Version: "), 1);
    EXPECT_TRUE(lines.contains("shut down"));
}

TEST(Program, IsStartedOnceByClientsThatOpenItAndNeverByOneThatLeaves) {
    const StartedProgram server("Gantry");
    MessageSocket socket;
    ASSERT_TRUE(socket.open("Skt_Probe"));
    // Each of these lacks one condition: the starting flag, an opening message, or the server as
    // the addressee.
    EXPECT_FALSE(socket.send(SocketName::Server, "200;Tarnwell", SendImmediate));
    EXPECT_FALSE(socket.send(SocketName::Server, "149", SendImmediateStarting));
    EXPECT_FALSE(socket.send(SocketName::CommandFiles, "002;Tarnwell", SendImmediateStarting));
    EXPECT_EQ(server.processes().size(), 0);

    // Two clients ask at the same moment from two threads, and only one process may come of it.
    const std::unique_ptr<QThread> other(QThread::create([] {
        MessageSocket socket;
        socket.setTimeout(300);  // starting takes its own time
        socket.open("Skt_KELTCom");
        EXPECT_TRUE(socket.send(SocketName::Server, "200;Tarnwell", SendImmediateStarting));
    }));
    other->start();
    EXPECT_EQ(Client("Skt_HFWCom").ask("200;Tarnwell", SendImmediateStarting), "522");
    EXPECT_EQ(server.processes().size(), 1);
    // A QThread has to have finished before it is deleted.
    other->wait();
}

TEST(Program, IsStartedAnewWhenItEndsWithAnOpeningRequestUnanswered) {
    const StartedProgram server("Gantry");
    MessageSocket ending;
    // The test itself holds the server's name, takes the request and closes without an answer. The
    // client must notice this and start the real program.
    ASSERT_TRUE(ending.open(SocketName::Server));
    Client client("Skt_HFWCom");
    client.send("200;Tarnwell", SendImmediateStarting);
    ending.close();
    EXPECT_EQ(client.next(), "522");
}
