/*
 * Connects a caller's two start methods and event callbacks with the links that talk to the
 * communication server and to the program for command files. Each start method packs its arguments
 * and the caller's current properties into a Command, then refuses it or hands it on. The
 * constructor ties the links' signals to the callbacks, which raise() delivers later through the
 * event loop. m_events is the receiver of all these connections and queued calls, so they end with
 * it.
 */
#include "conduit.h"

#include "domain/protocol.h"
#include "texts/commclient/commands.h"

namespace commclient {

/// Raises the event from the event loop, so that no handler finds a link in the middle of a step. The handler
/// may even destroy this object.
template <class Event, class... Args>
void Conduit::raise(const Event &event, const Args &...args) {
    // The arguments are copied, but the event is taken by reference and read on delivery, so a
    // handler assigned meanwhile is the one called.
    QMetaObject::invokeMethod(
        &m_events,
        [&event, args...] {
            // The copy keeps the callable alive while it runs, even if the handler destroys the
            // event's owner.
            if (const Event handler = event) handler(args...);
        },
        Qt::QueuedConnection);
}

Conduit::Conduit(int second) : m_server(second), m_attendant(m_server), m_files(second) {
    const auto on = [this](auto *sender, auto signal, auto handler) {
        QObject::connect(sender, signal, &m_events, handler);
    };
    const auto ended = [this](const Result &result) { raise(ComSvrExecutionStatus, result); };
    on(&m_server, &ServerLink::ended, ended);
    on(&m_attendant, &Attendant::ended, ended);
    on(&m_server, &ServerLink::deviceBusy,
       [this](const QString &code, bool busy) { raise(ComServerBusy, code, busy); });
    on(&m_server, &ServerLink::serverOpen,
       [this](bool open) { raise(open ? ComSrvHasBeenLoaded : ComSrvHasBeenClosed); });
    on(&m_server, &ServerLink::siteConnected,
       [this](bool up) { raise(up ? ComSvrSiteConnected : ComSvrSiteDisconnected); });
    on(&m_server, &ServerLink::terminalOpen,
       [this](bool open) { raise(open ? ComTerminalOpened : ComTerminalClosed); });

    on(&m_files, &CommandFileLink::loaded, [this] { raise(HCLoaded); });
    on(&m_files, &CommandFileLink::running, [this](const QString &file) { raise(HCBusyWithCmdFile, file); });
    on(&m_files, &CommandFileLink::fileEnded, [this](bool success) { raise(HCFileProcessStatus, success); });
    // The reason reaches only an attending operator; the caller just gets the unsuccessful end or
    // the closing that follows.
    on(&m_files, &CommandFileLink::failed, [this](const Command &command, const QString &reason) {
        if (command.attended) m_attendant.tell(reason, QMessageBox::Warning);
    });
    on(&m_files, &CommandFileLink::closed, [this] { raise(HCClosed); });
}

// Copies the properties now, so changing them later doesn't affect a command that waits. A code
// that isn't a number becomes 0.
Command Conduit::commandOf(const QString &code, const QString &socketName) const {
    Command command;
    command.code = code.toInt();
    command.socketName = socketName;
    command.banks = R410BankString;
    command.folder = myDataBasePath;
    command.databaseName = myDataBaseName;
    command.logDatabase = myErrDataBase;
    command.detailLog = LogCommunication;
    command.attended = CommandProcesserOwnerShip == "HFW";
    return command;
}

void Conduit::StartComLink(const QString &sCmd, const QString &sSkName, const QString &sSiteId) {
    Command command = commandOf(sCmd, sSkName);
    command.siteId = sSiteId;
    const auto refuse = [&](TextEntry reason) {
        raise(ComSvrExecutionStatus, command.endedWith(NonCritical, text(reason)));
    };

    // A close comes before all checks, so neither an open terminal nor a running command can hold
    // it up.
    if (command.code == CMD_CLOSE) {
        m_attendant.dismiss();
        return m_server.start(command);
    }
    if (m_server.isTerminalOpen()) {
        refuse(Text::TerminalInUse);
        if (command.attended) m_attendant.tell(text(Text::TerminalInUse), QMessageBox::Information);
        return;
    }
    // A log-off may break into a running command, because the server link cancels that one and
    // queues the log-off. It is refused if the link is already leaving, or while the attendant is
    // asking.
    const bool interrupts = command.code == CMD_LOGOFF && !m_server.isLeaving();
    if (m_attendant.isAsking() || (m_server.hasCommand() && !interrupts)) {
        m_attendant.showForm();
        return refuse(Text::CommandUnderWay);
    }
    if (command.attended)
        m_attendant.take(command, ShowFormRequested);
    else
        m_server.start(command);
}

void Conduit::StartHCLink(const QString &sCmd, const QString &sSkName, const QString &sFileName) {
    Command command = commandOf(sCmd, sSkName);
    command.file = sFileName;
    command.attended = CmdFileHandlerOwnerShip == "HFW";
    m_files.start(command);
}

}  // namespace commclient
