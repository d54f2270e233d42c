/*
 * Lets sockets with names send each other messages, partly within one process and partly to a
 * second program, and checks order, limits and errors. Listener collects what arrives directly,
 * whereas queued messages stay in the socket until next() takes them. Since delivery needs the
 * event loop, nearly all tests send and then run waitUntil() until the expected state is reached.
 * Peer provides a program that can be stopped, continued or killed, and intruder() a bare
 * connection for sending bytes that the message layer would never write.
 */
#include "platform/messages/messagesocket.h"

#include <gtest/gtest.h>

#include <unistd.h>
#include <csignal>
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QElapsedTimer>
#include <QLocalSocket>
#include <QProcess>
#include <QSocketNotifier>
#include <QStandardPaths>

namespace {
/// Runs events until the condition holds; false after ten seconds.
template <class Condition>
bool waitUntil(Condition condition) {
    const QDeadlineTimer deadline(10000);
    while (!condition() && !deadline.hasExpired())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents, 50);
    // Asks once more, so that a condition fulfilled in the last round counts even if the time is
    // up.
    return condition();
}

/// A socket that notes what it receives.
struct Listener : MessageSocket {
    explicit Listener(const QString &name) {
        // Connected before the socket is opened, so that no early message is missed. The check
        // below is an EXPECT because an ASSERT returns from its function, which a constructor does
        // not allow.
        connect(this, &MessageSocket::received, this,
                [this](const Message &message) { messages.push_back(message); });
        EXPECT_TRUE(open(name)) << lastErrorText().toStdString();
    }
    QStringList texts() const {
        QStringList texts;
        for (const Message &message : messages) texts << message.text;
        return texts;
    }
    // In order of arrival. Queued messages are not among them, as they are announced by another
    // signal.
    QList<Message> messages;
};

/// Another program that sends back what it gets.
struct Peer : QProcess {
    explicit Peer(const QString &name) {
        start(QCoreApplication::applicationDirPath() + "/platform_peer", {"echo", name});
    }
    ~Peer() override {
        // Killing gives the program no chance to tidy up, so the tests also see what a crash
        // leaves behind. Waiting makes sure that it has ended before the next step.
        kill();
        waitForFinished();
    }
    int openError() {
        // The peer's first line is the error number of its attempt to open the name. Call this
        // before sending to it, as the name may not exist until then.
        while (!canReadLine() && waitForReadyRead(10000)) {
        }
        return readLine().trimmed().toInt();
    }
};

/// Connects to a socket behind the back of the message layer.
std::unique_ptr<QLocalSocket> intruder(const QString &name) {
    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation));
    auto socket = std::make_unique<QLocalSocket>();
    // Sockets are not regular files, so they are listed with QDir::System. The pattern leaves open
    // what precedes the name in the file.
    for (const QString &file : folder.entryList({"*-" + name + ".socket"}, QDir::System))
        socket->connectToServer(folder.filePath(file));
    EXPECT_TRUE(socket->waitForConnected());
    return socket;
}
}  // namespace

TEST(MessageSocket, DeliversTextAsItIs) {
    Listener one("Skt_One"), two("Skt Two/ä");
    // Chosen to break a careless encoding: an empty text, a null character, half of a surrogate
    // pair, which has no valid UTF-8 form, line ends, and a text of exactly the greatest length.
    const QStringList texts = {"", "102;" + QString(QChar(0)) + "x", QString(QChar(0xD800)), "ä;Ж;\r\n",
                               QString(MessageSocket::GreatestLength, 'x')};
    for (const QString &text : texts) EXPECT_TRUE(one.send("Skt Two/ä", text, 6));
    // Must hold before the elements below are accessed, hence ASSERT.
    ASSERT_TRUE(waitUntil([&] { return two.messages.size() == texts.size(); }));
    EXPECT_EQ(two.texts(), texts);
    EXPECT_EQ(two.messages[0].sender, "Skt_One");
    EXPECT_EQ(two.messages[0].flags, 6);
}

