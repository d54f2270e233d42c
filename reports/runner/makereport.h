#pragma once

#include "domain/protocol.h"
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

/// Makes the report, and rebuilds the tank reconciliation first where the report is that one. No pages
/// where there is no data. It links to its databases for itself and keeps nothing. Its failures that callers
/// tell apart, ERR_NO_LAYOUT, ERR_REPORT_LINK and ERR_RECONCILE, come with a whole text for the operator.
Pages makeReport(const ReportOrder &order, const Progress &progress = {}, const PageNews &news = {});

/// The same on a thread of its own.
std::unique_ptr<ReportJob> startReport(const ReportOrder &order);

QString reportQueriesPath();  // "RptQueries.mdb" beside the program

/// Tries whether reports can run on a main database, or on its archive; ERR_REPORT_LINK where they can't.
void checkReportLink(const QString &database, bool archive = false);

}  // namespace runner
