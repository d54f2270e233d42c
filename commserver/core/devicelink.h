#pragma once

#include "logs.h"

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <QByteArray>
#include <QDeadlineTimer>

namespace commserver {

/// All that a dialogue with a site controller or tank gauge sees of the link to its site. The dialogue
/// runs on a thread of its own and waits here, while the server feeds in what the site sends.
///
/// Times are milliseconds; a negative time-out means Timeout(). A time-out is no error: reads return
/// an empty text, WaitFor() returns false. Errors: ERR_ABORTED when the operation was cancelled,
/// ERR_LINK_LOST when there is no link to send on, ERR_TERMINAL_OPEN while the operator has the link.
class DeviceLink {
public:
    using Output = std::function<void(const QByteArray &)>;
    DeviceLink(Logs &logs, Output output) : m_logs(logs), m_output(std::move(output)) {}

    void Transmit(const QByteArray &text);
    /// That many characters, or none when they don't all come in time; with 0, all that is there.
    QByteArray Receive(int count, int timeout = -1);
    QByteArray ReceiveLine(int timeout = -1);  // with its CR, and the LF when that is there already
    QByteArray ReceiveSome(int timeout = -1);  // whatever comes first
    /// Waits until the text stands in the buffer, and leaves it there. Unless `fixed`, the time-out
    /// counts from the last arrival.
    bool WaitFor(const QByteArray &text, int timeout = -1, bool fixed = false);
    bool TransmitAndResponse(const QByteArray &text, const QByteArray &answer, int timeout = -1);
    void Flush();  // forgets what has arrived
    int BufferCount();
    void Delay(int milliseconds);
    void CheckCancelled(const char *operation);  // for work that doesn't wait here for long

    int Timeout() const { return m_timeout; }
    Logs &logs() const { return m_logs; }

    // The server's side of it.
    static constexpr qsizetype Capacity = 16 << 20;  // beyond it, the older half is forgotten

    void Put(const QByteArray &bytes);
    QByteArray takeAll();  // also while the terminal is open
    bool isOpen();
    void setOpen(bool open);  // a link that opens begins with an empty buffer
    void setTimeout(int milliseconds) { m_timeout = milliseconds; }
    void setTerminalOpen(bool open) { m_terminalOpen = open; }
    void setCancelled(bool cancelled) { m_cancelled = cancelled; }
    void touch();             // something was sent or waited for
    qint64 idleTime() const;  // milliseconds since then

private:
    using Lock = std::unique_lock<std::mutex>;
    void checkTerminal(const char *operation);
    QDeadlineTimer deadline(int timeout) const { return QDeadlineTimer(timeout < 0 ? Timeout() : timeout); }
    void pause(Lock &lock, const QDeadlineTimer &end);
    QByteArray take(qsizetype count);

    Logs &m_logs;
    const Output m_output;
    std::atomic_int m_timeout = 2000;
    std::atomic_bool m_terminalOpen = false;
    std::atomic_bool m_cancelled = false;
    std::atomic<qint64> m_lastUse = 0;

    std::mutex m_mutex;  // guards what follows
    std::condition_variable m_arrival;
    QByteArray m_buffer;
    qint64 m_arrived = 0;  // characters since the link opened
    bool m_open = false;
};

}  // namespace commserver
