/*
 * Runs the console's site commands with a link client and a converter that write what they are
 * asked into one list, `asked`, and compares that list as text. A test starts a command or hands
 * in a server result, lets the event loop turn, and takes the list, so both the steps and their
 * order are checked. `work` decides what a conversion returns or does while it runs. Messages to
 * the operator arrive in `told`, which is checked apart from the list.
 */
#include "console/shell/systemsettings.h"
#include "console/sitecmd/siteclient.h"
#include "tests/console/editor/currentdatabase.h"
#include "tests/console/shell/fakes.h"
#include "tests/console/shell/workplace.h"

#include <QCoreApplication>

namespace {
using Result = TWComDLL::Result;
const QString Refusal = "Data converting process is running, the request has been terminated.";

struct FakeClient : TWComDLL {
    explicit FakeClient(QStringList &asked) : asked(asked) {}
    // The site is empty for a command without one, and trimming takes the space away: code 201
    // gives "201", or "201 with dialog" if the form was requested, and "201 004" for site 004.
    void StartComLink(const QString &code, const QString &, const QString &site) override {
        asked += (code + ' ' + site).trimmed() + (ShowFormRequested ? " with dialog" : "");
    }
    void StartHCLink(const QString &, const QString &, const QString &) override {}
    QStringList &asked;
};

/// Notes each job, and leaves its result to the test.
struct NotingConverter : FakeConverter {
    NotingConverter(QStringList &asked, std::function<int()> &work) : asked(asked), work(work) {}
    // Writes the job down before `work` runs, so that `work` can tell from the length of the list
    // which job it is in, and a job that throws still shows.
    int run(const QString &job) {
        asked += job.trimmed();
        ErrorText = "X";
        return ErrorNumber = work();
    }
    bool Cancel() override { return false; }
    int ImportIncomplete() override { return run("incomplete"); }
    int ImportTransactions(int keep) override { return run(TxtFileName + " keep " + QString::number(keep)); }
    int ImportGauge(int keep) override { return ImportTransactions(keep); }
    void DisplaySummary() override { asked += "summary"; }
    int ImportR410CardsAndAccounts() override { return run("banks"); }
    int BuildCardUpdateFiles(const QString &site) override { return run("build " + site); }
    int MigrateFromDOS() override { return run("migrate"); }
    int ExportTransactions() override {
        return run("export " + WhereSQL + (UseIncomplete ? " incomplete" : ""));
    }
    int CalculateMPG() override { return run("mpg"); }

    QStringList &asked;
    std::function<int()> &work;
};

class SiteCommandsTest : public Workplace {
protected:
    SiteCommandsTest() {
        // Days2SaveTrans is text, and its 3 is what comes back as "keep 3" in the expected lists.
        SystemSettingsFlags = {.Corvanetime = {}, .AutoImportAfterDwnld = true, .Days2SaveTrans = "3"};
        Modules modules = fakeModules();
        modules.recordEditor = [this](frmMain &) {
            return std::unique_ptr<RecordEditor>(editor = new FakeEditor(asked));
        };
        // The SiteClient is the real one. Its last argument makes a converter when a job needs
        // one, so a test can still set `missing` after the window is built.
        modules.siteCommands = [this](frmMain &main) {
            return std::make_unique<SiteClient>(
                main, std::unique_ptr<TWComDLL>(client = new FakeClient(asked)), [this] {
                    if (missing) throw Error(ErrorNumber::ComponentMissing, "libTransmute.so");
                    return std::make_unique<NotingConverter>(asked, work);
                });
        };
        main = std::make_unique<frmMain>(modules, RegistryInfo());
        asked.clear();
    }
    ~SiteCommandsTest() override { gClosing = false; }

    // Turns the event loop twenty times, since follow-up work can be queued, then expects the
    // converter to be released. Taking the list also empties it, so the next comparison starts
    // from nothing.
    QString settle() {
        for (int turn = 0; turn < 20; ++turn) QCoreApplication::processEvents();
        EXPECT_FALSE(gConverter);
        return std::exchange(asked, {}).join(", ");
    }
    QString choose(Command command) {
        EXPECT_TRUE(main->commands().isEnabled(command));
        main->commands().run(command);
        return settle();
    }
    QString after(const Result &result) {
        client->ComSvrExecutionStatus(result);
        return settle();
    }
    QString lastError() {
        return gWorkspace->open(gErrDBPath).value("SELECT Source FROM Errors ORDER BY rowid DESC").toString();
    }

    QStringList asked;
    std::function<int()> work = [] { return 0; };
    bool missing = false;
    FakeEditor *editor = nullptr;
    FakeClient *client = nullptr;
    // Stands last so that it is destroyed first: the client and the converter hold references to
    // `asked` and `work`.
    std::unique_ptr<frmMain> main;
};

const Result PollWithUpdate = {"007", TWComDLL::Success, "201", true, 1, true};
}  // namespace

