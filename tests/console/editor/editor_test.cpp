/*
 * Works the record editor inside the running console, mostly through keys, clicks and menu
 * commands, and checks the fields, the stored rows and the questions asked. The sites begin as 001
 * North in Salem, 002 South in Albany and the reserved 999, so row 1 of the grid is 002.
 * Statements run through database() arrive as another console's changes, which the editor learns
 * of when it saves, is activated or reads again. Questions are answered Yes until a test sets
 * answer, and messages collects the texts.
 */
#include "editorfixture.h"

#include "console/shell/common.h"
#include "console/shell/globals.h"

#include <QHeaderView>
#include <QMenu>
#include <QPlainTextEdit>
#include <QTimer>

using namespace console;

TEST_F(EditorTest, OffersToSaveBeforeItLeavesAChangedTab) {
    auto *tabs = control<QTabWidget>("Main");
    answer = QMessageBox::No;
    enter("SiteTxtName", "dropped");
    tabs->setCurrentIndex(RecordEditor::Accounts);
    EXPECT_EQ(messages, QStringList("Sites tab window has been changed.\n\nWould you like to save it ?"));
    EXPECT_EQ(editor->currentTab(), RecordEditor::Accounts);
    editor->setCurrentTab(RecordEditor::Sites);
    EXPECT_EQ(shown("SiteTxtName"), "North");

    answer = QMessageBox::Yes;
    // Yes can't save a site without a name, so the tab stays and the empty field is kept for
    // correction.
    enter("SiteTxtName", "");
    tabs->setCurrentIndex(RecordEditor::Cards);
    EXPECT_EQ(messages.last(), "Enter a name for the site.");
    EXPECT_EQ(tabs->currentIndex(), RecordEditor::Sites);
    EXPECT_EQ(shown("SiteTxtName"), "");

    enter("SiteTxtName", "Northern");
    tabs->setCurrentIndex(RecordEditor::Cards);
    EXPECT_EQ(tabs->currentIndex(), RecordEditor::Cards);
    EXPECT_EQ(value("SELECT Name FROM Site WHERE SiteId = '001'"), "Northern");
}

TEST_F(EditorTest, TheMainWindowFollowsTheTab) {
    struct State {
        const char *name, *button;
        bool add, save, cancel, remove;
        const char *status;
    };
    // Each state is checked both on the tab's own buttons and on the menu commands of the main
    // window, which have to agree. Saving has no button of its own: SiteCmdAdd turns into it while
    // there are changes.
    const auto check = [&](const State &state) {
        EXPECT_EQ(control<QPushButton>("SiteCmdAdd")->text(), state.button) << state.name;
        EXPECT_EQ(enabled("SiteCmdAdd"), state.add) << state.name;
        EXPECT_EQ(enabled("SiteCmdCancel"), state.cancel) << state.name;
        EXPECT_EQ(enabled("SiteCmdDelete"), state.remove) << state.name;
        EXPECT_EQ(offered(Command::mnuRecordsAdd), state.add) << state.name;
        EXPECT_EQ(offered(Command::mnuRecordsUpdate), state.save) << state.name;
        EXPECT_EQ(offered(Command::mnuRecordsRestore), state.cancel) << state.name;
        EXPECT_EQ(offered(Command::mnuRecordsDel), state.remove) << state.name;
        EXPECT_EQ(control<QLabel>("statusText")->text(), state.status) << state.name;
    };
    check({"browsing", "&New", true, false, false, true, "Site Configuration Window"});
    enter("SiteTxtCity", "Bend");
    check({"changed", "Sa&ve", true, true, true, false, "Site fields were changed."});
    main->commands().run(Command::mnuRecordsRestore);
    EXPECT_EQ(shown("SiteTxtCity"), "Salem");
    main->commands().run(Command::mnuRecordsAdd);
    // Nothing has been typed yet, so there is nothing to save and only the way back is open.
    check({"adding", "&New", false, false, true, false, "Create a new site?"});
    EXPECT_FALSE(enabled("dbgSites"));
    main->commands().run(Command::mnuRecordsRestore);
    main->commands().run(Command::mnuRecordsLast);
    check({"reserved", "&New", true, false, false, false, "Site Configuration Window"});
    EXPECT_EQ(control<QLabel>("recordCount")->text(), "3   Records");

    EXPECT_TRUE(main->commands().isChecked(Command::Site));
    editor->setCurrentTab(RecordEditor::Transactions);
    EXPECT_FALSE(main->commands().isChecked(Command::Site));
    EXPECT_TRUE(main->commands().isChecked(Command::mnuViewTrans));
    EXPECT_FALSE(offered(Command::mnuRecordsGoto));
    EXPECT_EQ(control<QLabel>("recordCount")->text(), "0   Records");
}

