#include "console/shell/common.h"
#include "console/shell/filecommands.h"
#include "console/shell/formattributes.h"
#include "console/shell/globals.h"
#include "console/shell/menus.h"
#include "console/shell/systemsettings.h"
#include "fakes.h"
#include "platform/forms/messages.h"
#include "texts/console/shell.h"

#include <gtest/gtest.h>

#include <QDialog>
#include <QMenu>
#include <QTest>
#include <QToolBar>

using namespace console;

namespace {
class MainWindow : public testing::Test {
protected:
    MainWindow() {
        gCurrentView = false;
        modules.recordEditor = [this](frmMain &) {
            auto made = std::make_unique<FakeEditor>(asked);
            editor = made.get();
            return made;
        };
        modules.siteCommands = [this](frmMain &) {
            auto made = std::make_unique<FakeSiteCommands>(asked);
            sites = made.get();
            return made;
        };
        modules.reports = [this](frmMain &) {
            auto made = std::make_unique<FakeReports>();
            reports = made.get();
            return made;
        };
        main = std::make_unique<frmMain>(modules, RegistryInfo());
        main->show();
    }

    void click(const char *command) { main->commands().action(command)->trigger(); }
    bool enabled(const char *command) { return main->commands().isEnabled(command); }
    bool checked(const char *command) { return main->commands().action(command)->isChecked(); }

    QStringList asked;
    FakeEditor *editor = nullptr;
    FakeSiteCommands *sites = nullptr;
    FakeReports *reports = nullptr;
    Modules modules = fakeModules();
    std::unique_ptr<frmMain> main;
};
}  // namespace

TEST_F(MainWindow, AButtonRunsItsMenuItem) {
    main->commands().provide("mnuUtilPoll", [this] { asked += "poll"; });
    click("Poll");
    EXPECT_EQ(asked, QStringList("poll"));
}

TEST_F(MainWindow, ShowsTheHelpLineOfTheHighlightedItem) {
    const std::pair<const char *, QString> cases[] = {
        {"mnuFileExit", "Exit Halcyon"},
        {"mnuViewCards", "View All Cards"},
        {"mnuViewTrans", "Edit Transactions"},  // the first text that its caption holds
        {"mnuViewStBar", ""},
        {"mnuHelpAbout", ""},
        {"mnuViewTables", ""},  // a submenu
    };
    for (const auto &[item, help] : cases) {
        QAction *action = main->commands().action(item);
        editor->status = "?";
        emit qobject_cast<QMenu *>(action->parent())->hovered(action);
        EXPECT_EQ(editor->status, help) << item;
    }
}

TEST_F(MainWindow, OpensTheRecordEditorOnATab) {
    EXPECT_FALSE(enabled("mnuRecords") || enabled("mnuEdit") || enabled("DefCard") || enabled("twFind"));
    click("Card");
    EXPECT_TRUE(editor->form.isVisible());
    EXPECT_EQ(editor->tab, RecordEditor::Cards);
    EXPECT_TRUE(enabled("mnuRecords") && enabled("mnuEdit") && enabled("DefCard") && enabled("twFind"));
    EXPECT_TRUE(checked("Card") && checked("mnuViewCards"));

    editor->form.showMinimized();
    click("mnuViewSite");
    EXPECT_FALSE(editor->form.isMinimized());
    EXPECT_FALSE(checked("Card") || enabled("DefCard") || enabled("EditTrans"));
}

TEST_F(MainWindow, KeepsOneTransactionModeAtATime) {
    click("Transactions");
    click("mnuEditOdom");
    EXPECT_EQ(editor->mode, TransactionMode::BadOdometers);
    EXPECT_TRUE(checked("mnuEditOdom") && checked("BadOdom"));
    for (const char *other : {"mnuEditImCompleted", "IncompTrans", "mnuEditTrans", "EditTrans"})
        EXPECT_FALSE(enabled(other)) << other;

    editor->incomplete = editor->badOdometers = false;
    main->updateCommands();
    EXPECT_TRUE(enabled("BadOdom")) << "the way out, when the last one is corrected";
    click("BadOdom");
    EXPECT_FALSE(checked("mnuEditOdom") || checked("BadOdom"));
    EXPECT_TRUE(enabled("mnuEditTrans") && enabled("EditTrans"));
    EXPECT_FALSE(enabled("BadOdom") || enabled("IncompTrans")) << "there are none";
}

TEST_F(MainWindow, BeginsWithNoViewInANewRecordEditor) {
    click("Transactions");
    click("mnuEditOdom");
    main->UnloadAllForms();
    ASSERT_TRUE(main->recordEditor());
    EXPECT_FALSE(checked("mnuEditOdom") || checked("BadOdom"));
}

TEST_F(MainWindow, LeadsFromTheKeyboardToTheOdometer) {
    click("Transactions");
    click("mnuEditOdom");
    asked.clear();
    QTest::keyClick(main.get(), Qt::Key_Tab);
    EXPECT_EQ(asked, QStringList("odometer"));
}

