#pragma once

#include <memory>
#include <optional>
#include <QObject>
#include <QString>

/// A message between the programs of one user: text of ";"-separated fields, the first a code.
struct Message {
    QString sender;  // the name of the socket it came from
    QString text;    // any characters, NUL too
    int flags = 0;
};

/// A named socket. An immediate message raises received() when it comes; a queued one raises
/// notified() and waits until next() takes it. Both come in the order in which their sender sent them.
/// Programs that share their settings file reach each other; programs of other users never do.
class MessageSocket : public QObject {
    Q_OBJECT
public:
    /// The other bits travel with the message and mean nothing here.
    enum Flag {
        Queued = 1,
        /// Where the receiver is one of our programs and isn't running, send() starts it and gives it a
        /// minute to open its socket. An opening request that an ending program leaves unanswered goes to its
        /// successor.
        StartsReceiver = 2
    };
    enum ErrorNumber {
        NoError = 0,
        SystemError = 20000,
        NameInUse = 20504,
        NoSuchSocket = 20505,
        TimedOut = 20506,
        TooLong = 20507
    };
    static constexpr qsizetype GreatestLength = 256 * 1024;  // characters of one message

    explicit MessageSocket(QObject *parent = nullptr);
    ~MessageSocket() override;

    bool open(const QString &name);  // NameInUse while another socket of this user has the name
    void close();                    // messages not taken yet are gone
    QString name() const;            // empty while it isn't open

    int timeout() const;  // milliseconds to wait for others; 20000 at first
    void setTimeout(int milliseconds);

    /// Hands the message over to the named socket; also to this one. False: it won't arrive, see
    /// lastError(). Never runs an event handler, so it can be called from one.
    bool send(const QString &destination, const QString &text, int flags = 0);
    /// The same without ever waiting, for programs that others wait for: what the other socket has no
    /// room for yet goes out later. One that takes nothing for the time-out is given up, with lost().
    bool post(const QString &destination, const QString &text, int flags = 0);
    int lastError() const;  // of the last open(), send() or post()
    QString lastErrorText() const;

    int waiting() const;  // queued messages not taken yet
    std::optional<Message> next();
    bool forget(const QString &sender);  // drops its queued messages; false: there were none

signals:
    void received(const Message &message);
    void notified();
    void failed(int number, const QString &text);  // open() failed
    void lost(const QString &name);                // a socket that got messages from here has gone

private:
    struct State;
    std::unique_ptr<State> m_state;
};