TEST_F(EditorTest, ClosingOnlyHidesIt) {
    const auto pressCloseBox = [&] {
        QCloseEvent event;
        QSpontaneKeyEvent::setSpontaneous(&event);
        qApp->notify(editor, &event);  // sendEvent() would make it the program's own
        if (event.isAccepted()) editor->hide();
    };
    // With no name the save fails, so the close is refused and SaveAnyChangeHasBeenMade() returns
    // false.
    choose(1);
    enter("SiteTxtName", "");
    pressCloseBox();
    EXPECT_TRUE(editor->isVisible());
    EXPECT_FALSE(editor->SaveAnyChangeHasBeenMade());

    answer = QMessageBox::No;
    pressCloseBox();
    EXPECT_FALSE(editor->isVisible());
    EXPECT_FALSE(gCurrentView);
    EXPECT_FALSE(offered(Command::mnuRecords));
    EXPECT_FALSE(main->commands().isChecked(Command::Site));

    // Opening it again brings back the same window on the same record, without the dropped change.
    main->commands().run(Command::mnuViewSite);
    EXPECT_TRUE(editor->isVisible());
    EXPECT_TRUE(offered(Command::mnuRecords));
    EXPECT_TRUE(main->commands().isChecked(Command::Site));
    EXPECT_EQ(shown("SiteTxtName"), "South");

    pressCloseBox();
    // Settings are written as the main window goes; the default of -1 would show that nothing was
    // stored.
    main.reset();
    EXPECT_EQ(consoleSettings.number("frmtabsVisible", -1), 0);
}

TEST_F(EditorTest, AGridAsksBeforeItLeavesAChangedRow) {
    enter("SiteTxtName", "");
    clickRow(1);  // the field holds him, whatever he clicks
    EXPECT_EQ(messages, QStringList("Enter a name for the site."));
    choose(1);  // Yes, save it: but a site needs a name
    EXPECT_EQ(shown("SiteTxtId"), "001");
    EXPECT_EQ(editor->grid(RecordEditor::Sites).currentIndex().row(), 0);

    enter("SiteTxtName", "Northern");
    clickRow(1);
    EXPECT_EQ(messages.last(), "Current record has changed.\nDo you want to save the changes?");
    EXPECT_EQ(shown("SiteTxtId"), "002");
    EXPECT_EQ(value("SELECT Name FROM Site WHERE SiteId = '001'"), "Northern");

    answer = QMessageBox::No;
    enter("SiteTxtName", "dropped");
    QTest::keyClick(&editor->grid(RecordEditor::Sites), Qt::Key_Up);
    EXPECT_EQ(shown("SiteTxtId"), "001");
    EXPECT_EQ(value("SELECT Name FROM Site WHERE SiteId = '002'"), "South");
    EXPECT_FALSE(enabled("SiteCmdCancel"));
}

TEST_F(EditorTest, SortsByTheColumnWhoseHeaderWasClicked) {
    Grid &grid = editor->grid(RecordEditor::Sites);
    const QPoint city(grid.columnViewportPosition(4) + 5, 5);
    QTest::mouseClick(grid.horizontalHeader()->viewport(), Qt::LeftButton, {}, city);
    // Sorting also goes to the first row. mnuDonw sorts descending, giving Salem, Albany and the
    // blank city of 999, so mnuNext reaches Albany; mnuUp sorts ascending, so the blank comes
    // first and mnuLast finds Salem.
    const auto choose = [&](const char *item) { grid.parent()->findChild<QAction *>(item)->trigger(); };
    choose("mnuDonw");
    EXPECT_EQ(shown("SiteTxtCity"), "Salem");
    EXPECT_EQ(grid.horizontalHeader()->sortIndicatorSection(), 4);
    choose("mnuNext");
    EXPECT_EQ(shown("SiteTxtCity"), "Albany");
    choose("mnuUp");
    EXPECT_EQ(shown("SiteTxtCity"), "");
    choose("mnuLast");
    EXPECT_EQ(shown("SiteTxtCity"), "Salem");
}

