/*
 * Checks how the console talks to the program that runs its reports, and which reports its menus
 * offer. The test takes the place of that program: runner receives the requests as texts parted by
 * semicolons, and reply sends the answers back. Menu entries are triggered by their text, and
 * FakeCriteria gives the choices that a dialog would ask for. What a report is sent with, what is
 * remembered for the next dialog and what the operator is told are then compared. The order
 * matters: the opening request must be confirmed before the reports that wait behind it arrive.
 */
#include "console/reports/frmaddremovereports.h"
#include "console/reports/reportmenus.h"
#include "console/shell/systemsettings.h"
#include "domain/protocol.h"
#include "tests/console/editor/currentdatabase.h"
#include "tests/console/shell/fakes.h"
#include "tests/console/shell/workplace.h"
#include "tests/startedprograms.h"

#include <QApplication>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QTimer>

namespace {
constexpr int patience = 120000;

// Stands in for the criteria dialog. An error other than 0 means that the dialog failed, and an
// empty chosen that it was cancelled.
struct FakeCriteria : CanTallixInfo {
    int PromptForParameters() override { return error; }
    QString GetSelectedParams() const override { return chosen; }
    int error = 0;
    QString chosen = ";C;V;0*;9*";
};

class ReportsTest : public Workplace {
protected:
    ReportsTest() {
        QFile::remove(gDBPath);
        makeCurrentDatabase(gDBFolder, gDBName);
        SystemSettingsFlags = {.Corvanetime = {}, .Days2SaveTrans = {}, .UsePrevReportParams = true};
        // The socket takes the name of the report program, so requests come to this test. A test
        // that wants the real program has to close the socket first.
        runner.open("Tallix");
        load();
    }

    // Builds a new console, as at a program start. The old one goes first, and criteria then
    // points to the new fake. That one belongs to the report menus, so the pointer is good only
    // until the next load.
    void load() {
        Modules modules = fakeModules();
        modules.recordEditor = [this](frmMain &) {
            auto editor = std::make_unique<FakeEditor>(asked);
            editor->badOdometers = true;
            return editor;
        };
        modules.reports = [this](frmMain &main) {
            return std::make_unique<ReportMenus>(main,
                                                 std::unique_ptr<CanTallixInfo>(criteria = new FakeCriteria));
        };
        main.reset();
        main = std::make_unique<frmMain>(modules, RegistryInfo());
    }

    // Searches the report menus by the visible text. Null means that no menu offers the report,
    // which some tests expect.
    QAction *entry(const QString &report) {
        for (const ReportGroup &group : ReportGroups)
            for (QAction *action : main->commands().menu(group.menu)->actions())
                if (action->text().trimmed() == report) return action;
        return nullptr;
    }

    // Takes the next request in order of arrival. If none comes in time, the text returned makes
    // the comparison fail without touching an empty queue.
    QString request() {
        return waitUntil([&] { return runner.waiting() > 0; }, patience) ? runner.next()->text : "no request";
    }
    void reply(const QString &text) { runner.send("Skt_HFWTallix", text, SendQueued); }
    void confirmOpening() {
        EXPECT_EQ(request(), "001;" + folder.path() + ";HFW.mdb");
        reply("501;001");
    }
    // A failed ASSERT leaves only this function; the calling test goes on.
    void settle() {
        ASSERT_TRUE(waitUntil([&] { return !main->reports().isBusy(); }, patience));
    }

    QStringList asked;
    MessageSocket runner;
    FakeCriteria *criteria = nullptr;
    std::unique_ptr<frmMain> main;
};
}  // namespace

