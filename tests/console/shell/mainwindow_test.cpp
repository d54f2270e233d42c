/*
 * Tests the main window with fakes in place of its editor, site commands and reports. The fixture
 * installs factories that remember a pointer to each fake, then builds and shows the window; tests
 * trigger commands and look at their enabled and checked states, the fakes' fields and the notes
 * in asked. Further tests cover the list of open windows, the choice of a database, windows that
 * hold each other, and the questions asked before closing or logging out. Several of these use
 * globals such as gCurrentView and gConverter, which have to be reset between tests or cases.
 */
#include "console/shell/common.h"
#include "console/shell/filecommands.h"
#include "console/shell/formattributes.h"
#include "console/shell/globals.h"
#include "console/shell/menus.h"
#include "console/shell/systemsettings.h"
#include "fakes.h"
#include "platform/forms/desktop.h"
#include "platform/forms/form.h"
#include "texts/console/shell.h"
#include "texts/shared/entries.h"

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
        // FakeEditor::state() reads this global, and an earlier test may have left it true.
        gCurrentView = false;
        // The factories must be in place before frmMain is built from modules below. Each keeps a
        // plain pointer and hands over the ownership, so the pointer is good only as long as the
        // window keeps that fake.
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

    void click(Command command) { main->commands().action(command)->trigger(); }
    bool enabled(Command command) { return main->commands().isEnabled(command); }
    bool checked(Command command) { return main->commands().action(command)->isChecked(); }

    QStringList asked;
    FakeEditor *editor = nullptr;
    FakeSiteCommands *sites = nullptr;
    FakeReports *reports = nullptr;
    Modules modules = fakeModules();
    // Last on purpose: it is destroyed first, while asked, to which the fakes refer, still exists.
    std::unique_ptr<frmMain> main;
};
}  // namespace

TEST_F(MainWindow, AButtonRunsItsMenuItem) {
    // Only the menu item gets a handler, so a note in asked proves that the button passes its
    // click on.
    main->commands().provide(Command::mnuUtilPoll, [this] { asked += "poll"; });
    click(Command::Poll);
    EXPECT_EQ(asked, QStringList("poll"));
    EXPECT_FALSE(main->commands().action(Command::Poll)->icon().isNull()) << "Qt's plugin for SVG is missing";
}

TEST_F(MainWindow, ShowsTheHelpLineOfTheHighlightedItem) {
    const std::pair<Command, QString> cases[] = {
        {Command::mnuFileExit, "Exit Halcyon"},
        {Command::mnuViewCards, "View All Cards"},
        {Command::mnuViewTrans, "Edit Transactions"},  // the first text that its caption holds
        {Command::mnuViewStBar, ""},
        {Command::mnuHelpAbout, ""},
        {Command::mnuViewTables, ""},  // a submenu
    };
    for (const auto &[item, help] : cases) {
        QAction *action = main->commands().action(item);
        // A mark that no case expects, so an empty help line shows that the text was really
        // overwritten.
        editor->status = "?";
        // Sends the signal that a menu gives when the pointer is over an item. It needs actions
        // whose parent is their menu; for another parent the cast would give null.
        emit qobject_cast<QMenu *>(action->parent())->hovered(action);
        EXPECT_EQ(editor->status, help) << action->objectName().toStdString();
    }
}

TEST_F(MainWindow, OpensTheRecordEditorOnATab) {
    EXPECT_FALSE(enabled(Command::mnuRecords) || enabled(Command::mnuEdit) || enabled(Command::DefCard) ||
                 enabled(Command::twFind));
    click(Command::Card);
    EXPECT_TRUE(editor->form.isVisible());
    EXPECT_EQ(editor->tab, RecordEditor::Cards);
    EXPECT_TRUE(enabled(Command::mnuRecords) && enabled(Command::mnuEdit) && enabled(Command::DefCard) &&
                enabled(Command::twFind));
    // The button and the menu item for one view have to agree.
    EXPECT_TRUE(checked(Command::Card) && checked(Command::mnuViewCards));

    // Choosing a view must also bring back an editor that has been minimised.
    editor->form.showMinimized();
    click(Command::mnuViewSite);
    EXPECT_FALSE(editor->form.isMinimized());
    // Card defaults belong to the card tab and editing to the transaction tab, so both are off on
    // the site tab.
    EXPECT_FALSE(checked(Command::Card) || enabled(Command::DefCard) || enabled(Command::EditTrans));
}

