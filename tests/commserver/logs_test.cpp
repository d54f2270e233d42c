/*
 * Checks the log classes by writing real files in a temporary folder and reading them back. Plain,
 * error, socket and detail logs are each opened, written to and compared line by line, with the
 * time stamps checked and then cut off by lines(). Further tests cover the turning of full logs
 * into numbered generations, the masking of secrets and the deletion of waiting files.
 */
#include "commserver/core/detaillog.h"
#include "commserver/core/killfiles.h"
#include "domain/protocol.h"
#include "platform/system/error.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QRegularExpression>
#include <QTemporaryDir>

using namespace commserver;

namespace {
struct LogTest : testing::Test {
    QTemporaryDir folder;
    QString path(const QString &name) const { return folder.filePath(name); }
    /// The lines of a log without their time stamps.
    QStringList lines(const QString &name) const {
        static const QRegularExpression stamp(R"(^\d\d/\d\d/\d{4} \d\d:\d\d:\d\d\.\d{3} )");
        QFile file(path(name));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        QStringList lines = QString::fromLatin1(file.readAll()).split("\r\n");
        // Every entry ends in CR LF, so splitting leaves one empty piece at the end. Anything else
        // there would be an entry cut short.
        EXPECT_EQ(lines.takeLast(), "");
        for (QString &line : lines) {
            EXPECT_TRUE(stamp.match(line).hasMatch()) << line.toStdString();
            line.remove(stamp);
        }
        return lines;
    }
};
}  // namespace

TEST_F(LogTest, KeepsALineToEachEntry) {
    clsLogFile log;
    // Without an open file the entry is dropped, and no file comes into being.
    log.WriteLog("before it is open");
    EXPECT_TRUE(QDir(folder.path()).isEmpty());
    log.OpenLog(path("debug.log"));
    log.WriteLog("a\tb\r\n\u00fc");
    log.WriteLog(QString(100000, 'x'));
    // The refused call leaves the first file in use.
    EXPECT_THROW(log.OpenLog(path("other.log")), Error);
    log.CloseLog();
    // Opening again appends, so the earlier entries still come first.
    log.OpenLog(path("debug.log"));
    log.WriteLog("again");
    const QStringList written = lines("debug.log");
    EXPECT_EQ(written[0], "a(9)b(13)(10)(252)");
    EXPECT_TRUE(written[1].endsWith("x... (100000 characters)"));
    EXPECT_EQ(written.mid(2), QStringList("again"));
}

TEST_F(LogTest, TurnsIntoGenerationsBeforeItGrowsTooLarge) {
    // Replaces the contents behind the log's back, also while the log has the file open.
    const auto fill = [this](int bytes) {
        QFile file(path("debug.log"));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(QByteArray(bytes, '\n'));
    };
    clsLogFile log;
    // One byte below the limit for opening. At 400000 the file becomes debug.001 and an empty one
    // takes its place.
    fill(399999);
    log.OpenLog(path("debug.log"));
    log.CloseLog();
    EXPECT_FALSE(QFile::exists(path("debug.001")));
    fill(400000);
    log.OpenLog(path("debug.log"));
    EXPECT_EQ(QFileInfo(path("debug.001")).size(), 400000);
    EXPECT_EQ(QFileInfo(path("debug.log")).size(), 0);

    // A running log has its own limit. Ten bytes short of it, the next entry still goes into the
    // full file and the one after that starts a new one. The earlier debug.001 moves on to
    // debug.002, recognisable by its 400000 bytes.
    fill(clsLogFile::RotateRunning - 10);
    log.WriteLog("the last line of a full log");
    log.WriteLog("the first line of the next");
    EXPECT_EQ(lines("debug.log"), QStringList("the first line of the next"));
    EXPECT_EQ(QFileInfo(path("debug.002")).size(), 400000);
}

TEST_F(LogTest, NamesErrorsByTheServersNumbers) {
    clsErrorLog log;
    log.OpenLog(path("commerr.log"));
    // RaisedErrorBase is taken off again, which leaves 969. The base alone leaves zero, and that
    // is logged as 932 with a text of its own.
    log.WriteError(RaisedErrorBase + 969, "frmPort.X", "No such size");
    log.WriteError(984, "a", "b");
    log.WriteError(5, "a", "");
    log.WriteError(RaisedErrorBase, "a", "");
    // The attempt throws and also leaves a line in the log that is already open.
    EXPECT_THROW(log.OpenLog(path("commerr.log")), Error);
    log.CloseLog();
    EXPECT_EQ(lines("commerr.log"),
              QStringList({"=== START ERROR LOG ===", "Error: No such size [969] at: frmPort.X",
                           "Error: b [984] at: a", "Error: No description [5] at: a",
                           "Error: ;Original error number was zero. [932] at: a",
                           "Somebody tried to open an already open log file: " + path("commerr.log"),
                           "=== STOP ERROR LOG ==="}));
}

TEST_F(LogTest, ShowsTrafficInColumns) {
    clsSocketLog log;
    log.OpenLog(path("socket.log"));
    log.record(clsSocketLog::RECV, "Skt_HFWCom", 4, "200;Tarnwell", "here");
    // Names are set to the right in twelve columns, and a longer one is shown in full. The kinds 4
    // and 5 have words, others such as 6 appear as a number.
    log.record(clsSocketLog::SDBL, "A_rather_long_name", 5, "501");
    log.record(clsSocketLog::RDBL, "x", 6, "103");
    EXPECT_EQ(lines("socket.log").mid(1),
              QStringList({"RECV:   Skt_HFWCom : NON QUEUED : 200;Tarnwell : here",
                           "SDBL: A_rather_long_name :     QUEUED : 501",
                           "RDBL:            x :          6 : 103"}));
}

TEST_F(LogTest, TracesALinkInOrder) {
    Secrets secrets;
    clsCommDetailLog log(secrets);
    log.WriteRECV("nobody listens");
    log.OpenLog(path("commdet.log"));
    // The secrets come after the log is open and still count. "12" is also the start of "1234", so
    // the longer one has to be masked as a whole or "34" would stay readable. The empty one must
    // match nothing.
    secrets.set({"", "12", "1234"});
    // Received text is gathered into lines: "cd" waits for "e", CR and LF from the next two calls.
    // The digit after REC is the transfer in which the line began, so "cde" has 1 and "rest" has
    // 3. The SEND counts as the fourth, a status does not count.
    log.WriteRECV("ab\r\ncd");
    log.WriteRECV("e\r");
    log.WriteRECV("\nrest");
    log.WriteSEND("1234\r");
    log.WriteRECV("echo 12");
    log.WriteSTAT("a status");
    // Nothing ends this line, so closing the log has to write it out.
    log.WriteRECV("end");
    log.CloseLog();
    EXPECT_EQ(lines("commdet.log"),
              QStringList({"STAT: === START COMMDETAIL LOG ===", "REC1: ab(13)(10)", "REC1: cde(13)(10)",
                           "REC3: rest", "SEND: ****(13)", "REC5: echo **", "STAT: a status", "REC6: end",
                           "STAT: === STOP COMMDETAIL LOG ==="}));
}

TEST_F(LogTest, DeletesFilesThatWaitForIt) {
    QFile file(path("CU001"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    clsKillFiles files;
    files.Add(path("CU001"));
    // A file that does not exist must not keep DeleteAll() from the others.
    files.Add(path("missing"));
    files.DeleteAll();
    EXPECT_FALSE(file.exists());
}
