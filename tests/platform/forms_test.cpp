/*
 * Works the forms toolkit with synthetic keys, clicks and events, and reads the results back from
 * the controls. Most tests lay out a TestForm, act on it as an operator would and compare values,
 * focus or a list of what was called. A modal box holds up its caller, so whatever answers it is
 * put on a timer before the box opens. The tests share one process: those that change the palette
 * or PATH put it back.
 */
#include "platform/forms/desktop.h"
#include "platform/forms/form.h"
#include "platform/forms/grid.h"
#include "platform/forms/operation.h"
#include "platform/forms/textviewer.h"
#include "platform/system/wholefile.h"
#include "testform.h"
#include "texts/console/editor.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QDir>
#include <QLabel>
#include <QListWidget>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>
#include <QTemporaryFile>
#include <QTest>
#include <QTimer>
#include <QToolButton>
#include <QToolTip>
#include <QWheelEvent>

TEST(Texts, AreFoundByNameAndByNumber) {
    using namespace console;
    // A text is found by its name or by its number in a table; a number that is not in the table
    // gives a result that counts as false. Without access keys, a single & goes and a doubled one
    // becomes one.
    EXPECT_EQ(text(Text::SaveTabQuestion), "tab window has been changed.\n\nWould you like to save it ?");
    EXPECT_EQ(text(findText(Text::editorTable, 5520)), "&Sites");
    EXPECT_FALSE(findText(Text::editorTable, 505));
    EXPECT_EQ(withoutAccessKey("Sa&ve && close"), "Save & close");
}

TEST(TextField, RestrictsWhatTheOperatorEnters) {
    struct Case {
        const char *keys;
        QString entered, taken;
    };
    // The pattern is tried on one character at a time: what does not match is dropped and the rest
    // goes on, so "a1-2." leaves "12" under Digits. In the last case all 16 characters match and
    // the length cuts them to 12.
    const Case cases[] = {
        {Keys::Digits, "a1-2.", "12"},
        {Keys::Phone, "(555) 01-2x", "(555) 01-2"},
        {Keys::AlphaNum, "A#b,-./@ 9", "Ab,-./@ 9"},
        {"[^/]", "a/b", "ab"},
        {"[*0-9]", "0123456789012345", "012345678901"},  // at most 12
    };
    for (const Case &c : cases) {
        TestForm form(textField("txt", "Text:", 12).keys(c.keys));
        auto *field = form.control<TextField>("txt");
        form.type("txt", c.entered);
        EXPECT_EQ(field->text(), c.taken) << c.keys;
    }
}

/// Chooses Paste in the control's own menu.
static void pasteByMenu(QWidget *control) {
    // The timer is set before the menu opens, so it works whether sending the event returns at
    // once or waits in the menu. The text is compared by its beginning, as Qt puts the shortcut
    // after it.
    QTimer::singleShot(0, control, [] {
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        for (QAction *action : menu->actions())
            if (action->text().startsWith("&Paste")) action->trigger();
        menu->close();
    });
    QContextMenuEvent menuKey(QContextMenuEvent::Keyboard, {}, control->mapToGlobal(QPoint()));
    QApplication::sendEvent(control, &menuKey);
    QApplication::processEvents();
}

// Pasting goes past the filter for keys: ã and # stay although AlphaNum refuses # from the
// keyboard. A line break inside becomes a space and the one at the end goes. The result has 15
// characters, so of the second paste 5 fit into the 20.
TEST(TextField, TakesWhatIsPastedAsItIs) {
    TestForm form(column({textField("txt", "Text:", 20).keys(Keys::AlphaNum), comboBox("list", "List:", 20),
                          numberField("number", "Number:", 1, 99), dateField("date", "Date:")}));
    auto *field = form.control<TextField>("txt");
    QApplication::clipboard()->setText("São Paulo #1\r\nSP\n");
    QTest::keySequence(field, QKeySequence::Paste);
    EXPECT_EQ(field->text(), "São Paulo #1 SP");
    pasteByMenu(field);
    EXPECT_EQ(field->text(), "São Paulo #1 SPSão P") << "as much as it has room for";

    // The number and date fields take the same text, although it is neither a number nor a date.
    // textFieldOf() gets at the line edit in each control.
    for (const char *name : {"list", "number", "date"}) {
        textFieldOf(form.control(name))->clear();
        pasteByMenu(form.control(name));
        EXPECT_EQ(textFieldOf(form.control(name))->text(), "São Paulo #1 SP") << name;
    }
}

