#pragma once

#include <QString>

namespace console {

/// The Utilities menu, the imports and the export. When it is made it provides their commands and
/// "Disconnect"; through the communication client it reaches the communication server.
class SiteCommands {
public:
    virtual ~SiteCommands() = default;

    virtual bool isServerLoaded() const = 0;
    virtual bool isServerBusy() const = 0;  // with a command of this console
    virtual void leaveServer() = 0;

    virtual void RequestToGetTransFromTab(const QString &siteId) = 0;  // polls a site
    /// Exports the transactions that meet an SQL condition, unless a conversion runs; tells of any failure.
    virtual void exportTransactions(const QString &condition, bool incomplete) = 0;
};

}  // namespace console
