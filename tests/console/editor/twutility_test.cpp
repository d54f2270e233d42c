/*
 * Checks the entries that combo boxes are given for sites and cards, and the labels the console
 * makes from the operator's own words. The fixture adds three cards to the database before each
 * test. One test refills a single combo box several times; the other changes UserStrings and then
 * builds the console anew, so that the labels come from the changed row.
 */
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
    // Index 1 is 2001. The added 2000 goes behind it, unsorted, and the refill keeps 2001 as the
    // current entry.
    list.setCurrentIndex(1);
    TWUtility::AddItemToListBox(list, VehicleCards, "2000");
    EXPECT_EQ(list.itemText(2), "2000");
    utility.LoadMyListBox(list, VehicleCards);
    EXPECT_EQ(list.currentData(), "2001");
}

TEST_F(UtilityTest, ShowsTheOperatorsOwnWords) {
    // A null falls back to a built-in word, as "User 2" does. The & of R&D is doubled because Qt
    // takes a single one as the mark of a shortcut key.
    database().execute(
        "UPDATE UserStrings SET AcctUser1 = 'R&D', AcctUser2 = NULL, AcctUser4 = 'Ward', CrdUser2 = 'Plate',"
        " Crd1Title = NULL, Crd2Title = 'Truck', TranCrd1Short = NULL, CompanyName = 'Tarn Fuel'");
    main.reset();
    openConsole();
    const std::pair<const char *, const char *> labels[] = {
        {"AcctTxtUser1", "R&&D:"},           {"AcctTxtUser2", "User 2:"},
        {"AcctTxtUser4", "Ward:"},           {"cardTxtUser2", "Plate:"},
        {"transCboCard1", "card 1:"},        {"transCboCard2", "Truck:"},
        {"transTxtDrvName", "driver name:"}, {"transTxtPPG", "Price Per Gallon:"},
    };
    for (const auto &[field, label] : labels) EXPECT_EQ(labelOf(control(field))->text(), label);
    EXPECT_EQ(main->windowTitle(), "Halcyon - (Tarn Fuel)");
}
