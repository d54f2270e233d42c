#pragma once

#include "console/shell/command.h"
#include "platform/database/database.h"

namespace console {

/// A submenu of the Reports menu.
struct ReportGroup {
    const char *MenuItem;
    Command menu;
    const char *source;  // of its errors in the log
    bool warnsOfActivity;
};

inline constexpr ReportGroup ReportGroups[] = {
    {"A", Command::mnuTallixAcct, "frmMain/mnuRptAccount", true},
    {"C", Command::mnuTallixCard, "frmMain/mnuRptCard", true},
    {"S", Command::mnuTallixSite, "frmMain/mnuRptSite", true},
    {"T", Command::mnuTallixTrans, "frmMain/mnuRptTrans", true},
    {"P", Command::mnuTallixProd, "frmMain/mnuRptProd", false},
    {"Z", Command::mnuTallixSupTbl, "frmMain/mnuRptSuptbl", false},
};

/// A row of CannedControl.
struct CannedRptEntry {
    int key;
    QString RptName, GuiLink, MenuItem, params, CardFilter;
    bool Act;  // an activity report, which shows fuel economy
    bool ReportRemoved;

    const ReportGroup *group() const;  // none where it belongs to no menu
    QString layoutFile() const;
    bool isInstalled() const;
};

std::vector<CannedRptEntry> cannedReports(const Database &db);  // in the table's order
void setReportRemoved(Database db, int key, bool removed);
void setReportParams(Database db, int key, const QString &params);

/// Takes the reports whose layouts are missing from the menus; it never puts one back.
void CheckForReports(const Database &db);

}  // namespace console