TEST_F(MainWindow, LocksWhatWouldLeaveTheCardDefaults) {
    main->commands().provide("mnuFileExport", [] {});
    main->commands().setEnabled("Export", false);
    click("Card");
    click("DefCard");
    EXPECT_TRUE(checked("mnuEditNCD") && checked("DefCard"));
    EXPECT_FALSE(enabled("mnuView") || enabled("mnuRecords") || enabled("mnuFileExport") ||
                 enabled("twFind") || enabled("Site"));
    EXPECT_TRUE(enabled("mnuFileExit") && enabled("mnuHelp") && enabled("DefCard") && enabled("mnuEditNCD"));
    click("DefCard");
    EXPECT_TRUE(enabled("mnuView") && enabled("Site") && enabled("mnuFileExport"));
    EXPECT_FALSE(enabled("Export")) << "it was off for a reason of its own";
}

TEST_F(MainWindow, ListsOpenWindows) {
    EXPECT_FALSE(enabled("mnuWindows"));
    QWidget first, second;
    for (QWidget *window : {&first, &second}) {
        window->setObjectName("frmErrLog");
        window->setWindowTitle("Halcyon Error Logs");
        window->show();
        main->UpdateWindowList(true, window);
    }
    const QList<QAction *> items = main->commands().menu("mnuWindows")->actions();
    EXPECT_EQ(second.windowTitle(), "Halcyon Error Logs(1)");
    EXPECT_EQ(items[0]->text(), "&1  Halcyon Error Logs(1)");
    EXPECT_EQ(items[1]->text(), "&2  Halcyon Error Logs");
    EXPECT_TRUE(items[0]->isChecked());

    first.showMinimized();
    items[1]->trigger();
    EXPECT_FALSE(first.isMinimized());
    EXPECT_TRUE(items[1]->isChecked() && !items[0]->isChecked());

    main->UpdateWindowList(false, &first);
    EXPECT_FALSE(items[1]->isVisible());
    main->UpdateWindowList(false, &second);
    EXPECT_FALSE(enabled("mnuWindows"));
}

TEST_F(MainWindow, UsesAnotherDatabaseOnlyUnderItsUsualName) {
    main->registry().AssignTheDBPath = "/fleet/data";
    struct Case {
        const char *path, *said;
        bool used;
        const char *keptFolder;
    };
    const Case cases[] = {
        {"/fleet/data/hfw.mdb", "wrong", false, "/fleet/data"},
        {"/fleet/data/Copy of HFW.mdb", "wrong", false, "/fleet/data"},
        {"/Fleet/Data/HFW.mdb", "", true, "/fleet/data"},
        {"/other/HFW test.mdb", "path", true, "/other"},
    };
    for (const Case &c : cases) {
        QString said;
        const MessageAnswers answers([&](const ShownMessage &message) {
            said = message.text;
            return QMessageBox::Yes;
        });
        EXPECT_EQ(useDatabase(c.path, *main), c.used) << c.path;
        EXPECT_TRUE(*c.said ? said.contains(c.said) : said.isEmpty()) << qPrintable(said);
        EXPECT_EQ(gDBPath == c.path, c.used);
        EXPECT_EQ(main->registry().AssignTheDBPath, c.keptFolder);
    }
}

TEST_F(MainWindow, TakesTheOtherWindowsAlongWhenMinimised) {
    QWidget log;
    log.show();
    QDialog question;
    question.open();
    main->showMinimized();
    EXPECT_FALSE(log.isVisible());
    EXPECT_TRUE(question.isVisible()) << "hidden, it would count as cancelled";
    main->showNormal();
    EXPECT_TRUE(log.isVisible());
    EXPECT_FALSE(editor->form.isVisible()) << "it was not in use";
}

TEST_F(MainWindow, AsksBeforeItCloses) {
    struct Case {
        bool saved, reportsBusy, serverBusy, converting;
        QList<TextEntry> questions;  // answered with Yes but for the last one
    };
    const Case cases[] = {
        {false, false, false, false, {}},                  // a changed record could not be saved
        {true, true, false, false, {Text::ReporterBusy}},  // the reporter prints
        {true, true, false, false, {Text::ReporterBusy, Text::AreYouSure}},         // really?
        {true, false, true, false, {Text::CommunicationActive, Text::AreYouSure}},  // a site is being polled
        {true, false, false, true, {}},  // a conversion should go on
    };
    for (const Case &c : cases) {
        editor->saved = c.saved;
        reports->busy = c.reportsBusy;
        sites->busy = c.serverBusy;
        if (c.converting) gConverter = std::make_unique<FakeConverter>();
        QStringList questions;
        const MessageAnswers answers([&](const ShownMessage &message) {
            questions += message.text;
            return questions.size() == c.questions.size() ? QMessageBox::No : QMessageBox::Yes;
        });
        EXPECT_FALSE(main->close());
        QStringList expected;
        for (TextEntry question : c.questions) expected += text(question);
        EXPECT_EQ(questions, expected);
        EXPECT_TRUE(main->isVisible());
        EXPECT_EQ(asked, QStringList()) << "the server was left though the console stays";
        gConverter.reset();
    }
}

TEST_F(MainWindow, LeavesTheServerWhenItCloses) {
    EXPECT_TRUE(main->close());
    EXPECT_EQ(asked, QStringList("leave server"));
}
