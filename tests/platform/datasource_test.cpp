/*
 * Drives a DataSource, a Grid and bound fields over a scratch database of three sites, then
 * compares what the controls show with what the table holds. An edit stays in the controls until
 * fields->store() puts it into sites.rows(), and sites.save() then writes it to the table, so the
 * tests call the two in that order. In the other direction, a move in the source or the grid
 * refills the fields. The fixture builds page and database anew for each test, starting on site
 * 001.
 */
#include "platform/forms/datasource.h"
#include "platform/forms/grid.h"
#include "platform/forms/layout.h"
#include "platform/forms/waits.h"
#include "scratch.h"

#include <QApplication>
#include <QHeaderView>
#include <QLineEdit>
#include <QTest>

namespace {
// The rows hold the awkward values: a NULL State in 002 against an empty one in 003, a System of
// '9' that the drop-down does not list, and a Memo with a CR LF inside.
constexpr const char *tables = R"(
    CREATE TABLE Site (
        SiteID TEXT(3) COLLATE NOCASE PRIMARY KEY, Name TEXT(100) COLLATE NOCASE, Phone TEXT(30) COLLATE NOCASE,
        State TEXT(20) COLLATE NOCASE, System TEXT(2) COLLATE NOCASE DEFAULT '5', Updates BOOLEAN DEFAULT 0,
        Since DATETIME, Memo TEXT);
    INSERT INTO Site (SiteID, Name, Phone, State, System, Since, Memo) VALUES
        ('001', 'North', '555-0100', 'OR', '5', '2020-01-31', 'one' || char(13, 10) || 'two'),
        ('002', 'South', NULL, NULL, '9', NULL, NULL),
        ('003', 'East', NULL, '', '6', '2021-06-01', NULL);
)";

/// A page as the record editor has them: a grid, the fields of its current row, and the rows behind both.
class DataPage : public testing::Test {
protected:
    // The fields follow the source before it opens, so opening is what fills them. The wait is
    // needed because focus and key events depend on an active window.
    DataPage() {
        fields = layOut(
            &page,
            column({
                grid = new Grid("grid", sites,
                                {{"SiteID", "Site ID", 7}, {"Name", "Name", 20}, {"Since", "Since", 10}}),
                textField("id", "Site ID:", 3).bind("SiteID"),
                textField("name", "Name:", 100).bind("Name"),
                textField("phone", "Phone:", 30).bind("Phone"),
                textField("state", "St:", 20).bind("State").keepEmpty(),
                dropDown("system", "System Type:", {{"R410", "5"}, {"R7300", "6"}}).bind("System"),
                checkBox("updates", "Update").bind("Updates"),
                dateField("since", "Since:").optional().bind("Since"),
                notesField("memo", "Notes:").bind("Memo"),
            }));
        fields->follow(sites);
        sites.open(db.edit("SELECT * FROM Site ORDER BY SiteID"));
        page.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&page));
    }

    QWidget *control(const char *name) { return page.findChild<QWidget *>(name); }
    QString shown(const char *name) { return controlValue(control(name)).toString(); }
    // Relies on the focus selecting the whole text, so that Delete clears it before the new keys
    // arrive. With an empty text the Delete alone does the work.
    void enter(const char *name, const QString &text) {
        control(name)->setFocus();
        QTest::keyClick(control(name), Qt::Key_Delete);
        QTest::keyClicks(control(name), text);
    }
    // Asks the database, not the source, so rows that are not saved yet do not count. The field
    // goes into the SQL as it stands and must be a column name.
    Value stored(const QString &field, const char *site) {
        return db.value("SELECT " + field + " FROM Site WHERE SiteID = ?", site);
    }
    void click(int row, Qt::KeyboardModifiers keys = {}) {
        const QPoint point = grid->visualRect(grid->model()->index(row, 1)).center();
        QTest::mouseClick(grid->viewport(), Qt::LeftButton, keys, point);
    }
    int current() { return grid->currentIndex().row(); }

    // The order of the members matters: db is made from the two above it, and the page with its
    // grid and fields is destroyed before the source they refer to.
    Scratch scratch;
    Workspace workspace;
    Database db = workspace.open(scratch.database("Sites.db", tables));
    DataSource sites;
    QWidget page;
    Grid *grid = nullptr;
    Fields *fields = nullptr;
};
}  // namespace

