/*
 * Tests the device link and what is built on it without a device: reads by line, count and text,
 * prompts, command strings, the timer and cancellable work. Transmitted text is looked up in a
 * table, and its answer is put into the receive buffer within the same call. Arrivals during a
 * wait come from a second thread, which is joined before the case ends.
 */
#include "commserver/core/commandstring.h"
#include "commserver/core/devicework.h"
#include "commserver/core/eztimer.h"
#include "commserver/core/prompts.h"
#include "fixtures.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <thread>

using namespace commserver;

namespace {
/// A link whose other end is a table of answers.
struct Dialogue : testing::Test {
    Logs logs;
    // The function uses sent and answers, which are constructed after the link, so nothing may be
    // transmitted before the constructor's body runs. Text without an entry in the table puts
    // nothing into the buffer.
    DeviceLink link{logs, [this](const QByteArray &text) {
                        sent += text;
                        link.Put(answers.value(text));
                    }};
    QByteArray sent;
    QHash<QByteArray, QByteArray> answers;

    Dialogue() { link.setOpen(true); }
    /// The number of the Error that the work ends with; 0 without one.
    template <class Work>
    int error(const Work &work) {
        try {
            work();
            return 0;
        } catch (const Error &error) {
            return error.number();
        }
    }
};
}  // namespace

TEST_F(Dialogue, ReadsLinesAsTheyEnd) {
    link.Put("OK\r\nNEXT\rlast\r");
    EXPECT_EQ(link.ReceiveLine(0), "OK\r\n");
    EXPECT_EQ(link.ReceiveLine(0), "NEXT\r");
    EXPECT_EQ(link.ReceiveLine(0), "last\r");
    // The line feed comes too late for "last" and stays in front of the unfinished line. The
    // timeout takes nothing away: 1 + 6 characters remain.
    link.Put("\nno end");
    EXPECT_EQ(link.ReceiveLine(20), "");
    EXPECT_EQ(link.BufferCount(), 7);
}

TEST_F(Dialogue, ReadsACountOrNothing) {
    EXPECT_EQ(link.Receive(0), "");
    link.Put("abc");
    // Three of five characters are not handed out but kept, so that the late ones complete them to
    // "abcde".
    EXPECT_EQ(link.Receive(5, 20), "");
    std::thread late([this] { link.Put("de!"); });
    EXPECT_EQ(link.Receive(5, 5000), "abcde");
    late.join();
    EXPECT_EQ(link.Receive(0), "!");
}

TEST_F(Dialogue, WaitsForATextAndLeavesIt) {
    link.Put("login");
    EXPECT_FALSE(link.WaitFor("login:", 20));
    EXPECT_FALSE(link.WaitFor("", 20));
    std::thread late([this] { link.Put(": "); });
    EXPECT_TRUE(link.WaitFor("login:", 5000));
    late.join();
    EXPECT_EQ(link.Receive(0), "login: ");

    answers["AT\r"] = "OK";
    // An old "OK" must not pass for the answer: it is discarded before the command goes out, and
    // one "OK" is left.
    link.Put("OK from before");
    EXPECT_TRUE(link.TransmitAndResponse("AT\r", "OK", 20));
    EXPECT_EQ(link.Receive(0), "OK");
}

TEST_F(Dialogue, ArrivalsProlongAWait) {
    QElapsedTimer time;
    time.start();
    std::thread drip([this] {
        for (int i = 0; i < 6; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            link.Put(".");
        }
        link.Put("done");
    });
    EXPECT_FALSE(link.WaitFor("done", 120, true));
    EXPECT_TRUE(link.WaitFor("done", 200));
    drip.join();
}

TEST_F(Dialogue, EndsWithAnErrorWhereItCannotGoOn) {
    link.setTerminalOpen(true);
    EXPECT_EQ(error([&] { link.Transmit("x"); }), ERR_TERMINAL_OPEN);
    EXPECT_EQ(error([&] { link.Flush(); }), ERR_TERMINAL_OPEN);
    link.setTerminalOpen(false);
    link.setCancelled(true);
    // A cancelled link ends a wait with an error and a closed one ends it with nothing, in both
    // cases without using up the time allowed.
    EXPECT_EQ(error([&] { link.WaitFor("x", 5000); }), ERR_ABORTED);
    EXPECT_EQ(error([&] { link.ReceiveLine(5000); }), ERR_ABORTED);
    link.setCancelled(false);
    link.setOpen(false);
    EXPECT_EQ(error([&] { link.Transmit("x"); }), ERR_LINK_LOST);
    EXPECT_EQ(link.Receive(1, 60000), "");  // at once
    EXPECT_EQ(sent, "");
}

