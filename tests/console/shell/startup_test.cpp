/*
 * Runs the console's start in this process with fake modules, and as separate HFW and newfolder
 * programs, to see which database ends up in use and what the operator is told. The fixture plays
 * the operator: a timer answers the options window according to chosen, and a hook answers each
 * message box with OK and collects its text in told. The settings file carries the state from one
 * start to the next, so a test fills it before starting, or leaves it empty to be asked for a
 * database.
 */
#include "console/shell/startup.h"
#include "console/config/frmoptions.h"
#include "console/shell/common.h"
#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "console/shell/sitecommands.h"
#include "fakes.h"
#include "platform/database/maintenance.h"
#include "platform/forms/messages.h"
#include "platform/forms/waits.h"
#include "platform/system/files.h"
#include "texts/console/shell.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QLineEdit>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>

using namespace console;

static const QString DatabaseKey = "Software\\Tarnwell\\Halcyon\\Database";

namespace {
/// An operator before the console starts: notes each message and chooses a file where he is asked for one.
class StartUp : public testing::Test {
protected:
    StartUp() {
        // Without the file no database is configured, whatever an earlier test has saved.
        QFile(Settings::file()).remove();
        // The options window is modal and keeps StartUpApplication from returning, so the test
        // can't operate it after the call. The timer still fires in the window's own event loop
        // and looks for it every 50 ms.
        QObject::connect(&watch, &QTimer::timeout, [this] {
            auto *options = qobject_cast<frmOptions *>(QApplication::activeModalWidget());
            if (!options) return;
            // An empty chosen stands for an operator who cancels; otherwise the file is selected
            // before OK is clicked.
            if (!chosen.isEmpty()) options->fileLocations().useDatabase(chosen);
            options->findChild<QAbstractButton *>(chosen.isEmpty() ? "cmdCancel" : "cmdOK")->click();
        });
        watch.start(50);
    }
    // The body of a destructor runs before the members go, so the console closes while its
    // modules, its folder and the message hook still exist.
    ~StartUp() override { CloseApplication(); }

    // Makes a new database from the template in the test's folder. It isn't configured by this: a
    // test passes the path on through chosen or the settings, or just lets the file lie there.
    QString database(const QString &name) {
        const QString path = folder.filePath(name);
        compactDatabase(programFolder() + "hfwtmplt.dat", path);
        return path;
    }

    QTemporaryDir folder;
    Modules modules = fakeModules();
    QString chosen;
    QStringList told;
    QTimer watch;
    MessageAnswers answers{[this](const ShownMessage &message) {
        told += message.text;
        return QMessageBox::Ok;
    }};
};
}  // namespace

TEST_F(StartUp, EndsWhenTheOperatorChoosesNoDatabase) {
    EXPECT_FALSE(StartUpApplication(modules));
    // The first box names both missing settings and leads to the options window; the second
    // follows because that window was cancelled.
    EXPECT_EQ(told, QStringList({text(Text::NoDatabasePath) + "\n" + text(Text::NoDatabaseName) + "\n\n" +
                                     text(Text::SelectDatabaseInOptions),
                                 text(Text::CriticalError) + "\n" + text(Text::NoDatabaseSelected)}));
    EXPECT_FALSE(Settings(DatabaseKey).find("Db Path").has_value());
}

TEST_F(StartUp, UsesTheDatabaseThatTheOperatorChooses) {
    chosen = database("HFW.mdb");
    ASSERT_TRUE(StartUpApplication(modules));
    // Only the box that leads to the options window appears, as a database was chosen there.
    EXPECT_EQ(told.size(), 1);
    EXPECT_TRUE(gMainForm->isVisible());
    EXPECT_EQ(gDBPath, chosen);
    // The start creates this second database beside the chosen one. The tests with separate
    // programs wait for it as a sign of progress.
    EXPECT_TRUE(fileExists(folder.filePath("HFWErr.mdb")));
    EXPECT_EQ(gWorkspace->open(gDBPath).value("SELECT AnyR410 FROM SystemSettings").toInt(), 1);

    told.clear();
    database("other.mdb");
    // Only the name changes. The folder was saved with the first choice, so the restart finds
    // other.mdb there without asking.
    gMainForm->registry().AssignDefaltDBName = "other.mdb";
    gMainForm->registry().SaveRegistryInfo();
    RestartApplication();
    ASSERT_TRUE(gMainForm);
    EXPECT_EQ(gDBPath, folder.filePath("other.mdb"));
    EXPECT_EQ(told, QStringList());

    // The backup folder is now the folder of the database in use, so the restart has to take that
    // database for a backup copy and say so.
    gMainForm->registry().AssignBackupPath = folder.path();
    gMainForm->registry().SaveRegistryInfo();
    RestartApplication();
    ASSERT_EQ(told.size(), 1);
    EXPECT_TRUE(told[0].contains("This is a backup copy"));
}

