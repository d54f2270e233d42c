/*
 * Lays out the main window's menus and toolbar as two constant tables and hands them out as spans.
 * The menu table is a tree written flat, in which the order of the rows and their level place an
 * item. The toolbar table ties a button to a menu item through its Command, so what a click does
 * is settled there and not here. The tables hold starting states only: being constant, they do not
 * follow what is later checked, hidden or enabled on the screen.
 */
#include "menus.h"

#include "texts/console/menus.h"

namespace console {

namespace {
using enum Command;
// These are plain ints, like MenuItem::flags, so that a row can join several with | and still fit
// on its line.
constexpr int Checkable = MenuItem::Checkable;
// Hidden rows are disabled as well: 2 | 4 gives 6, and with Checkable, as for mnuViewNWtrans, 7.
// Code that asks whether an item is hidden must therefore test the bit and not compare the whole
// number. Showing such an item takes more than clearing Hidden, since Disabled stays behind.
constexpr int Hidden = MenuItem::Hidden | MenuItem::Disabled;
// Used alone it leaves the item in sight but not to be chosen, as mnuFileImpFromCd.
constexpr int Disabled = MenuItem::Disabled;
// Marks a row that opens a menu. It may have no rows below it here, as with mnuWindows and
// mnuTallixAcct, so an empty submenu is no sign of a lost row.
constexpr int Submenu = MenuItem::Submenu;

// A row belongs to the nearest row above it whose level is one less: mnuFileDOS at 2 lies in
// mnuFileImport at 1, and that in mnuFile at 0. Moving a submenu's row without the rows under it
// would hand them to whichever submenu then stands before them. Separators have no text but do
// have a Command, which lets one be hidden, as mnuEditBar0 is. No shortcut stands twice; Qt takes
// a shared one as ambiguous and triggers neither action. Two rows share the text MenuUtilImpPoll,
// so the Command, not the caption, tells items apart.
constexpr MenuItem Menus[] = {
    {0, mnuFile, Text::MenuFile, Submenu},
    {1, mnuFileNew, Text::MenuFileNew, Hidden},
    {1, mnuFileOpen, Text::MenuFileOpen, Hidden},
    {1, mnuFileImport, Text::MenuFileImport, Submenu},
    {2, mnuFileDOS, Text::MenuFileDOS},
    {2, mnuFileImpFromCd, Text::MenuFileImpFromCd, Disabled},
    {2, mnuFileImpR410Banks, Text::MenuFileImpR410Banks},
    {1, mnuFileExport, Text::MenuFileExport, 0, "Ctrl+E"},
    {1, mnuFileBar0},
    {1, mnuFileArchive, Text::MenuFileArchive},
    {1, mnuFileDB, Text::MenuFileDB, Submenu},
    {2, mnuFileBackup, Text::MenuFileBackup},
    {2, mnuFileCmpt, Text::MenuFileCmpt},
    {2, mnuFileRepair, Text::MenuFileRepair},
    {1, mnuFileAddReports, Text::MenuFileAddReports, Hidden},
    {1, mnuFileBar1},
    {1, mnuFileExit, Text::MenuFileExit},

    {0, mnuEdit, Text::MenuEdit, Submenu},
    {1, mnuEditRestoreAcct, Text::MenuEditRestoreAcct, Hidden},
    {1, mnuEditBar0, {}, Hidden},
    {1, mnuEditNCD, Text::MenuEditNCD, Checkable},
    {1, mnuEditOdom, Text::MenuEditOdom, Checkable, "F6"},
    {1, mnuEditImCompleted, Text::MenuEditImCompleted, Checkable, "F7"},
    {1, mnuEditTrans, Text::MenuEditTrans, Checkable, "F8"},
    {1, mnuEditBar1},
    {1, mnuEditFind, Text::MenuEditFind},

    {0, mnuView, Text::MenuView, Submenu},
    {1, mnuViewAccount, Text::MenuViewAccount, Checkable},
    {1, mnuViewCards, Text::MenuViewCards, Checkable},
    {1, mnuViewSite, Text::MenuViewSite, Checkable},
    {1, mnuViewTrans, Text::MenuViewTrans, Checkable},
    {1, mnuViewQwriter, Text::MenuViewQwriter, Hidden},
    {1, mnuViewNWtrans, Text::MenuViewNWtrans, Hidden | Checkable, "F9"},
    {1, mnuViewFuelProv, Text::MenuViewFuelProv, 0, "F11"},
    {1, mnuViewBar0},
    {1, mnuViewTables, Text::MenuViewTables, Submenu},
    {2, mnuViewCStatus, Text::MenuViewCStatus},
    {2, mnuViewProds, Text::MenuViewProds},
    {2, mnuViewProdRest, Text::MenuViewProdRest},
    {2, mnuViewQtyRest, Text::MenuViewQtyRest},
    {2, mnuViewReasons, Text::MenuViewReasons, Hidden},
    {1, mnuViewCK, Text::MenuViewCK, Hidden | Submenu},
    {2, mnuViewDLimit, Text::MenuViewDLimit},
    {2, mnuViewQLowLimit, Text::MenuViewQLowLimit},
    {2, mnuViewQHLimit, Text::MenuViewQHLimit},
    {2, mnuViewMethod, Text::MenuViewMethod},
    {1, mnuViewBar1},
    {1, mnuViewPStatus, Text::MenuViewPStatus, 0, "F12"},
    {1, mnuViewErrors, Text::MenuViewErrors, Submenu},
    {2, mnuViewHFW, Text::MenuViewHFW, 0, "Ctrl+P"},
    {2, mnuViewReport, Text::MenuViewReport, 0, "Ctrl+R"},
    {2, mnuViewScheduler, Text::MenuViewScheduler, 0, "Ctrl+S"},
    {1, mnuViewTxt, Text::MenuViewTxt, Submenu},
    {2, mnuViewTxtPoll, Text::MenuViewTxtPoll, 0, "Shift+F1"},
    {2, mnuViewTxtComErr, Text::MenuViewTxtComErr, 0, "Shift+F2"},
    {2, mnuViewTxtTrans, Text::MenuViewTxtTrans, 0, "Shift+F3"},
    {1, mnuViewGT, Text::MenuViewGT},
    {1, mnuViewBar2},
    {1, mnuViewStBar, Text::MenuViewStBar, Checkable},

    {0, mnuTallix, Text::MenuTallix, Submenu},
    {1, mnuRptOpen, Text::MenuRptOpen},
    {1, mnuRptCalMPG, Text::MenuRptCalMPG},
    {1, mnuRptBar1},
    {1, mnuTallixAcct, Text::MenuReportAccounts, Submenu},
    {1, mnuTallixCard, Text::MenuReportCards, Submenu},
    {1, mnuTallixSite, Text::MenuReportSites, Submenu},
    {1, mnuTallixTrans, Text::MenuReportTransactions, Submenu},
    {1, mnuTallixProd, Text::MenuTallixProd, Submenu},
    {1, mnuRptBar2},
    {1, mnuTallixSupTbl, Text::MenuTallixSupTbl, Submenu},
    {1, mnuTallixMover, Text::MenuTallixMover},

    {0, mnuRecords, Text::MenuRecords, Submenu},
    {1, mnuRecordsAdd, Text::MenuRecordsAdd},
    {1, mnuRecordsRestore, Text::MenuRecordsRestore},
    {1, mnuRecordsUpdate, Text::MenuRecordsUpdate},
    {1, mnuRecordsDel, Text::MenuRecordsDel},
    {1, mnuRecordsBar0},
    {1, mnuRecordsGoto, Text::MenuRecordsGoto, Submenu},
    {2, mnuRecordsFirst, Text::MenuRecordsFirst},
    {2, mnuRecordsLast, Text::MenuRecordsLast},
    {2, mnuRecordsPrev, Text::MenuRecordsPrev},
    {2, mnuRecordsNext, Text::MenuRecordsNext},
    {1, mnuRecordsBar1},
    {1, mnuRecordsReassign, Text::MenuRecordsReassign},

    {0, mnuUtil, Text::MenuUtil, Submenu},
    {1, mnuUtilSBackup, Text::MenuUtilSBackup, 0, "Ctrl+F1"},
    {1, mnuUtilRestore, Text::MenuUtilRestore, 0, "Ctrl+F2"},
    {1, mnuUtilBar1},
    {1, mnuUtilCBackup, Text::MenuUtilCBackup, 0, "Ctrl+F3"},
    {1, mnuUtilCRestore, Text::MenuUtilCRestore, 0, "Ctrl+F4"},
    {1, mnuUtilBar2, {}, Hidden},
    {1, mnuUtilRSend, Text::MenuUtilRSend, Hidden, "Ctrl+F5"},
    {1, mnuUtilUpdate, Text::MenuUtilUpdate, Hidden, "Ctrl+F6"},
    {1, mnuUtilBar3},
    {1, mnuUtilTrans, Text::MenuUtilTrans, Submenu},
    {2, mnuUtilPoll, Text::MenuUtilPoll, 0, "Ctrl+F7"},
    {2, mnuUtilImpPoll, Text::MenuUtilImpPoll, 0, "Ctrl+F8"},
    {2, mnuUtilImpImcomplete, Text::MenuUtilImpImcomplete, 0, "Ctrl+F9"},
    {2, mnuUtilSummary, Text::MenuUtilSummary},
    {1, mnuUtilOpenTerminal, Text::MenuUtilOpenTerminal, 0, "Ctrl+T"},
    {1, mnuUtilOpenHC, Text::MenuUtilOpenHC, Hidden},
    {1, mnuUtilProcCmd, Text::MenuUtilProcCmd, Hidden},
    {1, mnuUtilTnkGauge, Text::MenuUtilTnkGauge, Submenu},
    {2, mnuUtilPollGauge, Text::MenuUtilPollGauge},
    {2, mnuUtilGaugeImpt, Text::MenuUtilImpPoll},
    {1, mnuUtilBar4},
    {1, mnuUtilReconcile, Text::MenuUtilReconcile, Hidden},
    {1, mnuUtilBar5, {}, Hidden},
    {1, mnuViewOptions, Text::MenuViewOptions, 0, "Ctrl+O"},

    {0, mnuWindows, Text::MenuWindows, Submenu | Disabled},

    {0, mnuHelp, Text::MenuHelp, Submenu},
    {1, mnuHelpContents, Text::MenuHelpContents, 0, "F1"},
    {1, mnuHelpDosUser, Text::MenuHelpDosUser},
    {1, mnuHelpBar0},
    {1, mnuHelpAbout, Text::MenuHelpAbout},
};

// A switch is checkable too: 1 | 8 gives 9. The numbers are not those of MenuItem, where 2 means
// hidden and 4 disabled; here it is the other way round, so the short names above must not be used
// for buttons.
constexpr int Pressable = ToolButton::Checkable, Switch = Pressable | ToolButton::Switch;

// The order is that of the toolbar, and an empty row has no key, which makes it a separator. The
// four switches run the checkable items of the Edit menu. Pressable alone does not mean that the
// menu item is checkable: Export is pressable, mnuFileExport is not. Disconnect runs no menu item
// and starts disabled, so whoever handles the buttons has to deal with its key itself.
constexpr ToolButton Buttons[] = {
    {},
    {Export, Text::ToolExport, mnuFileExport, "export", Pressable},
    {},
    {DefCard, Text::ToolDefCard, mnuEditNCD, "carddefaults", Switch},
    {},
    {BadOdom, Text::ToolBadOdom, mnuEditOdom, "badodometers", Switch},
    {IncompTrans, Text::ToolIncompTrans, mnuEditImCompleted, "incomplete", Switch},
    {EditTrans, Text::ToolEditTrans, mnuEditTrans, "edittransactions", Switch},
    {twFind, Text::ToolFind, mnuEditFind, "find"},
    {},
    {Site, Text::ToolSite, mnuViewSite, "site", Pressable},
    {Account, Text::ToolAccount, mnuViewAccount, "account", Pressable},
    {Card, Text::ToolCard, mnuViewCards, "card", Pressable},
    {Transactions, Text::ToolTransactions, mnuViewTrans, "transactions", Pressable},
    {QueryBuilder, Text::ToolQueryBuilder, mnuViewQwriter, "", ToolButton::Hidden},
    {},
    {OpenReporter, Text::ToolOpenReporter, mnuRptOpen, "reporter"},
    {},
    {Poll, Text::ToolPoll, mnuUtilPoll, "poll", Pressable},
    {ImportPoll, Text::ToolImportPoll, mnuUtilImpPoll, "importpoll", Pressable},
    {OpenTerminal, Text::ToolOpenTerminal, mnuUtilOpenTerminal, "terminal", Pressable},
    {},
    {Disconnect, Text::ToolDisconnect, {}, "disconnect", ToolButton::Disabled},
};
}  // namespace

// The span takes its length from the array, so a new row needs no count changed, and it stays
// valid as long as the program runs.
std::span<const MenuItem> menuItems() {
    return Menus;
}
// Separators are included, so a caller must check that key has a value before using it.
std::span<const ToolButton> toolButtons() {
    return Buttons;
}

}  // namespace console
