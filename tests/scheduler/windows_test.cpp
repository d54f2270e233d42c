/*
 * Drives the scheduler's windows through their widgets, found by object name, and checks what
 * reaches the schedule, the message boxes and the event list. A test saves events first, opens one
 * window over them, clicks or types, and reads the result back with stored or rows. The fixture
 * holds that window, a log of the messages shown and the reply that each of them gets, so a test
 * sets the reply before the step that asks. Modal windows block their caller, so their input is
 * queued with a zero timer beforehand. Time moves only when a test passes it on the fixture's
 * clock.
 */
#include "domain/settingskeys.h"
#include "fixture.h"
#include "platform/forms/controls.h"
#include "platform/forms/desktop.h"
#include "platform/system/wholefile.h"
#include "scheduler/core/exportdescription.h"
#include "scheduler/editor/frmevent.h"
#include "scheduler/windows/databases.h"
#include "scheduler/windows/eventlist.h"
#include "scheduler/windows/mainwindow.h"
#include "tests/platform/accesskeys.h"
#include "tests/platform/redtext.h"

#include <QAction>
#include <QLabel>
#include <QPushButton>
#include <QSignalSpy>
#include <QTabWidget>
#include <QTest>
#include <QTimer>

using namespace scheduler;

namespace {
// Nine fields parted by semicolons. The first is True, so the two limits after it stay empty, and
// the last is the path of the file.
constexpr char exportAll[] = "True;;;False;False;False;False;1;/tmp/t.csv";

// Holds one window at a time: opening the next builds it first and then destroys the one before,
// so references from control or openMain end there.
class Windows : public Scheduler {
protected:
    // Buttons and check boxes need no type argument. A missing name, or a widget of another class,
    // throws with that name as its text, which fails the test instead of following a null pointer.
    // A window must be open already.
    template <class T = QAbstractButton>
    T &control(const char *name) {
        T *found = window->findChild<T *>(name);
        if (!found) throw std::runtime_error(name);
        return *found;
    }
    // An id of 0 stands for a new event, since stored ids start at 1. A failed load is reported,
    // but the window is shown all the same.
    void edit(int id = 0) {
        auto editor = std::make_unique<frmEvent>(schedule, files);
        EXPECT_TRUE(id ? editor->LoadEvent(stored(id)) : editor->LoadNewEventDefaults());
        window = std::move(editor);
        window->show();
    }
    // The text is set from code, so the signal edited is emitted by hand to let the window react
    // as it does to a choice of the user.
    void choose(const char *list, const QString &entry) {
        control<DropDown>(list).setCurrentText(entry);
        emit control<DropDown>(list).edited();
    }
    // Selects from code, without a mouse, and adds to the rows already selected where the list
    // allows several. The row has to exist.
    void select(const char *list, const QString &row) {
        control<QTreeWidget>(list).findItems(row, Qt::MatchExactly).at(0)->setSelected(true);
    }
    // Sends real mouse events to the viewport. The row is scrolled into view first, because its
    // rectangle is measured in the viewport; the click lands 9 pixels right of its corner and 8
    // below. With twice, a double-click follows the single one.
    void click(const char *name, const QString &row, bool twice = false) {
        auto &list = control<QTreeWidget>(name);
        const QTreeWidgetItem *item = list.findItems(row, Qt::MatchExactly).at(0);
        list.scrollToItem(item);
        const QPoint place = list.visualItemRect(item).topLeft() + QPoint(9, 8);
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, place);
        if (twice) QTest::mouseDClick(list.viewport(), Qt::LeftButton, {}, place);
    }
    // Keys go in at the cursor and replace only selected text, so a second call adds to the name:
    // NIGHT and then 2 give NIGHT2.
    void type(const QString &name) { QTest::keyClicks(&control<QLineEdit>("txtName"), name); }
    // A successful save hides the window, so one that is still visible means refusal. A disabled
    // button ignores click, which gives false as well.
    bool save() {
        control("cmdOK").click();
        return !window->isVisible();
    }
    frmMain &openMain() {
        window = std::make_unique<frmMain>(files, schedule, *engine, clock);
        window->show();
        return static_cast<frmMain &>(*window);
    }
    // Puts each row into one line: on or off from the check box in column 0, then the texts of
    // columns 1 to 6 with a bar before each.
    QStringList rows() {
        QStringList lines;
        for (QTreeWidgetItemIterator row(&control<QTreeWidget>("lvwEvents")); *row; ++row) {
            lines += (*row)->checkState(0) ? "on" : "off";
            for (int field = 1; field < 7; ++field) lines.last() += '|' + (*row)->text(field);
        }
        return lines;
    }

