#pragma once

#include "platform/system/error.h"

#include <QStringList>

namespace runner {

/// The first letter of a layout's file name.
enum class Family : char { Fixed = 'c', Tables = 's', Error = 'e' };

QString layoutFile(Family family, const QString &report);  // "cCard List.vsr"
QString reportName(const QString &layoutFile);

/// A main database, and the files that the runner finds and keeps beside it.
struct DataFolder {
    QString folder;
    QString name;  // of the main database

    static DataFolder ofSettings();
    static DataFolder of(const QString &database);
    void makeDefault() const;

    QString database() const { return path(name); }
    bool exists() const { return holds(name); }
    bool holds(const QString &file) const;  // never for a name that leads to another folder
    QString path(const QString &file) const;
    QStringList errorLogs() const;

    /// The program's folder where that holds layouts, else this one; empty where neither does.
    QString layoutFolder() const;
    QString layout(const QString &file) const;  // its path; empty where there is none
    QStringList reports(Family family) const;

    QString lastReport() const { return path("LastReport.rpt"); }
    QString ownLog() const { return path("Tallixerr.mdb"); }
    /// Type "R": a request or a run failed; "U": the operator or the system is the cause.
    void log(int number, const QString &text, const char *type = "R") const;
};

/// The path of a file, in no more than about 50 characters.
QString ShortenPath(const QString &folder, const QString &name);

}  // namespace runner
