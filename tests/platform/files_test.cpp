/*
 * Checks the file helpers one by one: finding paths whatever their case, joining them, converting
 * ANSI text, reading a program's version, locking a file between processes and completing
 * two-digit years. The tests share no state, and those that write files use a temporary folder.
 */
#include "platform/system/files.h"
#include "platform/system/fileversion.h"

#include "platform/system/filelock.h"
#include "platform/system/years.h"
#include "scratch.h"
#include "version.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>

TEST(Files, MatchWithoutRegardToCase) {
    QTemporaryDir temporary;
    const QString folder = temporary.path() + '/';
    QDir(folder).mkpath("Data/Arch of May");
    for (const char *name : {"Data/Arch of May/R410.TRN", "Data/both.dat", "Data/BOTH.dat"})
        ASSERT_TRUE(QFile(folder + name).open(QFile::WriteOnly));

    // An exact match goes before one that differs in case, as both.dat and BOTH.dat show. Parts
    // that are not there keep the spelling they were given.
    const std::vector<std::pair<QString, QString>> cases = {
        {"data/ARCH OF may/r410.trn", "Data/Arch of May/R410.TRN"},
        {"Data/both.dat", "Data/both.dat"},
        {"Data/BOTH.dat", "Data/BOTH.dat"},
        {"DATA/New.txt", "Data/New.txt"},  // can be made in the folder that is there
        {"Other/New.txt", "Other/New.txt"},
        {"DATA/", "Data/"},
    };
    for (const auto &[path, actual] : cases) EXPECT_EQ(actualPath(folder + path), folder + actual);

    EXPECT_TRUE(fileExists(folder + "DATA/arch of may/R410.trn"));
    EXPECT_FALSE(fileExists(folder + "DATA/arch of may"));
    EXPECT_EQ(actualPath("No such file"), "No such file");
    EXPECT_EQ(actualPath(""), "");
}

TEST(Files, FoldersJoinWithOneSeparator) {
    EXPECT_EQ(joinPath("/data", "a.txt"), "/data/a.txt");
    EXPECT_EQ(joinPath("/data/", "a.txt"), "/data/a.txt");
    EXPECT_EQ(joinPath("", "a.txt"), "a.txt");
}

TEST(Files, ExchangeTextKeepsEveryByte) {
    // All 256 values must survive the round trip, also those without a character in the code page.
    // A character the page lacks becomes a question mark.
    QByteArray bytes(256, 0);
    for (int i = 0; i < 256; ++i) bytes[i] = char(i);
    EXPECT_EQ(toAnsi(fromAnsi(bytes)), bytes);
    EXPECT_EQ(fromAnsi("\x80 \x96 \xFC"), "€ – ü");
    EXPECT_EQ(toAnsi("Жx"), "?x");
}

TEST(Files, ProgramsTellTheirVersion) {
    EXPECT_EQ(fileVersion(QCoreApplication::applicationFilePath()), HALCYON_VERSION);
    EXPECT_EQ(fileVersion("/proc/self/maps"), "");
    EXPECT_EQ(fileVersion("No such file"), "");
}

TEST(FileLock, LetsOneProgramAtATimeAtAFileAndEndsWithAKilledOne) {
    const Scratch scratch;
    const QString path = scratch.file("CU001", "0");
    // The child dies holding the lock; were it left behind, the counting below could not begin.
    Child([&] {
        const FileLock lock(path);
        raise(SIGKILL);
    }).wait();

    // Reading, pausing and writing back loses counts unless the lock covers all three: 2 times 10
    // rounds must give 20. The two spellings must lead to one lock.
    const auto count = [&](const char *spelling) {
        for (int i = 0; i < 10; ++i) {
            const FileLock lock(scratch.path(spelling));
            QFile file(path);
            if (!file.open(QFile::ReadOnly)) throw Error(1, "unreadable");
            const int number = file.readAll().toInt();
            usleep(2000);
            scratch.file("CU001", QByteArray::number(number + 1));
        }
    };
    Child other([&] { count("cu001"); });
    count("CU001");
    EXPECT_EQ(other.wait(), 0);
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), "20");
}

TEST(Years, TwoDigitsReachThreeYearsAhead) {
    // In 2026 the limit is 2029, so 29 becomes 2029 but 30 becomes 1930. In 2098 the digits 1
    // reach into the next century, 2101.
    const int cases[][3] = {{29, 2026, 2029}, {30, 2026, 1930}, {30, 2027, 2030},
                            {0, 2026, 2000},  {99, 2026, 1999}, {1, 2098, 2101}};
    for (const auto &[digits, present, year] : cases) EXPECT_EQ(fullYear(digits, present), year);
}