TEST(TextField, ShowsTheBeginningOfALongTextAndASecretOnlyWithin) {
    TestForm form(column({textField("txt", "Text:").width(5), textField("pin", "PIN:").secret()}));
    auto *text = form.control<TextField>("txt"), *pin = form.control<TextField>("pin");
    EXPECT_EQ(pin->echoMode(), QLineEdit::Password);
    // Typing into the next field takes the focus away from this one, and that puts its cursor back
    // to the beginning.
    form.type("txt", "longer than the field is wide");
    form.type("pin", "1234");
    // The echo mode says Password, yet the digits are legible as long as the field has the focus.
    // They are hidden once it moves on, which the last line checks.
    EXPECT_EQ(pin->displayText(), "1234");
    EXPECT_EQ(text->cursorPosition(), 0);
    // The second round sets the same text again. QLineEdit puts the cursor at the end each time,
    // even if the text has not changed, so the field cannot rely on a change to bring it back.
    for (int time = 0; time < 2; ++time) {
        text->setText("and so is this, which the program sets");
        EXPECT_EQ(text->cursorPosition(), 0);
    }
    text->setFocus();
    EXPECT_NE(pin->displayText(), "1234");
}

// A dialog whose parent is a bar at the top edge has to open over the middle of the screen, not on
// the bar. A window fixed at twice the screen's size must be cut down when it is shown. With a
// splash in the middle, a box must open beside it.
TEST(Windows, StayOffTheSplashAndTheEdgeAndFitTheScreen) {
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    QWidget bar;
    bar.setGeometry(0, 0, 600, 60);
    bar.show();
    QDialog question(&bar), huge, notice;
    question.resize(300, 120);
    question.show();
    EXPECT_TRUE(question.geometry().contains(screen.center()));
    layOut(&huge, textField("txt", "Text:"));
    huge.setFixedSize(screen.size() * 2);
    huge.show();
    EXPECT_LT(huge.height(), screen.height());

    QWidget splash(nullptr, Qt::SplashScreen);
    splash.setGeometry(QRect(screen.center() - QPoint(200, 100), QSize(400, 200)));
    splash.show();
    notice.resize(300, 100);
    notice.show();
    EXPECT_FALSE(notice.geometry().intersects(splash.geometry()));
}

TEST(TextFiles, AreShownWhereTheDesktopHasNoViewer) {
    QTemporaryFile log;
    ASSERT_TRUE(log.open());
    // The byte FC is ü in the ANSI code page and invalid as UTF-8, so the viewer has to decode the
    // file as ANSI.
    log.write("Site 001: M\xfcller\n");
    log.flush();
    const QByteArray path = qgetenv("PATH");
    // With this path no external viewer can be found, which leaves the window of our own. The old
    // path comes back before anything is checked, so a failure cannot leave it changed.
    qputenv("PATH", "/nowhere");
    openTextFile(log.fileName());
    qputenv("PATH", path);
    QStringList shown;
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (window->objectName() != "frmTextViewer") continue;
        shown << window->findChild<QPlainTextEdit *>()->toPlainText();
        window->close();
    }
    // processEvents() leaves deferred deletions alone here, so they are sent by name. Otherwise
    // closed windows could live on into the next tests.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(shown, QStringList("Site 001: Müller\n"));
}

TEST(Operation, KeepsWhatWouldDisturbItWaiting) {
    QObject owner;
    QString done;
    QDialog question;
    {
        // Two things hold the calls back in turn: the operation until the end of this block, then
        // the modal box until it is closed. They then run in the order they were given, "ab".
        const Operation operation;
        whenIdle(&owner, [&] { done += 'a'; });
        // This owner is gone at the end of the block, before the queue can run, so its call is
        // dropped and no 'x' appears.
        QObject leaves;
        whenIdle(&leaves, [&] { done += 'x'; });
        whenIdle(&owner, [&] { done += 'b'; });
        QCoreApplication::processEvents();
        question.setModal(true);
        question.show();
    }
    QCoreApplication::processEvents();
    EXPECT_EQ(done, "");
    question.close();
    EXPECT_TRUE(waitUntil([&] { return done == "ab"; }, 5000));
}

TEST(Form, DropsAPressThatComesAfterABoxHasOpened) {
    int presses = 0;
    TestForm form(button("cmdNew", "&New", [&] { ++presses; }));
    auto *cmdNew = form.control<QPushButton>("cmdNew");
    // The click still arrives while the box is open, and this plain connection closes the box with
    // it; otherwise showMessage() would not return. The action given to button() must not run for
    // the same click.
    QObject::connect(cmdNew, &QPushButton::clicked, [] { QApplication::activeModalWidget()->close(); });
    cmdNew->animateClick();  // as a screen reader does
    showMessage(&form, "Delete this record?");
    EXPECT_EQ(presses, 0);
}

