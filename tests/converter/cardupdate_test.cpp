/*
 * Builds the card update files of several sites from a sample database and checks their lines, the
 * flags left behind and the log. Tests change rows by SQL, run CreateCardUpdate through build and
 * read the outcome through outline and flagged. A file that is still there gets further lines from
 * the next build, so the order of builds matters. Flags and deletions may go only after the lines
 * are written, which several tests check by making a build fail, pass over a site or die midway.
 */
#include "converter/cards/cardupdate.h"

#include "converter/transmute.h"
#include "domain/cardupdatefile.h"
#include "fleetdatabase.h"
#include "platform/system/wholefile.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QProcess>
#include <QThread>
#include <thread>

namespace {
/// The sites 012 (chip keys), 007 (plain) and 021 (prompts) get files.
struct CardUpdateFiles : testing::Test {
    // Gives every account an AccountCard row and all cards status 00, so that another status in a
    // file comes from the test itself.
    CardUpdateFiles() {
        sql("UPDATE Site SET System = '3' WHERE SiteId = '021'");
        sql("UPDATE SystemSettings SET UseAcctsOnSys = TRUE");
        sql("INSERT INTO AccountCard (AcctNum, StatCode) SELECT AcctNum, '00' FROM Account");
        sql("UPDATE Card SET StatCode = '00'");
    }
    void sql(const QString &statement) { db.open().execute(statement); }
    // The number goes into the statement unquoted, as an integer, so it can't have leading zeros.
    void flag(const QString &card) { sql("UPDATE Card SET \"Update\" = TRUE WHERE CardNumber = " + card); }
    void remove(const QString &card) {
        // The row is copied before it's deleted, as afterwards there is nothing to copy. SELECT *
        // needs both tables to have matching columns in the same order.
        sql("INSERT INTO CardDeleted SELECT * FROM Card WHERE CardNumber = " + card);
        sql("DELETE FROM Card WHERE CardNumber = " + card);
    }
    int build(const QString &site = {}) {
        return (result = CreateCardUpdate(db.job(), site, progress)).errNumber;
    }
    QByteArray file(const QString &site) const {
        const QString path = cardUpdatePath(db.folder(), site);
        // An empty file and none at all are told apart, since tests empty a file to play a site
        // that has fetched it.
        return fileExists(path) ? readWholeFile(path) : "missing";
    }
    /// The letter, number and status of each line.
    QString outline(const QString &site = "007") const {
        // A line starting with A2001, blanks and /01010011/ becomes A2001:01: the first field
        // trimmed, then two digits of the second.
        QStringList lines;
        for (const QString &line : QString(file(site)).split("\r\n", Qt::SkipEmptyParts))
            lines += line.section('/', 0, 0).trimmed() + ':' + line.section('/', 1, 1).left(2);
        return lines.join(' ');
    }
    QString flagged() const { return db.rows("SELECT CardNumber FROM Card WHERE \"Update\"").join(' '); }

    const FleetDatabase db;
    Progress progress;
    ImportResult result;
};

QByteArray left(const QByteArray &text, int width) {
    return text.leftJustified(width) + '/';
}
}  // namespace

