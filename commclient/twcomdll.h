#pragma once

#include <functional>
#include <QString>

/// The communication client: asks the communication server to work on a site, and the command-file
/// program to run a file. Make one with createComponent<TWComDLL>() and keep it. A command takes the
/// properties as they stand when it is handed over.
///
/// The events come from the event loop, in order, and never from inside a call of the methods. A handler
/// may hand over the next command or run an event loop of its own.
class TWComDLL {
public:
    static constexpr const char *Component = "Conduit";
    virtual ~TWComDLL() = default;

    enum Status {
        Success = 0,
        Critical = 1,     // no later try cures it: a password, the settings, a file
        NonCritical = 2,  // a later try may: busy, no answer, a time-out, the line lost
        Cancelled = 3
    };

    /// How a command has ended.
    struct Result {
        QString SiteID = {};
        int Status = Success;
        QString exeCmd = {};        // the command that ended
        bool NeedLogIn = false;     // the device has done its work: this belongs in the poll log
        int systype = 0;            // of the site's controller
        bool bUpdateCards = false;  // the site wants a card update after a poll
        QString Reason = {};     // of a failure, or what a success has left undone; in words for the operator
        bool LinkTaken = false;  // it has failed because the server is connected for somebody else
    };

    QString CommandProcesserOwnerShip;  // "HFW" is attended; for any other no window ever shows
    QString CmdFileHandlerOwnerShip;    // the same for command files: "HFW" is told why one has failed
    QString myDataBaseName;
    QString myDataBasePath;          // its folder
    QString myErrDataBase;           // the path of the caller's logging database
    bool LogCommunication = false;   // the server keeps its detail log
    bool ShowFormRequested = false;  // the operator chooses site and file, and starts the command
    QString R410BankString;          // the banks of an R410's card backup: 14 times "Y" or "N"

    /// Hands over a command ("201") from the message socket `sSkName`. Each one ends with exactly one
    /// ComSvrExecutionStatus. "149" leaves the server, and first cancels the command under way.
    virtual void StartComLink(const QString &sCmd, const QString &sSkName, const QString &sSiteId = {}) = 0;

    /// "116" runs a command file, named from the database's folder or by its full path, and ends with
    /// exactly one HCFileProcessStatus. "149" leaves the command-file program and ends with HCClosed.
    virtual void StartHCLink(const QString &sCmd, const QString &sSkName, const QString &sFileName = {}) = 0;

    // The events; each may stay without a handler.
    std::function<void(const Result &)> ComSvrExecutionStatus;
    std::function<void(const QString &ReqCmd, bool Busy)> ComServerBusy;  // while a device works
    std::function<void()> ComSrvHasBeenLoaded, ComSrvHasBeenClosed;
    std::function<void()> ComSvrSiteConnected, ComSvrSiteDisconnected;
    std::function<void()> ComTerminalOpened, ComTerminalClosed;

    std::function<void()> HCLoaded, HCClosed;
    std::function<void(const QString &fName)> HCBusyWithCmdFile;
    std::function<void(bool Success)> HCFileProcessStatus;
};