    std::unique_ptr<QWidget> window;
    QStringList told;
    // Read at the moment a message appears, so a test may change it between two steps.
    QMessageBox::StandardButton answer = QMessageBox::Ok;
    // Optional, so that a test can reset it and meet the real boxes. Being the last member it is
    // destroyed first, before the log and the reply that its function uses.
    std::optional<MessageAnswers> answers{[this](const ShownMessage &message) {
        told += message.text;
        return answer;
    }};
};
}  // namespace

TEST_F(Windows, ANewPollNeedsANameAndASiteAndStartsInTheFuture) {
    edit();
    control<NumberField>("txtRetries").setValue(4);
    // Passes through every type before settling on one, so that anything left over from another
    // type would show in the stored event or as a message.
    for (const QString &type : offeredTypes()) choose("cboTypes", type);
    choose("cboTypes", "Poll Site");
    type("Night");
    EXPECT_FALSE(control("cmdOK").isEnabled());
    // Picked in reverse, yet stored in order as 001,003.
    select("lvwSites", "003");
    select("lvwSites", "001");
    for (const char *choice : {"chkPollTankGauge", "optRegular"}) control(choice).click();
    control<DateField>("dtpStartingAtDate").setDate({2026, 10, 31});
    control<DateField>("dtpStartingAtTime").setTime({2, 30, 17});
    choose("cboFreq", "Months");
    ASSERT_TRUE(save());

    const KELTEvent event = stored(1);
    EXPECT_EQ(QStringList({event.EventType, event.Parameters, event.Options, event.Interval}),
              QStringList({"Poll Site", "001,003", "30,P", "Months"}));
    // The start entered lies in the past, so it moves on by whole months until it is ahead of the
    // clock, which stands at 1 January 2027. Each step goes from the last date: 31 October, 30
    // November, 30 December, 30 January. The 17 seconds are dropped.
    EXPECT_EQ(event.StartTime, at("2027-01-30T02:30"));
    EXPECT_TRUE(event.Enabled && event.Forever && event.PollATG && event.Retries == 4 && event.Every == 1);
    EXPECT_EQ(told, QStringList());
}

TEST_F(Windows, ANewCardBackupTakesAllBanks) {
    edit();
    choose("cboTypes", "Backup Cards");
    type("Cards");
    control("chkAllSites").click();
    ASSERT_TRUE(save());
    // No bank was touched, so the 14 flags show what a new event starts with.
    EXPECT_EQ(stored(1).Options, QString(14, 'Y'));
}

// Loading and saving must be exact inverses for these types. Only the name is changed in between,
// so any other difference comes from the editor itself.
TEST_F(Windows, EachTypeComesBackAsItWasStored) {
    const std::tuple<TextEntry, const char *, const char *> cases[] = {
        {Text::TypePollSite, "All Sites", "30,P,C"},
        {Text::TypeCardsBackup, "002,003", "YNNNNNNNNNNNNY"},
        {Text::TypeTankGauge, "003", "30"},
        {Text::TypePrintReport, "Account List;C;P;M,1;M,1,Card List;C;P;1;2", "C,MPG"},
        {Text::TypeExport, exportAll, "kept"},
    };
    for (const auto &[kind, parameters, options] : cases) {
        KELTEvent event = daily(text(kind), kind, parameters);
        event.Options = options;
        // With an end nine days after the start, the last day has to survive the round trip too,
        // not just the endless default.
        event.Forever = false;
        event.EndTime = event.StartTime.addDays(9);
        const int id = schedule.save(event);
        edit(id);
        // The button stays disabled until something differs from the stored event; the id typed
        // into the name is that change.
        EXPECT_FALSE(control("cmdOK").isEnabled());
        type(QString::number(id));
        ASSERT_TRUE(save()) << parameters;
        EXPECT_EQ(stored(id).Parameters, parameters);
        EXPECT_EQ(stored(id).Options, options);
        EXPECT_EQ(std::tuple(stored(id).StartTime, stored(id).EndTime, stored(id).Forever),
                  std::tuple(event.StartTime, event.EndTime, false));
    }
}

