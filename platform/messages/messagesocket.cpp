/*
 * Carries messages between named local sockets, each connection in one direction. Outgoing ones
 * pass through handOver(), which connects where needed, greets with the own name and turns the
 * outcome into an error number. Incoming bytes go from accept() to read(), which cuts them into
 * messages, and by way of per-sender lists to deliver(), which raises a signal or fills the queue.
 * While a call waits for another program, takeIn() goes on reading for this thread's sockets, so
 * that two programs sending to each other can both get on. Sending needs a successful open()
 * first, as the greeting carries the name.
 */
#include "messagesocket.h"

#include "messagelistener.h"
#include "messagepeer.h"
#include "platform/system/error.h"
#include "platform/system/settings.h"
#include "programs.h"

#include <sys/socket.h>
#include <unistd.h>

#include <cstring>
#include <deque>
#include <map>
#include <QCryptographicHash>
#include <QDeadlineTimer>
#include <QLocalSocket>
#include <QLockFile>
#include <QStandardPaths>
#include <QThread>
#include <QTimer>
#include <QUrl>

namespace {
// What one peer, and all of them, can make a socket hold.
constexpr qsizetype mostHeld = 4 * 1024 * 1024;
// The limit of each incoming socket's own buffer. When read() pauses, the rest backs up to the
// sender, whose writes then wait.
constexpr qsizetype readAtOnce = 64 * 1024;
constexpr size_t mostPeers = 200;
constexpr int greetingTime = 10000;  // milliseconds
constexpr int farewellTime = 500;
constexpr int startTime = 60000;

/// A connection from another socket.
struct Incoming {
    QLocalSocket *socket;  // none once it is dropped
    QString sender;
    QByteArray bytes;    // read, but no whole frame yet
    qsizetype held = 0;  // bytes of the messages that nobody took yet
};

// Shares ownership of its connection's record, so that makeRoom() can still settle the account
// after the connection was dropped.
struct Arrived {
    Message message;
    std::shared_ptr<Incoming> from;
    qsizetype size() const { return sizeof(Arrived) + message.text.size() * sizeof(QChar); }
};

/// The start of all socket files' paths, in the folder that only this user can enter. Programs with
/// settings of their own meet apart from the others.
QString meetingPlace() {
    static const QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    // The first 8 hex digits of the hash tell settings files apart, so a socket path ends in
    // "halcyon-", 8 digits, "-", the encoded name and ".socket".
    const QByteArray settings = QCryptographicHash::hash(Settings::file().toUtf8(), QCryptographicHash::Sha1);
    return folder.isEmpty() ? folder : folder + "/halcyon-" + settings.toHex().left(8) + '-';
}

// A path without a file gives the first error, a file on which nobody listens any more the second.
// Other errors don't prove that the name is free.
bool isMissing(const QLocalSocket &peer) {
    return peer.error() == QLocalSocket::ServerNotFoundError ||
           peer.error() == QLocalSocket::ConnectionRefusedError;
}

/// The process at the other end and its user, as the system knows them.
ucred credentials(const QLocalSocket &peer) {
    // These values stay if the system call fails, and then the user matches nobody in accept().
    ucred known{0, uid_t(-1), gid_t(-1)};
    socklen_t size = sizeof known;
    getsockopt(int(peer.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &known, &size);
    return known;
}
}  // namespace

struct MessageSocket::State {
    explicit State(MessageSocket *socket) : socket(socket) { here.push_back(this); }
    ~State() { std::erase(here, this); }

    bool succeed() { return !fail(NoError, {}); }
    bool fail(ErrorNumber number, const QString &text);  // always false
    QString path(const QString &socketName) const;
    bool listen(const QString &ownName);

    bool send(const QString &destination, const QString &text, int flags);
    bool start(const QString &destination);
    void loseSoon(const QString &destination);
    void lose(const QString &destination);
    template <class Write>
    bool handOver(const QString &destination, const QString &text, QDeadlineTimer deadline, Write write);
    bool connectTo(const QString &destination, QDeadlineTimer deadline);

    void accept();
    bool mayBe(const QString &sender, const QLocalSocket &peer) const;
    void read(std::shared_ptr<Incoming> from);
    void drop(std::shared_ptr<Incoming> from);
    void deliverSoon();
    void deliver();
    void makeRoom(const Arrived &taken);

