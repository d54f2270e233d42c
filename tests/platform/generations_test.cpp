/*
 * Fills a temporary folder with a log and numbered generations, rotates it, and compares what is
 * left. Each file holds the number it began with, so the resulting text shows which file moved
 * where.
 */
#include "platform/system/generations.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

namespace {
/// A folder with a log and generations that hold their own numbers.
struct Logs {
    QTemporaryDir folder;
    // Numbers are padded to three digits, so 7 becomes debug.007 and name order equals number
    // order.
    explicit Logs(const QList<int> &generations) {
        write("debug.log", "new");
        for (const int number : generations)
            write(QStringLiteral("debug.%1").arg(number, 3, 10, QChar('0')), QByteArray::number(number));
    }
    QString path(const QString &name) const { return folder.filePath(name); }
    void write(const QString &name, const QByteArray &content) {
        QFile file(path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }
    void age(const QString &name, int days) {
        QFile file(path(name));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        // Moves the time into the past, as rotation judges age by it.
        file.setFileTime(QDateTime::currentDateTime().addDays(-days), QFileDevice::FileModificationTime);
    }
    /// "001=new 002=1 …"
    QString files() const {
        QStringList found;
        for (const QString &name : QDir(folder.path()).entryList(QDir::Files, QDir::Name)) {
            QFile file(path(name));
            // The key is what follows the first dot, so a log that had not been moved would show
            // up as "log=new".
            if (file.open(QIODevice::ReadOnly)) found += name.section('.', 1) + '=' + file.readAll();
        }
        return found.join(' ');
    }
    void rotate(int keep) {
        RotateLogFile(path("debug.log"), QDateTime::currentDateTime().addDays(-5), keep);
    }
};
}  // namespace

// A gap absorbs the shift: with 1, 3 and 4, file 1 moves to 2 while 3 and 4 stay. 21 lies above a
// keep of 10 and goes, though few files remain.
TEST(Generations, MoveUpWithoutGaps) {
    const struct {
        QList<int> before;
        int keep;
        QString after;
    } cases[] = {
        {{}, 10, "001=new"},
        {{1, 3, 4}, 10, "001=new 002=1 003=3 004=4"},
        {{2, 7, 21}, 10, "001=new 002=2 003=7"},
        {{1, 2, 3}, 3, "001=new 002=1 003=2"},
        {{1, 2, 3, 4, 5, 6, 7, 8, 9, 10},
         10,
         "001=new 002=1 003=2 004=3 005=4 006=5 007=6 008=7 009=8 010=9"},
    };
    for (const auto &c : cases) {
        Logs logs(c.before);
        logs.rotate(c.keep);
        EXPECT_EQ(logs.files(), c.after);
    }
}

TEST(Generations, OldOnesGo) {
    Logs logs({1, 2, 3});
    // Six days is beyond the five that rotate() allows.
    logs.age("debug.002", 6);
    logs.rotate(10);
    EXPECT_EQ(logs.files(), "001=new 002=1 003=3");
    logs.rotate(10);  // no log any more
    EXPECT_EQ(logs.files(), "001=new 002=1 003=3");
}