TEST_F(ReportsTest, RequestsFollowOneOpeningAndNoneIsLost) {
    // All three are asked for before the report program has confirmed its opening. They must share
    // that one opening and follow it in the order they were triggered.
    entry("Card List")->trigger();
    entry("Prompts")->trigger();
    main->reports().PrintErrorLog("eRun Time Errors.vsr", "HFWErr.mdb");
    confirmOpening();
    EXPECT_EQ(request(), "302;cCard List.vsr;C;V;0*;9*");
    EXPECT_EQ(request(), "302;sPrompts.vsr;V");
    EXPECT_EQ(request(), "304;eRun Time Errors.vsr;P;HFWErr.mdb");
    EXPECT_TRUE(main->reports().isBusy());
    // The two 302 requests are answered, and that is enough to end the work: the 304 of the error
    // log is not waited for.
    reply("501;302");
    reply("501;302");
    settle();
    EXPECT_EQ(told, QStringList());

    main->reports().closeReporter();
    // The console is asked to open a report while it is still closing the report program. A
    // failure that arrives in between isn't shown, and after 501;149 everything begins again with
    // a new opening.
    main->commands().run(Command::mnuRptOpen);
    EXPECT_EQ(request(), "149");
    reply("502;945;too late");
    reply("501;149");
    confirmOpening();
    EXPECT_EQ(request(), "300");
    EXPECT_EQ(told, QStringList());
}

TEST_F(ReportsTest, FailuresAreShownAndTheNextReportStillRuns) {
    // The last column tells whether the link outlives the failure. If it doesn't, the next round
    // has to confirm an opening again.
    const std::tuple<const char *, const char *, bool> cases[] = {
        {"502;945;Reporter Error - No Data", "No report data available.", true},
        {"502;942;sPrompts.vsr", "Could not locate file. sPrompts.vsr", true},
        {"502;943;302;The archive has gone.", "The archive has gone.", true},
        {"502;923;302", "Unknown response", true},
        {"502;999;302", "Unknown response", false},
        {"502;149;943;/x/Tallixerr.mdb", "can't find this database.\n/x/Tallixerr.mdb", false},
        {"149;61;Disk full", "information. Disk full", false},
        {"149", "Reporter closed before", false},
    };
    for (const auto &[failure, shown, staysOpen] : cases) {
        // Read before the trigger, since that opens the link.
        const bool wasOpen = main->reports().isLinked();
        entry("Prompts")->trigger();
        if (!wasOpen) confirmOpening();
        EXPECT_EQ(request(), "302;sPrompts.vsr;V");
        reply(failure);
        ASSERT_TRUE(waitUntil([&] { return !told.isEmpty(); }, patience));
        // Taking the message out empties the list, so the next round waits for its own message and
        // not for this one.
        EXPECT_TRUE(told.takeFirst().contains(shown)) << failure;
        EXPECT_FALSE(main->reports().isBusy());
        EXPECT_EQ(main->reports().isLinked(), staysOpen) << failure;
    }
}

TEST_F(ReportsTest, TheRealRunnerIsStartedUnseenAndAgainAfterItDied) {
    const StartedProgram tallix("Tallix");
    runner.close();
    // The program is killed in the first round and closed in the second. Both times the console
    // must notice, and the process must be gone, before the next report can show a fresh start.
    for (int life = 0; life < 2; ++life) {
        entry("Products")->trigger();
        settle();
        EXPECT_EQ(told, QStringList());
        if (life == 0) tallix.kill();
        if (life == 1) main->reports().closeReporter();
        ASSERT_TRUE(
            waitUntil([&] { return !main->reports().isLinked() && tallix.processes().isEmpty(); }, patience));
    }
    EXPECT_TRUE(fileExists(gDBFolder + "LastReport.rpt"));
}

TEST_F(ReportsTest, NothingIsSentAfterANoACancelOrAFailedDialog) {
    // The No answers the warning about incomplete transactions. An empty choice cancels without a
    // word, so the only other message is the one for error 6669.
    answers = {QMessageBox::No};
    entry("Activity Sum By Acct")->trigger();
    criteria->chosen.clear();
    entry("Card List")->trigger();
    criteria->error = 6669;
    criteria->errText = "Wrong";
    entry("Card List")->trigger();

    EXPECT_TRUE(told.value(0).startsWith("Incomplete transactions are on no bill.\n\nWarning!"));
    EXPECT_EQ(told.mid(1), QStringList("Err#: 6669 Wrong"));
    EXPECT_FALSE(main->reports().isLinked());
}