TEST_F(Windows, NoAccessKeyOfTheEditorHasTwoMeanings) {
    main().execute("UPDATE SystemSettings SET AnyR410 = TRUE");
    // Covers the editor for a new event and for a stored one, as the two are loaded by different
    // methods.
    for (const int id : {0, schedule.save(daily("old"))}) {
        edit(id);
        auto &tabs = control<QTabWidget>("mstEventTabs");
        for (const QString &type : offeredTypes()) {
            choose("cboTypes", type);
            // What is in view can depend on the type and on the current tab, so each pairing is
            // checked.
            for (int tab = 0; tab < tabs.count(); ++tab) {
                tabs.setCurrentIndex(tab);
                EXPECT_EQ(ambiguousCaptions(*window, true), QStringList());
            }
        }
    }
}

TEST_F(Windows, ALogoutAsksAboutAnEditedEvent) {
    edit(schedule.save(daily("Night")));
    answer = QMessageBox::No;
    // Nothing has been edited yet, so a reply of No must not hold up the logout. The same reply
    // stops it once the name has changed.
    EXPECT_TRUE(mayLogOut());
    type("Day");
    EXPECT_FALSE(mayLogOut());
    answer = QMessageBox::Yes;
    EXPECT_TRUE(mayLogOut());
    EXPECT_TRUE(window->isVisible()) << "another program may still cancel the logout";
}

TEST_F(Windows, ANameInUseAndATimeThatNeverComesAreQuestioned) {
    schedule.save(daily("Night"));
    edit();
    // Names are compared without regard to case, so NIGHT collides with Night.
    type("NIGHT");
    control("chkAllSites").click();
    EXPECT_FALSE(save());
    EXPECT_EQ(told.last(), "Event name already in use.");

    // Makes the name NIGHT2, which is free, so the next refusal has another cause: an event that
    // would never run.
    type("2");
    answer = QMessageBox::Cancel;
    EXPECT_FALSE(save());
    control("optRegular").click();
    control("chkUntil").click();
    EXPECT_FALSE(save()) << "the start has moved past the last day";
    answer = QMessageBox::Ok;
    EXPECT_TRUE(save());
    // Once for each of the three saves since the name was changed, two cancelled and one accepted.
    // The accepted event is stored switched off.
    EXPECT_EQ(told.filter("Event will never execute").size(), 3);
    EXPECT_FALSE(stored(2).Enabled);
}

// Builds the chain head, middle, tail and then tries to hang head behind other events. Besides the
// chain there is a tank gauge event and a command file.
TEST_F(Windows, LinksAreKeptToExportsAndReportsAndOutOfCircles) {
    const int head = schedule.save(daily("head", Text::TypeExport, exportAll));
    follower("tail", follower("middle", head, false), false);
    schedule.save(daily("gauges", Text::TypeTankGauge));
    // This id hides the fixture's member of the same name within the test; edit still uses the
    // member.
    const int files = schedule.save(daily("files", Text::TypeCmdFile));
    edit(head);
    // The two are tail and files, both chosen below. Missing are head itself, middle, which
    // already has a follower, and the tank gauge event.
    ASSERT_EQ(control<DropDown>("cboNames").count(), 2);
    control("optLink").click();
    choose("cboTypes", "Poll Site");
    EXPECT_EQ(told.last(), "This event type cannot be linked.");
    EXPECT_EQ(control<DropDown>("cboTypes").currentText(), "Export Transactions");

    choose("cboNames", "tail");
    // The box follows the chosen predecessor without a click: off for tail, on for files, as the
    // stored event shows later.
    EXPECT_FALSE(control("chkOnlyAfterSuccess").isChecked());
    // Refused because head, middle and tail would then follow one another in a circle.
    EXPECT_FALSE(save());
    choose("cboNames", "files");
    EXPECT_TRUE(save());
    EXPECT_TRUE(stored(head).OnlyAfterSuccess);
    EXPECT_EQ(stored(files).LinkToNext, head);

    // Read after the link was made, so this copy carries LinkToNext and saving it does not cut the
    // link. Only the type changes, to one that is not offered for a new link.
    KELTEvent predecessor = stored(files);
    predecessor.EventType = text(Text::TypeTankGauge);
    schedule.save(predecessor);
    edit(head);
    type("2");
    EXPECT_TRUE(save());
    EXPECT_EQ(stored(head).LinkToPrevious, files) << "a gauge poll keeps the follower that it has";
}

