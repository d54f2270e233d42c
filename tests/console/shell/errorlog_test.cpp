/*
 * Drives the error log window and the poll status window by menu, mouse and keyboard, and checks
 * what they show against what the database holds. The fixture first puts rows into two tables of
 * the log; the tests then open the log through openErrorLog and reach menu items and controls by
 * object name. Reading the table back with numbers() tells a row that is really gone from one that
 * has merely left the grid. Error log windows are not owned by the tests, so the fixture looks for
 * them among the top-level widgets and deletes them at the end.
 */
#include "console/shell/errorlog.h"
#include "console/shell/pollstatus.h"
#include "fakes.h"
#include "platform/forms/grid.h"
#include "tests/platform/accesskeys.h"
#include "tests/platform/redtext.h"
#include "workplace.h"

#include <QAction>
#include <QApplication>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTest>

using namespace console;

namespace {
class ErrorLog : public Workplace {
protected:
    // The two tables get different row counts, five and one, so a test can tell from rowCount()
    // alone which of them the grid shows.
    ErrorLog() {
        Database log = gWorkspace->open(gErrDBPath);
        for (int i = 1; i <= 5; ++i)
            log.execute(
                "INSERT INTO Errors (ErrorNum, Description) VALUES (?, 'The record has been deleted.')", i);
        log.execute("INSERT INTO RadEvavCmds (Orig, Cmd) VALUES ('Tallix', '304')");
    }
    // windows() builds a list of its own, so deleting a window does not disturb the loop.
    ~ErrorLog() override {
        for (QWidget *window : windows()) delete window;
    }

    static QList<QWidget *> windows() {
        QList<QWidget *> found;
        for (QWidget *window : QApplication::topLevelWidgets())
            if (window->objectName() == "frmErrLog") found += window;
        return found;
    }
    // Compares the windows before and after the call, because openErrorLog is not asked for a
    // window here and an earlier one may still exist. It waits for activation so that key presses
    // find a focus widget, and throws if no new window has appeared.
    QWidget &open(const QString &caption, const QString &file = {}) {
        const QList<QWidget *> before = windows();  // in no order
        openErrorLog(caption, file);
        for (QWidget *window : windows()) {
            if (before.contains(window)) continue;
            EXPECT_TRUE(QTest::qWaitForWindowActive(window));
            return *window;
        }
        throw std::runtime_error("no window");
    }
    // Gives the numbers in the order the database returns them, joined by spaces; an empty table
    // gives an empty string.
    QString numbers() {
        QStringList found;
        for (const Row &row : gWorkspace->open(gErrDBPath).read("SELECT ErrorNum FROM Errors"))
            found += row[0].toString();
        return found.join(' ');
    }
    static void choose(QWidget &window, const char *item) { control<QAction>(window, item)->trigger(); }
};
}  // namespace

TEST_F(ErrorLog, ShowsAllLinesOfTheCurrentEntry) {
    const QString lines = "Tank 2 has not been entered.\nFile Gauge.dat, line 3, site 012";
    gWorkspace->open(gErrDBPath).execute("UPDATE Errors SET Description = ? WHERE ErrorNum = 2", lines);
    QWidget &window = open("Halcyon");
    const auto *entry = control<QPlainTextEdit>(window, "txtEntry");
    // One step down leads from the first row to ErrorNum 2, which holds the two-line text. This
    // relies on the grid having the focus when the window opens.
    QTest::keyClick(window.focusWidget(), Qt::Key_Down);
    EXPECT_EQ(entry->toPlainText(), lines);
    // The fixture adds no rows to this table, so the text of the previous entry must go.
    choose(window, "mnuIPError");
    EXPECT_EQ(entry->toPlainText(), "");
}

TEST_F(ErrorLog, ShowsAndClearsOneTable) {
    QWidget &window = open("Halcyon");
    auto *grid = control<Grid>(window, "dbgErrors");
    EXPECT_EQ(window.windowTitle(), "Halcyon Error Logs");
    EXPECT_EQ(grid->model()->rowCount(), 5);

    choose(window, "mnuCmdError");
    EXPECT_EQ(grid->model()->rowCount(), 1);
    EXPECT_EQ(grid->model()->headerData(2, Qt::Horizontal), "CompletePacket");
    EXPECT_TRUE(control<QAction>(window, "mnuCmdError")->isChecked());
    EXPECT_FALSE(control<QAction>(window, "mnuRunTimeError")->isChecked());

    choose(window, "mnuErrClear");
    EXPECT_EQ(grid->model()->rowCount(), 0);
    // Only the table on show, the one with the command, is emptied; the five errors stay.
    EXPECT_EQ(numbers(), "1 2 3 4 5");
}

