/*
 * Opens the parameter dialogs of CanTallixInfo against a scratch copy of the template database and
 * compares the criteria string they give with the expected one. The tests go through prompt: it
 * sets the inputs on the component, arms a timer and calls PromptForParameters, which blocks while
 * a dialog is open. The timer then fires inside the dialog's event loop, runs the test's own
 * clicks and closes the dialog, so widgets are reached through control only from the callback
 * handed to prompt. The database and the component are shared by the prompts of one test, so their
 * order can matter.
 */
#include "domain/archive.h"
#include "platform/database/schema.h"
#include "platform/forms/form.h"
#include "platform/system/component.h"
#include "platform/system/files.h"
#include "reports/criteria/cantallixinfo.h"
#include "tests/platform/accesskeys.h"
#include "tests/platform/scratch.h"

#include <QApplication>
#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <QTimer>

namespace {
// The pattern is fixed, without leading zeros, so the default locale has no say in it: 4 July 2024
// gives 7/4/2024.
QString monthFirst(QDate date) {
    return date.toString("M/d/yyyy");
}

class Criteria : public testing::Test {
protected:
    Criteria() {
        QFile::copy(programFolder() + "hfwtmplt.dat", scratch.path("HFW.mdb"));
        db = workspace.open(scratch.path("HFW.mdb"));
        info->dbPath = scratch.path("");
        info->dbName = "HFW.mdb";
    }

    // Sets both signs of an archive, the date property in the database and a file under the
    // archive's name beside it. Tests that need the state before archiving must prompt before
    // calling this.
    void archiveUpTo(QDate day) {
        Schema(db).setProperty("LastArchiveDate", day);
        scratch.file("ARCH OF HFW.mdb", "");
    }

    /// What the dialog gives when the operator has done something in it and pressed OK.
    QString prompt(
        const QString &link, const QString &item, const QString &earlier = {},
        const std::function<void()> &operate = [] {}) {
        info->GuiLink = link;
        info->MenuItem = item;
        info->LastParams = earlier;
        QTimer shown;
        // A timer without an interval fires as soon as an event loop runs, which here is the one
        // of the modal dialog. If PromptForParameters returns without a dialog, the timer dies
        // with this call and operate is not run.
        QObject::connect(&shown, &QTimer::timeout, [&] {
            // Stopped first, because the timer repeats and operate may process events, which would
            // enter this handler again.
            shown.stop();
            dialog = QApplication::activeModalWidget();
            operate();
            // operate may have closed the dialog itself, for instance with the Enter key, and then
            // OK must not be pressed a second time.
            if (dialog->isVisible()) control<QPushButton>("CmdOK").click();
            // Still visible after OK means that the entry was refused. Cancel ends the blocking
            // call, and the refusal shows as an empty result.
            if (dialog->isVisible()) control<QPushButton>("CmdCancel").click();
        });
        shown.start();
        error = info->PromptForParameters();
        return info->GetSelectedParams();
    }

    // The name and the type must both match a child of the dialog, since the result of the search
    // is dereferenced at once. Before the first dialog has been shown there is nothing to search.
    template <class T = QComboBox>
    T &control(const char *name) {
        return *dialog->findChild<T *>(name);
    }

    // Declared before the workspace, the database and the component, so it is destroyed after them
    // and the files outlive their users.
    Scratch scratch;
    Workspace workspace;
    Database db;
    std::unique_ptr<CanTallixInfo> info = createComponent<CanTallixInfo>();
    QWidget *dialog = nullptr;
    int error = 0;
    const QDate today = QDate::currentDate();
};
}  // namespace

TEST_F(Criteria, EachDialogStartsWithItsDefaultsAndWritesTheMonthFirstInEveryCountry) {
    // Kept so that the German default, which writes the day first, does not leak into later tests.
    const QLocale before;
    QLocale::setDefault(QLocale::German);
    const QString from = monthFirst(today.addDays(-1)), to = monthFirst(today);
    // If today is 7/4/2024, this reads "7/3/2024 12:00:00 AM;7/4/2024 11:59:59 PM".
    const QString times = from + " 12:00:00 AM;" + to + " 11:59:59 PM";
    // Link, item and expected string. After the leading semicolon comes A if the archive box is
    // ticked, otherwise C, then P if chkForce is ticked, otherwise V, then the bounds and the
    // period. Link 06 with item S writes a space after each date, which the comparison includes.
    const QString cases[][3] = {
        {"01", "ZA", ";C;V;0*;z*"},
        {"02", "C", ";C;V;0*;9*;current year"},
        {"03", "P", ";C;V;0*;9*;" + today.toString("yyyy;M")},
        {"04", "S", ";C;V;0*;9*;" + from + ';' + to},
        {"05", "A", ";C;V;0*;z*;" + times},
        {"06", "T", ";C;V;" + times},
        {"06", "S", ";C;V;" + from + " ;" + to + ' '},
        {"07", "S", ";C;V;current year"},
        {"08", "S", ";C;V;" + times + ";0"},
    };
    for (const auto &[link, item, written] : cases) EXPECT_EQ(prompt(link, item), written);
    QLocale::setDefault(before);
}