TEST_F(SiteCommandsTest, EachCommandDoesItsWork) {
    const std::pair<Command, const char *> commands[] = {
        {Command::mnuUtilSBackup, "104 with dialog"},
        {Command::mnuUtilRestore, "105 with dialog"},
        {Command::mnuUtilCBackup, "106 with dialog"},
        {Command::mnuUtilCRestore, "117 with dialog"},
        {Command::Poll, "201 with dialog"},
        {Command::mnuUtilPollGauge, "118 with dialog"},
        {Command::OpenTerminal, "114 with dialog"},
        {Command::ImportPoll, "r410.trn keep 3, refresh, summary"},
        {Command::mnuUtilImpImcomplete, "incomplete, refresh, summary"},
        {Command::mnuUtilSummary, "summary"},
        {Command::mnuUtilGaugeImpt, "Gauge.dat keep 3, summary"},
        {Command::mnuFileImpR410Banks, "banks, read again"},
        {Command::Export, "export, flagged"},
        {Command::mnuRptCalMPG, "mpg, refresh"},
        {Command::mnuFileDOS, "migrate, read again, options, captions"},
    };
    QObject::connect(&editor->changes, &RecordNews::transactionsChanged, [&] { asked += "flagged"; });
    for (const auto &[command, work] : commands) EXPECT_EQ(choose(command), work);
    main->siteCommands().exportTransactions("AutoKey > 0", true);
    main->siteCommands().RequestToGetTransFromTab("004");
    EXPECT_EQ(settle(), "export AutoKey > 0 incomplete, flagged, 201 004");
    EXPECT_EQ(told, QStringList());
}

TEST_F(SiteCommandsTest, TheButtonsFollowTheLinkAndABusyServerGetsNoCommand) {
    EXPECT_FALSE(main->commands().isEnabled(Command::Disconnect));
    client->ComSvrSiteConnected();
    client->ComServerBusy("201", true);
    EXPECT_EQ(choose(Command::Poll), "");
    EXPECT_TRUE(choose(Command::Disconnect).startsWith("115"));
    // The end of 115 does not end the 201 that keeps the server busy; that takes a result for 201
    // itself.
    after({.Status = TWComDLL::Cancelled, .exeCmd = "115"});
    EXPECT_TRUE(main->siteCommands().isServerBusy());
    after({.Status = TWComDLL::Critical, .exeCmd = "201"});

    // The second round asks for the same site while the first 201 is still open: the cancelled 115
    // has not freed the server, so nothing is sent and the status line keeps naming site 004.
    for (const char *asked : {"201 004", ""}) {
        main->siteCommands().RequestToGetTransFromTab("004");
        EXPECT_EQ(settle(), asked);
        EXPECT_EQ(after({.Status = TWComDLL::Cancelled, .exeCmd = "115"}), "");
        EXPECT_EQ(editor->status, "Calling site 004, please wait...");
    }
    after({.Status = TWComDLL::Success, .exeCmd = "201"});
    EXPECT_EQ(editor->status, "Ready");

    client->ComTerminalOpened();
    EXPECT_EQ(choose(Command::OpenTerminal), "");
    EXPECT_TRUE(main->commands().isChecked(Command::OpenTerminal));
    client->ComTerminalClosed();
    EXPECT_EQ(choose(Command::OpenTerminal), "114 with dialog");
}

TEST_F(SiteCommandsTest, APollIsLoggedImportedAndFollowedByItsCardUpdate) {
    QFile::remove(gDBPath);
    makeCurrentDatabase(gDBFolder, gDBName);
    database().execute("INSERT INTO Site (SiteId) VALUES ('007')");
    choose(Command::mnuUtilCBackup);  // was refused meanwhile
    EXPECT_EQ(after(PollWithUpdate), "r7300.trn keep 3, refresh, summary, build, 107 007, cards");
    EXPECT_EQ(after({"007", TWComDLL::Success, "201", false, 5, false}), "r410.trn keep 3, refresh, summary");
    EXPECT_EQ(after({"007", TWComDLL::NonCritical, "201", false, 5, true}), "");
    EXPECT_EQ(after({"007", TWComDLL::Success, "118", true, 5, false, "Remark."}),
              "Gauge.dat keep 3, summary");
    EXPECT_EQ(after({"007", TWComDLL::Critical, "118", true}), "");
    // Of the five results, the three with true in the fourth field leave an entry in the memo. The
    // failed gauge poll turns the gauge mark to F, and the backup column stays null, shown as '-',
    // because no result for 106 came in.
    EXPECT_EQ(
        database().value("SELECT TransPoll || GaugePoll || ifnull(Backup, '-') || Memo FROM SitePollLog"),
        "PF-; CMD_CAPTURE HFW; CMD_ATG_POLL HFW: Remark.; CMD_ATG_POLL HFW");

    SystemSettingsFlags.Days2SaveTrans = "abc";
    EXPECT_TRUE(after(PollWithUpdate).startsWith("r7300.trn keep 0"));
}

