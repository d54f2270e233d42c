/*
 * Checks how stored transactions get new prices, first by calling reprice() and priceOf() directly
 * and at the end by working the dialog. Test rows start with a price and a total of 1, so a row
 * whose PPG has left 1 counts as repriced, and changed() lists such rows by number. The numbers
 * follow the order of the add() calls, which is how the expected lists are to be read.
 */
#include "console/config/frmreprice.h"
#include "domain/archive.h"
#include "tests/console/dialogtest.h"
#include "tests/platform/accesskeys.h"
#include "tests/platform/scratch.h"

#include <QTreeWidget>
#include <thread>

using namespace console;

namespace {
class Reprice : public DialogTest {
protected:
    void add(double quantity, const Value &account = "100", const char *product = "01",
             const char *date = "2025-11-10", bool network = false) {
        db.execute(
            "INSERT INTO Transactions (SiteID, TransNum, Date, ProdId, Qty, PPG, TransTotal, AcctNum, "
            "NetworkTrans)"
            " VALUES ('001', ?, ?, ?, ?, 1, 1, ?, ?)",
            ++m_count, date, product, quantity, account, network);
    }
    std::string changed() { return rows("SELECT TransNum FROM Transactions WHERE PPG <> 1 ORDER BY rowid"); }

    // Prices are in thousandths under the product's number, so this is 2.570 for product 01, for
    // the whole of November and for every account.
    Repricing november{{{1, 2570}}, {2025, 11, 1}, {2025, 11, 30}, true};
    Progress progress;

private:
    int m_count = 0;
};
}  // namespace

TEST_F(Reprice, ComputesTotalsExactly) {
    // A half cent rounds away from zero: 10.5 times 2.570 is 26.985 and gives 26.99, or -26.99 for
    // the negative quantity. 1.005 has no exact binary form and lies just below, so rounding the
    // plain product would give 1.00.
    const struct {
        double quantity;
        qint64 price;
        double total;
    } cases[] = {{10.5, 2570, 26.99},
                 {12.5, 2500, 31.25},
                 {1.005, 1000, 1.01},
                 {-10.5, 2570, -26.99},
                 {1000, 9'999'999, 9'999'999.0},
                 {1000.5, 9'999'999, 10'004'999}};
    for (const auto &[quantity, price, total] : cases) {
        db.execute("DELETE FROM Transactions");
        add(quantity);
        november.prices[1] = price;
        reprice(path, november, progress);
        EXPECT_EQ(db.value("SELECT TransTotal FROM Transactions").toDouble(), total) << quantity;
        EXPECT_EQ(db.value("SELECT PPG FROM Transactions").toDouble(), price / 1000.0);
    }
}

TEST_F(Reprice, ChoosesByDayProductAndAccountButNeverNetworkTransactions) {
    // Transactions 1 and 2 lie on the edges of the period and 3 has no account. The other four
    // must stay out: 4 is one second past 23:59:00 on the last day, 5 is from the day before the
    // period, 6 is another product and 7 is a network transaction.
    add(1, "100", "01", "2025-11-01");
    add(1, "O\"Neil", "01", "2025-11-30 23:59:00");
    add(1, {});
    add(1, "100", "01", "2025-11-30 23:59:01");
    add(1, "100", "01", "2025-10-31 23:59:59");
    add(1, "100", "02");
    add(1, "100", "01", "2025-11-10", true);
    const auto chosen = [&](bool every, const QStringList &accounts, bool without) {
        db.execute("UPDATE Transactions SET PPG = 1");
        reprice(path, {november.prices, november.firstDay, november.lastDay, every, accounts, without},
                progress);
        return changed();
    };
    EXPECT_EQ(chosen(true, {}, false), "1;2;3");
    EXPECT_EQ(chosen(false, {"O\"Neil"}, false), "2");
    EXPECT_EQ(chosen(false, {"100"}, true), "1;3");
    // A priced product without transactions is still reported, with a count of 0.
    november.prices[32] = 1;
    EXPECT_EQ(reprice(path, november, progress), (RepricedCounts{{1, 3}, {32, 0}}));
}