TEST_F(Criteria, RememberedCriteriaCanBeAcceptedAsTheyAreShown) {
    // Without an archive the dialog of link 01 would turn the remembered A into C, and its string
    // would not come back unchanged.
    archiveUpTo(QDate(2024, 6, 30));
    // Link, item, remembered string and expected string. Where the fourth is left out it is null,
    // and the remembered string must come back as it was. Numbers are filled up to the width of
    // their item: product 4 becomes 04, site 1 becomes 001, card 12 becomes 0012, while a lone 0
    // stays. In the old forms a run of z shrinks to z*, a missing C or A becomes C, and 23:59:59
    // becomes 11:59:59 PM.
    const char *cases[][4] = {
        {"01", "A", ";C;P;A-1;B 2"},
        {"02", "S", ";A;P;001;005;1999"},
        {"02", "P", ";C;V;01;16;previous year"},
        {"03", "C", ";A;V;0*;9*;2003;12"},
        {"03", "C", ";C;V;1001;1999;previous month"},
        {"04", "C", ";A;V;0100*;0200*;2/1/2024;2/28/2099"},
        {"05", "A", ";A;V;0*;z*;6/1/2024 1:02:03 PM;6/2/2024 12:00:00 AM"},
        {"05", "A", ";C;V;0*;z*;previous quarter;previous quarter"},
        {"06", "T", ";A;P;today;today"},
        {"07", "P", ";A;P;2023"},
        {"08", "S", ";C;V;12/1/2024 12:00:00 AM;12/31/2024 11:59:59 PM;1"},
        {"08", "S", ";A;P;previous month;previous month;0"},
        // As they were typed.
        {"01", "P", ";C;V;4;12", ";C;V;04;12"},
        {"01", "S", ";C;V;0;1", ";C;V;0;001"},
        {"01", "S", ";C;V;4*;40*"},
        // A scheduled report that has no criteria yet.
        {"05", "S", ";P", ";C;P;0*;9*;yesterday;yesterday"},
        {"08", "S", ";P", ";C;P;today;today;0"},
        // As older versions remembered them.
        {"01", "S", ";P", ";C;P;0*;9*"},
        {"01", "C", ";C;V;;12", ";C;V;0*;0012"},
        {"01", "A", ";V;0;zzzzzzzzzzzzzzzzzzzz;", ";C;V;0;z*"},
        {"05", "S", ";V;0;9zzzzzzzzzzzzzzzzzzz;07/01/2024 00:00:00;07/31/2024 23:59:59",
         ";C;V;0;9*;7/1/2024 12:00:00 AM;7/31/2024 11:59:59 PM"},
    };
    // Run as the operate step, so the captions are checked while each of these dialogs is on the
    // screen.
    const auto showsEachKeyOnce = [this] { EXPECT_EQ(ambiguousCaptions(*dialog), QStringList()); };
    for (const auto &[link, item, earlier, written] : cases)
        EXPECT_EQ(prompt(link, item, earlier, showsEachKeyOnce), QString(written ? written : earlier));
}

TEST_F(Criteria, TheArchiveIsOfferedWhereThereIsOneAndLimitsTheDates) {
    const auto clickArchive = [&] { control<QCheckBox>("chkArchive").click(); };
    // With no archive a click on the box has no effect, and C stays.
    EXPECT_EQ(prompt("07", "S", ";C;V;2023", clickArchive), ";C;V;2023");
    EXPECT_EQ(prompt("03", "S", ";A;V;0*;9*;2023;12"), ";A;V;0*;9*;2023;12");
    // A remembered A is still shown ticked without an archive, so the click takes it away.
    EXPECT_EQ(prompt("07", "S", ";A;V;2023", clickArchive), ";C;V;2023");
    EXPECT_EQ(prompt("01", "S", ";A;V;0*;9*"), ";C;V;0*;9*");

    archiveUpTo(QDate(2024, 6, 30));
    // The day of the last archiving itself is the earliest one allowed outside the archive, so
    // 1/1/2024 moves to 6/30/2024 and not to 7/1/2024.
    EXPECT_EQ(prompt("06", "S", ";C;V;1/1/2024;7/4/2024"), ";C;V;6/30/2024 ;7/4/2024 ");
    // Yesterday and today, the defaults, both lie after the archive's end and are drawn back to
    // it.
    EXPECT_EQ(prompt("06", "S", {}, clickArchive), ";A;V;6/30/2024 ;6/30/2024 ");
    // Outside the archive these dates would be too early, yet they return unharmed once the
    // archive is chosen: the limit must not destroy what was remembered.
    EXPECT_EQ(prompt("06", "S", ";C;V;1/1/2024;5/31/2024", clickArchive), ";A;V;1/1/2024 ;5/31/2024 ");

    // Moves the file name out of dbName into dbPath, so the database and its archive must also be
    // found from a full path alone.
    info->dbPath = scratch.path(std::exchange(info->dbName, {}));
    // With ForcePrint set the click on chkForce cannot switch printing off, hence the P.
    info->ForcePrint = true;
    EXPECT_EQ(prompt("07", "S", ";A;V;2023", [&] { control<QCheckBox>("chkForce").click(); }), ";A;P;2023");
}