TEST_F(Windows, AReportWithoutItsParametersIsDropped) {
    // Without a GuiLink the report counts as complete with no parameters, so only Account List
    // raises the question. Cancel keeps the editor open; No saves and leaves that report out.
    main().execute("UPDATE CannedControl SET GuiLink = NULL WHERE RptName = 'Card List'");
    edit(schedule.save(daily("print", Text::TypePrintReport)));
    select("lvwPredefined", "Card List");
    select("lvwPredefined", "Account List");
    answer = QMessageBox::Cancel;
    EXPECT_FALSE(save());
    answer = QMessageBox::No;
    EXPECT_TRUE(save());
    EXPECT_EQ(stored(1).Parameters, "Card List;P");
}

TEST_F(Windows, AClickChangesOneChoiceAndLeavesTheOthers) {
    const int poll = schedule.save(daily("poll", Text::TypePollSite, "001,002"));
    edit(poll);
    // Each click turns one row over: 003 is added and 001 taken out, while 002 stays, so 001,002
    // becomes 002,003.
    click("lvwSites", "003");
    click("lvwSites", "001");
    QTest::keyClicks(&control<QTreeWidget>("lvwSites"), "002");  // only goes there
    ASSERT_TRUE(save());
    EXPECT_EQ(stored(poll).Parameters, "002,003");

    KELTEvent reports =
        daily("print", Text::TypePrintReport, "Account List;C;P;A;B,Card List;C;P;0*;9*,Site List;C;P;0*;9*");
    reports.Options = "C";
    const int print = schedule.save(reports);
    edit(print);
    QStringList asked;
    // Must be called before the step that opens the criteria window. That step blocks until the
    // window closes, and the timer fires inside its event loop. The text is captured by value
    // because the lambda runs after enter has returned.
    const auto enter = [&](const char *first) {
        QTimer::singleShot(0, [&asked, first] {
            QWidget *criteria = QApplication::activeModalWidget();
            ASSERT_TRUE(criteria);
            asked += criteria->windowTitle();
            criteria->findChild<DropDown *>("CmbFrom")->setEditText(first);
            criteria->findChild<QAbstractButton *>("CmdOK")->click();
        });
    };
    enter("A*");
    control("cmdParameters").click();
    enter("0012");
    click("lvwPredefined", "Card List", true);
    enter("002");
    click("lvwPredefined", "Site List");
    control("cmdParameters").click();
    EXPECT_EQ(asked, QStringList({"Account List", "Card List", "Site List"}));
    for (const char *keys : {"Card List", " Site List", " "}) {  // takes out both, and no row on the way
        QTest::keyClicks(&control<QTreeWidget>("lvwPredefined"), keys);
        // Outlasts the interval in which keys are gathered into one search text, so the space that
        // begins the next keys acts on the current row instead of extending the search.
        QTest::qWait(QApplication::keyboardInputInterval() + 50);
    }
    ASSERT_TRUE(save());
    // Only the lower limit was entered, so A becomes A* and the upper limit B stays.
    EXPECT_EQ(stored(print).Parameters, "Account List;C;P;A*;B");
}