// Qt answers an access key with an animated click, which takes effect a moment later. Alt+P right
// after Alt+D would then find the box unticked and print "simplex".
TEST(Form, AnAccessKeyActsBeforeTheNextKey) {
    QString printed;
    TestForm form(column({checkBox("chkDuplex", "&Duplex"), button("cmdPrint", "&Print", [&] {
                              printed =
                                  form.control<QCheckBox>("chkDuplex")->isChecked() ? "duplex" : "simplex";
                          })}));
    QTest::keyClick(&form, Qt::Key_D, Qt::AltModifier);
    QTest::keyClick(&form, Qt::Key_P, Qt::AltModifier);
    EXPECT_EQ(printed, "duplex");

    QTimer::singleShot(0, [] {
        // The box can be gone as soon as N has been taken, so the pointer is guarded. If N were
        // still pending, Return would reach the default button first.
        const QPointer<QWidget> box = QApplication::activeModalWidget();
        QTest::keyClick(box, Qt::Key_N);
        if (box) QTest::keyClick(box, Qt::Key_Return);
    });
    EXPECT_EQ(ask(&form, "Delete this record?"), QMessageBox::No);
}

TEST(Form, TheSecondHalfOfADoubleClickHitsNothingNew) {
    QStringList pressed;
    // The inner function copies the name, because the parameter is gone by the time a button is
    // pressed. The list is held by reference and has to outlive the forms.
    const auto note = [&](const char *name) { return [&pressed, name] { pressed << name; }; };
    auto *bold = new QToolButton;
    bold->setObjectName("bold");
    bold->setCheckable(true);
    bold->setProperty("takesOneClick", true);
    TestForm form(column({
        bold,
        buttons({button("next", "&Next", note("next")), okButton("ok", "&OK", note("ok")),
                 button("new", "Ne&w",
                        [&] {
                            pressed << "new";
                            form.control<QPushButton>("new")->setText("&Save");
                        })}),
    }));
    TestForm list(buttons({button("select", "&Select", note("select"))}));
    QMenu menu;
    menu.popup({});

    // Each case is a click on the first widget and the second half of a double click on the other
    // one. Next and New act on both, while OK acts once. A button in another window gets nothing
    // from it. The menu's case has to come first, because the menu is still open only then.
    const struct {
        QWidget *first, *second;
        QStringList pressed;
    } cases[] = {
        {&menu, form.control("ok"), {"ok"}},  // the first only closes the menu
        {form.control("next"), form.control("next"), {"next", "next"}},
        {form.control("ok"), form.control("ok"), {"ok"}},
        {form.control("new"), form.control("new"), {"new", "new"}},
        {form.control("next"), list.control("select"), {"next"}},
        {bold, bold, {}},
    };
    for (const auto &[first, second, expected] : cases) {
        pressed.clear();
        // The point lies outside the menu, so the click closes it without choosing anything. The
        // press that follows counts as a first one, and OK acts on it.
        QTest::mouseClick(first, Qt::LeftButton, {}, first == &menu ? QPoint(-9, -9) : QPoint());
        QTest::mouseDClick(second, Qt::LeftButton);
        QTest::mouseRelease(second, Qt::LeftButton);
        EXPECT_EQ(pressed, expected) << second->objectName().toStdString();
    }
    // One double click must toggle the button once. A second toggle would have switched it off
    // again.
    EXPECT_TRUE(bold->isChecked());
}

TEST(List, AClickThatMovesALittleIsForTheRowThatWasPressed) {
    QListWidget list;
    for (int site = 0; site < 99; ++site) list.addItem(QString::number(site));
    list.show();
    // The press is on the lowest line of the row, so moving down by even one pixel is already in
    // the next row. The mouse goes as far as way, then to released, and can be held there for wait
    // milliseconds.
    const auto slide = [&](int row, int way, int released, int wait = 0) {
        const QPoint pressed = list.visualItemRect(list.item(row)).bottomLeft() + QPoint(9, 0);
        QTest::mousePress(list.viewport(), Qt::LeftButton, {}, pressed);
        QTest::mouseMove(list.viewport(), pressed + QPoint(0, way));
        QTest::mouseMove(list.viewport(), pressed + QPoint(0, released));
        QTest::qWait(wait);
        QTest::mouseRelease(list.viewport(), Qt::LeftButton, {}, pressed + QPoint(0, released));
        return list.selectedItems().size();
    };
    list.setCurrentRow(0);
    slide(0, 3, 3);
    EXPECT_TRUE(list.item(0)->isSelected()) << "it was chosen already";

    list.scrollToItem(list.item(50), QAbstractItemView::PositionAtTop);
    // The row stands at the top and the button stays down for 400 ms, long enough for a list that
    // takes this for a drag to scroll away under the mouse.
    slide(50, 2, 3, 400);
    EXPECT_EQ(list.currentRow(), 50) << "at the edge, a drag scrolls the list";

    list.setSelectionMode(QAbstractItemView::MultiSelection);
    const int drag = QApplication::startDragDistance();
    // The drag distance decides: 3 pixels still mean the pressed row, the full distance takes in
    // the next one as well. Going the full distance and back to 2 pixels gives one row again,
    // although that point is still in the next row.
    for (const auto &[way, released, rows] : {std::tuple(3, 3, 1), {drag, drag, 2}, {drag, 2, 1}}) {
        list.clearSelection();
        EXPECT_EQ(slide(55, way, released), rows) << way << " and " << released;
    }
}

