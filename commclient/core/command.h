#pragma once

#include "commclient/twcomdll.h"
#include "platform/system/files.h"

namespace commclient {

using Result = TWComDLL::Result;

/// A command as it was handed over, with the caller's properties of that moment.
struct Command {
    int code = -1;
    QString socketName;
    QString siteId;
    QString file;   // to restore from, or to run
    QString banks;  // of an R410's card backup

    QString folder;  // of the main database and the exchange files
    QString databaseName;
    QString logDatabase;
    bool detailLog = false;
    bool attended = false;

    QString databasePath() const { return actualPath(joinPath(folder, databaseName)); }
    Result endedWith(TWComDLL::Status status, const QString &reason = {}) const {
        return {.SiteID = siteId,
                .Status = status,
                .exeCmd = QStringLiteral("%1").arg(code, 3, 10, QChar('0')),
                .Reason = reason};
    }
};

}  // namespace commclient