TEST_F(MainWindow, KeepsOneTransactionModeAtATime) {
    click(Command::Transactions);
    click(Command::mnuEditOdom);
    EXPECT_EQ(editor->mode, TransactionMode::BadOdometers);
    EXPECT_TRUE(checked(Command::mnuEditOdom) && checked(Command::BadOdom));
    // While one mode is on, the other two are locked in the menu and on the toolbar alike.
    for (const Command other :
         {Command::mnuEditImCompleted, Command::IncompTrans, Command::mnuEditTrans, Command::EditTrans})
        EXPECT_FALSE(enabled(other)) << int(other);

    // The fake doesn't report changes of its fields, so the commands have to be updated by hand.
    editor->incomplete = editor->badOdometers = false;
    main->updateCommands();
    EXPECT_TRUE(enabled(Command::BadOdom)) << "the way out, when the last one is corrected";
    click(Command::BadOdom);
    EXPECT_FALSE(checked(Command::mnuEditOdom) || checked(Command::BadOdom));
    EXPECT_TRUE(enabled(Command::mnuEditTrans) && enabled(Command::EditTrans));
    EXPECT_FALSE(enabled(Command::BadOdom) || enabled(Command::IncompTrans)) << "there are none";
}

TEST_F(MainWindow, BeginsWithNoViewInANewRecordEditor) {
    click(Command::Transactions);
    click(Command::mnuEditOdom);
    // The editor is replaced while a mode is on; the marks of that mode must not carry over to the
    // new one.
    main->UnloadAllForms();
    ASSERT_TRUE(main->recordEditor());
    EXPECT_FALSE(checked(Command::mnuEditOdom) || checked(Command::BadOdom));
}

TEST_F(MainWindow, LeadsFromTheKeyboardToTheOdometer) {
    click(Command::Transactions);
    click(Command::mnuEditOdom);
    // Opening the tab and choosing the mode may have left notes, and only the key press is of
    // interest.
    asked.clear();
    QTest::keyClick(main.get(), Qt::Key_Tab);
    EXPECT_EQ(asked, QStringList("odometer"));
}

TEST_F(MainWindow, LocksWhatWouldLeaveTheCardDefaults) {
    main->commands().provide(Command::mnuFileExport, [] {});
    // Switched off separately before the lock. Unlocking has to restore the earlier state of each
    // command and not just enable them all: the menu item comes back, this button does not.
    main->commands().setEnabled(Command::Export, false);
    click(Command::Card);
    click(Command::DefCard);
    EXPECT_TRUE(checked(Command::mnuEditNCD) && checked(Command::DefCard));
    EXPECT_FALSE(enabled(Command::mnuView) || enabled(Command::mnuRecords) ||
                 enabled(Command::mnuFileExport) || enabled(Command::twFind) || enabled(Command::Site));
    // The way out of the mode stays open, as do Exit and Help.
    EXPECT_TRUE(enabled(Command::mnuFileExit) && enabled(Command::mnuHelp) && enabled(Command::DefCard) &&
                enabled(Command::mnuEditNCD));
    click(Command::DefCard);
    EXPECT_TRUE(enabled(Command::mnuView) && enabled(Command::Site) && enabled(Command::mnuFileExport));
    EXPECT_FALSE(enabled(Command::Export)) << "it was off for a reason of its own";
}

TEST_F(MainWindow, ListsOpenWindows) {
    EXPECT_FALSE(enabled(Command::mnuWindows));
    QWidget first, second;
    for (QWidget *window : {&first, &second}) {
        window->setObjectName("frmErrLog");
        window->setWindowTitle("Halcyon Error Logs");
        window->show();
        main->UpdateWindowList(true, window);
    }
    const QList<QAction *> items = main->commands().menu(Command::mnuWindows)->actions();
    // The second window with the same title gets a number, and the newest window stands first in
    // the menu.
    EXPECT_EQ(second.windowTitle(), "Halcyon Error Logs(1)");
    EXPECT_EQ(items[0]->text(), "&1  Halcyon Error Logs(1)");
    EXPECT_EQ(items[1]->text(), "&2  Halcyon Error Logs");
    EXPECT_TRUE(items[0]->isChecked());

    // Picking a window from the list restores it and moves the check mark to it, but the order
    // stays.
    first.showMinimized();
    items[1]->trigger();
    EXPECT_FALSE(first.isMinimized());
    EXPECT_TRUE(items[1]->isChecked() && !items[0]->isChecked());

    main->UpdateWindowList(false, &first);
    // One window is left, so the second item is hidden; the menu itself is disabled only when the
    // list is empty.
    EXPECT_FALSE(items[1]->isVisible());
    main->UpdateWindowList(false, &second);
    EXPECT_FALSE(enabled(Command::mnuWindows));
}

