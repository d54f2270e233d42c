/*
 * Searches a small account table through the find dialog and checks which record the editor's rows
 * stand on afterwards. The fixture opens the rows in a FakeEditor and gives that editor to the
 * dialog; enter() fills in the search, press() starts it or goes on with it, and account() reads
 * the current record. The dialog thus works on the same rows that the tests read, and messages to
 * the operator are checked through told.
 */
#include "console/shell/finddialog.h"
#include "fakes.h"
#include "texts/console/shell.h"
#include "workplace.h"

#include <QPushButton>
#include <QTest>

using namespace console;

namespace {
class FindDialog : public Workplace {
protected:
    FindDialog() {
        Database db = database();
        // Accounts 1 and 4 differ in name only by case, 2 has an apostrophe, and 3 has a capital
        // umlaut and no date. The numbers 12, 2, 120 and 21 all contain a 2.
        db.execute(
            "INSERT INTO Account (AcctNum, Name, NumberOfCards, OpenDate, Deleted) VALUES"
            " ('1', 'ABC Haulage', 12, '2026-02-28', 0), ('2', 'O''Brien & Co', 2, '2025-02-28', 1),"
            " ('3', 'Cab MÜLLER', 120, NULL, 0), ('4', 'abc haulage', 21, '2026-02-28 07:35:00', 1)");
        editor.tab = RecordEditor::Accounts;
        editor.rows.open(db.edit("SELECT * FROM Account ORDER BY AcctNum"));
        find = std::make_unique<frmFind>(editor);
        find->show();
    }
    // Closes the rows before the members and the base fixture with its database are destroyed.
    ~FindDialog() override { editor.rows.close(); }

    void enter(const QString &text, const char *field, Match match) {
        control<QComboBox>(*find, "cboSearch")->setCurrentText(field);
        // Relies on the box listing its entries in the order of the Match values.
        control<QComboBox>(*find, "cboMatch")->setCurrentIndex(int(match));
        auto *what = control<QLineEdit>(*find, "txtFindWhat");
        what->clear();
        what->insert(text);
    }
    void press(const char *button) { control<QPushButton>(*find, button)->click(); }
    bool enabled(const char *button) { return control<QPushButton>(*find, button)->isEnabled(); }
    QString account() { return editor.rows.rows()["AcctNum"].toString(); }

    QStringList asked;
    // Takes asked by reference and is itself used by find, so these three must keep their order.
    FakeEditor editor{asked};
    std::unique_ptr<frmFind> find;
};
}  // namespace

TEST_F(FindDialog, WalksThroughAllMatches) {
    // The last column lists the account numbers in the order they are found: 12 at the start of
    // NumberOfCards fits 12 and 120, so "13". The percent sign is an ordinary character, not a
    // wildcard. A whole date also fits account 4, which has a time as well.
    const struct {
        const char *typed, *field;
        Match match;
        QString accounts;
    } cases[] = {
        {"abc haulage", "Name", Match::WholeField, "14"},
        {"abc", "Name", Match::WholeField, ""},
        {"AB", "Name", Match::StartOfField, "14"},
        {"abc ", "Name", Match::StartOfField, "14"},
        {"AB", "Name", Match::AnyPartOfField, "134"},
        {"O'BRIEN", "Name", Match::StartOfField, "2"},
        {"müller", "Name", Match::AnyPartOfField, "3"},
        {"cab müller", "Name", Match::WholeField, "3"},
        {"%", "Name", Match::AnyPartOfField, ""},
        {"12", "NumberOfCards", Match::WholeField, "1"},
        {"12", "NumberOfCards", Match::StartOfField, "13"},
        {"2", "NumberOfCards", Match::AnyPartOfField, "1234"},
        {"2/28/2026", "OpenDate", Match::WholeField, "14"},  // as the grid shows it
        {"yes", "Deleted", Match::AnyPartOfField, "24"},
    };
    for (const auto &[typed, field, match, accounts] : cases) {
        enter(typed, field, match);
        // A message left from the previous case would end the loop below before its first step.
        told.clear();
        QString found;
        for (press("cmdFind"); told.isEmpty(); press("cmdNext")) found += account();
        EXPECT_EQ(found, accounts) << typed << " in " << field;
        EXPECT_EQ(told, QStringList(text(Text::NothingFound)));
        // When nothing more is found, account 1 is current again, wherever the last match was.
        EXPECT_EQ(account(), "1");
    }
}

TEST_F(FindDialog, OffersWhatCanBeDone) {
    EXPECT_EQ(find->windowTitle(), "Find A Record In Account Tab Window");
    EXPECT_FALSE(enabled("cmdFind") || enabled("cmdNext"));
    enter("abc", "Name", Match::StartOfField);
    EXPECT_TRUE(enabled("cmdFind") && enabled("cmdNext"));
    press("cmdFind");
    EXPECT_FALSE(enabled("cmdFind"));

    // Find Next goes on with the search that Find First began.
    control<QComboBox>(*find, "cboMatch")->setCurrentIndex(int(Match::WholeField));
    // No name is "abc" as a whole, so reaching account 4 shows that the changed match is not used
    // yet.
    press("cmdNext");
    EXPECT_EQ(account(), "4");
    press("cmdNext");
    EXPECT_EQ(told, QStringList(text(Text::NothingFound)));

    enter("x", "Name", Match::WholeField);
    press("cmdFind");
    // A search without a result leaves Find First enabled, unlike the successful one above.
    EXPECT_TRUE(enabled("cmdFind"));
}

TEST_F(FindDialog, FindsWhatHasComeInSinceItsTabWasRead) {
    const auto add = [&](const char *account) {
        database().execute("INSERT INTO Account (AcctNum, Name) VALUES (?, 'New')", account);
    };
    editor.rows.moveTo(qint64(1));
    // Both new accounts fit, one sorting before the shown record and one after it. Find Next must
    // reach 5 and not 0, while Find First starts from the top.
    add("0");
    add("5");
    enter("new", "Name", Match::WholeField);
    press("cmdNext");
    EXPECT_EQ(account(), "5") << "it goes on from the record that is shown";
    add("00");
    press("cmdFind");
    EXPECT_EQ(account(), "0");
}

TEST_F(FindDialog, TakesNumbersAsTheirFieldsDo) {
    // German writes the decimal sign as a comma, yet both spellings must give 35.568. The default
    // locale holds for the whole process, so it is set back below.
    QLocale::setDefault(QLocale::German);
    for (const char *typed : {"35,568", "35.568"}) {
        const Search search = Search::forText(typed, "Qty", FieldType::Double, Match::WholeField);
        EXPECT_EQ(search.values.at(0), 35.568) << typed;
    }
    QLocale::setDefault(QLocale::system());
}

TEST_F(FindDialog, TellsWhatAFieldCantHold) {
    enter("1x", "NumberOfCards", Match::WholeField);
    press("cmdFind");
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(logged, QStringList("frmFind/ExecuteFindProc"));
}

TEST_F(FindDialog, LeavesAChangedRecordOnlyWhenItMay) {
    editor.rows.mayLeaveRow = [] { return false; };
    // No account has this name, so a search would end with a message. That told stays empty shows
    // that the dialog gave up before searching.
    enter("Cab Company", "Name", Match::WholeField);
    press("cmdFind");
    EXPECT_EQ(account(), "1");
    EXPECT_EQ(told, QStringList());
}