TEST_F(ErrorLog, DeletesTheSelectedRows) {
    QWidget &window = open("Halcyon");
    auto *grid = control<Grid>(window, "dbgErrors");
    const auto click = [&](int row, Qt::KeyboardModifiers keys) {
        // visualRect() counts from the viewport, so the click has to go to the viewport and not to
        // the grid itself.
        const QPoint point = grid->visualRect(grid->model()->index(row, 0)).center();
        QTest::mouseClick(grid->viewport(), Qt::LeftButton, keys, point);
    };
    grid->setFocus();
    // Rows count from 0, so rows 1 and 3 are ErrorNum 2 and 4; Ctrl adds the second to the
    // selection.
    click(1, {});
    click(3, Qt::ControlModifier);
    auto *entry = window.findChild<QWidget *>("txtEntry");
    // With the focus in the text, Delete must leave the selected rows alone.
    entry->setFocus();
    QTest::keyClick(entry, Qt::Key_Delete);
    EXPECT_EQ(numbers(), "1 2 3 4 5");
    grid->setFocus();
    QTest::keyClick(grid, Qt::Key_Delete);
    EXPECT_EQ(numbers(), "1 3 5");
    EXPECT_EQ(grid->model()->rowCount(), 3);
    // The current row was 3. With two of five rows gone, the last one is row 2, ErrorNum 5.
    EXPECT_EQ(grid->currentIndex().row(), 2);

    QTest::keyClick(grid, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(grid, Qt::Key_Delete);
    EXPECT_EQ(numbers(), "");
    // Delete on an empty grid must do nothing and log nothing.
    QTest::keyClick(grid, Qt::Key_Delete);
    EXPECT_EQ(logged, QStringList());
}

TEST_F(ErrorLog, TellsWhichFileIsMissing) {
    // Calls openErrorLog directly, since open() would throw when no window appears.
    openErrorLog("Scheduler", "KELTerr.mdb");
    EXPECT_EQ(windows().size(), 0);
    EXPECT_EQ(told, QStringList("Cannot found the error log database (KELTerr.mdb)."));
}

TEST_F(ErrorLog, PrintsTheTableThatItShows) {
    // Writes into a list of the test, because the main window makes and keeps the printer and the
    // test never gets hold of it.
    struct Printer : FakeReports {
        explicit Printer(QStringList &printed) : printed(printed) {}
        void PrintErrorLog(const QString &layout, const QString &database) override {
            printed = {layout, database};
        }
        QStringList &printed;
    };
    // Declared before main, so that it is still there when the main window and its printer are
    // destroyed.
    QStringList printed;
    Modules modules = fakeModules();
    modules.reports = [&](frmMain &) { return std::make_unique<Printer>(printed); };
    frmMain main(modules, RegistryInfo());
    main.commands().action(Command::mnuViewHFW)->trigger();
    // Stops the test here if there is no window, as the next lines index the list.
    ASSERT_EQ(windows().size(), 1);
    choose(*windows()[0], "mnuIPError");
    choose(*windows()[0], "mnuErrLogPrint");
    EXPECT_EQ(printed, QStringList({"eRadEvav Errors.vsr", "HFWerr.mdb"}));
    EXPECT_EQ(main.windowList().entries().size(), 1u);
    windows()[0]->close();
    EXPECT_TRUE(main.windowList().entries().empty());
}

TEST_F(ErrorLog, RemembersTheProgramUnlessLeftByExit) {
    QTest::keyClick(&open("Halcyon"), Qt::Key_Escape);
    EXPECT_EQ(consoleSettings.text("frmErrLogCurCaption"), "Halcyon");
    // Leaving by Exit has to replace the caption that Escape stored just before with an empty one.
    choose(open("Halcyon"), "mnuErrExit");
    EXPECT_EQ(consoleSettings.text("frmErrLogCurCaption", "?"), "");
}

TEST_F(ErrorLog, PollStatusShowsTheNewestDayFirst) {
    // The rows go in unsorted. The expected order is by date, newest first, and within a day by
    // site, so 001 comes before 002.
    database().execute(
        "INSERT INTO SitePollLog (SiteID, Date, TransPoll) VALUES ('002', '2026-02-27', 'P'),"
        " ('002', '2026-02-28', 'F'), ('001', '2026-02-28', 'P'), ('001', '2026-02-27', 'P')");
    frmPollStatus window(database(), nullptr);
    Grid &grid = *control<Grid>(window, "dbgPollStatus");
    const auto *rows = grid.model();
    QStringList shown;
    for (int row = 0; row < rows->rowCount(); ++row)
        shown += rows->index(row, 0).data().toString() + ' ' + rows->index(row, 1).data().toString() + ' ' +
                 rows->index(row, 2).data().toString();
    EXPECT_EQ(shown,
              QStringList({"001 2/28/2026 P", "002 2/28/2026 F", "001 2/27/2026 P", "002 2/27/2026 P"}));
    // Row 1 is site 002 with F, which is red; row 0 has P and is not.
    EXPECT_TRUE(hasRedText(grid, rows->index(1, 2)));
    EXPECT_FALSE(hasRedText(grid, rows->index(0, 2)));
    EXPECT_EQ(ambiguousCaptions(window), QStringList());
    control<QPushButton>(window, "CmdClean")->click();
    EXPECT_EQ(rows->rowCount(), 0);
    EXPECT_EQ(database().value("SELECT count(*) FROM SitePollLog").toInt(), 0);
}