TEST_F(EditorTest, FindsARecord) {
    // The dialog is modal and run() returns once it is closed, so the steps are queued to run
    // inside its event loop. Lower-case albany finds Albany.
    QTimer::singleShot(0, [&] {
        QWidget *find = QApplication::activeModalWidget();
        enter(find->findChild<QWidget *>("txtFindWhat"), "albany");
        find->findChild<QComboBox *>("cboSearch")->setCurrentText("City");
        find->findChild<QPushButton *>("cmdFind")->click();
        find->close();
    });
    main->commands().run(Command::mnuEditFind);
    EXPECT_EQ(shown("SiteTxtId"), "002");
}

TEST_F(EditorTest, TellsWhatAnotherConsoleHasDone) {
    enter("SiteTxtName", "Mine");
    database().execute("UPDATE Site SET Name = 'Theirs', Fax = '1' WHERE SiteId = '001'");
    // The first save is refused because the stored row has changed since it was read. The second
    // goes through and writes the name, while the other console's Fax stays, so the result is
    // Mine1.
    click("SiteCmdAdd");
    EXPECT_TRUE(messages.takeLast().startsWith("Another user has changed this record"));
    EXPECT_EQ(value("SELECT Name FROM Site WHERE SiteId = '001'"), "Theirs");
    click("SiteCmdAdd");
    EXPECT_EQ(value("SELECT Name || Fax FROM Site WHERE SiteId = '001'"), "Mine1");

    enter("SiteTxtName", "too late");
    database().execute("DELETE FROM Site WHERE SiteId = '001'");
    // A deleted record can't be saved, so its edit is given up and the editor moves to the next
    // site, 002.
    click("SiteCmdAdd");
    EXPECT_EQ(messages.takeLast(), "Another user has deleted this record.");
    EXPECT_EQ(shown("SiteTxtId"), "002");
    EXPECT_EQ(editor->source(RecordEditor::Sites).count(), 2);
    EXPECT_FALSE(enabled("SiteCmdCancel"));

    waitFor(400);  // the window was just activated, and reads what came in
    database().execute("DELETE FROM Site WHERE SiteId = '999'");
    waitFor(250);  // rows read lately are kept for a moment
    messages.clear();
    // 999 is still listed although its row is gone; reading it brings one message and the editor
    // stays on 002.
    clickRow(1);
    waitUntil([&] { return !messages.isEmpty(); }, 5000);
    EXPECT_EQ(messages, QStringList("Another user has deleted this record."));
    EXPECT_EQ(shown("SiteTxtId"), "002");
}

TEST_F(EditorTest, ReadsImportedRecordsWhenTheEditedOneIsSavedAndStaysOnIt) {
    click("SiteCmdAdd");
    enter("SiteTxtId", "7");
    enter("SiteTxtName", "Mine");
    // 000 sorts before the other sites and shifts their rows, but the refresh must leave the new
    // record under edit alone. The count of 5 later is 000, 001, 002, 999 and the typed 7, which
    // is stored as 007.
    database().execute("INSERT INTO Site (SiteId, Name) VALUES ('000', 'Imported')");
    editor->TabRefreshDataControl();
    EXPECT_EQ(shown("SiteTxtName"), "Mine");
    click("SiteCmdAdd");
    EXPECT_EQ(value("SELECT Name FROM Site WHERE SiteId = '007'"), "Mine");
    EXPECT_TRUE(waitUntil([&] { return editor->source(RecordEditor::Sites).count() == 5; }, 5000));
    EXPECT_EQ(shown("SiteTxtName"), "Mine");
}

