/*
 * Types into real forms as an operator would and checks which dates, times and numbers are taken,
 * and in what form. Keys go to the widget that has the focus, so the tests also cover how the
 * focus moves between fields. The fixture answers message boxes with OK and collects their texts,
 * which shows whether a refusal was announced. Place switches time zone and locale for a scope,
 * since both influence how an entry is read. Later tests cover pasting, date limits, the calendar
 * and radio buttons.
 */
#include "platform/forms/typeddates.h"
#include "testform.h"

#include <ctime>
#include <QApplication>
#include <QCalendarWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>

namespace {
/// The operator's zone and locale, for the length of a scope.
class Place {
public:
    // The members are initialized before this body runs, so they hold the former zone and locale
    // by the time that moveTo changes them.
    Place(const QByteArray &zone, const QLocale &locale) { moveTo(zone, locale); }
    ~Place() { moveTo(m_zone, m_locale); }

private:
    static void moveTo(const QByteArray &zone, const QLocale &locale) {
        qputenv("TZ", zone);
        // Makes the C library take up the changed TZ.
        tzset();
        QLocale::setDefault(locale);
    }
    const QByteArray m_zone = qgetenv("TZ");
    const QLocale m_locale;
};

class Typing : public testing::Test {
protected:
    /// Each key goes where the focus is by then.
    static void press(const QString &keys) {
        // The keys must be Latin-1 characters; another one would turn into a zero here.
        for (const QChar key : keys) QTest::keyClick(QApplication::focusWidget(), key.toLatin1());
    }
    static void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(QApplication::focusWidget(), key, modifiers);
    }

    QStringList told;

private:
    // Declared after told, so it is destroyed first and its callback cannot reach a list that is
    // gone.
    const MessageAnswers m_answers{[this](const ShownMessage &message) {
        told << message.text;
        return QMessageBox::Ok;
    }};
};

enum Kind { Date, Time, Whole, Decimal, Spinner };

// Each kind gets the same name and label, so that one test body and one message filter serve them
// all.
LayoutItem fieldFor(Kind kind) {
    if (kind == Whole) return textField("field", "&Entry:", 2).wholeNumber();
    if (kind == Decimal) return textField("field", "&Entry:").decimalNumber();
    if (kind == Spinner) return numberField("field", "&Entry:", 1, 99);
    return dateField("field", "&Entry:", kind == Date ? DateField::Date : DateField::Time);
}

// Marks an entry that must not get through; it is also what the test's result holds as long as OK
// has not run.
constexpr const char *refused = "refused";
// What is typed, and the value expected from it. Digits without separators count only if they can
// be split in one way: "3152020" must be 3/15, as there is no month 31, but "1112026" could be
// 1/11 or 11/1. Likewise "2359" needs no AM or PM, while "9:45" does where the clock has twelve
// hours.
constexpr struct {
    const char *locale;
    Kind kind;
    const char *keys, *taken;
} entries[] = {
    {"en_US", Date, "10/15/2026", "2026-10-15"},
    {"en_US", Date, "3/15/2020", "2020-03-15"},
    {"en_US", Date, "03-08-26", "2026-03-08"},
    {"en_US", Date, "12 31 35", "2035-12-31"},
    {"en_US", Date, "12012026", "2026-12-01"},
    {"en_US", Date, "3152020", "2020-03-15"},
    {"en_US", Date, "123126", "2026-12-31"},
    {"en_US", Date, "2026-09-06", "2026-09-06"},  // begins at one o'clock in Santiago
    {"en_US", Date, "1112026", refused},          // January 11 or November 1
    {"en_US", Date, "112026", refused},
    {"en_US", Date, "2/29/2026", refused},
    {"en_US", Date, "15/10/2026", refused},
    {"en_US", Date, "10/15", refused},
    {"en_US", Date, "10/15/202", refused},
    {"en_US", Date, "10/15/0202", refused},
    {"en_US", Date, "1O/15/2026", refused},
    {"en_US", Date, " ", refused},
    {"en_GB", Date, "1/2/2026", "2026-02-01"},
    {"de_DE", Date, "15.10.2026", "2026-10-15"},
    {"de_DE", Date, "01122026", "2026-12-01"},
    {"ja_JP", Date, "20261015", "2026-10-15"},
    {"en_US", Time, "0945a", "09:45:00"},
    {"en_US", Time, "9:45 PM", "21:45:00"},
    {"en_US", Time, "230am", "02:30:00"},
    {"en_US", Time, "12:00 AM", "00:00:00"},
    {"en_US", Time, "12p", "12:00:00"},
    {"en_US", Time, "2359", "23:59:00"},
    {"en_US", Time, "9:45", refused},
    {"en_US", Time, "13:00 AM", refused},
    {"en_US", Time, "9:60 AM", refused},
    {"en_US", Time, "9:45:30 AM", refused},
    {"de_DE", Time, "9:45", "09:45:00"},
    {"de_DE", Time, "0005", "00:05:00"},
    {"de_DE", Time, "24:00", refused},
    {"en_US", Decimal, "1.65", "1.65"},
    {"de_DE", Decimal, "1,65", "1.65"},
    {"de_DE", Decimal, "1.234,5", refused},
    {"en_US", Decimal, "1,65", refused},
    {"en_US", Decimal, ".", refused},
    {"en_US", Decimal, "-3", refused},
    {"en_US", Whole, "12", "12"},
    {"en_US", Whole, ".5", refused},
    {"en_US", Whole, "365", refused},
    {"en_US", Spinner, "14", "14"},
    {"en_US", Spinner, "100", refused},
    {"en_US", Spinner, "0", refused},
};
}  // namespace