TEST_F(Reprice, ChangesNothingWhenItFailsOrIsCancelled) {
    add(1);
    add(1);
    // The Null quantity makes the run fail, and transaction 1, which could be repriced, must then
    // keep its price too.
    db.execute("UPDATE Transactions SET rowid = 50000, Qty = NULL WHERE TransNum = '2'");
    EXPECT_NE(errorOf([&] { reprice(path, november, progress); }), 0);
    EXPECT_EQ(changed(), "");

    db.execute("UPDATE Transactions SET Qty = 1, rowid = rowid * 100000");  // so that it lasts
    std::thread canceller([&] {
        while (progress.maximum() < 1000 || progress.value() == 0) std::this_thread::yield();
        progress.requestCancel();
    });
    EXPECT_FALSE(reprice(path, november, progress));
    canceller.join();
    EXPECT_EQ(changed(), "");
}

TEST(Price, IsReadInThousandths) {
    // .0005 rounds up to one thousandth, while 9999.9991 is refused although it would round to an
    // accepted price.
    for (const auto &[typed, price] :
         {std::pair("2.5", 2500), {".0005", 1}, {"09999.999", 9'999'999}, {"3.", 3000}, {"0", 0}})
        EXPECT_EQ(priceOf(typed), price) << typed;
    for (const char *typed : {"", ".", "10000", "9999.9991", "1.2.3"}) EXPECT_FALSE(priceOf(typed)) << typed;
}

TEST_F(Reprice, DialogAsksAndThenRepricesWhatIsChosen) {
    db.execute("INSERT INTO Account (AcctNum, Deleted) VALUES ('200', 0), ('100', 0), ('150', 1)");
    add(10.5, "100", "17");
    add(10.5, "200", "17");
    add(10.5, {}, "17");
    setLastArchiveDate(db, {2025, 10, 31});
    open<frmReprice>(db, nullptr);
    EXPECT_EQ(ambiguousCaptions(*form), QStringList());
    control<DateField>("dtpStart")->setDate({2025, 10, 31});
    control<DateField>("dtpEnd")->setDate({2025, 11, 30});
    press("cmdProds");
    enter("txtPrice16", "10000");
    QTest::keyClick(control("txtPrice16"), Qt::Key_Return);
    EXPECT_TRUE(wasTold("cannot be greater"));
    enter("txtPrice16", "2.57");
    press("cmdPrice");
    EXPECT_TRUE(wasTold("at least one account"));
    EXPECT_EQ(shown("txtPrice16"), "2.570");

    auto *accounts = control<QTreeWidget>("lvwAccts");
    ASSERT_EQ(accounts->topLevelItemCount(), 3);
    // The three items are accounts 100 and 200 and one for transactions without an account;
    // deleted account 150 is absent. Item 1 is account 100, so inverting the selection leaves
    // transactions 2 and 3.
    accounts->topLevelItem(1)->setSelected(true);
    accounts->actions().last()->trigger();  // inverts
    answers = {QMessageBox::No, QMessageBox::Yes};
    press("cmdPrice");
    EXPECT_EQ(changed(), "");
    EXPECT_TRUE(told.last().startsWith(
        "Transactions up to 10/31/2025 are archived and keep their prices.\n\nThe new prices hold"));
    control<DateField>("dtpStart")->setDate({2025, 11, 1});
    press("cmdPrice");
    EXPECT_TRUE(told.last().startsWith(
        "The new prices hold for the chosen accounts at all sites, from 11/01/2025 to 11/30/2025, "));
    EXPECT_EQ(changed(), "2;3");
    EXPECT_EQ(control("lblProcess")->property("text"), "Total Transactions Processed: 2");
}
