/*
 * Checks the rules behind a hand-entered fuelling without opening a window. Single numbers are
 * tidied or refused, a whole entry is searched for its first gap, and a chosen card brings in
 * names and an account. The tests run through tables of cases in which a message number stands for
 * a refusal. The cards are read from a small scratch database.
 */
#include "console/transactions/transactionentry.h"
#include "tests/platform/scratch.h"

using namespace console;

TEST(TransactionEntry, TidiesNumbersOrTellsWhyNot) {
    const struct {
        QString (*entered)(const QString &);
        const char *typed, *outcome;  // the text, or the number of the refusal
    } cases[] = {
        {enteredPrice, "1.5", "1.500"},       {enteredPrice, "1.0005", "1.001"},
        {enteredPrice, "0", "0.000"},         {enteredPrice, "9999.999", "9999.999"},
        {enteredPrice, "10000", "5982"},      {enteredPrice, "", "5994"},
        {enteredPrice, ".", "5981"},          {enteredPrice, "1.2.3", "5981"},
        {enteredPrice, "-1", "5981"},         {enteredQuantity, "999999.999", "999999.999"},
        {enteredQuantity, "1000000", "5983"}, {enteredQuantity, "", "5993"},
        {enteredQuantity, ".5", "0.500"},     {enteredProduct, "5", "05"},
        {enteredProduct, "32", "32"},         {enteredProduct, "33", "5979"},
        {enteredProduct, "..", "5981"},       {enteredProduct, "", "5974"},
        {enteredProduct, "0", "5974"},        {enteredProduct, ".4", "5974"},
    };
    for (const auto &c : cases) {
        QString tidy;
        const int refusal = errorOf([&] { tidy = c.entered(c.typed); });
        // With a refusal of 0 the tidied text is compared, otherwise the number is, so one column
        // serves both: "1.0005" gives 1.001, "10000" gives 5982.
        EXPECT_EQ(refusal ? QString::number(refusal) : tidy, c.outcome) << c.typed;
    }
    EXPECT_EQ(totalOf("10", "1.500"), "15.00");
    // The nearest binary fraction to 1.005 lies just below it and would round to 1.00, so 1.01
    // needs decimal arithmetic.
    EXPECT_EQ(totalOf("1.005", "1"), "1.01");
    EXPECT_EQ(totalOf("0.495", "0.010"), "0.01") << "0.00495 is 0.0050 with four decimals";
    // The exact product is 9999998990.000001, so the largest entries still come out right to the
    // cent.
    EXPECT_EQ(totalOf("999999.999", "9999.999"), "9999998990.00");
}

TEST(TransactionEntry, RefusesTheFirstEntryThatIsMissing) {
    using enum TransactionMode;
    // The entries fill up from left to right, so each refusal names the next gap. The mode decides
    // what counts as one: the same two texts pass in Incomplete, but give 5961 in Editing and 5973
    // in BadOdometers.
    const struct {
        TransactionEntry entry;
        TransactionMode mode;
        int message;
    } cases[] = {
        {{"001", "", "", "", "", "", ""}, Incomplete, 5992},
        {{"001", "1", "", "", "", "", ""}, Incomplete, 0},
        {{"001", "1", "", "", "", "", ""}, Editing, 5961},
        {{"001", "1", "", "", "", "", ""}, BadOdometers, 5973},
        {{"999", "1", "7", "", "", "", ""}, Editing, 5974},
        {{"001", "1", "7", "1", "01", "", ""}, Editing, 5975},
        {{"001", "1", "7", "1", "01", "0", ""}, Editing, 5976},
        {{"001", "1", "7", "1", "01", "0", "0.000"}, Editing, 5978},
        {{"001", "1", "7", "1", "01", "0", "0.001"}, Editing, 0},
    };
    for (const auto &[entry, mode, message] : cases) {
        const auto refusal = entry.refusal(mode);
        EXPECT_EQ(refusal ? refusal->message.number : 0, message);
    }
}

TEST(TransactionEntry, TakesNamesAndAccountFromTheCards) {
    const Scratch scratch;
    const Database db = Workspace().open(scratch.database("Cards.db", R"(
        CREATE TABLE Account (AcctNum TEXT, ShortName TEXT);
        INSERT INTO Account VALUES ('1', 'CITY'), ('2', 'FARM');
        CREATE TABLE Card (CardNumber TEXT, CardType TEXT, ShortName TEXT, AcctNum TEXT);
        INSERT INTO Card VALUES ('s', 'S', 'SAM', '1'), ('d', 'D', 'DORA', '1'), ('d0', 'D', 'DAN', NULL),
            ('v', 'V', 'VAN', '2'), ('v0', 'V', 'BUS', NULL), ('s9', 'S', 'SUE', '9'),
            ('v9', 'V', 'CAB', '9');)"));
    // The second card's account wins over the first's: d with v gives 2, not 1. If v0 has none,
    // the first card supplies 1. An account without a record, such as 9, keeps its number but gets
    // an empty name.
    const struct {
        const char *card1, *card2;
        bool isFirstChosen;
        const char *outcome;
    } cases[] = {
        {"s", "v", true, "SAM|||1|CITY"},
        {"d", "v", true, "DORA|v|VAN|2|FARM"},
        {"d0", "v", true, "DAN|v|VAN|2|FARM"},
        {"d0", "", true, "DAN||old||"},
        {"s9", "", true, "SUE|||9|"},
        {"d", "v", false, "old|v|VAN|2|FARM"},
        {"d", "v0", false, "DORA|v0|BUS|1|CITY"},
        {"d", "v9", false, "old|v9|CAB|9|"},
        {"d", "", false, "DORA|||1|CITY"},
        {"gone", "v9", false, "old|v9|CAB|9|"},
        {"", "v9", false, "old|v9|CAB|9|"},
    };
    for (const auto &[card1, card2, isFirstChosen, outcome] : cases) {
        TransactionCards c = {card1, card2, "old", "old", "?42", "old"};
        isFirstChosen ? c.firstChosen(db, TransactionMode::Incomplete) : c.secondChosen(db);
        EXPECT_EQ(QStringList({c.driverName, c.card2, c.vehicleName, c.account, c.accountName}).join('|'),
                  outcome);
        // A first card of type D leaves room for a second, one of type S does not; the numbers
        // begin with their type in small letters.
        EXPECT_EQ(c.takesSecondCard, !isFirstChosen || *card1 == 'd') << outcome;
    }

    using enum TransactionMode;
    // The second card is unknown here and brings no account. Incomplete then keeps the account
    // already entered, while Editing replaces it with the first card's, 1.
    for (const auto &[mode, before, after] :
         {std::tuple(Incomplete, "?42", "?42"), {Incomplete, "2", "2"}, {Editing, "?42", "1"}}) {
        TransactionCards c = {"d", "gone", "", "", before, ""};
        c.firstChosen(db, mode);
        EXPECT_EQ(c.account, after) << int(mode);
    }
}