TEST(List, ATickBoxTakesTheClickAtItsEdgeOnAScaledScreen) {
    QListWidget list;
    auto *site = new QListWidgetItem("012", &list);
    site->setCheckState(Qt::Unchecked);
    list.show();
    QStyleOptionViewItem row;
    row.initFrom(&list);
    row.rect = list.visualItemRect(site);
    row.features = QStyleOptionViewItem::HasCheckIndicator;
    // This is the last pixel that belongs to the tick box, so a position that is off by one misses
    // it.
    const QPoint edge =
        list.style()->subElementRect(QStyle::SE_ItemViewItemCheckIndicator, &row, &list).bottomRight();

    // There a window's corner can lie between two whole positions.
    const QPointF global = list.viewport()->mapToGlobal(QPointF(edge)) + QPointF(0.6, 0.6);
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        QMouseEvent click(type, edge, global, Qt::LeftButton, Qt::LeftButton, {});
        // The mark makes the event look as if it came from the window system. sendEvent() would
        // take it off again, so notify() is called directly.
        QSpontaneKeyEvent::setSpontaneous(&click);
        qApp->notify(list.viewport(), &click);
    }
    EXPECT_EQ(site->checkState(), Qt::Checked);
}

// The message is given no parent and still stands on the form. Closing the form would normally
// delete it and its box with it, while showMessage() is still waiting inside. The deletion has to
// wait until the box is gone.
TEST(Windows, OutliveTheBoxThatStandsOnThem) {
    const QPointer<TestForm> form = new TestForm(textField("txt", "Text:", 4));
    form->setAttribute(Qt::WA_DeleteOnClose);
    QTimer::singleShot(0, [&] {
        QWidget *box = QApplication::activeModalWidget();
        EXPECT_EQ(box->parent(), form);
        form->close();
        // The form gets 100 ms in which it could wrongly be deleted. The box is the timer's
        // context, so the call is dropped if the box goes first.
        QTimer::singleShot(100, box, &QWidget::close);
    });
    showMessage(nullptr, "No report data available.");
    // The form is still there when showMessage() returns; it goes later, from the event loop.
    EXPECT_TRUE(form);
    EXPECT_TRUE(waitUntil([&] { return !form; }, 5000));
}

// Neither the filter nor the length of 4 applies to setText(), so a letter and five characters
// stay. They do apply to what is typed next: at five characters "2" is refused; after two
// Backspaces "M10" has room for one more, and of "25" just the 2 goes in.
TEST(TextField, ShowsWhateverTheProgramSets) {
    TestForm form(textField("txt", "Text:", 4).keys(Keys::Digits));
    auto *field = form.control<QLineEdit>("txt");
    field->setText("M1000");
    EXPECT_EQ(field->text(), "M1000");
    field->end(false);
    QTest::keyClicks(field, "2");
    EXPECT_EQ(field->text(), "M1000");
    QTest::keyClick(field, Qt::Key_Backspace);
    QTest::keyClick(field, Qt::Key_Backspace);
    QTest::keyClicks(field, "25");
    EXPECT_EQ(field->text(), "M102");
}

TEST(Form, EnterMovesOnThroughTheFieldsAsWritten) {
    TestForm form(column({
        row({textField("one", "1:"),
             group("frame", "Frame", {dropDown("two", "2:", {{"a"}, {"b"}}), checkBox("three", "3")})}),
        dateField("four", "4:"),
        notesField("five", "5:"),
        buttons({okButton("ok", "&OK", [] {}), cancelButton("cancel", "&Cancel")}),
    }));
    form.control("one")->setFocus();
    // Enter goes through the group in the order it was written. In the notes it makes a new line
    // instead, so the focus ends there.
    for (const char *name : {"one", "two", "three", "four", "five"}) {
        EXPECT_EQ(form.focused(), name);
        QTest::keyClick(form.focusWidget(), Qt::Key_Return);
    }
    EXPECT_EQ(form.focused(), "five");  // a new line
    EXPECT_EQ(form.control<QPlainTextEdit>("five")->toPlainText(), "\n");

    // Enter follows the new order, which puts the notes before the drop-down and leaves out the
    // others.
    form.fields().setOrder({"one", "five", "two"});
    form.control("one")->setFocus();
    QTest::keyClick(form.control("one"), Qt::Key_Return);
    EXPECT_EQ(form.focused(), "five");

    form.control<QLineEdit>("one")->setText("all of it");
    form.control("one")->setFocus();
    EXPECT_EQ(form.control<QLineEdit>("one")->selectedText(), "all of it");
    form.control("five")->setFocus();
    // The release of a mouse click would normally leave a cursor and no selection. A click that
    // brings the focus has to select everything, as setFocus() does.
    QTest::mouseClick(form.control("one"), Qt::LeftButton);
    EXPECT_EQ(form.control<QLineEdit>("one")->selectedText(), "all of it");
}