TEST_F(CardUpdateFiles, WritesEachSiteInItsLayout) {
    sql("UPDATE Card SET \"Update\" = 1, New = 1, StatCode = '02', OdomEntry = 1, ExpDate = '2031-02-03',"
        " MonthAlloc = 150, DailyAlloc = '7.6', Pin = '0042', Odometer = 1234567, ReasonCode = 3,"
        " ShortName = 'É/B' || char(13, 10) || 'C and more', CKWarningOdom = 500, CKDailyLimit = 4,"
        " CKMethod = '21', Verify1LetterCode = 'O', Verify1Data = '123', Verify3Data = 'x', PromptSeq = 'ab'"
        " WHERE CardNumber = '2001'");
    sql("UPDATE AccountCard SET \"Update\" = 1, PromptSeq = 'ab', Discount = 5 WHERE AcctNum = '100200'");
    ASSERT_EQ(build(), 0) << result.errText.toStdString();

    const QByteArray account =
        left("C0100", 20) + "00000100/0000/12312040/000000/000000/000000/000000/00/00/00/" + left("", 9);
    // The values show the conversions: 7.6 is rounded to 000008, the odometer 1234567 keeps its
    // last six digits, and in the name the slash and both characters of the line break become
    // blanks, with nine characters kept in all.
    const QByteArray card =
        left("A2001", 20) + "01010011/0100/02032031/000150/000008/0042  /234567/03/00/00/\xC9 B  C an/";
    const QByteArray noKeys = "000000/000000/0/00/00/0/10111111/", blank = left("", 21);
    const QByteArray noPrompts = blank.repeated(3) + left("", 9);
    const QByteArray plainAccount = account + noKeys + noPrompts + "005/\r\n";
    EXPECT_EQ(file("007"), plainAccount + card + noKeys + noPrompts + "\r\n");
    EXPECT_EQ(file("012"), plainAccount + card + "000500/000000/4/00/00/2/00111111/" + noPrompts + "\r\n");
    EXPECT_EQ(file("021"), account + noKeys + blank.repeated(3) + left("ab", 9) + "005/\r\n" + card + noKeys +
                               left("O123", 21) + blank + left("x", 21) + left("AB", 9) + "\r\n");
    // The lines hold PINs, such as 0042 above, so group and others may not read the file.
    EXPECT_EQ(QFile::permissions(cardUpdatePath(db.folder(), "007")) & (QFile::ReadGroup | QFile::ReadOther),
              0);
    EXPECT_EQ(file("003"), "missing");
    EXPECT_EQ(file("999"), "missing");

    // The first build has cleared the flags, so this one finds nothing and leaves the file as it
    // was.
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(outline(), "C0100:00 A2001:01");
    EXPECT_TRUE(db.log().contains("No records for update"));
}

TEST_F(CardUpdateFiles, FollowsTheStateOfAccounts) {
    // DelType 2 asks for a change of the account's lock: with NoQul2Status 1 its cards go out with
    // 10, with 0 they go out with 00 again. DelType then becomes 99 while the lock holds and NULL
    // once it's lifted.
    sql("UPDATE Account SET DelType = 2, NoQul2Status = 1 WHERE AcctNum = '100300'");
    sql("UPDATE Card SET Modified = 1 WHERE CardNumber = '1001'");
    sql("INSERT INTO Account (AcctNum, Qul2Acct, Deleted) VALUES ('7', '0007', 1), ('8', NULL, 1)");
    sql("INSERT INTO AccountCard (AcctNum, \"Update\") VALUES ('7', 1), ('8', 1)");
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(outline(), "D0007:10 C3001:10 C3002:10 C3003:10");
    EXPECT_TRUE(db.log().contains("for Account# 8. Account will NOT be deleted on DRU!"));
    EXPECT_EQ(db.row("SELECT Qul2Acct, DelType FROM Account ORDER BY AcctNum"), "0100|\n0200|99\n|\n|");

    db.write("CU007", "");
    flag("3001");
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(outline(), "C3001:10") << "the lock that was sent holds on";
    EXPECT_EQ(build("7"), 0);
    EXPECT_TRUE(outline().endsWith("A3001:10 A3002:10 A3003:10")) << qPrintable(outline());

    db.write("CU007", "");
    sql("UPDATE SystemSettings SET UpdateAnyModifiedCard = TRUE");
    sql("UPDATE Account SET DelType = 2, NoQul2Status = 0 WHERE AcctNum = '100300'");
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(outline(), "C1001:00 C3001:00 C3002:00 C3003:00");
    EXPECT_EQ(db.row("SELECT count(DelType) FROM Account"), "0");
}

TEST_F(CardUpdateFiles, KeepsDeletionsFromBeingUndoneOrLost) {
    sql("DELETE FROM Card WHERE CardNumber > '1003'");
    flag("1001"), flag("1002");
    EXPECT_EQ(build(), 0);
    // 1001 still has a C line in the file, which must go when its D line comes. 1003 is deleted
    // and made anew, so its D line has to stand before its A line.
    remove("1001"), remove("1003");
    sql("INSERT INTO Card (CardNumber, StatCode, \"Update\", New) VALUES ('1003', '00', 1, 1)");
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(outline(), "C1002:00 D1001:00 D1003:00 A1003:00");
    EXPECT_EQ(db.row("SELECT count(*) FROM CardDeleted"), "0");

    flag("1002");
    EXPECT_EQ(build("7"), 0);
    EXPECT_EQ(outline(), "D1001:00 D1003:00 A0100:00 A0200:00 A1002:00 A1003:00");
    EXPECT_EQ(outline("012"), "C1002:00 D1001:00 D1003:00 A1003:00");
    EXPECT_EQ(flagged(), "1002");
}

