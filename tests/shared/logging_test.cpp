/*
 * Checks the logs that the programs write, and the tab stops of a form. The log tests write to
 * files in a scratch folder through the logging functions, then read the tables back through a
 * Workspace of their own, so they see what reached the file. They cover a log that is removed,
 * damaged, unusable or shared by several writers. The poll log differs from the error log in that
 * later calls change a row and a failure reaches the caller.
 */
#include "shared/logging.h"
#include "platform/database/database.h"
#include "platform/database/maintenance.h"
#include "platform/system/files.h"
#include "platform/system/wholefile.h"
#include "shared/tabstops.h"
#include "tests/platform/scratch.h"

#include <QDir>
#include <QElapsedTimer>
#include <QLineEdit>
#include <QRadioButton>
#include <QTabWidget>
#include <QVBoxLayout>

namespace {
/// The rows of a table, each as its fields joined by "|".
QStringList rows(const QString &path, const QString &table) {
    QStringList rows;
    Workspace workspace;
    for (const Row &row : workspace.open(path).read("SELECT * FROM " + table)) {
        QStringList fields;
        for (int i = 0; i < row.size(); ++i) fields << (row[i].isNull() ? "Null" : row[i].toString());
        rows << fields.join('|');
    }
    return rows;
}
}  // namespace

TEST(Logging, AppendsEachEntryToTheProgramsLog) {
    const Scratch folder;
    const QString log = folder.path("HFWErr.mdb");
    LogError(3022, "Duplicate", "R", log);
    LogError(53, QString(3000, 'x'), "U", log, "frmMain/Form_Load");
    LogAppError("Skt_HFWCom", "201", 950, "No carrier", "001", log);
    LogDebug("Skt_HFWCom", "201", "201;001", log);

    Workspace workspace;
    const Database db = workspace.open(log);
    // A missing Source is Null, which would make the whole joined text Null and drop it from
    // group_concat, hence the ifnull. The first entry thus reads 3022, R and a dash.
    EXPECT_EQ(db.value("SELECT group_concat(ErrorNum || ErrorType || ifnull(Source, '-')) FROM Errors"),
              "3022R-,53UfrmMain/Form_Load");
    EXPECT_EQ(
        db.value("SELECT count(*) FROM Errors WHERE Date = date('now', 'localtime') AND length(Time) = 8"),
        2);
    // Only the start is compared, which leaves the fields after it unchecked.
    EXPECT_TRUE(rows(log, "RadEvavErrors").first().startsWith("Skt_HFWCom|201|950|No carrier|001|"));
    EXPECT_TRUE(rows(log, "RadEvavCmds").first().startsWith("Skt_HFWCom|201|201;001|"));
}

TEST(Logging, KeepsTheLogOpenAndBeginsANewOneWhenItIsRemoved) {
    const Scratch folder;
    const QString log = folder.path("HFWErr.mdb");
    LogError(1, "first", "R", log);
    // SQLite removes this file when the last connection closes, so its presence after the call
    // shows that the log is still open.
    EXPECT_TRUE(QFile::exists(log + "-wal")) << "which goes when the last program closes the file";
    QFile::remove(log);
    // An open handle can go on writing to a file that has lost its name, where the entry would be
    // lost. The new log must hold this entry alone.
    LogError(2, "second", "R", log);
    EXPECT_EQ(Workspace().open(log).value("SELECT group_concat(Description) FROM Errors"), "second");
}

TEST(Logging, SetsADamagedLogAsideAndBeginsItAnew) {
    const Scratch folder;
    const QByteArray sound = readWholeFile(programFolder() + "errtmplt.dat");
    // The first case loses its first 4096 bytes and the second everything after them, both at
    // their full length. SQLite takes the third, an empty file, for a valid database without
    // tables.
    const std::pair<const char *, QByteArray> cases[] = {
        {"HeadlessErr.mdb", QByteArray(4096, 0) + sound.mid(4096)},
        {"EmptiedErr.mdb", sound.left(4096) + QByteArray(sound.size() - 4096, 0)},
        {"NothingErr.mdb", {}},
    };
    for (const auto &[name, content] : cases) {
        const QString log = folder.file(name, content);
        for (const char *text : {"first", "second"}) LogError(1, text, "R", log);
        // The renewal leaves its own entry, 3049, ahead of the one that met the damage. The second
        // call adds just its own, so the log is renewed once.
        EXPECT_EQ(Workspace().open(log).value("SELECT group_concat(ErrorNum) FROM Errors"), "3049,1,1")
            << name;
        EXPECT_TRUE(fileExists(folder.path(QString("Damaged ") + name))) << name;
        // The log is sound by now, so there is nothing to renew and the answer is empty.
        EXPECT_EQ(renewDamagedLog(log), QString()) << name;
    }
}

