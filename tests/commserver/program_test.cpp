#include "fixtures.h"

#include <gtest/gtest.h>

#include <unistd.h>
#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

namespace {
/// The program in a folder of its own, where its logs go.
class Program : public QProcess {
public:
    explicit Program(const QTemporaryDir &folder) {
        const QString original = QCoreApplication::applicationDirPath() + "/Gantry",
                      copy = folder.filePath("Gantry");
        EXPECT_TRUE(QFile::exists(copy) || link(qPrintable(original), qPrintable(copy)) == 0);
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("LD_LIBRARY_PATH", QCoreApplication::applicationDirPath());
        setProcessEnvironment(environment);
        setProcessChannelMode(ForwardedChannels);
        start(copy, QStringList());
    }
    ~Program() override {
        kill();
        waitForFinished();
    }
    int exitStatus() { return waitForFinished() ? exitCode() : -1; }
};
}  // namespace

TEST(Program, RunsOnceAndTellsItsClientsWhenItIsStopped) {
    const QTemporaryDir folder(QCoreApplication::applicationDirPath() + "/gantry-XXXXXX");
    Program program(folder);
    MessageSocket probe;
    ASSERT_TRUE(probe.open("Skt_Probe"));
    ASSERT_TRUE(happens([&] { return probe.send(SocketName::Server, "211"); }));

    Client client("Skt_HFWCom");
    EXPECT_EQ(client.ask("200;Tarnwell"), "522");
    EXPECT_EQ(Program(folder).exitStatus(), 0);
    EXPECT_EQ(client.ask("215"), "501");

    program.terminate();
    EXPECT_EQ(client.next(), "151");
    EXPECT_EQ(program.exitStatus(), 0);
    QFile log(folder.filePath("commerr.log"));
    ASSERT_TRUE(log.open(QIODevice::ReadOnly));
    const QByteArray lines = log.readAll();
    EXPECT_EQ(lines.count("Start of Gantry Version: "), 1);
    EXPECT_TRUE(lines.contains("shut down"));
}
