/*
 * Checks the smaller rules around the imports one by one: doubtful odometer readings, accounts and
 * fuel economy, remaining time, reading of lines, the text log, kept generations of files, export
 * codes and card defaults. The tests share no state. Those that need a database or just a folder
 * create their own FleetDatabase, while the others call the functions with plain values.
 */
#include "converter/core/carddefaults.h"
#include "converter/core/exportcodes.h"
#include "converter/core/fleet.h"
#include "converter/core/odometer.h"
#include "converter/core/processedfiles.h"
#include "converter/core/textfile.h"
#include "converter/core/textlog.h"
#include "converter/forms/remainingtime.h"
#include "domain/polledcopy.h"
#include "domain/settingskeys.h"
#include "fleetdatabase.h"
#include "platform/system/settings.h"

#include <gtest/gtest.h>

#include <QDirIterator>

using namespace converter;

TEST(Odometer, TellsWhyAReadingIsDoubtful) {
    SystemSettings all;
    all.BadOd_SingleDigit = all.BadOd_SameSeq = all.BadOd_Incremental = true;
    // Text, expected reason and the reading as it is left behind. The function rewrites its
    // argument: ?0042 becomes 42 and 000007 becomes 7, which then counts as a single digit. Runs
    // are found in both directions, but 890 is none.
    const std::tuple<const char *, int, const char *> cases[] = {
        {"7", 2, "7"},          {"1111", 3, "1111"}, {"1234", 4, "1234"},     {"4321", 4, "4321"},
        {"12", 4, "12"},        {"1243", 0, "1243"}, {"890", 0, "890"},       {"000007", 2, "7"},
        {"?0042", 1, "42"},     {"0", 2, "0"},       {"<<<<<<", 7, "<<<<<<"}, {">>>>>>", 8, ">>>>>>"},
        {"======", 8, "======"}};
    for (const auto &[text, reason, plain] : cases) {
        QString reading = text;
        EXPECT_EQ(GetBadOdometerReason(reading, all), reason) << text;
        EXPECT_EQ(reading, plain);
    }
    // With the settings at their defaults the same 1111 raises no doubt, so these checks have to
    // be switched on.
    QString reading = "1111";
    EXPECT_EQ(GetBadOdometerReason(reading, {}), 0);
    // 2147483648 is one more than a 32-bit int can hold.
    for (QString text : {"12x4", "", "?", "2147483648"})
        EXPECT_THROW(GetBadOdometerReason(text, all), Error) << text.toStdString();
}

TEST(Fleet, FindsTheAccountOfATransaction) {
    const FleetDatabase db;
    db.open().execute("INSERT INTO Card (CardNumber) VALUES ('5555')");  // without an account
    Fleet fleet(db.open());
    EXPECT_EQ(fleet.GetTransAcctNum("1001", "3001", false, "0200"), "100300");
    // Card 5555 has no account, so that of the first card is used.
    EXPECT_EQ(fleet.GetTransAcctNum("1001", "5555", false, ""), "100200");
    EXPECT_EQ(fleet.GetTransAcctNum("1001", "2001", true, "0200"), "100300");
    // An account of 0000 counts as none given and leaves the choice to the cards, whereas the
    // unknown 1234 gives a question mark and does not fall back on them.
    EXPECT_EQ(fleet.GetTransAcctNum("1001", "2001", true, "0000"), "100200");
    EXPECT_EQ(fleet.GetTransAcctNum("1001", "2001", true, "1234"), "?");
    EXPECT_EQ(fleet.GetTransAcctNum("77", "", false, ""), "?");
}

