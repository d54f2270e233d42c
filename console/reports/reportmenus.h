#pragma once

#include "cannedreports.h"
#include "console/shell/reports.h"
#include "reports/criteria/cantallixinfo.h"
#include "twreporter.h"

#include <map>

namespace console {

class frmMain;

/// The Reports menu: it lists the canned reports, asks for the criteria of the one that is chosen, and
/// hands it to the report runner.
class ReportMenus : public Reports {
public:
    ReportMenus(frmMain &main, std::unique_ptr<CanTallixInfo> criteria);

    bool isLinked() const override { return myReport.isOpen(); }
    bool isBusy() const override { return myReport.isBusy(); }
    void closeReporter() override { myReport.close(); }
    void SaveCannedRptParams() override;
    void PrintErrorLog(const QString &layout, const QString &database) override;

private:
    void LoadTheCannedRpt();
    void request(const CannedRptEntry &report);
    bool mayRunActivityReport() const;
    QString parametersOf(const CannedRptEntry &report);  // empty: there won't be a report

    frmMain &m_main;
    const std::unique_ptr<CanTallixInfo> myCriteria;
    TWReporter myReport;
    std::map<int, QString> m_remembered;  // since the start, by the reports' keys
    const ReportGroup *LastRptMenu = nullptr;
};

}  // namespace console