TEST(Form, OnlyTheOperatorsChangesCount) {
    TestForm form(column({
        textField("text", "Text:"),
        notesField("notes", "Notes:"),
        dropDown("list", "List:", {{"One", 1}, {"Two", 2}, {"Three", 3}}),
        comboBox("combo", "Combo:", 2, {{"10"}, {"20"}}),
        numberField("number", "Number:", 0, 9),
        dateField("date", "Date:"),
        dateField("expiry", "Expiry:").optional(),
        checkBox("check", "Check"),
    }));
    QStringList edited;
    QObject::connect(&form.fields(), &Fields::edited,
                     [&](QWidget *control) { edited << control->objectName(); });

    // The combo box takes "15", which is not in its list. The optional date is set to null and
    // then to a date, so that both directions are read back.
    const std::pair<const char *, Value> values[] = {
        {"text", "abc"}, {"notes", "a\nb"},
        {"list", 2},     {"combo", "15"},
        {"number", 7},   {"date", QDate(2026, 2, 28)},
        {"expiry", {}},  {"expiry", QDate(2027, 1, 31)},
        {"check", true},
    };
    for (const auto &[name, value] : values) {
        setControlValue(form.control(name), value);
        EXPECT_EQ(controlValue(form.control(name)), value) << name;
    }
    // The setters of the controls themselves send change signals too, and these must not be taken
    // for the operator's either.
    form.control<DateField>("date")->setDate(QDate(2026, 3, 1));
    form.control<NumberField>("number")->setValue(8);
    form.control<QPlainTextEdit>("notes")->setPlainText("other");
    EXPECT_EQ(edited, QStringList());
    EXPECT_FALSE(form.fields().changed());

    form.type("text", "x");
    form.type("notes", "x");
    // The list stands at Two, so the first Down reaches the last entry and the second changes
    // nothing. That is why "list" is in the result once.
    QTest::keyClick(form.control("list"), Qt::Key_Down);
    QTest::keyClick(form.control("list"), Qt::Key_Down);  // stands on the last entry already
    form.type("combo", "5");
    QTest::keyClick(form.control("number"), Qt::Key_Up);
    QTest::keyClick(form.control("date"), Qt::Key_Up);
    // Space takes the tick off the optional date, so its value is null at the end.
    QTest::keyClick(form.control("expiry"), Qt::Key_Space);
    // The point is near the left edge, on the tick box itself, as a click in the empty part beside
    // the text might not count.
    QTest::mouseClick(form.control("check"), Qt::LeftButton, {}, {8, form.control("check")->height() / 2});
    EXPECT_EQ(edited, QStringList({"text", "notes", "list", "combo", "number", "date", "expiry", "check"}));
    EXPECT_TRUE(form.fields().changed());
    EXPECT_TRUE(controlValue(form.control("expiry")).isNull());
}

TEST(Form, ACheckHoldsTheOperatorButNeverCancel) {
    // asked counts how often the check has run. Tab, the click on the other field, the mouse on OK
    // and click() make four, and all are refused while the name is empty.
    int pressed = 0, cancelled = 0, asked = 0;
    TestForm form(column({
        textField("name", "&Name:").check([&] {
            ++asked;
            return !form.control<QLineEdit>("name")->text().isEmpty();
        }),
        textField("other", "Other:"),
        buttons({okButton("ok", "&OK", [&] { ++pressed; }),
                 cancelButton("cancel", "&Cancel", [&] { ++cancelled; })}),
    }));
    form.control("name")->setFocus();
    QTest::keyClick(form.control("name"), Qt::Key_Tab);
    EXPECT_EQ(form.focused(), "name");
    QTest::mouseClick(form.control("other"), Qt::LeftButton);
    EXPECT_EQ(form.focused(), "name");
    QTest::mouseClick(form.control("ok"), Qt::LeftButton);
    EXPECT_EQ(form.focused(), "name");
    // This press does not move the focus, so leaving the field cannot trigger the check. The
    // button has to run it.
    form.control<QPushButton>("ok")->click();  // as its access key does
    EXPECT_EQ(pressed, 0);
    EXPECT_EQ(asked, 4);

    form.control("other")->setFocus();  // the program may go where it likes
    EXPECT_EQ(form.focused(), "other");
    form.control("name")->setFocus();
    // Esc counts as Cancel, which gives two with the click. Neither runs the check, or an operator
    // with an empty name could not get out.
    QTest::keyClick(form.control("name"), Qt::Key_Escape);
    QTest::mouseClick(form.control("cancel"), Qt::LeftButton);
    EXPECT_EQ(cancelled, 2);
    EXPECT_EQ(asked, 4);

    form.control("name")->setFocus();
    // Disabling a field takes the focus away from it, which must not count as leaving it.
    form.control("name")->setEnabled(false);
    EXPECT_EQ(asked, 4) << "nobody can mend a locked field";
    form.control("name")->setEnabled(true);

    form.type("name", "x");
    QTest::mouseClick(form.control("ok"), Qt::LeftButton);
    EXPECT_EQ(pressed, 1);
}

