#pragma once

#include <QObject>
#include <QString>
#include <memory>
#include <optional>

/// A message between the programs of one user: text of ";"-separated fields, the first a code.
struct Message {
    QString sender;  // the name of the socket it came from
    QString text;
    int flags = 0;
};

/// A named socket. An immediate message raises received() when it comes; a queued one raises
/// notified() and waits until next() takes it. Both come in the order in which they were sent.
class MessageSocket : public QObject {
    Q_OBJECT
public:
    enum Flag { Queued = 1 };  // the other bits travel with the message and mean nothing here
    enum ErrorNumber { NoError = 0, SystemError = 20000, NameInUse = 20504, NoSuchSocket = 20505, TimedOut = 20506, TooLong = 20507 };

    explicit MessageSocket(QObject *parent = nullptr);
    ~MessageSocket() override;

    bool open(const QString &name);  // NameInUse while another socket of this user has the name
    void close();
    QString name() const;

    int timeout() const;  // milliseconds
    void setTimeout(int milliseconds);

    /// Hands the message over to the named socket; also to this one. False: see lastError().
    bool send(const QString &destination, const QString &text, int flags = 0);
    int lastError() const;
    QString lastErrorText() const;

    int waiting() const;  // queued messages not taken yet
    std::optional<Message> next();

signals:
    void received(const Message &message);
    void notified();
    void failed(int number, const QString &text);

private:
    struct State;
    std::unique_ptr<State> m_state;
};
