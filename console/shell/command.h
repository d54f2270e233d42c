/*
 * Gives each menu item and toolbar button of the main window one name, by which the rest of the
 * console enables, checks and runs it. The enum is registered with Qt's meta-object system, so
 * commands.cpp can turn a value into its spelling at run time.
 */
#pragma once

#include <QObject>

namespace console {
// Q_ENUM_NS below works only in a namespace that has this macro.
Q_NAMESPACE

/// The main window's menu items, menu by menu, and its toolbar buttons. Each name is also the object name of
/// the action, and what the error log calls it.
// clang-format off
enum class Command {
    // The values number themselves by position, so inserting one shifts all those behind it; rely
    // on the names and don't store the numbers.
    mnuFile, mnuFileNew, mnuFileOpen, mnuFileImport, mnuFileDOS, mnuFileImpFromCd, mnuFileImpR410Banks,
    mnuFileExport, mnuFileBar0, mnuFileArchive, mnuFileDB, mnuFileBackup, mnuFileCmpt, mnuFileRepair,
    mnuFileAddReports, mnuFileBar1, mnuFileExit,

    mnuEdit, mnuEditRestoreAcct, mnuEditBar0, mnuEditNCD, mnuEditOdom, mnuEditImCompleted, mnuEditTrans,
    mnuEditBar1, mnuEditFind,

    mnuView, mnuViewAccount, mnuViewCards, mnuViewSite, mnuViewTrans, mnuViewQwriter, mnuViewNWtrans,
    mnuViewFuelProv, mnuViewBar0, mnuViewTables, mnuViewCStatus, mnuViewProds, mnuViewProdRest,
    mnuViewQtyRest, mnuViewReasons, mnuViewCK, mnuViewDLimit, mnuViewQLowLimit, mnuViewQHLimit, mnuViewMethod,
    mnuViewBar1, mnuViewPStatus, mnuViewErrors, mnuViewHFW, mnuViewReport, mnuViewScheduler, mnuViewTxt,
    mnuViewTxtPoll, mnuViewTxtComErr, mnuViewTxtTrans, mnuViewGT, mnuViewBar2, mnuViewStBar,

    mnuTallix, mnuRptOpen, mnuRptCalMPG, mnuRptBar1, mnuTallixAcct, mnuTallixCard, mnuTallixSite,
    mnuTallixTrans, mnuTallixProd, mnuRptBar2, mnuTallixSupTbl, mnuTallixMover,

    mnuRecords, mnuRecordsAdd, mnuRecordsRestore, mnuRecordsUpdate, mnuRecordsDel, mnuRecordsBar0,
    mnuRecordsGoto, mnuRecordsFirst, mnuRecordsLast, mnuRecordsPrev, mnuRecordsNext, mnuRecordsBar1,
    mnuRecordsReassign,

    mnuUtil, mnuUtilSBackup, mnuUtilRestore, mnuUtilBar1, mnuUtilCBackup, mnuUtilCRestore, mnuUtilBar2,
    mnuUtilRSend, mnuUtilUpdate, mnuUtilBar3, mnuUtilTrans, mnuUtilPoll, mnuUtilImpPoll, mnuUtilImpImcomplete,
    mnuUtilSummary, mnuUtilOpenTerminal, mnuUtilOpenHC, mnuUtilProcCmd, mnuUtilTnkGauge, mnuUtilPollGauge,
    mnuUtilGaugeImpt, mnuUtilBar4, mnuUtilReconcile, mnuUtilBar5, mnuViewOptions,

    mnuWindows,

    mnuHelp, mnuHelpContents, mnuHelpDosUser, mnuHelpBar0, mnuHelpAbout,

    // Toolbar buttons have values of their own, even where a menu item does the same. Site and
    // mnuViewSite both show the sites, yet each has its own action and state, so code that enables
    // or checks one must do so for the other too.
    Export, DefCard, BadOdom, IncompTrans, EditTrans, twFind, Site, Account, Card, Transactions, QueryBuilder,
    OpenReporter, Poll, ImportPoll, OpenTerminal, Disconnect,
};
// clang-format on
Q_ENUM_NS(Command)

}  // namespace console
