#pragma once

#include <QString>

namespace console {

/// The Reports menu and the link to the report runner. When it is made it checks the canned reports,
/// lists them in the menu and provides the commands.
class Reports {
public:
    virtual ~Reports() = default;

    virtual bool isLinked() const = 0;
    virtual bool isBusy() const = 0;  // printing, or opening the viewer
    virtual void closeReporter() = 0;
    virtual void SaveCannedRptParams() = 0;

    /// Prints a table of a logging database, which lies beside the main one.
    virtual void PrintErrorLog(const QString &layout, const QString &database) = 0;
};

}  // namespace console