TEST(MessageSocket, QueuedMessagesWaitUntilTheyAreTaken) {
    Listener socket("Self");
    int notices = 0;
    QObject::connect(&socket, &MessageSocket::notified, [&] { ++notices; });
    // Flags 5 and 1 have the lowest bit set and the messages wait; 4 lacks it and is delivered at
    // once, overtaking the first message. Hence two notices but one received text.
    socket.send("Self", "103", 5);
    socket.send("Self", "112", 4);
    socket.send("Self", "115", 1);
    ASSERT_TRUE(waitUntil([&] { return notices == 2; }));
    EXPECT_EQ(socket.texts(), QStringList("112"));
    EXPECT_EQ(socket.waiting(), 2);
    EXPECT_EQ(socket.next()->text, "103");
    // The flags are kept along with the text, and messages are taken in the order in which they
    // came.
    EXPECT_EQ(socket.next()->flags, 1);
    EXPECT_FALSE(socket.next());
}

TEST(MessageSocket, ForgetsWhatOneSenderHasQueuedAndTakesItsNext) {
    Listener flooding("Flooding"), other("Other"), busy("Busy");
    flooding.setTimeout(100);
    other.send("Busy", "of the other", MessageSocket::Queued);
    // Sends until the receiver takes no more and the timeout of 100 milliseconds ends the attempt.
    while (flooding.send("Busy", QString(20000, 'x'), MessageSocket::Queued)) {
    }
    // One call of forget() may not be enough, since more of the flood can still be under way and
    // fill the space again. So each round discards what has arrived and tries once more.
    EXPECT_TRUE(waitUntil([&] {
        busy.forget("Flooding");
        return flooding.send("Busy", "new", MessageSocket::Queued);
    }));
    EXPECT_TRUE(waitUntil([&] { return busy.waiting() > 1; }));
    // Forgetting one sender must leave the messages of the others alone.
    EXPECT_EQ(busy.next()->text, "of the other");
    // Tells whether there was anything to forget, so the second call returns false.
    EXPECT_TRUE(busy.forget("Flooding"));
    EXPECT_FALSE(busy.forget("Flooding"));
}

TEST(MessageSocket, NobodyWaitsForTheFloodOfAnother) {
    Listener socket("Gantry"), flooding("Flooding"), other("Other");
    // One message from each first, so that both connections exist before the flood starts.
    // Otherwise the test would also measure how long connecting takes.
    flooding.send("Gantry", "0");
    other.send("Gantry", "0");
    ASSERT_TRUE(waitUntil([&] { return socket.messages.size() == 2; }));
    for (int i = 1; i <= 200; ++i) flooding.send("Gantry", QString::number(i));
    other.send("Gantry", "215?");
    // Two greetings, 200 numbers and one question make 203.
    ASSERT_TRUE(waitUntil([&] { return socket.messages.size() == 203; }));
    QStringList texts = socket.texts();
    // Sent after all 200 numbers, the question must still come in among the first hundred texts,
    // so the receiver has to take turns between its senders.
    EXPECT_LT(texts.indexOf("215?"), 100);
    texts.removeAll("215?");
    // Once the question is removed, the two zeros fill indexes 0 and 1, so number 1 is at index 2
    // and number i at i + 1. The order within one sender is kept.
    for (int i = 1; i <= 200; ++i) EXPECT_EQ(texts[i + 1], QString::number(i));
}

TEST(MessageSocket, TellsWhyAMessageIsNotSent) {
    MessageSocket closed;
    EXPECT_FALSE(closed.send("Nobody", "x"));
    EXPECT_EQ(closed.lastError(), MessageSocket::SystemError);

    Listener socket("Self");
    EXPECT_FALSE(socket.send("Nobody", "x"));
    EXPECT_EQ(socket.lastError(), MessageSocket::NoSuchSocket);
    EXPECT_TRUE(socket.lastErrorText().contains("Nobody"));
    // One character too many; the greatest length itself is accepted, as the first test shows.
    EXPECT_FALSE(socket.send("Self", QString(MessageSocket::GreatestLength + 1, 'x')));
    EXPECT_EQ(socket.lastError(), MessageSocket::TooLong);
    EXPECT_TRUE(socket.send("Self", "x"));
    // A successful send clears the error of the one before.
    EXPECT_EQ(socket.lastError(), MessageSocket::NoError);
}