TEST_F(CardUpdateFiles, AfterACardRestoreASiteGetsEveryCard) {
    sql("DELETE FROM Card WHERE CardNumber > '1002'");
    flag("1001");
    // The mark CU007.all asks for every card for site 007. A folder in the place of the file makes
    // the build fail, and the mark has to outlast that.
    db.write("CU007.all", "");
    QDir(db.folder()).mkdir("CU007");
    EXPECT_NE(build(), 0);
    QDir(db.folder()).rmdir("CU007");

    // Without the account's number the full list can't be written, so site 007 gets just the
    // flagged card and its mark stays for the build below.
    sql("UPDATE Account SET Qul2Acct = NULL WHERE AcctNum = '100300'");
    sql("UPDATE Site SET System = '9' WHERE SiteId = '021'");
    EXPECT_EQ(build(), Transmute::SitesPassedOver);
    EXPECT_TRUE(result.errText.contains("100300 - account") && result.errText.contains("\nSite 021"))
        << result.errText.toStdString();
    EXPECT_EQ(outline(), "C1001:00");

    sql("UPDATE Account SET Qul2Acct = '0200' WHERE AcctNum = '100300'");
    sql("UPDATE Site SET System = '3' WHERE SiteId = '021'");
    flag("1002");
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(outline(), "A0100:00 A0200:00 A1001:00 A1002:00 C1002:00");
    EXPECT_EQ(outline("012"), "C1001:00 C1002:00");
    EXPECT_EQ(cardResendMarksIn(db.folder()), QStringList());
}

TEST_F(CardUpdateFiles, KeepsTheFlagsOfWhatChangesMeanwhile) {
    flag("1001"), flag("1002");
    // Holding the lock of the last site's file stops the builder after it has written CU007 and
    // before it clears flags, so the changes below fall in between. It has to be released before
    // the join, or both threads would wait for ever.
    std::optional<CardUpdateLock> lastSite(cardUpdatePath(db.folder(), "021"));
    std::thread builder([&] { build(); });
    while (!db.log().contains("CU007") && !db.log().contains("failed")) QThread::msleep(5);
    sql("UPDATE Card SET StatCode = '06' WHERE CardNumber = '1002'");
    flag("1003"), remove("1004");
    sql("UPDATE Account SET DelType = 2, NoQul2Status = 1 WHERE AcctNum = '100300'");
    lastSite.reset();
    builder.join();
    EXPECT_EQ(result.errNumber, 0);
    // 1002 was sent but has changed since, so it keeps its flag along with 1003; 1001 is done.
    EXPECT_EQ(flagged(), "1002 1003");
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(outline("021"), "C1001:00 C1002:00 C1002:10 C1003:00 C3001:10 C3002:10 C3003:10 D1004:00");
}

TEST_F(CardUpdateFiles, AnAccountsLockWaitsUntilAccountsAreSent) {
    sql("UPDATE AccountCard SET StatCode = '01', \"Update\" = TRUE WHERE AcctNum = '100200'");
    flag("1001");
    // The account's flag must survive a build that sends no accounts. Its StatCode 01 then goes
    // out as 10.
    sql("UPDATE SystemSettings SET UseAcctsOnSys = FALSE");
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(outline(), "C1001:00");
    sql("UPDATE SystemSettings SET UseAcctsOnSys = TRUE");
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(outline(), "C1001:00 C0100:10");
}

TEST_F(CardUpdateFiles, ClearsNothingUnlessEverySiteHasItsLines) {
    flag("1001");
    // The number needs its four digits: 12 is refused with 8506, while 0012 is accepted below.
    sql("UPDATE Account SET Qul2Acct = '12' WHERE AcctNum = '100200'");
    EXPECT_EQ(build(), 8506);
    EXPECT_EQ(result.errText, "100200 - account is missing SysAcct#. Record Can not be created!");
    EXPECT_EQ(file("012"), "missing");
    sql("UPDATE Account SET Qul2Acct = '0012' WHERE AcctNum = '100200'");

    QDir(db.folder()).mkdir("CU007");
    EXPECT_NE(build(), 0);
    EXPECT_TRUE(db.log().contains(" during txt file open ("));
    QDir(db.folder()).rmdir("CU007");

    progress.requestCancel();
    EXPECT_EQ(build(), 8500);
    EXPECT_EQ(file("007"), "missing");
    EXPECT_TRUE(db.log().endsWith(" creation canceled\r\n"));
    EXPECT_EQ(flagged(), "1001");
}