TEST_F(EditorTest, ShowsWhatCameInMeanwhileWhenTheOperatorComesBackAndIsDoneEditing) {
    // False means that the count wasn't reached within a second, which the test expects while an
    // edit is open.
    const auto comeBackTo = [&](int records) {
        QEvent activation(QEvent::WindowActivate);
        QApplication::sendEvent(editor, &activation);
        return waitUntil([&] { return editor->source(RecordEditor::Sites).count() == records; }, 1000);
    };
    choose(1);
    auto *notes = control<QPlainTextEdit>("SiteTxtNotes");
    QTest::keyClicks(notes, "Gate code");
    click("SiteCmdAdd");
    database().execute("INSERT INTO Site (SiteId, Name) VALUES ('000', 'Came in')");
    EXPECT_TRUE(comeBackTo(4));
    EXPECT_EQ(shown("SiteTxtName"), "South");
    // The saved text is no longer open to undo: this takes nothing back, and typing goes on at its
    // end.
    notes->undo();
    QTest::keyClicks(notes, " 4711");
    EXPECT_EQ(shown("SiteTxtNotes"), "Gate code 4711");

    enter("SiteTxtName", "Southern");
    database().execute("DELETE FROM Site WHERE SiteId = '000'");
    // The unsaved name holds the reload back, so 000 stays in the list until the save.
    EXPECT_FALSE(comeBackTo(3));
    EXPECT_EQ(shown("SiteTxtName"), "Southern");
    click("SiteCmdAdd");
    EXPECT_TRUE(comeBackTo(3));
    EXPECT_EQ(shown("SiteTxtName"), "Southern");
    EXPECT_EQ(messages, QStringList());
}

TEST_F(EditorTest, DeletesTheRecordThatItAskedAbout) {
    choose(1);
    // The import arrives while the question is open and puts 001 into row 1, where 002 was.
    // Deleting by row would then remove the wrong site; 002 has to go.
    const MessageAnswers importMeanwhile([&](const ShownMessage &) {
        database().execute("INSERT INTO Site (SiteId, Name) VALUES ('000', 'Imported')");
        editor->TabRefreshDataControl();
        QCoreApplication::processEvents();
        return QMessageBox::Yes;
    });
    click("SiteCmdDelete");
    EXPECT_EQ(value("SELECT group_concat(SiteId) FROM (SELECT SiteId FROM Site ORDER BY 1)"), "000,001,999");
    EXPECT_TRUE(waitUntil([&] { return shown("SiteTxtName") == "Imported"; }, 5000));
}

TEST_F(EditorTest, KeepsTheEditsWhenTheSaveQuestionIsClosed) {
    enter("SiteTxtName", "Northern");
    // With no answer function, real message boxes appear. The plus signs below turn both lambdas
    // into plain function pointers, which gives them the one type that the list needs.
    const MessageAnswers realBoxes({});
    for (const auto dismiss :
         {+[](QWidget *box) { QTest::keyClick(box, Qt::Key_Escape); }, +[](QWidget *box) { box->close(); }}) {
        // Escape and the close box both count as neither Yes nor No: the tab stays and the edit is
        // neither saved nor dropped.
        QTimer::singleShot(0, [&] { dismiss(QApplication::activeModalWidget()); });
        editor->setCurrentTab(RecordEditor::Accounts);
        EXPECT_EQ(editor->currentTab(), RecordEditor::Sites);
        EXPECT_EQ(shown("SiteTxtName"), "Northern");
    }
    EXPECT_EQ(value("SELECT Name FROM Site WHERE SiteId = '001'"), "North");
}

