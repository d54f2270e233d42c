/*
 * Polls a simulated site through the real console and server over a network, a serial line and a
 * modem, and checks that each fuelling reaches the database exactly once. A test opens the site,
 * configures the way to it, and then lets killConsoleAndServer end either program at a random
 * moment of a poll. Whatever such a poll leaves undone, the next has to make good.
 */
#include "platform/system/files.h"
#include "tests/commserver/scriptedmodem.h"
#include "tests/converter/fleetdatabase.h"
#include "tests/startedprograms.h"
#include "tools/simsite/site.h"

#include <gtest/gtest.h>

#include <sys/ioctl.h>
#include <QElapsedTimer>
#include <QProcess>
#include <QRandomGenerator>

namespace {
constexpr int Fuellings = 40;  // before each poll

/// The real console, a server and a simulated site, each in a process or thread of its own. The first server
/// makes no pause between two calls; once that is killed, the console starts the real one.
class Chain : public testing::Test {
protected:
    Chain() {
        firstServer.start(programFolder() + "hurried_server", QStringList());
        // The server's first output shows that it is up; no poll may start before that.
        EXPECT_TRUE(firstServer.waitForReadyRead(120000));
    }
    ~Chain() override {
        // The console goes first, as it would start another server if it found this one gone.
        kill(console);
        kill(firstServer);
    }

    void openSite(simsite::Setup::Model model) {
        using simsite::Card;
        const int number = model == simsite::Setup::R410 ? 3 : 12;
        // The database knows the site by three digits, so 3 becomes "003" and 12 becomes "012".
        siteId = QString::number(number).rightJustified(3, '0');
        site.emplace(simsite::Setup{.model = model,
                                    .siteId = number,
                                    .passwords = {"sesame"},
                                    .cards = {{"1001", Card::Driver}, {"2001", Card::Vehicle}},
                                    .baud = 38400});
        db.open().execute("UPDATE Site SET ClearTransAftrPoll = 1");
        db.open().execute("UPDATE SystemSettings SET AutoImportAfterDwnld = 1, Days2SaveTrans = '2'");
    }
    void reachSite(const QString &phone) {
        db.open().execute(
            "INSERT INTO SiteConnectInfo (SiteID, SitePhone, LogInName) VALUES (?, ?, 'sesame')", siteId,
            phone.isEmpty() ? Value() : Value(phone));
    }
    static void usePort(const QString &device) {
        Settings("Software\\Tarnwell\\Settings\\COM Server\\Ports").set("COM1", device);
    }

    void pressPoll() {
        // Each batch lies within 80000 seconds of midnight, less than the 86400 of a day, so
        // batches on successive days don't overlap.
        site->dispense(Fuellings, today, today.addSecs(80000));
        today = today.addDays(1);
        // A running console is used again and keeps its link; one that was killed is replaced.
        if (console.state() == QProcess::NotRunning)
            console.start(programFolder() + "polling_console", {withSeparator(db.folder()), siteId});
        console.write("p");
        // No event loop runs here to send the byte, so it is written out explicitly.
        console.waitForBytesWritten();
    }
    QString outcome() {
        // Waits for a whole line. If the console ends or stays silent for two minutes, the result
        // is no complete answer and the caller's comparison fails.
        while (!console.canReadLine() && console.waitForReadyRead(120000)) {
        }
        return console.readLine().trimmed();
    }
    static void kill(QProcess &program) {
        // The process number is lost once the program has ended, so it is read first. It is 0 for
        // a program that isn't running, which has no locks to remove.
        const int process = int(program.processId());
        program.kill();
        program.waitForFinished();
        if (process) removePortLocks(process);
    }

    void pollBringsEverything(const char *when) {
        SCOPED_TRACE(when);
        pressPoll();
        ASSERT_EQ(outcome(), "imported") << console.readAllStandardError().toStdString();
        const QString all = QString::number(site->dispensed().size());
        // Both counts must equal what the site has dispensed, "80|80" after two batches of 40. A
        // repeated import raises only the first, and a loss lowers both.
        EXPECT_EQ(db.row("SELECT count(*), count(DISTINCT TransNum) FROM Transactions"), all + '|' + all);
    }

    /// Unlike a real port, a pseudo-terminal stays reserved for a killed program, to everybody but root.
    void killConsoleAndServer(const std::function<void()> &freePort = [] {}) {
        QElapsedTimer watch;
        pollBringsEverything("at first");
        watch.start();
        pollBringsEverything("on the same link");
        // The second poll, made on an open link, sets the range for the random delays below, so
        // that a kill tends to fall within a poll.
        const int duration = int(watch.elapsed());

        pressPoll();
        QThread::msleep(random.bounded(duration));
        kill(console);
        // This poll has to bring the interrupted batch as well as its own.
        pollBringsEverything("after the console was killed");

        pressPoll();
        QThread::msleep(random.bounded(duration));
        kill(firstServer);
        // The interrupted poll may report either result. Its line is read so that the next outcome
        // belongs to the next poll.
        outcome();
        freePort();
        pollBringsEverything("after the server was killed");
    }

    // A failure shows the seed; setting SEED to it draws the same delays again.
    const quint32 seed = qEnvironmentVariable("SEED", QString::number(time(nullptr))).toUInt();
    const testing::ScopedTrace trace{__FILE__, __LINE__, "SEED=" + std::to_string(seed)};
    QRandomGenerator random{seed};
    const FleetDatabase db;
    QString siteId;
    QDateTime today{QDate::currentDate().addDays(-30), QTime(0, 0)};
    std::optional<simsite::Site> site;
    const StartedProgram server{"Gantry"};
    QProcess firstServer, console;
};
}  // namespace

TEST_F(Chain, OverTheNetwork) {
    openSite(simsite::Setup::R7300);
    reachSite(site->listen());
    // The upper bound is excluded, which gives 1 to 39, fewer than the 40 fuellings waiting.
    site->setFaults({.hangUp = random.bounded(1, Fuellings)});
    pressPoll();
    EXPECT_TRUE(outcome().endsWith("The connection to the site was lost."));
    site->setFaults({});
    killConsoleAndServer();
}

TEST_F(Chain, OverASerialLine) {
    openSite(simsite::Setup::R410);
    const QString device = site->plugIn();
    // Opened before the server reserves the device, because a later open could be refused. Through
    // this descriptor the test lifts the reservation after the server is killed.
    const int port = open(qPrintable(device), O_RDWR | O_NOCTTY | O_CLOEXEC);
    usePort(device);
    reachSite({});
    killConsoleAndServer([&] { ioctl(port, TIOCNXCL); });
    close(port);
}

TEST_F(Chain, OverAModem) {
    openSite(simsite::Setup::R7300);
    const quint16 number = site->listen().section('/', 1).toUShort();
    std::optional<ScriptedModem> modem;
    // Each call replaces the modem with a new one and configures its device, so the next server
    // doesn't need the port that the killed one held.
    const auto plugInModem = [&] { usePort(modem.emplace(number).device()); };
    plugInModem();
    reachSite("555-0100");
    killConsoleAndServer(plugInModem);
}