    MessageSocket *socket;
    QString name;
    QString place;
    int timeout = 20000;
    ErrorNumber error = NoError;
    QString errorText;

    std::optional<MessageListener> listener;  // while the socket is open
    std::vector<std::shared_ptr<Incoming>> incoming;
    // A sender has an entry here only while it has messages, and then stands in turns exactly
    // once. read() and deliver() keep both in step.
    std::map<QString, std::deque<Arrived>> arrived;  // not delivered yet, by their senders
    std::deque<QString> turns;                       // of these senders, so that nobody waits for a flood
    std::deque<Arrived> queue;
    std::map<QString, std::unique_ptr<MessagePeer>> peers;  // by their names
    std::map<QString, Message> unanswered;                  // opening requests, by their receivers

    static void takeIn();
    static thread_local std::vector<State *> here;  // all sockets of this thread
};

thread_local std::vector<MessageSocket::State *> MessageSocket::State::here;

MessageSocket::MessageSocket(QObject *parent) : QObject(parent), m_state(std::make_unique<State>(this)) {}

MessageSocket::~MessageSocket() {
    close();
}

QString MessageSocket::name() const {
    return m_state->name;
}
int MessageSocket::timeout() const {
    return m_state->timeout;
}
void MessageSocket::setTimeout(int milliseconds) {
    m_state->timeout = milliseconds;
}
int MessageSocket::lastError() const {
    return m_state->error;
}
QString MessageSocket::lastErrorText() const {
    return m_state->errorText;
}

bool MessageSocket::State::fail(ErrorNumber number, const QString &text) {
    error = number;
    errorText = text;
    return false;
}

QString MessageSocket::State::path(const QString &socketName) const {
    // The encoding keeps a name within one file name: "a/b" becomes "a%2Fb.socket".
    return place + QUrl::toPercentEncoding(socketName) + ".socket";
}

bool MessageSocket::open(const QString &name) {
    close();
    if (m_state->listen(name)) return true;
    emit failed(m_state->error, m_state->errorText);
    return false;
}

bool MessageSocket::State::listen(const QString &ownName) {
    place = meetingPlace();
    if (place.isEmpty() || ownName.isEmpty())
        return fail(SystemError, QStringLiteral("There is no place for message sockets."));

    // Sockets open one at a time, because opening replaces a socket file that a dead program has left.
    QLockFile opening(place + "lock");
    if (!opening.tryLock(timeout))
        return fail(SystemError, QStringLiteral("Message sockets can't be opened now."));
    QLocalSocket probe;
    probe.connectToServer(path(ownName));
    // A connection that succeeds, or fails for another reason than a missing listener, counts as a
    // name in use.
    if (!isMissing(probe))
        return fail(NameInUse, QStringLiteral("The message socket \"%1\" is already open.").arg(ownName));
    try {
        listener.emplace(path(ownName), [this] { accept(); });
    } catch (const Error &failure) {
        return fail(SystemError, failure.text());
    }
    name = ownName;
    return succeed();
}

void MessageSocket::close() {
    if (m_state->name.isEmpty()) return;
    // One deadline for all peers together, so closing doesn't take longer with each peer that
    // reads nothing.
    const QDeadlineTimer farewell(farewellTime);
    for (const auto &[name, peer] : m_state->peers) peer->finishPosting(farewell);
    QLockFile opening(m_state->place + "lock");  // or a successor's file might be removed
    opening.tryLock(m_state->timeout);
    // The listener goes before the connections, because drop() calls accept(), which would
    // otherwise take new callers in. The cleared name makes a lose() that is still to come return
    // at once.
    m_state->listener.reset();
    m_state->name.clear();
    while (!m_state->incoming.empty()) m_state->drop(m_state->incoming.back());
    m_state->peers.clear();
    m_state->unanswered.clear();
    m_state->arrived.clear();
    m_state->turns.clear();
    m_state->queue.clear();
}

bool MessageSocket::send(const QString &destination, const QString &text, int flags) {
    // At most one request is remembered for each receiver. A "001" request sent to "Gantry" with
    // StartsReceiver stays until read() gets a message from there, the next send() to it, lose()
    // or close().
    m_state->unanswered.erase(destination);
    if (!m_state->send(destination, text, flags)) return false;
    if (flags & StartsReceiver && startsProgram(destination, text) && isOpeningRequest(text))
        m_state->unanswered[destination] = {m_state->name, text, flags};
    return true;
}

bool MessageSocket::State::send(const QString &destination, const QString &text, int flags) {
    QDeadlineTimer deadline(timeout);
    // Holds the deadline by reference, so that the time set anew after start() also counts for the
    // second attempt.
    const auto write = [&](MessagePeer &peer) { return peer.write(flags, text, deadline); };
    if (handOver(destination, text, deadline, write)) return true;
    // Only a missing socket leads to a start. One that exists but takes nothing gives TimedOut,
    // and its program is left alone.
    const bool starts = error == NoSuchSocket && flags & StartsReceiver && startsProgram(destination, text);
    if (!starts || !start(destination)) return false;
    deadline.setRemainingTime(timeout);
    return handOver(destination, text, deadline, write);
}

/// Where several programs need the same one at once, one starts it and all wait for its socket.
bool MessageSocket::State::start(const QString &destination) {
    const QDeadlineTimer deadline(startTime);
    QLockFile starting(path(destination) + ".starting");
    starting.setStaleLockTime(0);  // it may be held for that long
    qint64 process = 0;
    // Each round, also one cut short by continue, ends with a sleep of 10 ms. Whoever doesn't get
    // the lock tries on until its holder is done, and then normally finds the socket open at its
    // first attempt to connect.
    for (; !deadline.hasExpired(); QThread::msleep(10)) {
        takeIn();
        if (!starting.isLocked() && !starting.tryLock(0)) continue;
        // Asked before connecting, so that a failed attempt is final only if the process had
        // already ended when the attempt began.
        const bool hasEnded = process && !isRunning(process);
        if (connectTo(destination, deadline)) return true;
        if (error != NoSuchSocket) return false;
        // Starts the program once at most; later rounds find the process number set and only try
        // to connect.
        if (!process) process = startProgram(destination);
        if (!process || hasEnded)
            return fail(NoSuchSocket,
                        QStringLiteral("The program \"%1\" can't be started.").arg(destination));
    }
    return fail(TimedOut, QStringLiteral("The program \"%1\" doesn't start in time.").arg(destination));
}

// A disconnection may be noticed while handOver() is still writing. Going through the event loop
// keeps lost() and the repeated request out of that call.
void MessageSocket::State::loseSoon(const QString &destination) {
    QMetaObject::invokeMethod(
        socket, [this, destination] { lose(destination); }, Qt::QueuedConnection);
}

void MessageSocket::State::lose(const QString &destination) {
    const auto peer = peers.find(destination);  // may be a new connection by now
    if (name.isEmpty() || (peer != peers.end() && peer->second->state() == QLocalSocket::ConnectedState))
        return;
    // Reads what the lost program sent before it ended. An answer among it removes the remembered
    // request, which then isn't sent again.
    takeIn();
    if (arrived.contains(destination)) return loseSoon(destination);  // deliver its messages first
    // The request is taken out, and State::send() doesn't record it again as the public send()
    // would. If the successor is lost without an answer too, lost() is raised instead of another
    // attempt.
    const auto request = unanswered.extract(destination);
    if (!request || !send(destination, request.mapped().text, request.mapped().flags))
        emit socket->lost(destination);
}

// The deadline has expired from the start, so connectTo() doesn't wait either: the connection must
// be made at once, and the greeting must go out with the first flush.
bool MessageSocket::post(const QString &destination, const QString &text, int flags) {
    return m_state->handOver(destination, text, QDeadlineTimer(0),
                             [&](MessagePeer &peer) { return peer.post(flags, text, m_state->timeout); });
}

// Tries the known connection first and a new one if that is lost, so write may be called twice
// with the same message. A time-out isn't tried again here, since the started frame still sits in
// that connection's buffer.
template <class Write>
bool MessageSocket::State::handOver(const QString &destination, const QString &text, QDeadlineTimer deadline,
                                    Write write) {
    if (name.isEmpty()) return fail(SystemError, QStringLiteral("The own message socket isn't open."));
    if (text.size() > GreatestLength)
        return fail(TooLong, QStringLiteral("The message to \"%1\" is too long.").arg(destination));

    const auto known = peers.find(destination);
    MessagePeer::Outcome outcome = MessagePeer::Lost;
    if (known != peers.end()) outcome = write(*known->second);
    if (outcome == MessagePeer::Lost) {  // the first message, or the other program was restarted
        if (!connectTo(destination, deadline)) return false;
        outcome = write(*peers[destination]);
    }
    if (outcome == MessagePeer::TimedOut)
        return fail(TimedOut,
                    QStringLiteral("The message socket \"%1\" takes no messages.").arg(destination));
    if (outcome == MessagePeer::Lost)
        return fail(NoSuchSocket, QStringLiteral("The message socket \"%1\" was closed.").arg(destination));
    return succeed();
}

bool MessageSocket::State::connectTo(const QString &destination, QDeadlineTimer deadline) {
    // Clears out the ended connections to all destinations, not just to this one.
    std::erase_if(peers,
                  [](const auto &peer) { return peer.second->state() != QLocalSocket::ConnectedState; });
    auto peer = std::make_unique<MessagePeer>(takeIn);
    peer->connectToServer(path(destination));
    while (peer->state() == QLocalSocket::ConnectingState && !deadline.hasExpired()) {
        takeIn();  // its queue of callers is full
        QThread::msleep(10);
        peer->waitForConnected(0);
    }
    if (isMissing(*peer))
        return fail(NoSuchSocket, QStringLiteral("There is no message socket \"%1\".").arg(destination));
    // The greeting has to be the first frame, because read() takes the sender's name from it. The
    // peer enters the map only afterwards, so handOver() never finds one that hasn't greeted.
    if (peer->write(FrameHeader::Greeting, name, deadline) != MessagePeer::Written)
        return fail(TimedOut, QStringLiteral("The message socket \"%1\" doesn't answer.").arg(destination));
    // Connected only now, so that a failed attempt to connect raises no lost().
    connect(peer.get(), &QLocalSocket::disconnected, socket, [this, destination] { loseSoon(destination); });
    peers[destination] = std::move(peer);
    return true;
}

/// Takes in what comes for the sockets of this thread while one of them waits for a peer, which may be
/// waiting for us. The messages are delivered later.
void MessageSocket::State::takeIn() {
    for (State *state : here) {
        state->accept();
        // Goes through a copy, because waiting can run read(), which may drop connections from the
        // original list. The shared pointers keep the records alive, and a dropped one shows by
        // its empty socket.
        for (const auto &from : std::vector(state->incoming))
            if (from->socket && from->socket->state() == QLocalSocket::ConnectedState)
                from->socket->waitForReadyRead(0);
    }
}

void MessageSocket::State::accept() {
    if (!listener) return;
    while (incoming.size() < mostPeers) {
        std::unique_ptr<QLocalSocket> caller = listener->accept();
        if (!caller) return;
        // A caller of another user is closed here, as its pointer goes out of scope.
        if (credentials(*caller).uid != geteuid()) continue;
        caller->setParent(socket);
        const auto from = std::make_shared<Incoming>(Incoming{caller.release(), {}, {}});
        incoming.push_back(from);
        from->socket->setReadBufferSize(readAtOnce);
        connect(from->socket, &QLocalSocket::readyRead, socket, [this, from] { read(from); });
        // The end of a connection also leads to read(), which first takes the bytes that are left
        // and drops the connection when there are none.
        connect(from->socket, &QLocalSocket::disconnected, socket, [this, from] { read(from); });
        // The socket is the timer's context, so the call lapses when the socket is deleted.
        QTimer::singleShot(greetingTime, from->socket, [this, from] {
            if (from->socket && from->sender.isEmpty()) drop(from);  // unless it has left already
        });
        // Bytes may have come before readyRead was connected, and no signal would tell of them.
        read(from);
    }
    listener->pause();  // until a peer is dropped
}

/// Nobody can use the name of another program's open socket.
bool MessageSocket::State::mayBe(const QString &sender, const QLocalSocket &peer) const {
    QLocalSocket owner;
    owner.connectToServer(path(sender));
    const bool isOpen = owner.state() == QLocalSocket::ConnectedState;
    // If "Gantry" is open in process 4711, only a peer from process 4711 may greet with that name.
    // While no such socket is open, the name is free to use.
    return !sender.isEmpty() && (!isOpen || credentials(owner).pid == credentials(peer).pid);
}

// Cuts the bytes into frames until they run out or the sender's messages fill its room. The text
// "001;A" makes a frame of 8 + 5 * 2 + 1 = 19 bytes; with only 12 of them there, the loop reads
// more and looks again. The room is checked before each frame, so the last one may exceed it, and
// makeRoom() calls this again later.
void MessageSocket::State::read(std::shared_ptr<Incoming> from) {
    QByteArray &bytes = from->bytes;
    while (from->socket && from->held < mostHeld) {
        FrameHeader header{};
        const bool isBegun = bytes.size() >= qsizetype(sizeof header);
        if (isBegun) std::memcpy(&header, bytes.constData(), sizeof header);
        // Before 8 bytes have come the length is still 0 and passes. A greater length than allowed
        // ends the connection before any text is gathered for it.
        if (header.length > GreatestLength) return drop(from);
        const qsizetype textSize = header.length * sizeof(QChar);
        const qsizetype size = sizeof header + textSize + 1;
        if (!isBegun || bytes.size() < size) {
            const QByteArray more = from->socket->readAll();
            // Reached only when nothing is left to read, so whole frames sent before the end still
            // arrive, while a part of one is lost with the connection.
            if (more.isEmpty() && from->socket->state() != QLocalSocket::ConnectedState) drop(from);
            if (more.isEmpty()) return;
            bytes += more;
            continue;
        }

        QString text(header.length, Qt::Uninitialized);
        std::memcpy(text.data(), bytes.constData() + sizeof header, textSize);
        const bool isTakenBack = !bytes[size - 1];
        bytes.remove(0, size);
        if (isTakenBack) continue;
        if (!from->sender.isEmpty()) {
            // Any message from the receiver counts as its answer, whatever it says.
            unanswered.erase(from->sender);
            std::deque<Arrived> &messages = arrived[from->sender];
            messages.push_back({{from->sender, text, int(header.flags)}, from});
            from->held += messages.back().size();
            // A first message gives its sender a turn. Delivery is set going only if no other turn
            // was there, because deliver() calls for itself again as long as turns remain.
            if (messages.size() == 1) turns.push_back(from->sender);
            if (messages.size() == 1 && turns.size() == 1) deliverSoon();
        } else if (header.flags == FrameHeader::Greeting && mayBe(text, *from->socket)) {
            from->sender = text;
        } else {
            return drop(from);
        }
    }
}

// Takes the pointer by value, because close() passes the list's own element, which is erased here.
// Disconnecting the signals first keeps abort() from leading back into read(), and the emptied
// socket ends the loops that still hold this record.
void MessageSocket::State::drop(std::shared_ptr<Incoming> from) {
    from->socket->disconnect();
    from->socket->abort();
    from->socket->deleteLater();
    from->socket = nullptr;
    std::erase(incoming, from);
    accept();
}

void MessageSocket::State::deliverSoon() {
    QMetaObject::invokeMethod(
        socket, [this] { deliver(); }, Qt::QueuedConnection);
}

// Delivers one message per call and sends its sender to the back. With a1, a2, a3 waiting from one
// sender and b1 from another, the order is a1, b1, a2, a3.
void MessageSocket::State::deliver() {
    if (turns.empty()) return;  // closed meanwhile
    const auto sender = arrived.find(turns.front());
    turns.pop_front();
    const Arrived first = std::move(sender->second.front());
    sender->second.pop_front();
    if (sender->second.empty())
        arrived.erase(sender);
    else
        turns.push_back(sender->first);
    if (!turns.empty()) deliverSoon();  // now, as the handler may run events itself
    if (first.message.flags & Queued) {
        // A queued message goes on taking up its sender's room until next() or forget() removes
        // it.
        queue.push_back(first);
        emit socket->notified();
    } else {
        makeRoom(first);
        emit socket->received(first.message);
    }
}

int MessageSocket::waiting() const {
    return int(m_state->queue.size());
}

std::optional<Message> MessageSocket::next() {
    if (m_state->queue.empty()) return {};
    const Arrived first = std::move(m_state->queue.front());
    m_state->queue.pop_front();
    m_state->makeRoom(first);
    return first.message;
}

bool MessageSocket::forget(const QString &sender) {
    return std::erase_if(m_state->queue, [&](const Arrived &queued) {
        if (queued.message.sender != sender) return false;
        // This may read further messages in the middle of erasing, but read() puts them into
        // arrived and leaves the queue as it is.
        m_state->makeRoom(queued);
        return true;
    });
}

/// Resumes reading from this message's sender, which may have been paused for lack of room.
void MessageSocket::State::makeRoom(const Arrived &taken) {
    // Takes off exactly what read() added, as the message is unchanged. For a dropped connection,
    // the read() that follows does nothing.
    taken.from->held -= taken.size();
    read(taken.from);
}
