#include "console/editor/twutility.h"
#include "console/shell/systemsettings.h"
#include "editorfixture.h"

#include <QComboBox>

using namespace console;

class UtilityTest : public EditorTest {
protected:
    UtilityTest() {
        Database db = database();
        db.execute(
            "INSERT INTO Account (AcctNum, Name, Qul2Acct, Deleted, DelType) VALUES"
            " ('12', 'City', '0012', 0, 0), ('123', NULL, NULL, 0, 0), ('9', 'Gone', NULL, 1, 99)");
        db.execute(
            "INSERT INTO Card (CardNumber, CardType, AcctNum) VALUES"
            " ('1002', 'S', '12'), ('1001', 'D', NULL), ('2001', 'V', '12')");
    }
    static QStringList entries(const QComboBox &list) {
        QStringList texts;
        for (int i = 0; i < list.count(); ++i) texts << list.itemText(i);
        return texts;
    }

    const TWUtility utility{database()};
    QComboBox list;
};

TEST_F(UtilityTest, ListsTheRecordsOfOtherTabs) {
    using enum TWUtility::Offer;
    const std::pair<TWUtility::Offer, QStringList> cases[] = {
        {Sites, {"001        North", "002        South", "999        Off-Site Fueling"}},
        {DriverCards, {"", "1001", "1002"}},
        {VehicleCards, {"", "2001"}},
        {Accounts, {"All Accounts", "Maintenance Cards", "12,        City", "123,        "}},
    };
    for (const auto &[offer, texts] : cases) {
        utility.LoadMyListBox(list, offer);
        EXPECT_EQ(entries(list), texts);
    }
    list.setCurrentIndex(3);
    TWUtility::AddItemToListBox(list, Accounts, "007", "New");
    EXPECT_EQ(list.itemText(4), "007,        New");
    TWUtility::RemoveItemFromListBox(list, "12");
    TWUtility::RemoveItemFromListBox(list, "1");  // not listed
    EXPECT_EQ(list.count(), 4);
    utility.LoadMyListBox(list, Accounts);
    EXPECT_EQ(list.currentData(), "123");
}

TEST_F(UtilityTest, ListsCodesAndCardTypes) {
    database().execute("UPDATE QtyRestriction SET Description = NULL WHERE QtyRestrictCode = '01'");
    utility.LoadListBoxes(list, "02", "QtyRestriction");
    EXPECT_EQ(list.count(), 9);
    EXPECT_EQ(list.currentText(), "Up to 20 Each Time");
    EXPECT_EQ(list.currentData(), "02");
    utility.LoadListBoxes(list, "", "CardStatus");
    EXPECT_EQ(list.currentIndex(), -1);

    TWUtility::LoadCardTypeListBox(list, false, 0);
    EXPECT_EQ(list.currentData(), "A");
    TWUtility::LoadCardTypeListBox(list, true, 0);
    EXPECT_EQ(entries(list), QStringList({"Single", "Driver", "Vehicle"}));
}

TEST_F(UtilityTest, ChoosesTheCardsToList) {
    using enum TWUtility::Cards;
    const std::tuple<TWUtility::Cards, const char *, const char *, const char *> cases[] = {
        {All, "A", "", "1001,1002,2001"},        {All, "V", "", "2001"},
        {WithoutAccount, "A", "", "1001"},       {WithoutAccount, "S", "", ""},
        {OfAccount, "A", "12", "1002,2001"},     {OfAccount, "S", "12' OR 1", ""},
        {OfAccount, "", "12", "1001,1002,2001"},
    };
    for (const auto &[which, type, account, numbers] : cases) {
        const TWUtility::Query query = TWUtility::GetCardTabSQL(which, type, account);
        QStringList found;
        const Recordset cards(database(), query.sql + " ORDER BY CardNumber", query.args);
        for (qint64 i = 0; i < cards.count(); ++i) found << cards.valueAt(i, 0).toString();
        EXPECT_EQ(found.join(','), numbers) << qPrintable(query.sql);
    }
}

TEST_F(UtilityTest, TellsWhichNumbersAreInUse) {
    EXPECT_TRUE(utility.DoesItExistInCardTable("1001"));
    EXPECT_FALSE(utility.DoesItExistInCardTable("100"));
    EXPECT_FALSE(utility.CheckNetWorkNumber("1234"));

    EXPECT_FALSE(utility.IsItExisted("13", false));
    EXPECT_EQ(utility.IsItExisted("12", false)->message,
              "The Account # is already in use, please select another.");
    EXPECT_EQ(utility.IsItExisted("0012", true)->message,
              "The Sys Acct # is already in use, please select another.");
    EXPECT_EQ(utility.IsItExisted("9", false)->deletionType, 99);
    EXPECT_TRUE(
        utility.IsItExisted("9", false)->message.startsWith("An account with this ID has been previously"));
}

TEST_F(UtilityTest, KnowsWhatANewAccountsCardsBeginWith) {
    database().execute(
        "UPDATE CardDefaults SET ProdRestrictCode = NULL, DailyAlloc = '50', Verify2Retries = NULL");
    const auto values = [&] {
        const auto list = utility.AcctLoadDefaultInfo();
        return std::map<QString, Value>(list.begin(), list.end());
    };
    EXPECT_EQ(values()["ProdRestrictCode"], "00");
    EXPECT_EQ(values()["DailyAlloc"], "50");
    EXPECT_FALSE(values().contains("Verify2Retries"));
    SystemSettingsFlags.AnyMulti = true;
    EXPECT_EQ(values()["Verify2Retries"], "0");
}

TEST_F(UtilityTest, ShowsTheOperatorsOwnWords) {
    QWidget page;
    layOut(&page, column({textField("AcctTxtUser1", "User 1:"), textField("AcctTxtUser2", "User 2:"),
                          textField("transTxtPPG", "Price:")}));
    database().execute(
        "UPDATE UserStrings SET AcctUser1 = 'Driver ID', AcctUser2 = NULL, CompanyName = 'Tarn Fuel'");
    utility.UpdateSomeCaptions(page, *main);
    EXPECT_EQ(labelOf(page.findChild<QWidget *>("AcctTxtUser1"))->text(), "Driver ID:");
    EXPECT_EQ(labelOf(page.findChild<QWidget *>("AcctTxtUser2"))->text(), "User 2:");
    EXPECT_EQ(labelOf(page.findChild<QWidget *>("transTxtPPG"))->text(), "Price Per Gallon:");
    EXPECT_EQ(main->windowTitle(), "Halcyon - (Tarn Fuel)");
}