TEST_F(Windows, TheDefaultDatabaseIsOfferedForAMissingOne) {
    KELTEvent event = daily("poll", Text::TypePollSite, "001");
    event.MainDBPath = "/nowhere/x.mdb";
    const int id = schedule.save(event);
    answer = QMessageBox::No;
    EXPECT_FALSE(frmEvent(schedule, files).LoadEvent(stored(id)));
    answer = QMessageBox::Yes;
    edit(id);
    EXPECT_TRUE(save());
    EXPECT_EQ(stored(id).MainDBPath, files.DefaultDBPath);

    // An empty function puts the fixture's replies out of action for this scope, so a real box
    // opens. The Enter queued for it must not accept the default database.
    const MessageAnswers realBoxes({});
    QTimer::singleShot(0, [] { QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_Return); });
    EXPECT_FALSE(askForDefaultDatabase(window.get(), event.MainDBPath)) << "an Enter too many";
}

TEST_F(Windows, ADamagedScheduleIsRepairedOnRequestAndItsLossesAreTold) {
    Settings settings(SettingsKey::Database);
    settings.set(SettingName::DatabaseFolder, files.MainDBFolder);
    settings.set(SettingName::DatabaseName, files.MainDBName);
    schedule.save(daily("night"));
    // Byte offset of the root page of the Events table. Pages count from 1, so root page 3 with
    // pages of 4096 bytes begins at 8192.
    const int events =
        column(files.SchedDBPath,
               "SELECT (rootpage - 1) * page_size FROM sqlite_schema, pragma_page_size WHERE name = 'Events'")
            .at(0)
            .toInt();
    // Overwrites the page header, without which SQLite cannot read the table, and keeps the length
    // of the file.
    replaceWholeFile(files.SchedDBPath, readWholeFile(files.SchedDBPath).replace(events, 8, "garbage!"));

    answer = QMessageBox::No;
    EXPECT_FALSE(prepareDatabases());
    answer = QMessageBox::Yes;
    EXPECT_TRUE(prepareDatabases());
    EXPECT_TRUE(told.value(told.size() - 1).contains("Damaged KELT.mdb")) << qPrintable(told.join('\n'));
    EXPECT_NO_THROW(schedule.save(daily("again")));
}

TEST(ExportDescription, TellsEachField) {
    EXPECT_EQ(DescribeExportParams("False;from;to;False;True;0;-1;15;/t.csv"),
              "Export all transactions made between\nfrom\n and \nto\n\nExclude\n\t- network authorized "
              "transactions\n\n"
              "Save exported data in 'Norland Frieght' file type called \n/t.csv\n\n"
              "After successful export mark chosen transactions\nas 'Exported to Fleet'\n");
    // Four fields in place of nine give an empty text, not a partial one.
    EXPECT_EQ(DescribeExportParams("True;;;"), "");
}

TEST_F(Windows, TheListShowsAndSwitchesEvents) {
    KELTEvent night = daily("night"), old = daily("old", Text::TypeSystemBackup);
    night.Description = "two\r\nlines";
    old.Every = 0;
    // Saved before old but listed below it: rows do not come in the order of their ids.
    follower("after", schedule.save(night), true);
    schedule.save(old);
    openMain();
    EXPECT_EQ(
        rows(),
        QStringList({"on|night|Friday, 01/01/2027 at 12:01 PM|Unknown|Export Transactions|1 Days|two lines",
                     "off|old|Friday, 01/01/2027 at 12:01 PM|Unknown|Unknown Event Type|Once|",
                     "on|after|after successful finish of night|Unknown|Export Transactions||"}));
    auto &list = control<QTreeWidget>("lvwEvents");
    // Clicks the check boxes of old and after. The first was off and must still be off; the second
    // goes from on to off.
    for (const int row : {1, 2}) {
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {},
                          list.visualItemRect(list.topLevelItem(row)).topLeft() + QPoint(9, 8));
        QCoreApplication::processEvents();
    }
    EXPECT_TRUE(rows()[1].startsWith("off") && rows()[2].startsWith("off"));
    EXPECT_EQ(control<QLabel>("Status").text(), "Waiting for  'night'");

    // Carries the clock past 12:01, when night is due. Its next run is a day later, which moves it
    // below old to row 1.
    clock.pass(5min);
    EXPECT_EQ(converted, QStringList("night"));
    EXPECT_TRUE(rows()[1].contains("01/02/2027 at 12:01 PM|Success"));

    answer = QMessageBox::Yes;
    // One key more than there are events: the fourth finds an empty list and must not ask.
    for (int event = 0; event < 4; ++event) QTest::keyClick(&list, Qt::Key_Delete);
    EXPECT_EQ(told.size(), 3);
    EXPECT_EQ(control<QLabel>("Status").text(), "Idle");
    EXPECT_FALSE(control<QAction>("mnuEditEdit").isEnabled());
}