TEST(MessageSocket, TellsWhenAPeerHasGone) {
    Listener socket("Self");
    QStringList lost;
    QObject::connect(&socket, &MessageSocket::lost, [&](const QString &name) { lost += name; });
    {
        Peer peer("Other");
        ASSERT_EQ(peer.openError(), 0);
        EXPECT_TRUE(socket.send("Other", "x"));
        // The echo proves that the connection works in both directions before the peer is killed
        // at the end of the block.
        EXPECT_TRUE(waitUntil([&] { return socket.messages.size() == 1; }));
        EXPECT_EQ(lost, QStringList());
    }
    EXPECT_TRUE(waitUntil([&] { return !lost.isEmpty(); }));
    // Reported once, by the name of the peer.
    EXPECT_EQ(lost, QStringList("Other"));
}

TEST(MessageSocket, NameBelongsToOneLivingSocket) {
    // Started at the same moment, twice: the second time over what the killed ones left.
    for (int round = 0; round < 2; ++round) {
        std::vector<std::unique_ptr<Peer>> peers;
        // All six are started before any is asked for its result, so that they really compete for
        // the name.
        for (int i = 0; i < 6; ++i) peers.push_back(std::make_unique<Peer>("Gantry"));
        int opened = 0;
        for (const auto &peer : peers) {
            const int error = peer->openError();
            EXPECT_TRUE(error == MessageSocket::NoError || error == MessageSocket::NameInUse) << error;
            // Adds 1 for a peer that got the name; exactly one may.
            opened += error == MessageSocket::NoError;
        }
        EXPECT_EQ(opened, 1);

        // Tried while the winner is still alive, so it has to fail, and the reason must come
        // through the signal as well.
        MessageSocket late;
        int told = 0;
        QObject::connect(&late, &MessageSocket::failed, [&](int number) { told = number; });
        EXPECT_FALSE(late.open("Gantry"));
        EXPECT_EQ(told, MessageSocket::NameInUse);
    }
    // All peers have been killed by now. What they left behind must not keep the name occupied.
    MessageSocket successor;
    EXPECT_TRUE(successor.open("Gantry"));
}

TEST(MessageSocket, HandlersMayAnswerAndWait) {
    Listener server("Server"), client("Client");
    bool cancelled = false;
    QObject::connect(&server, &MessageSocket::received, [&](const Message &message) {
        cancelled |= message.text == "112";
        // Waits inside the handler for a message that can only arrive if the socket keeps
        // delivering meanwhile. "112" is therefore handled within the handling of "201" and
        // answered first, which gives the order expected below.
        if (message.text == "201") waitUntil([&] { return cancelled; });
        server.send(message.sender, "501;" + message.text);
    });
    client.send("Server", "201");
    client.send("Server", "112");
    EXPECT_TRUE(waitUntil([&] { return client.messages.size() == 2; }));
    EXPECT_EQ(client.texts(), QStringList({"501;112", "501;201"}));
}

TEST(MessageSocket, FindsARestartedProgramAgain) {
    Listener socket("Console");
    // Each peer is killed at the end of its round. The second send must notice that the old
    // connection is dead and reach the new program of the same name.
    for (const char *text : {"first", "second"}) {
        Peer peer("Runner");
        EXPECT_EQ(peer.openError(), 0);
        EXPECT_TRUE(socket.send("Runner", text)) << socket.lastErrorText().toStdString();
        EXPECT_TRUE(waitUntil([&] { return socket.texts().endsWith(text); })) << text;
    }
    EXPECT_FALSE(socket.send("Runner", "third"));
    EXPECT_EQ(socket.lastError(), MessageSocket::NoSuchSocket);
}

TEST(MessageSocket, LastWordsArrive) {
    Listener socket("Runner");
    const QString farewell = "149;" + QString(50000, 'x');
    // The sender is a temporary that is destroyed at the end of the statement. What send() has
    // accepted must arrive all the same.
    EXPECT_TRUE(Listener("Console").send("Runner", farewell));
    EXPECT_TRUE(waitUntil([&] { return socket.texts() == QStringList(farewell); }));
}

TEST(MessageSocket, ProgramsThatFloodEachOtherDoNotBlock) {
    Listener socket("Console");
    Peer peer("Runner");
    EXPECT_EQ(peer.openError(), 0);
    const int times = 20;
    const QString text = "flood;1;" + QString(MessageSocket::GreatestLength / 8, 'x');
    // Replaces the 1 at index 6, so the first text starts with "flood;20;" and those in the loop
    // with "flood;1;".
    socket.send("Runner", QString(text).replace(6, 1, QString::number(times)));
    // Both programs now send large texts at the same time. If a waiting send did not also take in
    // what arrives, each could wait forever for the other to read.
    for (int i = 0; i < times; ++i) ASSERT_TRUE(socket.send("Runner", text)) << i;
    EXPECT_TRUE(waitUntil([&] { return socket.messages.size() == 2 * times; })) << socket.messages.size();
}