TEST_F(Criteria, ListsOfferTheCardsOfTheFilterAndGiveTheirKeys) {
    db.execute("INSERT INTO Account (AcctNum, Name) VALUES ('A1', 'Roads')");
    // Inserted out of order, since the list has to sort by number. The semicolon in a name would
    // split the criteria if more than the key were written, and two cards have no account that
    // exists.
    db.execute(
        "INSERT INTO Card (CardNumber, Name, CardType, AcctNum) VALUES ('0030', 'Truck; red', 'V', 'A1'),"
        " ('0010', 'Ann', 'D', 'A1'), ('0020', NULL, 'S', NULL), ('0025', NULL, 'S', '?')");
    const char *cases[][2] = {
        {"", "0010;0030"}, {"B", "0010;0025"}, {"V", "0030;0030"}, {"E", "0020;0030"}, {"M", "0020;0025"}};
    for (const auto &[filter, bounds] : cases) {
        info->CardFilter = filter;
        // Taking the first and the last entry shows where the filtered list begins and ends; what
        // lies between is not checked.
        const auto pickFirstAndLast = [&] {
            control("CmbFrom").setCurrentIndex(0);
            control("CmbTo").setCurrentIndex(control("CmbTo").count() - 1);
        };
        EXPECT_EQ(prompt("01", "C", {}, pickFirstAndLast), QString(";C;V;") + bounds);
    }
}

TEST_F(Criteria, ATypedAccountKeepsAllItsCharacters) {
    // A comma is part of one number and also stands in a name, so the entry cannot simply be cut
    // at the first comma.
    db.execute(
        "INSERT INTO Account (AcctNum, Name) VALUES ('M', 'Motor pool and shops'), ('M,1', 'Mowers, small')");
    const auto pick = [&] {
        control("CmbFrom").setCurrentIndex(1);
        control("CmbTo").setEditText("M,1,  Mow");
    };
    EXPECT_EQ(prompt("01", "A", {}, pick), ";C;V;M,1;M,1");
    // M,2 is not in the table, and a remembered bound without a match is kept as it stands.
    EXPECT_EQ(prompt("01", "A", ";C;V;M,1;M,2"), ";C;V;M,1;M,2");
    const auto typeHeadings = [&] {
        QTest::keyClicks(&control("CmbFrom"), "M Motor pool and shops");
        control("CmbTo").setEditText("m,1   mowers, small");
    };
    EXPECT_EQ(prompt("01", "A", {}, typeHeadings), ";C;V;M;M,1");

    db.execute(
        "INSERT INTO Account (AcctNum, Name) VALUES ('0020', 'Fire & Rescue'), ('PW', '1st Street'),"
        " ('PW 10', 'Yard')");
    // What is typed and the bound it gives. An entry counts as number plus name only if the rest
    // begins that account's name: "PW 1s" fits "1st Street" and gives PW, while "pw 12" fits
    // nothing and stays, lower case included. A complete number wins, so "pw 10" gives PW 10, and
    // an asterisk keeps the entry a pattern.
    const char *cases[][2] = {{"0020 Fire & Rescue", "0020"},
                              {"0020, fire", "0020"},
                              {"PW 1s", "PW"},
                              {"pw 10", "PW 10"},
                              {"pw 12", "pw 12"},
                              {"PW 1*", "PW 1*"},
                              {"PW1", "PW1"}};
    for (const auto &[entry, bound] : cases) {
        const auto typeEntry = [&, entry = entry] { QTest::keyClicks(&control("CmbFrom"), entry); };
        EXPECT_EQ(prompt("01", "A", {}, typeEntry), QString(";C;V;%1;z*").arg(bound));
    }

    const auto type = [&] {
        // The semicolon separates the criteria, so it is dropped while typing; the other
        // characters, the closing asterisk among them, must survive in both boxes.
        for (const char *box : {"CmbFrom", "CmbTo"}) {
            control(box).lineEdit()->selectAll();
            QTest::keyClicks(&control(box), "PW-12/B, a.@;*");
        }
    };
    EXPECT_EQ(prompt("01", "A", {}, type), ";C;V;PW-12/B, a.@*;PW-12/B, a.@*");
}