TEST(Fleet, JudgesFuelEconomy) {
    const FleetDatabase db;
    // 20 with a range of 3 allows 17 to 23, both limits included.
    db.open().execute("UPDATE Card SET EstMPG = 20, MPGRange = 3 WHERE CardNumber = '2001'");
    db.open().execute("UPDATE Card SET EstMPG = 0, MPGRange = 0 WHERE CardNumber = '2002'");
    Fleet fleet(db.open());
    EXPECT_TRUE(fleet.IsMPGReasonable(17.0, "1001", "2001", true));
    EXPECT_TRUE(fleet.IsMPGReasonable(23.0, "1001", "2001", true));
    EXPECT_FALSE(fleet.IsMPGReasonable(23.5, "1001", "2001", true));
    EXPECT_TRUE(fleet.IsMPGReasonable(23.5, "1001", "2001", false));
    // An estimate of 0 sets no limit, so even 99 passes, but an economy of 0 is refused all the
    // same. So is a card that does not exist.
    EXPECT_TRUE(fleet.IsMPGReasonable(99, "2002", "", true));
    EXPECT_FALSE(fleet.IsMPGReasonable(20, "77", "", true));
    EXPECT_FALSE(fleet.IsMPGReasonable(0, "2002", "", false));
}

TEST(RemainingTime, IsToldInWordsThatStandStill) {
    // The arguments are the seconds elapsed and the share done; what remains is elapsed * (1 -
    // share) / share, for example 20 * 0.75 / 0.25 = 60. The object remembers what it has shown,
    // so the order of the calls matters: the same 30 and 0.94 give nothing at first and 1 second
    // later on.
    RemainingTime time;
    EXPECT_EQ(time.text(30, 0.94f), "");  // 2 seconds, before any were shown
    EXPECT_EQ(time.text(20, 0.25f), "1 minute remaining");
    // 20 * 0.7 / 0.3 is about 47, told as 45.
    EXPECT_EQ(time.text(20, 0.3f), "45 seconds remaining");
    EXPECT_EQ(time.text(30, 0.08f), "6 minutes remaining");
    EXPECT_EQ(time.text(30, 0.25f), "1 minute 30 seconds remaining");
    EXPECT_EQ(time.text(59, 0.5f), "1 minute remaining");
    EXPECT_EQ(time.text(30, 0.94f), "1 second remaining");
    // Neither 4 elapsed seconds nor a share of 0.07 is enough for an estimate.
    EXPECT_EQ(time.text(4, 0.5f), "");
    EXPECT_EQ(time.text(60, 0.07f), "");
}

TEST(LineReader, ReadsLinesWhateverTheirEnds) {
    const FleetDatabase folder;
    // Mixes all three line ends. Blank lines are skipped but counted, so the numbers run 1, 3, 5,
    // 6, and the last line is reported as cut because no line end follows.
    folder.write("text", "one\r\n  \r\n two \r\rthree\nf\xFCnf");
    // The file was written as text in lower case; the reader has to find it regardless of case.
    LineReader reader(folder.folder() + "/TEXT");
    QStringList lines;
    while (reader.next())
        lines << QString::number(reader.lineNumber()) + reader.text() + (reader.isCut() ? "..." : "");
    EXPECT_EQ(lines, QStringList({"1one", "3two", "5three", "6fünf..."}));
    EXPECT_EQ(reader.position(), reader.size());
    EXPECT_THROW(LineReader(folder.folder() + "/none"), Error);
}

