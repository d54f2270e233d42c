/*
 * Turns the rows of CannedControl into entries and writes back two of their fields, ReportRemoved
 * and params. An entry's MenuItem leads to its submenu and, with its name, to its layout file,
 * whose presence CheckForReports tests.
 */
#include "cannedreports.h"

#include "platform/system/files.h"
#include "reports/client/reporterlink.h"

namespace console {

const ReportGroup *CannedRptEntry::group() const {
    // The pointer leads into a constant table, so callers can keep it and compare groups by
    // address.
    for (const ReportGroup &group : ReportGroups)
        if (MenuItem == group.MenuItem) return &group;
    return nullptr;
}

QString CannedRptEntry::layoutFile() const {
    return layoutFileOf(RptName, MenuItem);
}

bool CannedRptEntry::isInstalled() const {
    return fileExists(programFolder() + layoutFile());
}

std::vector<CannedRptEntry> cannedReports(const Database &db) {
    std::vector<CannedRptEntry> reports;
    for (const Row &row : db.read("SELECT * FROM CannedControl ORDER BY key"))
        reports.push_back({row["key"].toInt(), row["RptName"].toString(), row["GuiLink"].toString(),
                           row["MenuItem"].toString(), row["params"].toString(), row["CardFilter"].toString(),
                           row["Act"].toBool(), row["ReportRemoved"].toBool()});
    return reports;
}

void setReportRemoved(Database db, int key, bool removed) {
    // IS NOT passes over rows that already hold the value, but still reaches those where it is
    // Null.
    db.execute("UPDATE CannedControl SET ReportRemoved = ?1 WHERE key = ?2 AND ReportRemoved IS NOT ?1",
               removed, key);
}

void setReportParams(Database db, int key, const QString &params) {
    db.execute("UPDATE CannedControl SET params = ? WHERE key = ?", params, key);
}

void CheckForReports(const Database &db) {
    // The table has been read in full before the first update changes it.
    for (const CannedRptEntry &report : cannedReports(db))
        if (!report.ReportRemoved && !report.isInstalled()) setReportRemoved(db, report.key, true);
}

}  // namespace console