TEST_F(CardUpdateFiles, ASiteThatCanHaveNoFileHoldsNoOtherUp) {
    flag("1001");
    sql("UPDATE Site SET System = '9' WHERE SiteId IN ('012', '021')");
    sql("UPDATE Site SET SiteId = '/..' WHERE SiteId = '007'");
    EXPECT_EQ(build(), Transmute::SitesPassedOver);
    EXPECT_EQ(flagged(), "1001") << "no site has the card";

    sql("UPDATE Site SET System = '3' WHERE SiteId = '021'");
    EXPECT_EQ(build(), Transmute::SitesPassedOver);
    EXPECT_TRUE(result.errText.contains("Site 012") && result.errText.contains("Site /.."));
    // One site with the card was enough to clear its flag, so nothing is left to send and no site
    // is passed over.
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(outline("021"), "C1001:00");
    EXPECT_EQ(file("012"), "missing");
}

TEST_F(CardUpdateFiles, DeletionsWaitForASiteThatWasPassedOver) {
    sql("UPDATE Site SET System = '9' WHERE SiteId = '012'");
    remove("1002"), remove("1003");
    sql("INSERT INTO Card (CardNumber, StatCode, \"Update\", New) VALUES ('1003', '00', 1, 1)");
    sql("INSERT INTO Account (AcctNum, Qul2Acct, Deleted) VALUES ('7', '0007', 1)");
    sql("INSERT INTO AccountCard (AcctNum, \"Update\") VALUES ('7', 1)");
    EXPECT_EQ(build(), Transmute::SitesPassedOver);

    sql("UPDATE Site SET System = '7' WHERE SiteId = '012'");
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(outline("012"), "D0007:10 D1002:00");
    EXPECT_EQ(outline("007"), "D1003:00 A1003:00 D0007:10 D1002:00");
    EXPECT_EQ(db.row("SELECT count(*) FROM CardDeleted"), "0");
}

TEST_F(CardUpdateFiles, ADeletionThatIsSentAgainSparesACardMadeAnew) {
    sql("UPDATE Site SET System = '9' WHERE SiteId = '012'");
    remove("1002");
    build();
    sql("INSERT INTO Card (CardNumber, StatCode) VALUES ('1002', '00')");  // as the console does: no flag
    // Sends site 007 every card, 1002 among them. The deletion still waiting follows with the next
    // build and would remove the card there, so another A line must come after the D line.
    build("007");
    build();
    EXPECT_TRUE(outline().endsWith("D1002:00 A1002:00")) << outline().toStdString();
    EXPECT_EQ(db.row("SELECT count(*) FROM CardDeleted"), "0");
}

TEST_F(CardUpdateFiles, AKillOrAFailedCommitAtWorstSendsALineTwice) {
    flag("1001"), remove("1002");
    {
        const CardUpdateLock lastSite(cardUpdatePath(db.folder(), "021"));
        QProcess builder;
        builder.start(programFolder() + "import_program", {db.folder()});
        while (!db.log().contains("CU007"))
            ASSERT_FALSE(builder.waitForFinished(5) || builder.processId() == 0);
        builder.kill();
        builder.waitForFinished(-1);
    }
    EXPECT_EQ(outline("007"), "C1001:00 D1002:00");
    EXPECT_EQ(file("021"), "missing");

    // The lines are written before the commit. When that fails the flag stays, and the next build
    // writes C1001 a second time, while D1002 still stands once.
    db.failCommitsAfter("DELETE ON CardDeleted");
    EXPECT_NE(build(), 0);
    EXPECT_EQ(outline("021"), "C1001:00 D1002:00") << "the killed builder has left no lock";
    EXPECT_EQ(flagged(), "1001");

    sql("DROP TRIGGER Trap");
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(outline("021"), "C1001:00 C1001:00 D1002:00");
    EXPECT_EQ(flagged(), "");
}
