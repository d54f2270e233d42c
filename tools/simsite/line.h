#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <QByteArray>
#include <QString>
#include <thread>

namespace simsite {

/// One call, as a device sees it. Whatever waits throws Ended when the call or the site ends.
class Line {
public:
    struct Ended {};
    Line(int descriptor, int baud, const std::atomic_bool &stopping)
        : m_descriptor(descriptor), m_baud(baud), m_stopping(stopping) {}

    char read();
    QByteArray readLine();                // up to a CR, without control characters
    bool escaped();                       // an ESC has come; doesn't wait
    void write(const QByteArray &bytes);  // no faster than the baud rate
    void idle() { receive(20); }

private:
    using Clock = std::chrono::steady_clock;
    bool ready(short event, int milliseconds);
    void receive(int milliseconds);

    const int m_descriptor, m_baud;
    const std::atomic_bool &m_stopping;
    QByteArray m_received;
    Clock::time_point m_due = Clock::now();  // when what was written will have passed the line
};

/// Where a device is called: it takes one call after another, on a thread of its own.
class Socket {
public:
    using Device = std::function<void(Line &)>;
    Socket(int baud, Device device) : m_baud(baud), m_device(std::move(device)) {}
    ~Socket();

    // One of these, once.
    int listen(int port);
    QString plugIn();

private:
    void answer(int descriptor);

    const int m_baud;
    const Device m_device;
    int m_descriptor = -1;
    int m_cable = -1;  // the terminal's other end, without which the line would be down between two calls
    std::atomic_bool m_stopping = false;
    std::thread m_thread;
};

}  // namespace simsite