TEST_F(Typing, AValueIsTakenOrRefusedAloud) {
    enum Way { Tab, Enter, AccessKey };
    // The whole table runs once for each way of finishing an entry, each time in another zone.
    const std::pair<Way, const char *> rounds[] = {
        {Tab, "America/New_York"}, {Enter, "America/Santiago"}, {AccessKey, "Pacific/Auckland"}};
    for (const auto &[way, zone] : rounds) {
        for (const auto &entry : entries) {
            SCOPED_TRACE(std::string(zone) + ", " + entry.locale + ": " + entry.keys);
            const Place place(zone, QLocale(entry.locale));
            QString taken = refused;
            TestForm form(column({
                fieldFor(entry.kind),
                textField("next", "Next:"),
                okButton("ok", "&OK", [&] { taken = controlValue(form.control("field")).toString(); }),
            }));
            form.fields().letEnterPressOK();
            // An old value that must leave no trace: "9:45" may not borrow its PM, and "0945a"
            // must give 09:45:00, without the 37 seconds.
            if (entry.kind == Time) setControlValue(form.control("field"), QTime(17, 1, 37));

            press(entry.keys);
            if (way == Tab) press(Qt::Key_Tab);
            if (way == Enter) press(Qt::Key_Return);
            // After Tab the focus is on "next" only if the entry was accepted, and then OK is
            // pressed. For AccessKey, click() presses OK without moving the focus first, so the
            // field has to be checked by the press itself.
            if (way == AccessKey || form.focused() == "next") form.control<QPushButton>("ok")->click();

            EXPECT_EQ(taken, QString(entry.taken));
            // No key may spill over into the next field.
            EXPECT_EQ(form.control<QLineEdit>("next")->text(), "");
            // Exactly one message for a refused entry and none for a taken one. The exchange also
            // empties the list for the next entry.
            EXPECT_EQ(std::exchange(told, {}).filter("\"Entry\" takes").size(), taken == refused);
            if (taken != refused) continue;
            EXPECT_EQ(form.focused(), "field");
            // The refused text stays and is selected as a whole, so that typing again replaces it.
            EXPECT_EQ(textFieldOf(form.control("field"))->selectedText().size(), QString(entry.keys).size());
        }
    }
}

TEST_F(Typing, EveryLocaleReadsWhatItWrites) {
    for (const QLocale &locale :
         QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyCountry)) {
        const Place place("UTC", locale);
        // Day and month are both below 13, so a reader that swaps them would give January 2 and
        // fail.
        const QDate date(2026, 2, 1);
        EXPECT_EQ(typedDate(locale.toString(date, dateFormat()), dateFormat()), date)
            << qPrintable(locale.name() + dateFormat());
        // An hour after midnight and one in the evening, the two that a twelve-hour format can
        // confuse when it loses its AM or PM.
        for (const QTime time : {QTime(0, 5), QTime(21, 45)})
            EXPECT_EQ(typedTime(locale.toString(time, timeFormat()), timeFormat()), time)
                << qPrintable(locale.name() + timeFormat());
    }
}

TEST_F(Typing, AGermanDateIsNotMisreadWhereTheMonthComesFirst) {
    const Place place("Europe/Berlin", QLocale("de_DE"));
    // Read by position alone this would become March 4. The points do not fit a format with
    // slashes, so the result is a null date.
    EXPECT_EQ(typedDate("3.4.2027", "MM/dd/yyyy"), QDate());
    EXPECT_EQ(typedDate("3/4/2027", "MM/dd/yyyy"), QDate(2027, 3, 4));
}

