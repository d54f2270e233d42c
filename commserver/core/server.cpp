/*
 * Runs the server from opening to ending. Messages from the socket go through takeIn() to the
 * commands, while a beat of 100 ms moves the site connection forward, clears up after clients that
 * have gone and notices when none is left. The parts share m_core, whose ending flag turns
 * messages away once the end has begun. The beat starts when open() has succeeded. Ending has two
 * phases: EndApplication() cancels work and hangs up, then finish() closes logs and socket once
 * the device work is idle and emits ended().
 */
#include "server.h"

#include "domain/protocol.h"

#include <QCoreApplication>

namespace commserver {

Server::Server(const Options &options) : m_options(options), m_endTimer(options.timing.endWait) {
    m_heartbeat.setInterval(100);
    connect(&m_heartbeat, &QTimer::timeout, this, &Server::heartbeat);
    connect(&m_core.socket, &MessageSocket::received, this, &Server::takeIn);
    // A loss on the socket reaches the device work by way of Replies: setUnreachable() takes it
    // in, and the unreachable signal cancels the work.
    connect(&m_core.socket, &MessageSocket::lost, &m_core.replies, &Replies::setUnreachable);
    connect(&m_core.replies, &Replies::unreachable, &m_core.work, &DeviceWork::Cancel);
}

// Members are destroyed after this body has run, so the work stops while the devices and the
// connection still exist.
Server::~Server() {
    m_core.work.stop();
}

bool Server::open() {
    m_core.socket.setTimeout(20000);
    // The socket name is claimed before a log is opened, so a second server returns here without
    // touching the logs of the running one.
    if (!m_core.socket.open(SocketName::Server) && m_core.socket.lastError() == MessageSocket::NameInUse)
        return false;

    const QString folder = m_options.folder;
    m_core.logs.error.OpenLog(folder + "commerr.log");
    m_core.logs.error.WriteLog(" Start of Gantry Version: " + QCoreApplication::applicationVersion());
    m_core.logs.debug.OpenLog(folder + "debug.log");
    m_core.logs.debug.WriteLog("=== STARTING DEBUG LOG ===");
    m_core.logs.debug.WriteLog("The frmPort is being loaded!");
    m_core.logs.socket.OpenLog(folder + "socket.log");
    // Socket errors other than a name in use wait until here, so that the logs are open to record
    // them. The throw comes before the heartbeat starts.
    if (m_core.socket.lastError()) {
        m_core.logs.socket.WriteSTAT("ALERR_SYS_ERROR error, ending application.");
        throw Error(m_core.socket.lastError(), m_core.socket.lastErrorText());
    }
    m_heartbeat.start();
    return true;
}

void Server::takeIn(const Message &message) {
    m_core.logs.socket.record(clsSocketLog::RECV, message.sender, SendImmediate, message.text,
                              "sktCommMgr_ReceiveMessage");
    // Comes after the log entry, so refused messages are recorded too.
    if (m_core.ending) return m_core.replies.SendApplicationEnding(message.sender);
    m_core.logs.debug.WriteLog("RecieveMessage before load/reload bPortFormLoaded is True");
    m_core.logs.debug.WriteLog("RecieveMessage after load/reload");
    try {
        m_commands.carryOut(message);
    } catch (const Error &error) {
        m_core.logs.error.WriteError(error.number(), "frmMain.sktCommMgr_ReceiveMessage", error.text());
    }
}

/// A step that fails keeps neither the others nor the next beat from running.
void Server::heartbeat() {
    const auto step = [this](const std::function<void()> &work) {
        try {
            work();
        } catch (const Error &error) {
            m_core.logs.error.WriteError(error.number(), "frmMain.tmrHeartbeat_Timer", error.text());
        }
    };
    // The order matters. What gone clients held is released while their records still exist,
    // because RemoveBadSocketClients() comes after it. endWithoutClients() runs last and so counts
    // the clients that are left on this same beat.
    step([this] { m_connection.ConnectionStep(); });
    step([this] { m_connection.HangupClients(); });
    step([this] { releaseWhatTheGoneHeld(); });
    step([this] { m_core.clients.RemoveBadSocketClients(); });
    step([this] { closeUnwantedDetailLog(); });
    step([this] { m_core.killFiles.DeleteAll(); });
    step([this] { m_sharing.NextPendingClient(); });
    step([this] { endWithoutClients(); });
}

void Server::closeUnwantedDetailLog() {
    if (!m_core.clients.CommDetailClient()) m_core.port.detailLog().CloseLog();
}

void Server::releaseWhatTheGoneHeld() {
    for (const clsClient *client : m_core.clients.all()) {
        if (client->SocketOk()) continue;
        if (client->TerminalOpen) m_core.port.CloseTerminalWindow();
        if (client->CaptureFile) m_core.port.CloseCaptureLog();
    }
}

// The first beat without clients starts the timer, and a client that comes in time ends the
// countdown. With the default endWait of 10000 that is about 100 beats. Busy device work delays
// the end, and the question is asked again on the next beat.
void Server::endWithoutClients() {
    if (m_core.clients.Count() > 0) {
        if (std::exchange(m_endTimerRunning, false))
            m_core.logs.debug.WriteLog("Got a client, ending timer.");
    } else if (!std::exchange(m_endTimerRunning, true)) {
        m_core.logs.debug.WriteLog("No clients, starting timer.");
        m_endTimer.Start();
    } else if (m_endTimer.Expired() && m_core.work.Busy()) {
        m_core.logs.debug.WriteLog("No clients, Device is busy, waiting to end application.");
    } else if (m_endTimer.Expired()) {
        m_core.logs.debug.WriteLog(m_devices.inUse() ? "No clients, Device is not busy, ending application."
                                                     : "No clients, no Device, ending application.");
        EndApplication();
    }
}

void Server::cancelWork() {
    // The server sends the command to its own socket name, so it arrives in takeIn() like a
    // client's.
    m_core.socket.send(SocketName::Server, protocolMessage(CMD_CANCEL), SendImmediate);
}

void Server::shutDown() {
    if (m_core.ending) return;
    m_core.logs.error.WriteLog("Windows has told us to shut down.");
    for (const clsClient *client : m_core.clients.all()) {
        m_core.replies.SocketSend(client->SocketId, MSG_SERVER_CLOSED, {}, SendImmediate, "Form_QueryUnload");
        m_core.clients.Remove(client->SocketId);
    }
    EndApplication();
}

void Server::EndApplication() {
    // The flag is set before anything is cancelled: messages that come in while the work winds
    // down are refused, and a second call returns here.
    if (std::exchange(m_core.ending, true)) return;
    m_heartbeat.stop();
    m_core.work.Cancel();
    m_core.logs.debug.WriteLog("The frmPort is being unloaded!");
    m_core.port.Hangup();
    m_core.logs.debug.WriteLog("unloading frmPort...Done");
    // Cancelled work may still need time, so finish() waits for idle. Otherwise it is queued, and
    // ended() is not emitted from inside the caller, which may be a heartbeat step.
    if (m_core.work.Busy())
        connect(&m_core.work, &DeviceWork::idle, this, &Server::finish);
    else
        QMetaObject::invokeMethod(this, &Server::finish, Qt::QueuedConnection);
}

void Server::finish() {
    // The heartbeat has stopped, so files still waiting for deletion get their last chance here.
    m_core.killFiles.DeleteAll();
    m_core.logs.debug.WriteLog("=== CLOSING DEBUG LOG ===");
    m_core.logs.debug.CloseLog();
    m_core.logs.socket.CloseLog();
    m_core.logs.error.CloseLog();
    m_core.socket.close();
    emit ended();
}

}  // namespace commserver