TEST(TextLog, StartsAnewWhenItHasGrownLarge) {
    const FleetDatabase folder;
    folder.write("TextLog.Txt", QByteArray(200'000, 'x'));
    CheckTextLogSize(folder.folder());
    // Exactly 200,000 bytes are still allowed; the next entry goes over the limit, and the check
    // then moves the log to TextLog.001.
    EXPECT_EQ(folder.log().size(), 200'000);
    WriteTextLog(textLogPath(folder.folder()), "one more");
    CheckTextLogSize(folder.folder());
    EXPECT_EQ(folder.log(), "");
    EXPECT_TRUE(QFile::exists(folder.folder() + "/TextLog.001"));
    // A log that cannot be written must not disturb the work: an exception here would fail the
    // test.
    WriteTextLog("/no/such/folder/TextLog.Txt", "lost");
}

TEST(ProcessedFiles, KeepTheirGenerations) {
    const FleetDatabase folder;
    // Each file contains its own name, so its content tells later where it came from. There is a
    // gap at 002.
    for (const char *name : {"r410.trn", "r410.001", "r410.003"}) folder.write(name, name);
    const QTemporaryDir backup;
    Settings settings(SettingsKey::Database);
    settings.set(SettingName::BackupFolder, backup.path());
    const auto copies = [&] {
        int count = 0;
        for (QDirIterator it(backup.path(), QDir::Files, QDirIterator::Subdirectories); it.hasNext(); ++count)
            it.next();
        return count;
    };
    copyPolledFiles(folder.folder());
    EXPECT_EQ(copies(), 3);
    // The new file becomes 001 and the old 001 becomes 002. The old 003 is dropped, and its copy
    // in the backup goes with it: 3 - 1 = 2.
    RenameTransFiles(folder.folder() + "/R410.TRN", 3);
    EXPECT_EQ(copies(), 2);
    // Both files have the same content. Dropping the older one must not take away the copy of the
    // one that is kept: 2 + 1 = 3.
    for (const char *name : {"r7300.trn", "r7300.001"}) folder.write(name, "put back and imported again");
    copyPolledFiles(folder.folder());
    RenameTransFiles(folder.folder() + "/r7300.trn", 1);
    EXPECT_EQ(copies(), 3);
    settings.remove(SettingName::BackupFolder);
    const auto content = [&](const char *name) {
        QFile file(folder.folder() + '/' + name);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("none");
    };
    EXPECT_EQ(content("r410.001"), "r410.trn");
    EXPECT_EQ(content("r410.002"), "r410.001");
    EXPECT_EQ(content("r410.003"), "none");
    EXPECT_EQ(content("r410.trn"), "none");
    EXPECT_THROW(RenameTransFiles(folder.folder() + "/r410.trn", 3), Error);
    EXPECT_THROW(RenameTransFiles(folder.folder() + "/r410.001", 1000), Error);

    folder.write("r410.trn", "next");
    // A folder blocks the step from 002 to 003. The rename has to fail as a whole, with all three
    // files left under their names.
    QDir(folder.folder()).mkdir("r410.003");  // in the way
    EXPECT_THROW(RenameTransFiles(folder.folder() + "/r410.trn", 5), Error);
    EXPECT_EQ(content("r410.trn") + content("r410.001") + content("r410.002"), "nextr410.trnr410.001");
}

TEST(ExportCodes, AreThoseOfTheFixedWidthExport) {
    // 2028 is a leap year: 31 + 29 + 1 = 61, filled up to three digits.
    EXPECT_EQ(DayOfYear(QDate(2028, 3, 1)), "061");
    EXPECT_EQ(ExportTransTypeCode("K"), "T8");
    EXPECT_EQ(ExportTransTypeCode("e"), "T0");
    EXPECT_EQ(ExportTransTypeCode("EF"), "T0");
    // Letters add nothing: 1 + 2 = 3.
    EXPECT_EQ(DigitSumCode("A1B2"), "003");
}

TEST(CardDefaults, FillANewCard) {
    const FleetDatabase db;
    Database open = db.open();
    open.execute(
        "UPDATE CardDefaults SET Reasonability = '04', Pin = '1234', SecondLanguage = TRUE WHERE CardType = "
        "'V'");
    Recordset cards = open.edit("Card");
    cards.add();
    cards["CardNumber"] = "7777";
    EXPECT_FALSE(ApplyCardDefaults(cards, open, "X"));
    // The word Vehicle finds the defaults stored under V. Reason code and pin are copied, but the
    // second language stays off although the defaults say TRUE, and the card type stays empty.
    EXPECT_TRUE(ApplyCardDefaults(cards, open, "Vehicle"));
    cards["AcctNum"] = "100300";
    cards.update();
    EXPECT_EQ(db.row("SELECT CardType, ReasonCode, Pin, SecondLanguage FROM Card WHERE CardNumber = '7777'"),
              "|04|1234|0");

    UpdateAccountCardCounts(open);
    EXPECT_EQ(db.row("SELECT AcctNum, NumberOfCards FROM Account"), "100200|12\n100300|4");
}