TEST_F(Criteria, OkChecksEveryBox) {
    QString title;
    const MessageAnswers answers([&](const ShownMessage &message) {
        title = message.title;
        return QMessageBox::Ok;
    });
    // Item, bound and title of the expected message. Product 16 passes in another test and 17 is
    // refused here; the long account has 21 characters. The last two are refused without a
    // message, so their title stays empty.
    const char *cases[][3] = {{"P", "17", "Product - Validate Error"},
                              {"S", "1234", "Site - Validate Error"},
                              {"A", "123456789012345678901", "Account - Validate Error"},
                              {"A", "a;b", "Account - Validate Error"},
                              {"C", " * ", ""},
                              {"C", "", ""}};
    for (const auto &[item, bound, refusal] : cases) {
        // A silent refusal sets no title, so the one from the case before would otherwise remain.
        title.clear();
        // setEditText goes past the filter on keystrokes, which is how "a;b" can reach the check
        // behind OK at all.
        EXPECT_EQ(prompt("01", item, {}, [&, bound = bound] { control("CmbTo").setEditText(bound); }), "")
            << bound;
        EXPECT_EQ(title, refusal);
    }
}

TEST_F(Criteria, TypingKeepsToTheKeysAndEnterIsOk) {
    const auto type = [&] {
        control("CmbFrom").lineEdit()->selectAll();
        // Leaves 123: the asterisk is not taken before a digit, x and the semicolon are not taken
        // at all, and a site number ends after three digits.
        QTest::keyClicks(&control("CmbFrom"), "*1x;2345");
        control<QRadioButton>("optRelative").click();
        QTest::keyClick(&control("CmbFrom"), Qt::Key_Return);
        // Checked here because prompt would press OK itself if Enter had left the dialog open, and
        // the result would look the same.
        EXPECT_FALSE(dialog->isVisible());
    };
    EXPECT_EQ(prompt("05", "S", {}, type), ";C;V;123;9*;yesterday;yesterday");

    // The entry goes wrong at the t of "moth", and March has to remain chosen.
    const auto mistype = [&] { QTest::keyClicks(&control("cmbMonth"), "previous moth"); };
    EXPECT_EQ(prompt("03", "S", ";C;V;0*;9*;2024;3", mistype), ";C;V;0*;9*;2024;3");
}

TEST_F(Criteria, AMonthAfterARelativeOneKeepsTheYearShownUnlessItHadAnother) {
    const QString start = ";C;V;0*;9*;", thisMonth = start + "2024;" + today.toString("M");
    // Remembered string, month typed and expected string. "previous month" puts the year of last
    // month into the dialog. March then returns to its remembered 2024, but May had no year of its
    // own and takes the one shown, even though typing "Ma" reaches March first.
    const QString cases[][3] = {
        {start + "2024;3", "March", start + "2024;3"},
        {start + "2024;3", "May", start + today.addMonths(-1).toString("yyyy") + ";5"},  // passes March
        {start + "2024;6", "June", start + "2024;6"},
        {thisMonth, QLocale::c().monthName(today.month()), thisMonth},
    };
    for (const auto &[earlier, month, written] : cases) {
        const auto choose = [&, month = month] {
            control("cmbMonth").setCurrentText("previous month");
            QTest::keyClicks(&control("cmbMonth"), month);
        };
        EXPECT_EQ(prompt("03", "S", earlier, choose), written);
    }
}

TEST_F(Criteria, NoDialogLeavesNoCriteriaOfAnEarlierReport) {
    const std::tuple<const char *, const char *, int> cases[] = {
        {"06", "C", 6669}, {"08", "T", 6669}, {"01", "ABC", 6669}, {"01", "", 6669}, {"09", "A", 0}};
    for (const auto &[link, item, number] : cases) {
        // Leaves criteria in the component, so that the empty string after the next prompt proves
        // they were cleared.
        EXPECT_NE(prompt("01", "A"), "");
        EXPECT_EQ(prompt(link, item), "");
        EXPECT_EQ(error, number);
    }
    info->dbName = "Gone.mdb";
    EXPECT_EQ(prompt("01", "A"), "");
    EXPECT_EQ(error, ErrorNumber::DatabaseNotFound);
    EXPECT_TRUE(info->errText.contains("Gone.mdb"));
}
