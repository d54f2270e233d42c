#pragma once

#include <memory>
#include <QElapsedTimer>
#include <QString>
#include <vector>

namespace commserver {

/// How far a client's connection to a site has come. Several can be asked for at once.
enum eClientState {
    CLIENT_IDLE = 1,
    CLIENT_DISCONNECTING = 2,  // asked to stop while its connection was being made
    CLIENT_OPEN = 4,           // the port is being opened for it
    CLIENT_INITED = 8,
    CLIENT_DIALING = 16,
    CLIENT_CONNECTED = 32,
    CLIENT_LOGGEDIN = 64,
    CLIENT_HANGINGUP = 128,

    CLIENT_CONNECTING_STATES = CLIENT_OPEN | CLIENT_INITED | CLIENT_DIALING,
    CLIENT_CONNECTED_STATES = CLIENT_CONNECTED | CLIENT_LOGGEDIN,
};

/// A program that has opened the server; it is known by the name of its socket.
class clsClient {
public:
    explicit clsClient(const QString &socketId) : SocketId(socketId) {}

    const QString SocketId;
    bool BatchMode = false;     // the status window stays hidden during its work
    bool CaptureFile = false;   // it opened the capture file,
    bool DetailLog = false;     // the detail log,
    bool TerminalOpen = false;  // the terminal window
    bool RequestedHangup = false;
    bool InitedSent = false;
    bool DialingSent = false;

    eClientState State() const { return m_state; }
    void setState(eClientState state);
    bool Connecting() const { return m_state & CLIENT_CONNECTING_STATES; }
    bool Connected() const { return m_state & CLIENT_CONNECTED_STATES; }

    /// False after a failed send and after its closing request, until it sends again.
    bool SocketOk() const { return !m_silent.isValid(); }
    void setSocketOk(bool ok);
    bool SocketTimeout() const { return !SocketOk() && m_silent.elapsed() >= 10000; }

private:
    eClientState m_state = CLIENT_IDLE;
    QElapsedTimer m_silent;
};

/// The registered clients, in the order in which they came.
class clsClients {
public:
    clsClient &Add(const QString &socketId);
    clsClient *Item(const QString &socketId) const;  // none where it isn't registered
    void Remove(QString socketId);                   // by value: it may be the client's own
    int Count() const { return int(m_clients.size()); }

    /// The clients in any of the given states, as they stand now: handlers may change them meanwhile.
    std::vector<clsClient *> inState(int states) const;
    std::vector<clsClient *> all() const { return inState(~0); }
    int ConnectingCount() const { return int(inState(CLIENT_CONNECTING_STATES).size()); }
    int ConnectedCount() const { return int(inState(CLIENT_CONNECTED_STATES).size()); }
    clsClient *CommDetailClient() const;  // the one that opened the detail log
    void MarkClients(int oldStates, eClientState newState);
    void RemoveBadSocketClients();

private:
    std::vector<std::unique_ptr<clsClient>> m_clients;
};

}  // namespace commserver