TEST(DropDown, TypingFindsAnEntryOrLeavesTheChoiceAsItWas) {
    QApplication::setKeyboardInputInterval(0);  // every pause is long for Qt's own search
    TestForm form(column({dropDown("list", "List:",
                                   {{"0010, Roads"},
                                    {"0020, Parks"},
                                    {"0030, Police"},
                                    {"Diesel"},
                                    {"Diesel 2"},
                                    {"Unleaded"},
                                    {"Unleaded Plus"},
                                    {"Ellis"},
                                    {"Larson"},
                                    {"Lloyd"},
                                    {"Long"}}),
                          dropDown("events", "Events:", {{"Poll"}, {"Print"}, {"Poll Gauge"}})}));
    auto *list = form.control<QComboBox>("list"), *events = form.control<QComboBox>("events");
    QTest::keyClicks(events, "poll");
    // No entry begins with 0021, so this search stays unfinished. The repetition after Home shows
    // that it can be typed afresh.
    QTest::keyClicks(list, "0021");
    QTest::keyClick(list, Qt::Key_Home);
    QTest::keyClicks(list, "0021");
    QTest::qWait(2100);  // the operator reads
    QTest::keyClick(events, Qt::Key_Backspace);  // takes nothing back: that search has found its entry
    QTest::keyClicks(events, "p");
    EXPECT_EQ(events->currentText(), "Print") << "the next one";
    QTest::keyClicks(events, "oll");
    EXPECT_EQ(events->currentText(), "Poll");
    EXPECT_TRUE(QToolTip::isVisible()) << "the same number, typed again";
    // The unfinished search has outlived the pause: Backspace turns 0021 into 002, and the 0
    // completes 0020. The space after it then opens the list, as the entry has already been found.
    QTest::keyClick(list, Qt::Key_Backspace);
    QTest::keyClicks(list, "0 ");
    EXPECT_EQ(list->currentText(), "0020, Parks");
    EXPECT_TRUE(list->view()->isVisible()) << "Space";
    list->hidePopup();

    // Each case starts at Diesel. A repeated letter steps on: "uu" reaches Unleaded Plus, "uUu"
    // goes round to Unleaded, and "lll" passes Larson and Lloyd to Long. Text that fits nothing
    // restores the choice, so "ux" ends at Diesel although the u alone had found Unleaded.
    const char *cases[][2] = {
        {"0030", "0030, Police"}, {"0010, r", "0010, Roads"}, {"0025", "Diesel"},
        {"00303", "Diesel"},      {"000", "Diesel"},          {"unleaded p", "Unleaded Plus"},
        {"uu", "Unleaded Plus"},  {"uUu", "Unleaded"},        {"ux", "Diesel"},
        {"du", "Unleaded"},       {"dun", "Diesel"},          {"00u", "Diesel"},
        {"lll", "Long"},          {"lon", "Long"},            {"lee", "Diesel"},
    };
    for (const auto &[typed, chosen] : cases) {
        for (const bool isOpen : {false, true}) {
            list->setCurrentText("Diesel");
            if (isOpen) list->showPopup();
            // An open list gets the keys in its view instead of the box. Both ways must lead to
            // the same entry, with Return to take it from the view.
            QTest::keyClicks(isOpen ? list->view() : form.control("list"), typed);
            if (isOpen) QTest::keyClick(list->view(), Qt::Key_Return);
            EXPECT_EQ(list->currentText(), chosen) << typed << isOpen;
        }
    }
}

TEST(Fields, KeepTheirValuesWhenTheWheelTurnsOverThem) {
    TestForm form(column({dropDown("list", "List:", {{"One"}, {"Two"}}),
                          numberField("number", "Number:", 1, 9), dateField("date", "Date:")}));
    for (const char *name : {"list", "number", "date"}) {
        QWidget *field = form.control(name);
        field->setFocus();
        const Value before = controlValue(field);
        // Both directions are needed, because a control at the first entry or lowest value could
        // not move one way in any case.
        for (const int turn : {-120, 120}) {
            QWheelEvent wheel(QPointF(5, 5), field->mapToGlobal(QPointF(5, 5)), {}, {0, turn}, Qt::NoButton,
                              Qt::NoModifier, Qt::NoScrollPhase, false);
            QApplication::sendEvent(field, &wheel);
            EXPECT_EQ(controlValue(field), before) << name;
        }
    }
}

TEST(Fields, StayLegibleWhenTheDesktopTurnsDark) {
    TestForm form(
        column({textField("text", "Text:").disabled(), numberField("number", "Number:", 1, 9).disabled(),
                textField("total", "Total:").readOnly()}));
    const QPalette bright = QApplication::palette();
    // White text on a black base. The fields must take up the new colors even when disabled or
    // read-only: the text has to come out in the lighter half and the base in the darker one.
    QApplication::setPalette(
        QPalette(Qt::white, Qt::black, Qt::gray, Qt::black, Qt::gray, Qt::white, Qt::black));
    QApplication::processEvents();
    for (const char *name : {"text", "number", "total"}) {
        const QPalette colors = textFieldOf(form.control(name))->palette();
        EXPECT_GT(colors.color(QPalette::Disabled, QPalette::Text).lightness(), 128) << name;
        EXPECT_LT(colors.color(QPalette::Base).lightness(), 128) << name;
    }
    QApplication::setPalette(bright);
}