// An emptied Phone is stored as NULL, while State, which has keepEmpty(), is stored as an empty
// text. The untouched Memo keeps its CR LF although it went through a text control.
TEST_F(DataPage, StoresOnlyWhatDiffersFromTheRowShown) {
    EXPECT_EQ(shown("name"), "North");
    EXPECT_EQ(shown("since"), "2020-01-31");
    enter("name", "Northern");
    enter("phone", "");
    enter("state", "");
    EXPECT_TRUE(fields->changed());
    fields->store(sites.rows());
    sites.save();
    EXPECT_FALSE(fields->changed());
    EXPECT_EQ(stored("Name", "001"), "Northern");
    EXPECT_EQ(stored("Phone", "001"), Value());
    EXPECT_EQ(stored("State", "001"), "");
    EXPECT_EQ(stored("Memo", "001"), "one\r\ntwo");
    EXPECT_EQ(grid->model()->index(0, 1).data(), "Northern");

    // A list without the row's entry shows none and leaves the row's value alone.
    ASSERT_TRUE(sites.moveNext());
    EXPECT_EQ(shown("system"), "");
    enter("name", "Southern");
    fields->store(sites.rows());
    sites.save();
    EXPECT_EQ(stored("System", "002"), "9");
    EXPECT_EQ(stored("State", "002"), Value());

    enter("name", "dropped");
    sites.cancel();
    EXPECT_EQ(shown("name"), "Southern");
    EXPECT_FALSE(fields->changed());
}

TEST_F(DataPage, AddsAndRemovesRows) {
    // Starting in the middle shows that the new row goes to the end: with three rows it gets index
    // 3, though '000' would sort first.
    sites.moveTo(qint64(1));
    sites.add();
    EXPECT_EQ(shown("name"), "");
    EXPECT_EQ(shown("system"), "5");
    enter("id", "000");
    enter("name", "West");
    fields->store(sites.rows());
    sites.save();
    EXPECT_EQ(current(), 3);  // last, whatever the order
    EXPECT_EQ(shown("name"), "West");
    EXPECT_EQ(stored("System", "000"), "5");

    // Removing the last row leaves the source on the row before it, index 2.
    sites.remove();
    EXPECT_EQ(shown("name"), "East");
    EXPECT_EQ(grid->model()->rowCount(), 3);
    EXPECT_EQ(current(), 2);

    sites.add();
    enter("id", "001");
    fields->store(sites.rows());
    // The failed save keeps the new row pending, and cancel() drops it and returns to the row
    // shown before add().
    EXPECT_EQ(errorOf([&] { sites.save(); }), ErrorNumber::DuplicateKey);
    EXPECT_EQ(shown("id"), "001");  // still there to be mended
    sites.cancel();
    EXPECT_EQ(shown("name"), "East");
}

TEST_F(DataPage, GridAndFieldsKeepStep) {
    click(1);
    EXPECT_EQ(shown("name"), "South");
    QTest::keyClick(grid, Qt::Key_Down);
    EXPECT_EQ(shown("name"), "East");
    QTest::keyClick(grid, Qt::Key_Down);
    EXPECT_EQ(shown("name"), "East");
    sites.moveFirst();
    EXPECT_EQ(current(), 0);
    EXPECT_TRUE(grid->selectionModel()->isRowSelected(0));
    EXPECT_FALSE(fields->changed());

    int asked = 0;
    // The comma counts the question first and then gives the answer, so refused moves are counted
    // too: the click and Ctrl+End make two. A click on the current row is no move and asks
    // nothing.
    sites.mayLeaveRow = [&] { return ++asked, !fields->changed(); };
    enter("name", "changed");
    click(2);
    QTest::keyClick(grid, Qt::Key_End, Qt::ControlModifier);
    EXPECT_EQ(asked, 2);
    EXPECT_EQ(current(), 0);
    EXPECT_EQ(sites.position(), 0);
    EXPECT_EQ(shown("name"), "changed");
    click(0);
    EXPECT_EQ(asked, 2);
    fields->setChanged(false);
    click(2);
    EXPECT_EQ(shown("name"), "East");
}

TEST_F(DataPage, TheHighlightedRowIsTheRecordWhateverTheMouseDoes) {
    const auto at = [this](int row) { return grid->visualRect(grid->model()->index(row, 1)).center(); };
    // Without a selected row this gives -1, so a lost highlight fails the comparison as well.
    const auto highlighted = [this] { return grid->selectionModel()->selectedRows().value(0).row(); };
    for (const bool moves : {false, true}) {
        sites.moveFirst();
        QTest::mousePress(grid->viewport(), Qt::LeftButton, {}, at(0));
        if (moves) QTest::mouseMove(grid->viewport(), at(1));
        QTest::mouseRelease(grid->viewport(), Qt::LeftButton, {}, at(1));
        EXPECT_EQ(highlighted(), sites.position()) << moves;
        EXPECT_EQ(current(), sites.position()) << moves;
    }
    // In a plain Qt view Ctrl and a click can take the selection off the row; here it has to stay.
    click(current(), Qt::ControlModifier);
    EXPECT_EQ(highlighted(), sites.position());
}

