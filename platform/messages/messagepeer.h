#pragma once

#include <functional>
#include <QDeadlineTimer>
#include <QLocalSocket>
#include <QTimer>

/// What a frame begins with. Its text follows in UTF-16, then an end mark of one byte.
struct FrameHeader {
    static constexpr quint32 Greeting = 0x48464D53;  // the flags of the first frame, which names the sender

    quint32 length;  // characters
    quint32 flags;
};

/// A message socket's connection to another one. It carries frames one way.
class MessagePeer : public QLocalSocket {
public:
    enum Outcome { Written, TimedOut, Lost };

    /// `meanwhile` is called while this waits for the other end, which may be waiting for us.
    explicit MessagePeer(std::function<void()> meanwhile);

    /// Waits until the whole frame has gone out. One that times out halfway is taken back: its end mark,
    /// which follows when all else has gone out, is 0.
    Outcome write(quint32 flags, const QString &text, QDeadlineTimer deadline);
    /// Never waits: what the socket has no room for goes out from the event loop. If the other end reads
    /// nothing for the time-out, the connection ends.
    Outcome post(quint32 flags, const QString &text, int timeout);
    void finishPosting(QDeadlineTimer deadline);

private:
    void begin(quint32 flags, const QString &text);
    Outcome finish(QDeadlineTimer deadline);

    const std::function<void()> m_meanwhile;
    QTimer m_patience;  // runs while posted frames wait for room
};