TEST(Form, EscClosesAnOpenListBeforeTheWindow) {
    TestForm form(column({dropDown("list", "List:", {{"One", 1}}), cancelButton("cancel", "Cancel")}));
    auto *list = form.control<QComboBox>("list");
    QTest::keyClick(list, Qt::Key_Space);
    QTest::keyClick(list->view(), Qt::Key_Escape);
    EXPECT_FALSE(QApplication::activePopupWidget());
    // The first Esc goes to the open list and must stop there. The second one, sent to the closed
    // list, works as Cancel and closes the window.
    ASSERT_TRUE(form.isVisible());
    form.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    QTest::keyClick(list, Qt::Key_Escape);
    EXPECT_FALSE(form.isVisible());
}

TEST(Form, ALabelFollowsItsControl) {
    // The label of a control that is hidden from the start must be hidden too, not just when
    // hide() is called later.
    TestForm form(column({textField("one", "&One:"), textField("two", "Two:").hidden()}));
    QLabel *label = labelOf(form.control("one"));
    ASSERT_TRUE(label);
    form.control("one")->setEnabled(false);
    EXPECT_FALSE(label->isEnabled());
    form.control("one")->hide();
    EXPECT_FALSE(label->isVisible());
    form.control("one")->setEnabled(true);
    form.control("one")->show();
    EXPECT_TRUE(label->isVisible() && label->isEnabled());
    EXPECT_FALSE(labelOf(form.control("two"))->isVisible());
}

TEST(Form, AFieldOfFixedWidthStaysAtItsLabel) {
    TestForm form(column({textField("one", "One:").width(5)}));
    // The spare width has to go to the right of the field, not between it and its label.
    form.resize(600, 100);
    EXPECT_LT(form.control("one")->x(), 100);
}

TEST(Form, ADisabledFieldLooksLikeTheOthersAlsoWhenItIsReadOnly) {
    const QPalette usual = QApplication::palette();
    // The three colors differ, so a read-only field that took another color for its background
    // would not match the plain one.
    QPalette dark(QColor(60, 60, 60), QColor(30, 30, 30));
    dark.setColor(QPalette::Base, QColor(80, 80, 80));
    QApplication::setPalette(dark);
    TestForm form(column({textField("one", "One:").disabled(), textField("two", {}).readOnly().disabled()}));
    const auto back = [&](const char *name) { return form.control(name)->palette().color(QPalette::Base); };
    EXPECT_EQ(back("one"), back("two"));
    QApplication::setPalette(usual);
}

TEST(Form, CanRefuseToClose) {
    TestForm form(column({textField("one", "One:"), buttons({cancelButton("cancel", "&Cancel")})}));
    // While the form refuses, neither its Cancel button nor a close event may hide it, and the
    // event has to stay unaccepted. Once it agrees, accept() closes it with its own result.
    form.closable = false;
    QTest::mouseClick(form.control("cancel"), Qt::LeftButton);
    EXPECT_TRUE(form.isVisible());
    EXPECT_EQ(form.asked, Closing::ByProgram);

    QCloseEvent closeBox;
    QSpontaneKeyEvent::setSpontaneous(&closeBox);
    QApplication::sendEvent(&form, &closeBox);
    EXPECT_TRUE(form.isVisible());
    EXPECT_FALSE(closeBox.isAccepted());

    form.closable = true;
    form.accept();
    EXPECT_FALSE(form.isVisible());
    EXPECT_EQ(form.result(), QDialog::Accepted);
}

