#pragma once

#include "platform/reports/printing.h"
#include "platform/reports/reportjob.h"

#include <QDateTime>

namespace runner {

/// What a report is asked for, with nothing relative left. What is empty doesn't limit the report.
struct ReportCriteria {
    /// Keys of accounts, cards, products or sites, both included. "0124*" stands for every key that begins
    /// so; a bound whose "*" was replaced already (dropped, or filled up with "z") does as well.
    QString rangeFrom = {};
    QString rangeTo = {};
    /// The first and the last second of the period; a year or month is given so, too.
    QDateTime from = {};
    QDateTime to = {};
    bool net = true;  // tanks are reconciled with net volumes, else with gross ones
};

struct ReportOrder {
    QString layout;        // path of the ".vsr" file
    QString database;      // path of the main database; for an error-log report, of the logging database
    bool archive = false;  // transactions, deliveries and readings come from the main database's archive
    ReportCriteria criteria = {};
    QString errorLog = {};  // path of the logging database for the findings of a tank reconciliation
    QPageSize paper = usualPaper();
};

/// The numbers of the failures that callers tell apart. Each comes with a whole text for the operator.
namespace ReportError {
enum : int {
    NoLayout = 942,
    LinkFailed = 943,     // "Link HFW failed for database: …", "Cannot link to the archived …"
    NotReconciled = 947,  // "…Report aborted!"
};
}

/// Makes the report, and rebuilds the tank reconciliation first where the report is that one. No pages
/// where there is no data. It links to its databases for itself and keeps nothing.
Pages makeReport(const ReportOrder &order, const Progress &progress = {}, const PageNews &news = {});

/// The same on a thread of its own.
std::unique_ptr<ReportJob> startReport(const ReportOrder &order);

QString reportQueriesPath();  // "RptQueries.mdb" beside the program

/// Tries whether reports can run on a main database, or on its archive; LinkFailed where they can't.
void checkReportLink(const QString &database, bool archive = false);

}  // namespace runner