TEST(Logging, NeverFailsItsCaller) {
    const Scratch folder;
    const QString letter = folder.file("letter.txt", "Dear customer");
    // No path, a file that is no database, and a folder that doesn't exist. An exception from any
    // of them would fail the test.
    for (const QString &log : {QString(), letter, folder.path("no folder/HFWErr.mdb")})
        LogError(1, "", "R", log);
    // The letter keeps its name: a file that never was a log must not be set aside as a damaged
    // one, nor may a new log appear.
    EXPECT_EQ(QDir(folder.path("")).entryList(QDir::Files), QStringList{"letter.txt"});
}

TEST(Logging, LosesNothingWhenProgramsLogAtOnce) {
    const Scratch folder;
    const QString log = folder.path("shared.mdb");
    constexpr int programs = 4, entries = 50;
    {
        std::vector<std::unique_ptr<Child>> writers;
        // All the writers are started before the first is waited for, so that their entries
        // overlap.
        for (int i = 0; i < programs; ++i)
            writers.push_back(std::make_unique<Child>([&] {
                QElapsedTimer clock;
                clock.start();
                for (int entry = 0; entry < entries; ++entry) LogDebug("test", "201", "message", log);
                // Allows 200 ms an entry on average, 10,000 ms for the 50, so waiting for each
                // other's locks may not hold the callers up for long.
                if (clock.elapsed() > 200 * entries) throw Error(1, "The callers waited.");
            }));
        for (const auto &writer : writers) EXPECT_EQ(writer->wait(), 0);
    }
    EXPECT_EQ(rows(log, "RadEvavCmds").size(), programs * entries);
}

TEST(PollLog, KeepsOneRowForEachSiteAndDay) {
    const Scratch folder;
    compactDatabase(programFolder() + "hfwtmplt.dat", folder.path("HFW.mdb"));
    const auto note = [&](const char *site, const char *code, const char *comment, const char *result,
                          const char *file = "") {
        LogPollStatus(site, code, folder.path(""), "HFW.mdb", comment, result, file);
    };
    // The quote in the site's name must get through as data and not end an SQL text.
    note("0'1", "201", "CMD_CAPTURE HFW", "F");
    note("0'1", "201", "", "P");
    note("0'1", "107", "CMD_UPDATE_CARD HFW", "P");
    note("0'1", "116", "", "P", "night.cmd");
    note("002", "111", "only a comment", "P");

    Workspace workspace;
    const Database db = workspace.open(folder.path("HFW.mdb"));
    // Site 0'1 gets one row from four calls: the later P replaces the F of code 201, and codes
    // 201, 107 and 116 account for the three Ps. Each comment is added to Memo after "; ", an
    // empty one adds nothing. For 002 a column stays Null, so the joined part falls back to an
    // empty text.
    EXPECT_EQ(db.value("SELECT group_concat(SiteID || ifnull(TransPoll || \"Update\" || CmdFile || "
                       "CmdFileName, '') || Memo, '/')"
                       " FROM SitePollLog WHERE Date = date('now', 'localtime')"),
              "0'1PPPnight.cmd; CMD_CAPTURE HFW; CMD_UPDATE_CARD HFW/002; only a comment");
    EXPECT_NE(errorOf([&] { LogPollStatus("001", "201", folder.path(""), "none.mdb", "", "P"); }), 0);
}

TEST(TabStops, FollowThePageThatShows) {
    QWidget form;
    auto *outside = new QLineEdit(&form);
    // It can take focus by click but never by Tab, and SetTabStops must not give it a stop.
    outside->setFocusPolicy(Qt::ClickFocus);
    auto *pages = new QTabWidget(&form);
    QLineEdit *fields[2];
    QRadioButton *options[2];
    for (int i = 0; i < 2; ++i) {
        auto *page = new QWidget;
        auto *layout = new QVBoxLayout(page);
        layout->addWidget(fields[i] = new QLineEdit);
        pages->addTab(page, "");
    }
    for (QRadioButton *&option : options) pages->widget(0)->layout()->addWidget(option = new QRadioButton);
    options[1]->setChecked(true);

    // One character for each widget in the order listed. The form is never shown, so the current
    // page has to be told from the tab widget's index, not from isVisible().
    const auto stops = [&] {
        QString stops;
        for (const QWidget *widget :
             std::initializer_list<QWidget *>{outside, fields[0], fields[1], options[0], options[1]})
            stops += widget->focusPolicy() & Qt::TabFocus ? 'x' : '-';
        return stops;
    };
    SetTabStops(&form);
    // Of the radio buttons only the checked one is a stop, and the field on the other page is
    // none.
    EXPECT_EQ(stops(), "-x--x");
    pages->setCurrentIndex(1);
    SetTabStops(&form);
    EXPECT_EQ(stops(), "--x--");
    fields[0]->hide();  // its page may show it at any time
    pages->setCurrentIndex(0);
    SetTabStops(&form);
    // The stops taken away while the other page showed must come back, also for the hidden field.
    EXPECT_EQ(stops(), "-x--x");
}
