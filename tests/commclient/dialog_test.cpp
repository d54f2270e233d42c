/*
 * Works the client's dialogs as an operator would, by finding the visible windows by name and
 * clicking their controls. The fixture here sets the owner to HFW, which brings up the forms and
 * message boxes that the other tests do without. Commands still end in results, and the texts of
 * the boxes collect in told.
 */
#include "fixture.h"
#include "shared/windows/frmr410.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QTest>

using enum TWComDLL::Status;

namespace {
class DialogTest : public ConduitTest {
protected:
    DialogTest() {
        client->CommandProcesserOwnerShip = "HFW";
        client->ShowFormRequested = true;
    }
    // The check for visibility leaves out a dialog that is closed but not yet deleted.
    static QWidget *window(const char *name = "frmUtil") {
        for (QWidget *window : QApplication::topLevelWidgets())
            if (window->objectName() == name && window->isVisible()) return window;
        return nullptr;
    }
    template <class T = QPushButton>
    static T *control(const char *name, const char *form = "frmUtil") {
        // An exception fails the one test, where a null window would crash the whole program.
        if (!window(form)) throw std::runtime_error(std::string("no window ") + form);
        return window(form)->findChild<T *>(name);
    }
    void start(const QString &code, const QString &site) {
        client->StartComLink(code, "Skt_Test", site);
        // No events are processed before the click, so the form has to be open when StartComLink
        // returns.
        control("cmdStart")->click();
    }
};
}  // namespace

TEST_F(DialogTest, NothingStartsUntilTheOperatorHasChosen) {
    client->StartComLink("201", "Skt_Test", "");
    EXPECT_EQ(control<DropDown>("cboSite")->count(), 3);
    EXPECT_FALSE(control("cmdStart")->isEnabled());
    // The open form already counts as a command under way, so a second one is refused.
    EXPECT_EQ(run("104").Status, NonCritical);
    window()->close();
    EXPECT_EQ(outcome().Status, Cancelled);
    EXPECT_FALSE(window());
    EXPECT_EQ(server.codes(), "");
    EXPECT_TRUE(told.isEmpty());
}

TEST_F(DialogTest, ShowsProgressAndStaysUntilTheCancelIsThrough) {
    // Without a closing 511 the poll stays under way, and the two 521 show as "Records: 2".
    server.script[201] = "509 521 521";
    start("201", "002");
    EXPECT_TRUE(happens([] { return control<QLabel>("lblStatus")->text() == "Records: 2"; }));
    control("cmdCancel")->click();
    // The click only sends the cancel 112. The window goes when the server has confirmed it.
    EXPECT_TRUE(window());
    EXPECT_EQ(outcome().Status, Cancelled);
    EXPECT_FALSE(window());
    EXPECT_EQ(server.codes(), "200 213 102 103 213 201 112 207");
    EXPECT_TRUE(told.isEmpty());
}

TEST_F(DialogTest, ARestoreOffersTheSitesBackups) {
    for (const char *name : {"bc001", "bc001.001", "bs001", "bc002", "RC0002.DAT"}) write(name, "x");
    client->StartComLink("117", "Skt_Test", "002");
    auto *files = control<DropDown>("cboFile");
    // Site 002 is an R410, so RC0002.DAT counts as its backup and bc002 does not.
    EXPECT_EQ(std::tuple(files->count(), files->currentData().toString()), std::tuple(1, path("RC0002.DAT")));
    control<DropDown>("cboSite")->select("003");
    EXPECT_FALSE(control("cmdStart")->isEnabled());
    control<DropDown>("cboSite")->select("001");
    ASSERT_EQ(files->count(), 2);
    files->setCurrentIndex(1);
    bool wasMarked = false;
    QObject::connect(&server, &MessageSocket::notified, [&] {
        // The marker CU001.all must exist by the time the server hears 117. Removing it here shows
        // in the last check whether the client writes it again after the restore.
        if (server.heard.last().startsWith("117")) wasMarked = QFile::remove(path("CU001.all"));
    });
    control("cmdStart")->click();
    EXPECT_EQ(outcome().SiteID, "001");
    EXPECT_EQ(server.heardWith(117), path("bc001.001"));
    EXPECT_EQ(told, QStringList("Card Restore is complete for site 001."));
    EXPECT_TRUE(wasMarked) << "a kill would leave locked cards valid";
    EXPECT_EQ(read("CU001.all"), "") << "another program has sent the cards before the restore";
}

TEST_F(DialogTest, TheCardBackupOfAnR410AsksForItsBanks) {
    // The small y does not select its bank, so the mask sent has N there. The click on chkBank13
    // gives the Y at the end.
    client->R410BankString = "YyNNNNNNNNNNN";
    write("RC0002.DAT", "old");
    QObject::connect(&server, &MessageSocket::notified, [&] {
        // In the whole message field 1 is the folder. heardWith() cuts off the code, so there
        // field 1 is the mask.
        if (server.heard.last().startsWith("106"))
            write(GetField(server.heard.last(), 1) + "RC0002.DAT", "new");
    });
    start("106", "002");
    control<QCheckBox>("chkBank13", "frmR410")->click();
    QTest::keyClick(control<QCheckBox>("chkBank13", "frmR410"), Qt::Key_Return);
    EXPECT_EQ(outcome().Status, Success);
    EXPECT_EQ(GetField(server.heardWith(106), 1), "YNNNNNNNNNNNNY");
    EXPECT_EQ(read("RC0002.DAT") + ' ' + read("RC0002.001"), "new old");
}

TEST_F(DialogTest, AsksBeforeAConnectionIsGivenUpAndTellsWhatFailed) {
    client->ShowFormRequested = false;
    run("201", "001");
    answer = QMessageBox::No;
    EXPECT_EQ(run("115", "").Status, Cancelled);
    EXPECT_EQ(run("201", "002").Status, Cancelled);
    EXPECT_FALSE(server.codes().contains("115"));

    answer = QMessageBox::Yes;
    server.script[103] = "502;975";
    EXPECT_EQ(run("201", "002").Status, Critical);
    // Two questions answered with No, one with Yes, and the failure make four boxes.
    ASSERT_EQ(told.size(), 4);
    EXPECT_EQ(told.first(), "Disconnect from site 001?");
    EXPECT_EQ(told.last(),
              "Poll Site failed for site 002.\n\nThe controller refused the main password. Check the site's "
              "passwords.");
}

TEST_F(DialogTest, TheOpenTerminalKeepsOtherCommandsOut) {
    start("114", "001");
    EXPECT_EQ(outcome().Status, Success);
    EXPECT_EQ(run("201").Status, NonCritical);
    EXPECT_EQ(told, QStringList("Terminal is currently in use, operaton terminated!"));

    server.say("150");
    ASSERT_TRUE(happens([&] { return events.last() == "no-terminal"; }));
    start("201", "001");
    EXPECT_EQ(outcome().Status, Success);
    // The connection outlives the terminal, so the poll needs a log-on 103 but no second 102.
    EXPECT_EQ(server.codes(), "200 213 102 114 103 213 201");
}