TEST_F(StartUp, NamesTheDatabaseThatIsGone) {
    // The settings name a file that was not created, in a folder that exists.
    Settings(DatabaseKey).set("Db Path", folder.path());
    Settings(DatabaseKey).set("Db Name", "HFW.mdb");
    chosen = database("moved.mdb");
    // A replacement for a missing file is saved, but this start still ends and asks for another
    // one. With no database configured at all, the same choice lets the start go on.
    EXPECT_FALSE(StartUpApplication(modules));
    EXPECT_EQ(told, QStringList({text(Text::CriticalError) + "\n\n" + text(Text::CouldNotLocateFile) + " " +
                                     folder.filePath("HFW.mdb") + "\n" + text(Text::CorrectInOptions),
                                 text(Text::StartAgainWithDatabase).arg(chosen)}));
    EXPECT_EQ(Settings(DatabaseKey).text("Db Name"), "moved.mdb") << "for the next start";
}

TEST_F(StartUp, TellsWhyADatabaseCannotBeUpdated) {
    chosen = database("HFW.mdb");
    // A file of this name already beside the database makes the update fail. The start has to show
    // the error's text and leave no main form behind.
    database("Backup of HFW.mdb");
    EXPECT_FALSE(StartUpApplication(modules));
    EXPECT_TRUE(told.last().startsWith("Error during update.\n9001\n")) << qPrintable(told.last());
    EXPECT_EQ(gMainForm, nullptr);
}

TEST_F(StartUp, LeadsToTheChoiceWhereTheDatabaseCannotBeUsed) {
    // The file still opens but lacks a table that the start needs. The temporary workspace is gone
    // at the end of the statement, before the start opens the file.
    Workspace().open(database("HFW.mdb")).execute("DROP TABLE CannedControl");
    Settings(DatabaseKey).set("Db Path", folder.path());
    Settings(DatabaseKey).set("Db Name", "HFW.mdb");
    // Nothing is chosen yet, so the options window is cancelled and this start fails.
    EXPECT_FALSE(StartUpApplication(modules));
    EXPECT_TRUE(told.value(0).contains("Choose another database"));
    // The settings still name the damaged database, but now another is chosen, and the start goes
    // on with it at once.
    chosen = database("other.mdb");
    EXPECT_TRUE(StartUpApplication(modules));
    EXPECT_EQ(gDBPath, chosen);
}

TEST_F(StartUp, NamesAComponentThatIsMissing) {
    chosen = database("HFW.mdb");

    // Throws where the site commands would be created, as if their library could not be loaded.
    // The error carries the library's file name, while the box has to show the operator
    // "Conduit.dll".
    modules.siteCommands = [](frmMain &) -> std::unique_ptr<SiteCommands> {
        throw Error(ErrorNumber::ComponentMissing, "libConduit.so");
    };
    EXPECT_FALSE(StartUpApplication(modules));
    EXPECT_EQ(told.last(), "Conduit.dll is missing.");
    EXPECT_EQ(gMainForm, nullptr);
}

TEST_F(StartUp, RunsOnce) {
    Settings(DatabaseKey).set("Db Path", folder.path());
    Settings(DatabaseKey).set("Db Name", "HFW.mdb");
    database("HFW.mdb");
    const QString program = programFolder() + "HFW";
    QProcess first, second;
    first.start(program, {});
    // Once this file exists, the first program is far enough into its start for the second to
    // notice it.
    ASSERT_TRUE(waitUntil([this] { return fileExists(folder.filePath("HFWErr.mdb")); }, 30000));
    second.start(program, {});
    // The second program has to end by itself and with code 0, while the first keeps running.
    EXPECT_TRUE(second.waitForFinished());
    EXPECT_EQ(second.exitCode(), 0);
    EXPECT_EQ(first.state(), QProcess::Running);
    first.kill();
    first.waitForFinished();
}