TEST(Form, StandsWhereItStoodLast) {
    const Settings settings("Software\\Test\\Forms");
    const auto show = [&](QWidget &window) {
        // Stored places are 15 times the pixels: 1500, 3000, 6000 and 4500 give a window at 100,
        // 200 of 400 by 300. These are the defaults for the first time; later windows find what
        // the earlier ones saved.
        rememberPlace(&window, settings, "frm", {1500, 3000}, {6000, 4500});
        window.show();
    };
    {
        QWidget first(nullptr, Qt::FramelessWindowHint);
        show(first);
        EXPECT_EQ(QRect(first.pos(), first.size()), QRect(100, 200, 400, 300));
        first.move(50, 60);
        first.resize(500, 350);
        first.close();
        // The left edge at 50 is saved as 50 times 15.
        EXPECT_EQ(settings.number("frmLeft"), 750);
    }
    {
        QWidget second(nullptr, Qt::FramelessWindowHint);
        show(second);
        EXPECT_EQ(QRect(second.pos(), second.size()), QRect(50, 60, 500, 350));
        second.move(70, 80);
        // A minimized or maximized window must not overwrite its normal place, so the move to 70,
        // which would be 1050, is not saved.
        second.showMinimized();
        second.close();
        EXPECT_EQ(settings.number("frmLeft"), 750);
        second.showMaximized();
        second.close();
        EXPECT_EQ(settings.number("frmLeft"), 750);
    }
    {
        QWidget third(nullptr, Qt::FramelessWindowHint);
        rememberPlace(&third, settings, "frm", {1500, 3000}, {6000, 4500});
        // A size set between rememberPlace() and show() is no choice of the operator's. The stored
        // width stays 7500 and does not become 300 times 15, which is 4500.
        third.resize(300, 200);  // it gives way to another window
        third.show();
        third.close();
        EXPECT_EQ(settings.number("frmWidth"), 7500);
    }
    // This is 10000 pixels. The window keeps its position and gives up height until its lower edge
    // is on the screen.
    Settings(settings).set("frmHeight", 150000);
    {
        QWidget tooHigh(nullptr, Qt::FramelessWindowHint);
        show(tooHigh);
        EXPECT_EQ(tooHigh.pos(), QPoint(50, 60));
        EXPECT_LT(tooHigh.geometry().bottom(), tooHigh.screen()->availableGeometry().bottom());
    }
    // This is 100000 pixels to the right, off the screen, so here the position has to give way.
    Settings(settings).set("frmLeft", 1500000);
    QWidget last(nullptr, Qt::FramelessWindowHint);
    show(last);
    EXPECT_TRUE(QGuiApplication::primaryScreen()->availableGeometry().contains(last.frameGeometry()));
}

TEST(InstanceLock, HoldsForARunningProgramButNotInACopyOfItsFolder) {
    const QDir folder(Settings::folder());
    QString file;
    QByteArray content;
    {
        const InstanceLock running("Test");
        file = folder.filePath(folder.entryList({"*.Test.*"}).value(0));
        // The content is read while the lock is held, as the file is rewritten from it below after
        // the lock has ended.
        content = readWholeFile(file);
        QTest::qWait(1100);
        EXPECT_TRUE(InstanceLock("Test").isHeldByAnother());
    }
    const QList<QByteArray> lines = content.split('\n');
    // The first two lines stay and the next two change, so the file looks like one that came along
    // from another computer. Such a lock must not count as held.
    replaceWholeFile(file, lines[0] + '\n' + lines[1] + "\nold-pc\n" + QByteArray(32, 'f') + "\n\n");
    QTest::qWait(1100);
    EXPECT_FALSE(InstanceLock("Test").isHeldByAnother());
}

TEST(Messages, AreAnsweredByATest) {
    QApplication::setApplicationName("Halcyon");
    QStringList shown;
    // The answers hold as long as this object exists. Without a title a message takes the
    // application's name, which is why that is set first.
    const MessageAnswers answers([&](const ShownMessage &message) {
        shown << message.title + ": " + message.text;
        return message.buttons & QMessageBox::No ? QMessageBox::No : QMessageBox::Ok;
    });
    EXPECT_EQ(ask(nullptr, "Save?"), QMessageBox::No);
    showMessage(nullptr, "Saved.", QMessageBox::Information, "Editor");
    EXPECT_EQ(shown, QStringList({"Halcyon: Save?", "Editor: Saved."}));
}

TEST(Steps, GoOnAfterAFailureAndReportIt) {
    QStringList told;
    // showErrors() tells both handlers and then runs the follow-up step. logErrors() tells just
    // the second one, also about a standard exception, and ignoreErrors() tells neither. Each
    // returns false after a failure, and the test goes on.
    setErrorHandlers([&](const Error &error, const QString &) { told << "show " + error.text(); },
                     [&](const Error &error, const QString &source) { told << source + " " + error.text(); });
    const auto fail = [] { throw Error(ErrorNumber::DuplicateKey, "in use"); };
    EXPECT_FALSE(showErrors("frm/save", fail, [&] { told << "next"; }));
    EXPECT_FALSE(logErrors("frm/load", [] { throw std::runtime_error("odd"); }));
    EXPECT_FALSE(ignoreErrors(fail));
    EXPECT_TRUE(logErrors("frm/load", [] {}));
    EXPECT_EQ(told, QStringList({"show in use", "frm/save in use", "next", "frm/load odd"}));
}

TEST(Waits, KeepTimersAlive) {
    bool done = false;
    QTimer::singleShot(5, [&] { done = true; });
    // The timer can fire only if the wait runs the event loop. The 5000 ms are a limit that is not
    // normally reached; the next wait uses up its 5 ms and gives false.
    EXPECT_TRUE(waitUntil([&] { return done; }, 5000));
    EXPECT_FALSE(waitUntil([] { return false; }, 5));
    waitFor(0);
}
