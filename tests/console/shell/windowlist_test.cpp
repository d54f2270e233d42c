/*
 * Checks the list of open windows: captions are made unique as windows are added, only the ten
 * newest stay, and a saved list is reopened through functions registered by form name.
 */
#include "console/shell/windowlist.h"

#include <gtest/gtest.h>

#include <QStringList>

using namespace console;

TEST(WindowList, TellsWindowsOfOneKindApart) {
    WindowList list;
    EXPECT_EQ(list.add("Halcyon Data Access", "frmtabs"), "Halcyon Data Access");
    EXPECT_EQ(list.add("Scheduler Error Logs", "frmErrLog"), "Scheduler Error Logs");
    EXPECT_EQ(list.add("Scheduler Error Logs", "frmErrLog"), "Scheduler Error Logs(1)");
    list.remove("Scheduler Error Logs");
    // The plain caption is free again, but numbering goes on, so the new window gets (2) beside
    // the remaining (1).
    EXPECT_EQ(list.add("Scheduler Error Logs", "frmErrLog"), "Scheduler Error Logs(2)");
    EXPECT_EQ(list.entries().size(), 3u);
}

TEST(WindowList, HoldsTheTenNewest) {
    WindowList list;
    // The eleventh window pushes out "Window 1.", and the newest stands in front.
    for (int i = 1; i <= 11; ++i) list.add(QString("Window %1.").arg(i), "frm");
    EXPECT_EQ(list.entries().size(), 10u);
    EXPECT_EQ(list.entries().front().caption, "Window 11.");
    EXPECT_EQ(list.entries().back().caption, "Window 2.");
    // Positions count from zero, so 9 is the tenth entry. Its shortcut is the colon, the character
    // after "9" in ASCII.
    EXPECT_EQ(WindowList::menuText(9, "Window 2."), "&:  Window 2.");
}

TEST(WindowList, ReopensWhatWasOpenWhenTheConsoleEnded) {
    WindowList before;
    before.add("Halcyon Data Access", "frmtabs");
    before.add("Halcyon Error Logs", "frmErrLog");
    before.add("Fuel Providers", "frmFuelProvider");
    before.SaveRecentWindows();

    QStringList opened;
    WindowList now;
    // The saved frmFuelProvider gets no opener here and has to be passed over without an error.
    for (const char *name : {"frmtabs", "frmErrLog"})
        now.setOpener(name, [&](const QString &caption) { opened += caption; });
    now.loadRecentWindows();
    // Loading alone lists nothing; the openers run only in ReopenRecentWindows.
    EXPECT_TRUE(now.entries().empty());
    now.ReopenRecentWindows();
    EXPECT_EQ(opened, QStringList("Halcyon Data Access")) << "error logs are not remembered";
}
