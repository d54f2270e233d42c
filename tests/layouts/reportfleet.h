#pragma once

#include "platform/database/database.h"
#include "reports/runner/makereport.h"

#include <QTemporaryDir>

/// A folder with a main database of the current version that holds nothing but what it ships with.
class ReportFolder {
public:
    ReportFolder();

    QString path(const QString &file = "HFW.mdb") const { return m_folder.filePath(file); }
    Database open(const QString &file = "HFW.mdb") const { return Workspace().open(path(file)); }
    void add(const QString &rows, const QString &file = "HFW.mdb") const;  // as in a schema's text
    runner::ReportOrder order(const QString &layout, const runner::ReportCriteria &criteria = {}) const;

private:
    QTemporaryDir m_folder;
};

/// The same with a small fleet that has something for every report.
class ReportFleet : public ReportFolder {
public:
    /// A transaction as the fleet was given it, for figures that owe nothing to a report's query.
    struct Fueling {
        QString site, account, driver, vehicle, product;
        QDateTime at;
        qint64 thousandths, cents;
        bool single, network, byHand, badOdometer, answered;
        int miles;
    };

    ReportFleet();
    const std::vector<Fueling> &fuelings() const { return m_fuelings; }

private:
    void addFuelings();
    void addGaugeReports();

    std::vector<Fueling> m_fuelings;
};

/// The texts of a page, line by line; those of a line are separated by "|".
QStringList linesOf(const Pages &pages, int number);
QStringList linesOf(const Pages &pages);

/// What is wrong with the pages: text beyond the margins, on top of other text, or squeezed.
QStringList flawsOf(const Pages &pages);