TEST_F(DataPage, AnEmptyGridHasNothingToCopy) {
    sites.open(db.edit("SELECT * FROM Site WHERE FALSE"));
    QApplication::clipboard()->setText("kept");
    QTest::keySequence(grid, QKeySequence::Copy);
    EXPECT_EQ(QApplication::clipboard()->text(), "kept");
}

TEST_F(DataPage, SelectsSeveralRows) {
    const auto selected = [this] {
        QList<int> rows;
        for (const QModelIndex &index : grid->selectionModel()->selectedRows()) rows += index.row();
        // The selection model promises no order of its rows, so they are sorted before the
        // comparison.
        std::sort(rows.begin(), rows.end());
        return rows;
    };
    grid->setSelectionMode(Grid::ExtendedSelection);
    click(2, Qt::ControlModifier);
    // Row 0 is selected from the opening on, and Ctrl adds row 2 and makes it the current one.
    EXPECT_EQ(selected(), QList<int>({0, 2}));
    EXPECT_EQ(shown("name"), "East");
    click(1);
    QTest::keyClick(grid, Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_EQ(selected(), QList<int>({1, 2}));
}

TEST_F(DataPage, TellsWhichHeaderWasClicked) {
    QList<std::pair<QString, Qt::MouseButton>> clicks;
    QObject::connect(grid, &Grid::headerClicked, [&](const QString &field, Qt::MouseButton button) {
        clicks.append({field, button});
    });
    QWidget *header = grid->horizontalHeader()->viewport();
    QTest::mouseClick(header, Qt::LeftButton, {}, {5, 5});
    QTest::mouseClick(header, Qt::RightButton, {}, {grid->columnViewportPosition(1) + 5, 5});
    EXPECT_EQ(clicks, (decltype(clicks){{"SiteID", Qt::LeftButton}, {"Name", Qt::RightButton}}));
}

TEST_F(DataPage, SurvivesARowThatSomebodyElseDeleted) {
    Workspace other;
    other.open(db.path()).execute("DELETE FROM Site WHERE SiteID = '002'");
    waitFor(250);  // rows read lately are kept for a moment
    click(1);
    EXPECT_EQ(current(), 1);
    EXPECT_EQ(shown("name"), "");
    // Until now the deleted row kept its place with blank fields. The refresh drops it and goes to
    // the first row.
    sites.refresh();
    EXPECT_EQ(grid->model()->rowCount(), 2);
    EXPECT_EQ(shown("name"), "North");
}

TEST_F(DataPage, GoesToTheRecordThatWasMeantWhenTheRowsShift) {
    sites.moveNext();
    // The insertion happens in the middle of the move. South was at index 1 and East at 2; with
    // '000' in front they are at 2 and 3. A move to the index worked out beforehand would end on
    // South again.
    sites.mayLeaveRow = [&] {
        db.execute("INSERT INTO Site (SiteID) VALUES ('000')");
        sites.reload();
        EXPECT_EQ(shown("name"), "South");
        return true;
    };
    sites.moveNext();
    EXPECT_EQ(shown("name"), "East");
}

TEST_F(DataPage, NoticesThatSomebodyElseWasFaster) {
    Workspace other;
    Database theirs = other.open(db.path());
    enter("name", "Mine");
    theirs.execute("UPDATE Site SET Name = 'Theirs', Phone = '555-0111' WHERE SiteID = '001'");
    fields->store(sites.rows());
    // The refused save leaves both sides alone: the table has their name, the field has ours. The
    // second attempt wins, but writes just the changed Name, so their new Phone survives.
    EXPECT_EQ(errorOf([&] { sites.save(); }), ErrorNumber::RecordChanged);
    EXPECT_EQ(stored("Name", "001"), "Theirs");
    EXPECT_EQ(shown("name"), "Mine");
    fields->store(sites.rows());
    sites.save();  // the operator insists
    EXPECT_EQ(stored("Name", "001"), "Mine");
    EXPECT_EQ(stored("Phone", "001"), "555-0111");

    sites.moveNext();
    enter("name", "Mine");
    theirs.execute("DELETE FROM Site WHERE SiteID = '002'");
    fields->store(sites.rows());
    EXPECT_EQ(errorOf([&] { sites.save(); }), ErrorNumber::RecordDeleted);
}

// The columns follow each opening: eight for the whole table, then two in the order of the query.
TEST_F(DataPage, AGridWithoutColumnsShowsEveryField) {
    DataSource source;
    Grid all("all", source);
    source.open(db.edit("Site"));
    EXPECT_EQ(all.model()->columnCount(), 8);
    source.open(db.edit("SELECT Name, SiteID FROM Site"));
    EXPECT_EQ(all.model()->columnCount(), 2);
    EXPECT_EQ(all.model()->headerData(0, Qt::Horizontal), "Name");
    source.close();
    EXPECT_EQ(all.model()->rowCount(), 0);
}
