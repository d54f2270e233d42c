#pragma once

#include "platform/database/database.h"
#include "reportjob.h"
#include "reportlayout.h"

#include <map>
#include <QPageSize>

/// What a layout is run with.
struct ReportInput {
    Database database;
    std::map<QString, Value> parameters = {};  // for ":name" in the query
    std::map<QString, QString> words = {};     // for "{Name}" in texts; "Company" heads each page
    QString criteria = {};                     // in words, below the title
    QStringList remarks = {};                  // on this run's figures, below the totals
    QPageSize paper{QPageSize::Letter};
};

/// Runs the layout's query and lays its rows out; no rows give no pages. A wish to cancel ends it with
/// an Error, also in the middle of the query.
Pages makePages(const ReportLayout &layout, const ReportInput &input, const Progress &progress = {},
                const PageNews &news = {});