TEST_F(Windows, TheListNamesTheEventThatKeepsOthersFromRunning) {
    KELTEvent once = daily("once");
    once.Every = 0;
    const int first = schedule.save(once);
    const int second = follower("second", first, true), third = follower("third", second, false);
    KELTEvent circle = daily("circle");
    // The id that round gets below, as the fifth event saved. The two then follow each other, and
    // the search for a cause along the predecessors still has to end.
    circle.LinkToPrevious = 5;
    follower("round", schedule.save(circle), false);
    // Records a successful run without the converter. An event with Every at 0 is switched off by
    // it.
    const auto run = [&](int id) { schedule.UpdateDB({stored(id), Text::ResultSuccess}); };
    const auto dueTimes = [&] {
        openMain();
        QStringList shown;
        for (const char *name : {"second", "third", "round"})
            shown += control<QTreeWidget>("lvwEvents").findItems(name, Qt::MatchExactly, 1).at(0)->text(2);
        return shown.join('|');
    };
    const QString afterFirst = "after successful finish of once", afterSecond = "after finish of second",
                  inCircle = "|after finish of circle", never = "Never: 'once' is switched off (%1)";
    // The run switches once off, but second may still take its turn. After that turn second can
    // never run again, and after its own turn neither can third, whose row names once, the head of
    // the chain, and not second.
    run(first);
    EXPECT_EQ(dueTimes(), afterFirst + '|' + afterSecond + inCircle) << "their turn has come";
    run(second);
    EXPECT_EQ(dueTimes(), never.arg(afterFirst) + '|' + afterSecond + inCircle);
    run(third);
    EXPECT_EQ(dueTimes(), never.arg(afterFirst) + '|' + never.arg(afterSecond) + inCircle);
}

TEST_F(Windows, TheFirstSizeShowsHowTheNightWent) {
    onConvert = [](const QString &) { return 1; };
    EXPECT_EQ(resultOf(daily("Nightly poll of all sites in the county")), "Failed");
    follower("Bills", 1, true);
    openMain();
    auto &list = control<QTreeWidget>("lvwEvents");
    // The right edge of the result column must lie within the viewport, so that a failure shows
    // without scrolling.
    EXPECT_LE(list.columnViewportPosition(3) + list.columnWidth(3), list.viewport()->width());
    EXPECT_TRUE(hasRedText(list, list.model()->index(0, 3)));
    EXPECT_FALSE(hasRedText(list, list.model()->index(1, 3)));
    const auto &state = control<QLabel>("Status");
    EXPECT_GE(state.width(), state.sizeHint().width()) << qPrintable(state.text());
}

TEST_F(Windows, AFollowerLeftAloneIsSwitchedOnWithATime) {
    const int gone = schedule.save(daily("gone"));
    KELTEvent event = daily("left", Text::TypeExport, exportAll);
    event.LinkToPrevious = gone;
    event.Every = 0;
    const int left = schedule.save(event);
    schedule.remove(gone);
    // Queued before the toggle, which opens the editor modally. The keys go to whichever widget
    // has the focus, so the editor has to open with the date ready for typing; the time stays at
    // 12:00.
    QTimer::singleShot(0, [&] {
        QWidget *editor = QApplication::activeModalWidget();
        ASSERT_TRUE(editor);
        QTest::keyClicks(editor->focusWidget(), "02/01/2027");
        editor->findChild<QAbstractButton *>("cmdOK")->click();
    });
    openMain();
    control<QAction>("mnuEditToggle").trigger();
    EXPECT_EQ(told,
              QStringList("The event that 'left' followed has been deleted. Choose when it is to run."));
    EXPECT_TRUE(stored(left).Enabled);
    EXPECT_EQ(stored(left).StartTime, at("2027-02-01T12:00"));
}

