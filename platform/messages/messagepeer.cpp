/*
 * Sends frames over a local socket in two ways: write() keeps flushing until the buffer is empty
 * or the deadline passes, while post() leaves the remainder to the event loop under a timer. Both
 * append to the same buffer, so frames leave in the order of the calls.
 */
#include "messagepeer.h"

namespace {
constexpr qsizetype mostPosted = 1024 * 1024;
}

MessagePeer::MessagePeer(std::function<void()> meanwhile) : m_meanwhile(std::move(meanwhile)) {
    connect(&m_patience, &QTimer::timeout, this, &QLocalSocket::abort);
    // Progress starts the time-out anew, so it measures how long the other end takes nothing, not
    // the length of the whole transfer.
    connect(this, &QLocalSocket::bytesWritten, &m_patience, [this] {
        if (bytesToWrite() == 0)
            m_patience.stop();
        else if (m_patience.isActive())
            m_patience.start();
    });
}

MessagePeer::Outcome MessagePeer::write(quint32 flags, const QString &text, QDeadlineTimer deadline) {
    // The rest of a frame that timed out goes first.
    if (const Outcome rest = finish(deadline); rest != Written) return rest;

    begin(flags, text);
    const Outcome outcome = finish(deadline);
    if (outcome == Lost) return outcome;
    // Even after a time-out the mark has to be appended, or the receiver would take the first byte
    // of the next frame for it.
    putChar(outcome == Written);
    return finish(deadline) == Lost ? Lost : outcome;
}

MessagePeer::Outcome MessagePeer::post(quint32 flags, const QString &text, int timeout) {
    if (bytesToWrite() > mostPosted) return TimedOut;
    begin(flags, text);
    putChar(true);
    while (flush()) {
    }
    if (state() != ConnectedState) return Lost;
    if (bytesToWrite() > 0 && !m_patience.isActive()) m_patience.start(timeout);
    return Written;
}

void MessagePeer::finishPosting(QDeadlineTimer deadline) {
    if (m_patience.isActive()) finish(deadline);
}

/// Writes a frame without its end mark.
void MessagePeer::begin(quint32 flags, const QString &text) {
    const FrameHeader header{quint32(text.size()), flags};
    QLocalSocket::write(reinterpret_cast<const char *>(&header), sizeof header);
    QLocalSocket::write(reinterpret_cast<const char *>(text.constData()), text.size() * sizeof(QChar));
}

MessagePeer::Outcome MessagePeer::finish(QDeadlineTimer deadline) {
    while (true) {
        flush();
        if (state() != ConnectedState) return Lost;
        // Checked before the deadline, so an expired one still succeeds if a single flush empties
        // the buffer.
        if (bytesToWrite() == 0) return Written;
        if (deadline.hasExpired()) return TimedOut;
        m_meanwhile();
        waitForBytesWritten(10);
    }
}