TEST(MessageSocket, MessageThatTimedOutNeverArrives) {
    Listener socket("Console");
    Peer peer("Runner");
    EXPECT_EQ(peer.openError(), 0);
    ::kill(pid_t(peer.processId()), SIGSTOP);

    socket.setTimeout(100);
    QStringList sent;
    const QString filling(10000, 'x');
    // The text carries the number of messages accepted so far. The one that fails is not added to
    // the list.
    while (socket.send("Runner", QString::number(sent.size()) + filling))
        sent << QString::number(sent.size()) + filling;
    EXPECT_EQ(socket.lastError(), MessageSocket::TimedOut);
    EXPECT_FALSE(socket.send("Runner", "still stopped"));

    ::kill(pid_t(peer.processId()), SIGCONT);
    // The stopped program needs time to work off what has piled up, so the short timeout must go
    // first.
    socket.setTimeout(10000);
    EXPECT_TRUE(socket.send("Runner", "last"));
    EXPECT_TRUE(waitUntil([&] { return socket.texts().endsWith("last"); }));
    // Neither the text that timed out nor "still stopped" may be among the echoes, and nothing
    // accepted may be missing.
    EXPECT_EQ(socket.texts(), sent << "last");
}

TEST(MessageSocket, PostingNeverWaits) {
    Listener socket("Console");
    QStringList lost;
    QObject::connect(&socket, &MessageSocket::lost, [&](const QString &name) { lost += name; });
    Peer peer("Runner");
    EXPECT_EQ(peer.openError(), 0);
    ::kill(pid_t(peer.processId()), SIGSTOP);
    QElapsedTimer time;
    time.start();
    const QString filling(1000, 'x');
    QStringList posted;
    for (int i = 0; i < 300; ++i) {
        posted << QString::number(i) + filling;
        // The peer is stopped and reads nothing, yet posting has to return at once; the texts are
        // kept until it goes on.
        ASSERT_TRUE(socket.post("Runner", posted.last())) << i;
    }
    EXPECT_LT(time.elapsed(), 5000);
    ::kill(pid_t(peer.processId()), SIGCONT);
    EXPECT_TRUE(waitUntil([&] { return socket.messages.size() == posted.size(); }));
    // Nothing is lost or reordered by the stay in between.
    EXPECT_EQ(socket.texts(), posted);

    ::kill(pid_t(peer.processId()), SIGSTOP);
    socket.setTimeout(100);
    // Ends when the stopped peer has taken nothing for longer than the timeout and a post is
    // refused.
    while (socket.post("Runner", filling)) {
    }
    EXPECT_EQ(socket.lastError(), MessageSocket::TimedOut);
    // The loss is not announced from within post() but later from the event loop, so a caller is
    // not surprised by its own handler.
    EXPECT_EQ(lost, QStringList());
    EXPECT_TRUE(waitUntil([&] { return lost == QStringList("Runner"); }));
}

TEST(MessageSocket, HoldsNoEndlessQueue) {
    Listener sender("Sender"), busy("Busy");
    sender.setTimeout(100);
    int sent = 0;
    // The limit of 1000 keeps the test finite if the queue should grow without bounds; the
    // expected error would then be missing.
    while (sent < 1000 &&
           sender.send("Busy", QString::number(sent) + QString(20000, 'x'), MessageSocket::Queued))
        ++sent;
    EXPECT_EQ(sender.lastError(), MessageSocket::TimedOut);
    // A full queue holds back its sender alone: a direct message from another one still comes
    // through.
    EXPECT_TRUE(Listener("Other").send("Busy", "215"));
    EXPECT_TRUE(waitUntil([&] { return busy.texts() == QStringList("215"); }));

    for (int taken = 0; taken < sent; ++taken) {
        ASSERT_TRUE(waitUntil([&] { return busy.waiting() > 0; }));
        // The 'x' belongs to the comparison, as "1" alone would also match "10". Taking messages
        // makes room for those still under way, and each accepted one must appear in its turn.
        ASSERT_TRUE(busy.next()->text.startsWith(QString::number(taken) + 'x')) << taken;
    }
    EXPECT_TRUE(sender.send("Busy", "room again"));
}