TEST_F(ReportsTest, CriteriaAreRememberedForTheNextStart) {
    criteria->chosen = ";A;V;1;2;previous month;previous month";
    entry("Site Totals")->trigger();
    // Saving and loading stand for the end of one console and the start of the next. LastParams is
    // what the dialog is offered; a report that has not been run is offered nothing.
    main->reports().SaveCannedRptParams();
    load();

    criteria->chosen.clear();
    entry("Site Totals")->trigger();
    EXPECT_EQ(criteria->LastParams, ";A;V;1;2;previous month;previous month");
    entry("Card List")->trigger();
    EXPECT_EQ(criteria->LastParams, "");
}

TEST_F(ReportsTest, AlwaysPrintLeavesNoTraceOnceItIsOff) {
    // The V shows that forced printing doesn't replace the remembered choice. The P is the same
    // text as the forced one and must not be taken for it and changed.
    for (const QString &own : {";C;V;1;2", ";C;P;1;2"}) {
        SystemSettingsFlags.AlwaysPrtCanned = false;
        criteria->chosen = own;
        entry("Card List")->trigger();
        SystemSettingsFlags.AlwaysPrtCanned = true;
        criteria->chosen = ";C;P;1;2";
        entry("Card List")->trigger();
        // The second forced run shows in LastParams what the first one left remembered.
        entry("Card List")->trigger();
        EXPECT_EQ(criteria->LastParams, own);
    }
}

TEST_F(ReportsTest, CriteriaPassOnlyToAReportThatAsksForTheSame) {
    for (const auto &[first, next, passes] :
         {std::tuple("Poll Log", "Site List", false), std::tuple("Site Totals", "Tank Inventory", true)}) {
        criteria->chosen = ";C;V;remembered";
        entry(first)->trigger();
        entry(first)->trigger();
        criteria->chosen.clear();
        entry(next)->trigger();
        EXPECT_EQ(criteria->LastParams, passes ? ";C;V;remembered" : "") << next;
    }
}

TEST_F(ReportsTest, AnAbortedPreviewIsNoFailure) {
    entry("Prompts")->trigger();
    confirmOpening();
    // The request is taken from the queue before the answer is sent, because the argument is built
    // first.
    reply("502;946;" + request());
    settle();
    // Gives a late message the chance to appear before the check that there is none.
    QApplication::processEvents();
    EXPECT_EQ(told, QStringList());
}

TEST_F(ReportsTest, MenusOfferWhatIsInstalledAndChosen) {
    // No report file has the new name, so the entry leaves the menu and is counted as not
    // installed in the dialog below.
    database().execute("UPDATE CannedControl SET RptName = 'Lost' WHERE RptName = 'Site List'");
    database().execute("UPDATE CannedControl SET ReportRemoved = TRUE WHERE MenuItem = 'P'");
    load();
    EXPECT_FALSE(entry("Lost"));
    EXPECT_FALSE(main->commands().isEnabled(Command::mnuTallixProd));

    // The dialog blocks inside run, so its clicks are queued before it opens.
    QTimer::singleShot(0, [&] {
        QWidget &dialog = *QApplication::activeModalWidget();
        auto *inMenu = control<QListWidget>(dialog, "lstSelected");
        EXPECT_EQ(control<QListWidget>(dialog, "lstNotInstalled")->count(), 1);
        control<QPushButton>(dialog, "cmdSelect3")->click();
        inMenu->setCurrentItem(inMenu->findItems("Card List", Qt::MatchExactly).at(0));
        control<QPushButton>(dialog, "cmdSelect0")->click();
        control<QPushButton>(dialog, "CmdApply")->click();
        // This comes after CmdApply and is dropped by cmdCancel, so the reports applied before
        // stay in the menus.
        control<QPushButton>(dialog, "cmdSelect2")->click();
        control<QPushButton>(dialog, "cmdCancel")->click();
    });
    main->commands().run(Command::mnuTallixMover);
    EXPECT_TRUE(main->commands().isEnabled(Command::mnuTallixProd));
    EXPECT_TRUE(entry("Driver Card List"));
    EXPECT_FALSE(entry("Card List"));
    EXPECT_FALSE(entry("Lost"));
}
