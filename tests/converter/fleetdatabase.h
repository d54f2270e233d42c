#pragma once

#include "converter/core/importjob.h"

#include <QTemporaryDir>

using namespace converter;

/// A folder with a main database, whose sites, cards and accounts are those of the sample files.
class FleetDatabase {
public:
    FleetDatabase();

    QString folder() const { return m_folder.path(); }
    Database open() const { return Workspace().open(job().database()); }
    ImportJob job(const QString &file = {}) const;  // on a file of the folder
    QString write(const QString &name, const QByteArray &content) const;
    QString log() const;
    /// Moves the rows of a table that meet the condition into the archive, which it makes.
    void archive(const QString &table, const QString &condition = "TRUE") const;
    void loseArchive(QDate lastDay) const;               // which it had, and which goes up to that day
    void failCommitsAfter(const QString &change) const;  // as a trigger names it: "INSERT ON Card"

    /// The rows of a query, their fields separated by "|".
    QStringList rows(const QString &sql) const;
    QString row(const QString &sql) const { return rows(sql).join('\n'); }

private:
    QTemporaryDir m_folder;
};

QByteArray sample(const QString &name);

/// A capture file of two R410 sites, 10,000 records a day.
QByteArray longPoll(int records);