TEST(MessageSocket, GarbageDisturbsNobody) {
    Listener socket("Gantry"), client("Client");
    Peer runner("Runner");
    EXPECT_EQ(runner.openError(), 0);
    // Builds a frame by hand: four bytes of length, four of flags, then the text. The length
    // counts characters of two bytes, and a closing byte follows: one character makes 3 bytes, the
    // six of "Runner" make 13. The flags are appended as a C string and so must not contain a zero
    // byte.
    const auto frame = [](quint32 length, const char *flags, const QByteArray &text) {
        return QByteArray(reinterpret_cast<const char *>(&length), 4) + flags + text;
    };
    // Stands at the head of a connection and names the sender, here "I".
    const QByteArray greeting = frame(1, "SMFH", QByteArray("I\0\1", 3));
    const std::vector<std::pair<const char *, QByteArray>> cases = {
        {"noise", QByteArray(100000, '\xA5')},
        {"no greeting", frame(1, "\1\1\1\1", QByteArray("x\0\1", 3))},
        {"the name of another program", frame(6, "SMFH", QByteArray("R\0u\0n\0n\0e\0r\0\1", 13))},
        {"a giant greeting", frame(0xFFFFFFFF, "SMFH", "")},
        {"a giant message", greeting + frame(10'000'000, "\1\1\1\1", QByteArray(1'000'000, 'x'))},
    };
    // Stays connected without a word during the whole test and must not hold up the others.
    const auto silent = intruder("Gantry");
    for (const auto &[what, bytes] : cases) {
        const auto peer = intruder("Gantry");
        peer->write(bytes);
        // The socket itself has to end each of these connections.
        EXPECT_TRUE(waitUntil([&] { return peer->state() == QLocalSocket::UnconnectedState; })) << what;
    }
    {
        const auto dying = intruder("Gantry");
        // Announces 100 characters, sends 11 bytes and disappears.
        dying->write(greeting + frame(100, "\1\1\1\1", "half a mess"));
        dying->waitForBytesWritten();
    }
    EXPECT_TRUE(client.send("Gantry", "200"));
    EXPECT_TRUE(waitUntil([&] { return !socket.messages.isEmpty(); }));
    // The proper message is the only one, so no part of the garbage was delivered.
    EXPECT_EQ(socket.texts(), QStringList("200"));
}

TEST(MessageSocket, CrowdOfSilentPeersOnlyDelays) {
    Listener socket("Gantry"), client("Client");
    std::vector<std::unique_ptr<QLocalSocket>> crowd;
    for (int i = 0; i < 250; ++i) {
        crowd.push_back(intruder("Gantry"));
        // Lets the socket take in each connection before the next one comes.
        QCoreApplication::processEvents();
    }
    EXPECT_TRUE(client.send("Gantry", "200"));
    // The message may be delayed while the crowd is connected but must arrive once it has gone.
    crowd.clear();
    EXPECT_TRUE(waitUntil([&] { return !socket.messages.isEmpty(); }));
}

TEST(MessageSocket, ASendThatTakesInACallerAheadOfTheEventLoopDoesNotBlockIt) {
    const QString tooMuchAtOnce(MessageSocket::GreatestLength, 'x');  // its sender takes in while it waits
    for (int round = 0; round < 10; ++round) {  // the loop serves what it has seen in an order of its own
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        // The writing end of an empty pipe is ready at once, so the notifier fires as soon as the
        // event loop runs.
        QSocketNotifier other(ends[1], QSocketNotifier::Write);
        Listener called("Called");
        QObject::connect(&other, &QSocketNotifier::activated, [&] {
            // The pipe stays writable, so without this the handler would be called again and
            // again, even from within the send.
            other.setEnabled(false);
            called.send("Called", tooMuchAtOnce);
        });
        // The connection is pending when the loop starts, so the send and the new caller meet in
        // the same turn. The caller says nothing, hence a single message in the end.
        const auto caller = intruder("Called");
        EXPECT_TRUE(waitUntil([&] { return called.messages.size() == 1; }));
        // The notifier has switched itself off by now, so nothing watches the pipe any longer.
        for (const int end : ends) close(end);
    }
}