TEST_F(MainWindow, UsesAnotherDatabaseOnlyUnderItsUsualName) {
    main->registry().AssignTheDBPath = "/fleet/data";
    // Makes the root the backup folder, so that /HFW.mdb below counts as a backup copy.
    main->registry().AssignBackupPath = "/";
    struct Case {
        const char *path, *said;
        bool used;
        const char *keptFolder;
    };
    // The cases share one registry and run in order, so the one that changes the folder comes
    // last. A path that differs from the known folder only in case is used without a message, and
    // the known spelling is kept.
    const Case cases[] = {
        {"/fleet/data/hfw.mdb", "wrong", false, "/fleet/data"},
        {"/fleet/data/Copy of HFW.mdb", "wrong", false, "/fleet/data"},
        {"/HFW.mdb", "backup copy", false, "/fleet/data"},
        {"/Fleet/Data/HFW.mdb", "", true, "/fleet/data"},
        {"/other/HFW test.mdb", "path", true, "/other"},
    };
    for (const Case &c : cases) {
        QString said;
        const MessageAnswers answers([&](const ShownMessage &message) {
            said = message.text;
            // Yes to everything, so a refused path is refused whatever the operator answers.
            return QMessageBox::Yes;
        });
        EXPECT_EQ(useDatabase(c.path, *main), c.used) << c.path;
        EXPECT_TRUE(*c.said ? said.contains(c.said) : said.isEmpty()) << qPrintable(said);
        EXPECT_EQ(gDBPath == c.path, c.used);
        EXPECT_EQ(main->registry().AssignTheDBPath, c.keptFolder);
    }
}

TEST_F(MainWindow, HoldsAWindowWhileItsChildIsOpen) {
    QWidget owner, child;
    FrmAttributes ownerMy, childMy;
    // Has to be set before GetMorePower(), or the child would be listed too.
    childMy.InWindowList = false;
    ownerMy.GetMorePower(&owner);
    childMy.GetMorePower(&child);
    ownerMy.SetTheRelationShip(&child, childMy);
    EXPECT_TRUE(child.isVisible() && !owner.isEnabled());
    EXPECT_EQ(main->windowList().entries().size(), 1u) << "only the owner is listed";
    // Closing the child gives the owner back its input; the owner leaves the list only when it is
    // released itself.
    childMy.DistroyThePower();
    EXPECT_TRUE(!child.isVisible() && owner.isEnabled());
    ownerMy.DistroyThePower();
    EXPECT_TRUE(main->windowList().entries().empty());
}

TEST_F(MainWindow, AsksBeforeDiscardingOnlyWhereThereAreEdits) {
    // Captured by reference, so that the later change alters the reply.
    QMessageBox::StandardButton answer = QMessageBox::No;
    const MessageAnswers answers([&](const ShownMessage &) { return answer; });
    FrmAttributes My;
    // The prepared answer is No, so true means that nobody was asked.
    EXPECT_TRUE(My.ConfirmDiscardEdits());
    My.HasUnsavedChanges = true;
    EXPECT_FALSE(My.ConfirmDiscardEdits());
    answer = QMessageBox::Yes;
    EXPECT_TRUE(My.ConfirmDiscardEdits());
}

TEST_F(MainWindow, TakesTheOtherWindowsAlongWhenMinimised) {
    QWidget log;
    log.show();
    // An open dialog must stay on screen while the ordinary window next to it is hidden.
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
            // With two questions expected, the first gets Yes and the second No, which keeps the
            // window open. Where none is expected, the closing must fail by itself.
            return questions.size() == c.questions.size() ? QMessageBox::No : QMessageBox::Yes;
        });
        EXPECT_FALSE(main->close());
        QStringList expected;
        for (TextEntry question : c.questions) expected += text(question);
        EXPECT_EQ(questions, expected);
        EXPECT_TRUE(main->isVisible());
        EXPECT_EQ(asked, QStringList()) << "the server was left though the console stays";
        // The converter is global; left in place, it would also stop the closing in later cases.
        gConverter.reset();
    }
}

TEST_F(MainWindow, CancelsALogoutForEditsAndGoesOnAfterAny) {
    // A record that can't be saved refuses the logout at once; from here on the outcome depends on
    // the dialog's edits.
    editor->saved = false;
    EXPECT_FALSE(mayLogOut());
    editor->saved = true;

    Form dialog("frmSiteCom", "COM Info");
    Fields *fields = layOut(&dialog, textField("txtPhone", "Phone:", 30));
    dialog.show();
    fields->setChanged(true);
    for (const auto answer : {QMessageBox::No, QMessageBox::Yes}) {
        const MessageAnswers answers([&](const ShownMessage &message) {
            EXPECT_EQ(message.text, text(shared::Text::LogoutLosesEdits).arg("COM Info"));
            return answer;
        });
        EXPECT_EQ(mayLogOut(), answer == QMessageBox::Yes);
    }
    // Even after Yes nothing is closed yet, and the server is not left.
    EXPECT_TRUE(main->isVisible() && dialog.isVisible());
    EXPECT_EQ(asked, QStringList()) << "another program may still cancel the logout";
}

TEST_F(MainWindow, LeavesTheServerWhenItCloses) {
    // With nothing unsaved or busy, the window closes and leaves the server exactly once.
    EXPECT_TRUE(main->close());
    EXPECT_EQ(asked, QStringList("leave server"));
}