TEST_F(StartUp, UnloadsWithoutAQuestionWhenItIsTerminated) {
    const QTemporaryDir backups;
    Settings settings(DatabaseKey);
    settings.set("Db Path", folder.path());
    settings.set("Db Name", "HFW.mdb");
    settings.set("Db Backup", backups.path());
    // A frequency of one day and a last backup years ago make a backup due when the console
    // closes.
    settings.set("BackFreq", 1);
    settings.set("BackLast", "01/01/20");
    database("HFW.mdb");  // and no scheduler's database, of which the backup would tell in a box
    QProcess console;
    console.start(programFolder() + "HFW", {});
    ASSERT_TRUE(waitUntil([this] { return fileExists(folder.filePath("HFWErr.mdb")); }, 30000));
    // On Unix this sends SIGTERM, which by default would end the process at once. The console has
    // to close in the ordinary way instead, and nobody is there to answer a box, so a question
    // would hold it until the wait runs out.
    console.terminate();
    ASSERT_TRUE(console.waitForFinished(60000));
    EXPECT_EQ(console.exitStatus(), QProcess::NormalExit);
    EXPECT_TRUE(fileExists(backups.filePath("HFW.mdb")));
    EXPECT_TRUE(consoleSettings.find("MainLeft").has_value());
}

TEST_F(StartUp, SaysThatADatabaseIsLostInsteadOfGettingANewOne) {
    // Runs newfolder for the test's folder, with name appended, and returns whether it ended with
    // code 0. The environment points it to this test's settings file, so that StartUpApplication
    // later reads what it has configured.
    const auto prepare = [&](const QString &name = {}) {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("HALCYON_SETTINGS", Settings::file());
        QProcess newfolder;
        newfolder.setProcessEnvironment(environment);
        newfolder.start(programFolder() + "newfolder", {folder.path() + name});
        return newfolder.waitForFinished(-1) && newfolder.exitCode() == 0;
    };
    // A path with a semicolon has to be refused before anything is created.
    EXPECT_FALSE(prepare("/a;b"));
    EXPECT_TRUE(QDir(folder.path()).isEmpty());
    // Opens the folder to other users first, so that the check below proves that newfolder closes
    // it.
    QFile::setPermissions(folder.path(), QFile::permissions(folder.path()) | QFile::ReadOther);
    ASSERT_TRUE(prepare());
    EXPECT_FALSE(QFile::permissions(folder.path()) & QFile::ReadOther);
    EXPECT_TRUE(fileExists(folder.filePath("KELT.mdb"))) << "or the first backup reports it as missing";
    EXPECT_TRUE(Workspace()
                    .open(folder.filePath("HFW.mdb"))
                    .value("SELECT UseAcctsOnSys FROM SystemSettings")
                    .toBool());
    // A second run on a folder that has lost its main database succeeds but must not put an empty
    // one in its place, so the start still reports the file as missing.
    ASSERT_TRUE(QFile::remove(folder.filePath("HFW.mdb")));
    ASSERT_TRUE(prepare());
    EXPECT_FALSE(StartUpApplication(modules));
    EXPECT_TRUE(told.value(0).contains(text(Text::CouldNotLocateFile)));
}

TEST_F(StartUp, LeavesTheSettingsToTheirOwnerWhenRootStartsIt) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can start it as root";
    // Writing an entry creates the settings file, so that there is one to give away.
    Settings(DatabaseKey).set("BackFreq", 1);
    ASSERT_EQ(chown(qPrintable(Settings::file()), 65534, 65534), 0);
    QProcess newfolder;
    newfolder.start(programFolder() + "newfolder", {folder.path()});
    ASSERT_TRUE(newfolder.waitForFinished(-1));
    EXPECT_EQ(newfolder.exitCode(), 1);
    EXPECT_TRUE(newfolder.readAllStandardError().contains("nobody"));
    // The refused run must not have made the file root's, or its owner could no longer save
    // settings.
    EXPECT_EQ(QFileInfo(Settings::file()).ownerId(), 65534u);
    EXPECT_TRUE(QDir(folder.path()).isEmpty());
}

TEST_F(StartUp, NamesTheOwnerOfAFolderThatRootHasCopied) {
    QProcess newfolder;
    // Runs in the child between fork and exec, so only newfolder gives up root, not the test. Exit
    // code 2 keeps a failed setuid apart from the expected 1, and _exit skips the cleanup
    // inherited from the test's process.
    newfolder.setChildProcessModifier([] {
        if (geteuid() == 0 && setuid(65534) != 0) _exit(2);
    });
    newfolder.start(programFolder() + "newfolder", {"/"});
    ASSERT_TRUE(newfolder.waitForFinished(-1));
    EXPECT_EQ(newfolder.exitCode(), 1);
    EXPECT_EQ(newfolder.readAllStandardError(),
              "/ belongs to root. Have it given to you, with all that is in it.\n");
}