// Shows which build results hold the update back. 8500 lets it go out silently, SitesPassedOver
// lets it go out with one message, and 61 stops it after the build and is logged. An unsaved card
// stops it before the build.
TEST_F(SiteCommandsTest, TheCardUpdateGoesOutUnlessItsFilesFailedOrACardIsUnsaved) {
    SystemSettingsFlags.AutoImportAfterDwnld = false;
    work = [] { return 8500; };
    EXPECT_EQ(after(PollWithUpdate), "build, 107 007, cards");
    EXPECT_EQ(told, QStringList());
    work = [] { return Transmute::SitesPassedOver; };
    EXPECT_EQ(after(PollWithUpdate), "build, 107 007, cards");
    EXPECT_EQ(told.size(), 1);
    work = [] { return 61; };
    EXPECT_EQ(after(PollWithUpdate), "build");
    EXPECT_EQ(lastError(), "Error Come Back from Transmute.dll");
    editor->saved = false;
    EXPECT_EQ(after(PollWithUpdate), "");
    EXPECT_EQ(told.last(), "Please save the record on card tab window, and then update cards.");
}

TEST_F(SiteCommandsTest, ImportPollFileTakesBothCaptureFilesThoughOneFails) {
    for (const char *name : {"r410.trn", "r7300.trn"}) QFile(gDBFolder + name).open(QFile::WriteOnly);
    // The list already holds the running job, so a length of 1 means the first file: r410.trn
    // fails with 13 and r7300.trn succeeds. The failure is told, and the refresh and summary still
    // follow. With 8500 the second file is not tried and no message is added.
    work = [this] { return asked.size() == 1 ? 13 : 0; };
    EXPECT_EQ(choose(Command::ImportPoll), "r410.trn keep 3, r7300.trn keep 3, refresh, summary");
    EXPECT_EQ(told, QStringList("X\r\n\nDuring import of Transaction data."));
    work = [] { return 8500; };
    EXPECT_EQ(choose(Command::ImportPoll), "r410.trn keep 3");
    EXPECT_EQ(told.size(), 1);
}

TEST_F(SiteCommandsTest, AConversionThatMeetsDamageOffersTheRepair) {
    main->show();
    work = [] { return int(ErrorNumber::DatabaseDamaged); };
    for (Command command : {Command::mnuUtilImpImcomplete, Command::Export}) {
        told.clear();
        answers = {QMessageBox::No};
        choose(command);
        EXPECT_TRUE(told.join('|').endsWith(text(Text::RepairQuestion))) << qPrintable(told.join('|'));
    }
}

TEST_F(SiteCommandsTest, TheIncompleteViewIsLeftWithItsLastRow) {
    editor->mode = TransactionMode::Incomplete;
    choose(Command::mnuUtilImpImcomplete);
    EXPECT_EQ(editor->mode, TransactionMode::Incomplete);
    // While incomplete rows are left the view stays; with none left the same command returns to
    // Browsing.
    editor->incomplete = false;
    choose(Command::mnuUtilImpImcomplete);
    EXPECT_EQ(editor->mode, TransactionMode::Browsing);
}

TEST_F(SiteCommandsTest, OneConversionRunsAtATime) {
    work = [this] {
        EXPECT_TRUE(main->commands().isChecked(Command::Export));
        EXPECT_FALSE(main->commands().isEnabled(Command::mnuFileCmpt));
        // These three and the poll result below come while the export holds the converter. Each is
        // refused with one message, which makes four, and none reaches the list: it holds just
        // "export".
        for (Command command : {Command::ImportPoll, Command::Export, Command::mnuFileDOS})
            main->commands().run(command);
        client->ComSvrExecutionStatus(PollWithUpdate);
        return 0;
    };
    EXPECT_EQ(choose(Command::Export), "export");
    EXPECT_EQ(told, QStringList(4, Refusal));
    EXPECT_FALSE(main->commands().isChecked(Command::Export));
    EXPECT_TRUE(main->commands().isEnabled(Command::mnuFileCmpt));
}

TEST_F(SiteCommandsTest, TheSlotIsReleasedWhateverGoesWrong) {
    // An exception skips what otherwise follows the job: no "read again", "options" or "captions".
    // The error is logged under the command's name, and `settle` checks that the converter is
    // gone.
    work = []() -> int { throw Error(70, "Broken"); };
    EXPECT_EQ(choose(Command::mnuFileDOS), "migrate");
    EXPECT_EQ(lastError(), "frmMain/mnuFileDOS");
    missing = true;
    EXPECT_EQ(choose(Command::mnuUtilSummary), "");
    EXPECT_EQ(told.last(), "Transmute.dll is missing.");
}

TEST_F(SiteCommandsTest, TheConsoleClosesOnlyWhenTheConversionHasEnded) {
    main->show();
    client->ComSrvHasBeenLoaded();
    // QPointer turns null when the window is deleted, so it tells a deferred close from a finished
    // one. During the job the window must outlive `close` and a turn of the loop; afterwards 149
    // goes to the client, and neither refresh nor summary is asked for.
    const QPointer<QWidget> window = editor->window();
    work = [&] {
        main->close();
        QCoreApplication::processEvents();
        EXPECT_TRUE(window);
        return 0;
    };
    EXPECT_EQ(choose(Command::mnuUtilImpImcomplete), "incomplete, 149");
    EXPECT_FALSE(window);
    EXPECT_FALSE(main->isVisible());
}