TEST_F(EditorTest, LeavesTheMainWindowsKeysToIt) {
    // Alt+F must reach the menu without typing into the field, in the one-line name as well as the
    // longer notes.
    for (const char *field : {"SiteTxtName", "SiteTxtNotes"}) {
        control(field)->setFocus();
        QTest::keyClick(control(field), 'f', Qt::AltModifier);
        EXPECT_FALSE(editor->state().isChanged) << field;
        ASSERT_EQ(QApplication::activePopupWidget(), main->commands().menu(Command::mnuFile));
        QApplication::activePopupWidget()->close();
    }
    bool polled = false;
    // Replaces the command's action, so the key sets a flag instead of polling.
    main->commands().provide(Command::mnuUtilPoll, [&] { polled = true; });
    QTest::keyClick(control("SiteTxtName"), Qt::Key_F7, Qt::ControlModifier);
    EXPECT_TRUE(waitUntil([&] { return polled; }, 5000));
}

TEST_F(EditorTest, AMenusDialogLeadsBackToTheRecords) {
    using enum Command;
    for (const Command command :
         {mnuViewOptions, mnuFileArchive, mnuViewPStatus, mnuViewCStatus, mnuTallixMover, mnuHelpAbout}) {
        // The dialog has to belong to the editor whichever window was active, or closing it could
        // lead to the other window.
        for (QWidget *front : {editor->window(), static_cast<QWidget *>(main.get())}) {  // by key, by mouse
            front->activateWindow();
            ASSERT_TRUE(QTest::qWaitForWindowActive(front));
            QTimer::singleShot(0, [&] {
                QWidget *dialog = QApplication::activeModalWidget();
                EXPECT_EQ(dialog->parent(), editor) << dialog->objectName().toStdString();
                dialog->close();
            });
            main->commands().run(command);
        }
    }
}

TEST_F(EditorTest, ShowsAndHidesItsStatusBar) {
    const int height = editor->height();
    editor->TurnOnTheStatusBar(false);
    EXPECT_LT(editor->height(), height);
    editor->TurnOnTheStatusBar(true);
    EXPECT_EQ(editor->height(), height);
}

TEST_F(EditorTest, KeepsItsSizeAndShowsMoreRecordsWhenItIsHigher) {
    for (const auto tab : {RecordEditor::Sites, RecordEditor::Accounts, RecordEditor::Cards}) {
        editor->setCurrentTab(tab);
        editor->resize(1000, 700);
        // The grid takes up the full 100 pixels that the window gains.
        const int listed = editor->grid(tab).height();
        editor->resize(1000, 800);
        EXPECT_EQ(editor->grid(tab).height(), listed + 100) << tab;
    }
    editor->resize(700, 650);
    // The size has to survive the end of one main window and the start of the next.
    main.reset();
    openConsole();
    EXPECT_EQ(editor->size(), QSize(700, 650));
}

TEST_F(EditorTest, AnOpenGaugeDataWindowLosesTheReadingsThatAreArchived) {
    database().execute("INSERT INTO SiteGauge (SiteID) VALUES ('001')");
    database().execute("INSERT INTO SiteTanks (SiteID, TankID) VALUES ('001', '1')");
    database().execute(
        "INSERT INTO SiteTankInventory (SiteID, TankID, InventoryDate) VALUES ('001', '1', '2020-01-01')");
    main->commands().run(Command::mnuViewGT);
    const Grid *readings = nullptr;
    for (QWidget *window : main->otherWindows()) {
        if (window->objectName() != "frmSiteGaugeData") continue;
        QTest::keyClick(window->findChild<QWidget *>("cmbSites"), Qt::Key_Down);
        readings = window->findChild<Grid *>();
    }
    ASSERT_EQ(readings->model()->rowCount(), 1);
    // Runs while the archive dialog is open and removes the reading directly; the gauge window has
    // to notice by itself once the dialog is gone.
    QTimer::singleShot(0, [this] {
        database().execute("DELETE FROM SiteTankInventory");
        QApplication::activeModalWidget()->close();
    });
    main->commands().run(Command::mnuFileArchive);
    EXPECT_TRUE(waitUntil([&] { return readings->model()->rowCount() == 0; }, 5000));
}

TEST_F(EditorTest, OpensBelowTheToolbarThatAPanelHasPushedDown) {
    editor->close();
    main->move(0, 40);
    main->commands().run(Command::mnuViewSite);
    // bottom() is the last pixel row inside the frame, so one more is the first free row below it.
    EXPECT_EQ(editor->y(), main->frameGeometry().bottom() + 1);
}