TEST_F(Windows, NothingOpensWhileTheConverterWorks) {
    schedule.save(daily("night"));
    engine->Reschedule();
    openMain();
    const auto pressDelete = [this] { QTest::keyClick(&control<QTreeWidget>("lvwEvents"), Qt::Key_Delete); };
    // Presses Delete in the middle of a conversion and returns 0 for success. The same key asks
    // its question once the converter is done, which shows that it was held back and not merely
    // dead.
    onConvert = [&](const QString &) { return pressDelete(), 0; };
    clock.pass(1min);
    EXPECT_EQ(converted.size(), 1);
    EXPECT_EQ(told.size(), 0);
    pressDelete();
    EXPECT_EQ(told.size(), 1);
}

TEST_F(Windows, ThePastDueQuestionAnswersItselfAfterAMinute) {
    KELTEvent event = daily("early");
    event.StartTime = at("2027-01-01T00:00");
    schedule.save(event);
    answer = QMessageBox::No;
    EXPECT_EQ(openMain().CheckPastDueEvents(), clock.now());
    EXPECT_TRUE(told.value(0).endsWith("\"early\"\t scheduled for 12:00:00 AM"));

    // Now the real question opens, and the queued minute passes while it waits. The result is the
    // time of the missed event, whereas No gave the present time.
    answers.reset();
    QTimer::singleShot(0, [this] { clock.pass(1min); });
    EXPECT_EQ(openMain().CheckPastDueEvents(), at("2027-01-01T00:00"));
}

TEST_F(Windows, ClosingMinimisesAndOnlyAConfirmedExitStops) {
    schedule.save(daily("night"));
    engine->Reschedule();
    const QSignalSpy stopped(&*engine, &Engine::stopped);
    openMain().close();
    EXPECT_TRUE(window->isVisible() && window->isMinimized()) << "there is no tray here";
    EXPECT_TRUE(control<QAction>("mnuPopRestore").isEnabled()) << "but it may come";
    for (const auto reply : {QMessageBox::No, QMessageBox::Yes}) {
        answer = reply;
        control<QAction>("mnuFileExit").trigger();
        // The comparison yields 0 or 1, so the count must be 0 after No and 1 after Yes.
        EXPECT_EQ(stopped.size(), reply == QMessageBox::Yes);
    }
}

TEST(Autostart, FollowsTheProgramAndKeepsSetUpsApart) {
    const Scratch config;
    qputenv("XDG_CONFIG_HOME", config.path({}).toLocal8Bit());
    // The space and the dollar sign in the path put the quoting of the entry to the test. Another
    // settings file counts as another set-up and stays off.
    Autostart("/old/Kelt", "/a $b/settings.ini").turn(true);
    EXPECT_FALSE(Autostart("/old/Kelt", "/other/settings.ini").isOn());

    Autostart moved("/new/Kelt", "/a $b/settings.ini");
    moved.followProgram();
    QFile entry(QDir(config.path("autostart")).entryInfoList(QDir::Files).value(0).filePath());
    ASSERT_TRUE(entry.open(QFile::ReadOnly));
    // The dollar sign carries two backslashes: one quotes it within the argument, and the desktop
    // entry format doubles that one.
    EXPECT_TRUE(
        entry.readAll().endsWith(R"(Exec=env "HALCYON_SETTINGS=/a \\$b/settings.ini" "/new/Kelt" -hidden)"
                                 "\n"));
    moved.turn(false);
    EXPECT_FALSE(moved.isOn());
}
