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
    };
    for (const auto &[offer, texts] : cases) {
        utility.LoadMyListBox(list, offer);
        EXPECT_EQ(entries(list), texts);
    }
    list.setCurrentIndex(1);
    TWUtility::AddItemToListBox(list, VehicleCards, "2000");
    EXPECT_EQ(list.itemText(2), "2000");
    utility.LoadMyListBox(list, VehicleCards);
    EXPECT_EQ(list.currentData(), "2001");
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