TEST_F(Typing, TheKeypadTypesThePointAndWhatIsPastedIsCheckedToo) {
    TestForm form(column({fieldFor(Decimal), textField("next", "Next:")}));
    press("1");
    // The comma of the keypad has to arrive as a point, which makes 1, comma, 65 into 1.65.
    press(Qt::Key_Comma, Qt::KeypadModifier);
    press("65");
    EXPECT_EQ(controlValue(form.control("field")), "1.65");
    QApplication::clipboard()->setText("abc");
    // A paste brings its text in at once and not key by key, so letters must still be caught when
    // Tab leaves the field.
    press(Qt::Key_V, Qt::ControlModifier);
    press(Qt::Key_Tab);
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(form.focused(), "field");
}

TEST_F(Typing, APastedValueBringsNoneOfTheSpaceAroundIt) {
    TestForm form(column({textField("field", "&Entry:", 12)}));
    auto *field = form.control<QLineEdit>("field");
    // Space at both ends goes, also the zero-width, no-break and ideographic kinds. Inside, each
    // special space becomes a plain one, so a thin space followed by a plain one gives two. A text
    // of nothing but space pastes nothing and leaves even the selected "before" in place.
    const std::pair<const char *, const char *> cases[] = {
        {"  Public Works", "Public Works"},
        {"\u200B\u00A02014\u3000\u2060\n", "2014"},
        {"1\u00A0Main\u2009 St", "1 Main  St"},
        {" \t", "before"},
    };
    for (const auto &[copied, pasted] : cases) {
        field->setText("before");
        field->selectAll();
        QApplication::clipboard()->setText(copied);
        press(Qt::Key_V, Qt::ControlModifier);
        EXPECT_EQ(field->text(), pasted);
    }
    // Puts the cursor at the end and drops the selection, so that the paste adds to the text.
    field->end(false);
    QApplication::clipboard()->setText(" 2 ");
    press(Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(field->text(), "before 2 ") << "within a text its space counts";
}

TEST_F(Typing, LimitsApplyToTheFinishedDateAlsoOnAnotherPage) {
    int pressed = 0;
    TestForm form(
        column({tabs("tabs", {{"One", column({fieldFor(Date)})}, {"Two", column({checkBox("box", "Box")})}}),
                okButton("ok", "OK", [&] { ++pressed; })}));
    auto *date = form.control<DateField>("field");
    date->setDateRange({2026, 6, 1}, {2027, 1, 2});
    date->setFocus();
    press("12012026");
    form.control<QPushButton>("ok")->click();
    EXPECT_EQ(pressed, 1);

    // December 1 was within the first range and is now past its end, without a key having been
    // typed.
    date->setDateRange({2026, 6, 1}, {2026, 11, 30});
    // The focus leaves the field before the page changes, so it is the press of OK that must find
    // the bad date on the hidden page.
    form.control("ok")->setFocus();
    form.control<QTabWidget>("tabs")->setCurrentIndex(1);
    form.control<QPushButton>("ok")->click();
    EXPECT_EQ(pressed, 1);
    EXPECT_EQ(told, QStringList("\"Entry\" takes a date from 6/1/2026 to 11/30/2026."));
    // The refusal brings the field's page back to the front, with the entry unchanged.
    EXPECT_TRUE(date->isVisible());
    EXPECT_EQ(date->text(), "12/1/2026");
}

TEST_F(Typing, ArrowsAndCalendarKeepTheTimeOfDayEvenOneThatSummerTimeSkips) {
    TestForm form(column({fieldFor(Date), cancelButton("cancel", "Cancel")}));
    auto *date = form.control<DateField>("field");
    // Home and Up raise the month, which gives March 7; Right in the calendar then gives March 8,
    // 2026. In New York the clocks jump from 2:00 to 3:00 that day, so a conversion through local
    // time could move 2:30.
    date->setValue(Moment{{2026, 2, 7}, {2, 30}});
    press(Qt::Key_Home);
    press(Qt::Key_Up);
    EXPECT_EQ(date->value(), "2026-03-07 02:30:00");
    press(Qt::Key_F4);
    press(Qt::Key_Right);
    press(Qt::Key_Return);
    EXPECT_EQ(date->value(), "2026-03-08 02:30:00");
    EXPECT_FALSE(QApplication::activePopupWidget());
}

TEST(RadioButtons, AreExclusiveBesideThoseOfAFrame) {
    const LayoutItem inner = radioButton("inner", "Inner"), first = radioButton("first", "First");
    // Both are switched on before a form holds them. The click on "second" must then switch off
    // "first", its neighbour, but not "inner", which sits in the frame.
    for (const LayoutItem &item : {inner, first}) setControlValue(item.control.widget, true);
    TestForm form(column({group("frame", "Frame", {inner}), first, radioButton("second", "Second")}));
    form.control<QRadioButton>("second")->click();
    EXPECT_EQ(controlValue(form.control("first")), false);
    EXPECT_EQ(controlValue(form.control("inner")), true);
}