TEST_F(Dialogue, ForgetsWhatNobodyReads) {
    const QByteArray noise(1 << 20, '~');
    for (int i = 0; i < 40; ++i) link.Put(noise);
    // 40 MiB have arrived by now. The oldest bytes have to go, because the newest text must still
    // be found.
    EXPECT_LE(link.BufferCount(), DeviceLink::Capacity);
    link.Put("END\r");
    EXPECT_TRUE(link.WaitFor("END", 0));
}

TEST_F(Dialogue, ReadsPrompts) {
    // The last line that is not blank counts, cut to its last ten characters: "SELECT OPTION>"
    // gives "CT OPTION>". Letters become capitals, except in a bare "r>". A run of eight bells
    // outweighs the prompt after it; a single bell is ignored.
    const struct {
        QByteArray answer, prompt;
    } cases[] = {
        {"\r\nSELECT OPTION>\r\n", "CT OPTION>"}, {"busy\r\nr> ", "r>"}, {"login r>", "LOGIN R>"},
        {"\a\a\a\a\a\a\a\a rest\r\nr>", "\a"},    {"\r\n\a\r\n", ""},    {"", ""},
    };
    for (const auto &c : cases) {
        answers["\r"] = c.answer;
        EXPECT_EQ(SendAndReadPrompt(link, "\r", 10, 5000), c.prompt) << c.answer.toStdString();
    }
    sent.clear();
    // The last case left an empty answer for a carriage return, so both tries are used up.
    EXPECT_EQ(GetPromptWithCR(link, 2, 10), "");
    EXPECT_EQ(sent, "\r\r");

    link.Put("what is this?");
    EXPECT_EQ(error([&] { Gobble(link, 1000, 50); }), ERR_UNKNOWN_ANSWER);
    EXPECT_EQ(StripTrailingCR("a\r\r"), "a\r");
    EXPECT_EQ(StripTrailingCR("a\r\n"), "a");
    EXPECT_EQ(StripTrailingCR("a\n"), "a\n");
}

TEST_F(Dialogue, ParsesCommandFileStrings) {
    EXPECT_EQ(ParseText("'AT' (13)", logs), "AT\r");
    // The word between the quoted parts is dropped. The length 4 + 8 + 2 = 14 is given because the
    // zero byte would otherwise end the text.
    EXPECT_EQ(ParseText("\"it's\" and 'say \"hi\"' ( 0 )(255)", logs),
              QByteArray("it'ssay \"hi\"\0\xff", 14));
    EXPECT_EQ(ParseText("", logs), "");
    for (const char *wrong : {"\"open", "'open\"", "(13", "(256)", "(-1)", "()", "(x)"})
        EXPECT_EQ(error([&] { ParseText(wrong, logs); }), ERR_PARSE) << wrong;
}

TEST(Timer, HasExpiredUntilItIsStarted) {
    clsEZTimer timer(3600000);
    EXPECT_TRUE(timer.Expired());
    timer.Start();
    EXPECT_GT(timer.RemainingTime(), 3500000);
    EXPECT_THROW(timer.setDuration(3600001), Error);
    EXPECT_THROW(timer.setDuration(-1), Error);
    EXPECT_EQ(timer.Duration(), 3600000);
    timer.setDuration(0);
    EXPECT_TRUE(timer.Expired());
}

TEST_F(Dialogue, CancelledWorkEnds) {
    DeviceWork work(link);
    QList<int> ends;
    const auto done = [&](const std::optional<Error> &error) { ends += error ? error->number() : 0; };
    work.run(
        "A", [&] { link.Delay(60000); }, done);
    work.run(
        "A", [&] { FAIL() << "cancelled before it began"; }, done);
    work.run(
        "B", [&] { link.Delay(1); }, done);
    // Ends both pieces of work called "A", the running one and the waiting one. The waiting one
    // never starts but still reports its end, and "B" goes on to finish with 0.
    work.Cancel("A");
    EXPECT_TRUE(happens([&] { return !work.Busy(); }));
    EXPECT_EQ(ends, QList<int>({ERR_ABORTED, ERR_ABORTED, 0}));
    work.run(
        "A", [&] { link.WaitFor("never", 60000); }, done);  // ends with the object
}
