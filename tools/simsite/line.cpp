/*
 * Carries bytes between a device and its caller over a TCP connection or a pseudo-terminal. Socket
 * opens the descriptor and starts a thread that wraps each call in a Line and hands it to the
 * device. Line waits for the descriptor in short steps, so that it notices the stop flag, buffers
 * input and paces output. Ended unwinds the device back to Socket::answer(), after which the next
 * call can begin.
 */
#include "line.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <system_error>

namespace simsite {

namespace {
constexpr char escape = 27;
constexpr int glance = 50;  // milliseconds between two looks at whether the site ends

// Must directly follow the system call, while errno is still its own.
int must(int result, const char *what) {
    return result >= 0 ? result : throw std::system_error(errno, std::generic_category(), what);
}

// Errors and hang-ups count as ready too; the read or write that follows then finds out which.
bool isReady(int descriptor, short event, int milliseconds) {
    pollfd wanted{descriptor, event, 0};
    return poll(&wanted, 1, milliseconds) > 0;
}
}  // namespace

bool Line::ready(short event, int milliseconds) {
    if (m_stopping) throw Ended();
    return isReady(m_descriptor, event, milliseconds);
}

void Line::receive(int milliseconds) {
    if (!ready(POLLIN, milliseconds)) return;
    char bytes[4096];
    const ssize_t count = ::read(m_descriptor, bytes, sizeof bytes);
    // Zero bytes mean that the other end has closed; EAGAIN and EINTR only mean to try again
    // later.
    if (count == 0 || (count < 0 && errno != EAGAIN && errno != EINTR)) throw Ended();
    if (count > 0) m_received.append(bytes, count);
    // Time spent waiting for input earns no credit: without this, an answer after a long silence
    // would go out in one burst until m_due had caught up.
    m_due = std::max(m_due, Clock::now());
}

char Line::read() {
    while (m_received.isEmpty()) receive(glance);
    const char character = m_received.front();
    m_received.remove(0, 1);
    return character;
}

QByteArray Line::readLine() {
    QByteArray text;
    // Dropping control characters also drops the LF of a CR LF, which arrives at the start of the
    // next line. The cast keeps characters from 128 up, which a signed char would make negative.
    for (char character = read(); character != '\r'; character = read())
        if (uchar(character) >= ' ') text += character;
    return text;
}

bool Line::escaped() {
    receive(0);
    // Takes out the ESC wherever it stands; other input stays for read().
    const qsizetype at = m_received.indexOf(escape);
    if (at >= 0) m_received.remove(at, 1);
    return at >= 0;
}

void Line::write(const QByteArray &bytes) {
    constexpr int bitsOfAByte = 10;
    // A fiftieth of a second's worth: 19 bytes at 9600 baud, at least 1 at low rates. Without a
    // rate all goes at once.
    const qsizetype piece = m_baud > 0 ? std::max(1, m_baud / bitsOfAByte / 50) : bytes.size();
    for (qsizetype at = 0; at < bytes.size();) {
        const qsizetype end = std::min(at + piece, bytes.size());
        if (m_baud > 0) {
            // Counted on from the previous due time, not from now, so that late wake-ups don't add
            // up.
            m_due += std::chrono::nanoseconds((end - at) * bitsOfAByte * 1'000'000'000 / m_baud);
            std::this_thread::sleep_until(m_due);
        }
        while (at < end) {
            if (!ready(POLLOUT, glance)) continue;
            // Without MSG_NOSIGNAL, a caller who has gone would raise SIGPIPE and end the program.
            // A pseudo-terminal isn't a socket and needs a plain write.
            ssize_t count = send(m_descriptor, bytes.data() + at, end - at, MSG_NOSIGNAL);
            if (count < 0 && errno == ENOTSOCK) count = ::write(m_descriptor, bytes.data() + at, end - at);
            if (count < 0 && errno != EAGAIN && errno != EINTR) throw Ended();
            at += std::max<ssize_t>(count, 0);
        }
    }
}

Socket::~Socket() {
    m_stopping = true;
    // The thread still uses the descriptors, so it has to finish before they are closed.
    if (m_thread.joinable()) m_thread.join();
    for (const int descriptor : {m_cable, m_descriptor})
        if (descriptor >= 0) close(descriptor);
}

int Socket::listen(int port) {
    static constexpr int on = 1;
    m_descriptor = must(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0), "socket");
    setsockopt(m_descriptor, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    sockaddr_in address{AF_INET, htons(quint16(port)), {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t size = sizeof address;
    must(bind(m_descriptor, reinterpret_cast<sockaddr *>(&address), size), "bind");
    // Calls are answered one at a time; others wait in this queue.
    must(::listen(m_descriptor, 4), "listen");
    // Port 0 lets the system choose, and only this tells which port it was.
    must(getsockname(m_descriptor, reinterpret_cast<sockaddr *>(&address), &size), "getsockname");
    m_thread = std::thread([this] {
        while (!m_stopping) {
            if (!isReady(m_descriptor, POLLIN, glance)) continue;
            // Non-blocking, as a caller may be gone between poll and accept.
            const int call = accept4(m_descriptor, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
            if (call < 0) continue;
            // Otherwise small pieces could be held back and joined, which would spoil the pacing.
            setsockopt(call, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
            answer(call);
            close(call);
        }
    });
    return ntohs(address.sin_port);
}

QString Socket::plugIn() {
    m_descriptor = must(posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC), "posix_openpt");
    must(grantpt(m_descriptor), "grantpt");
    must(unlockpt(m_descriptor), "unlockpt");
    char path[64] = {};
    ptsname_r(m_descriptor, path, sizeof path);
    m_cable = must(open(path, O_RDWR | O_NOCTTY | O_CLOEXEC), path);
    termios raw;
    tcgetattr(m_cable, &raw);
    // Keeps the terminal from echoing the caller's bytes, translating CR or collecting whole
    // lines.
    cfmakeraw(&raw);
    tcsetattr(m_cable, TCSANOW, &raw);
    m_thread = std::thread([this] {
        while (!m_stopping) answer(m_descriptor);  // a cable has no call to end: the device starts anew
    });
    return QString::fromLocal8Bit(path);
}

void Socket::answer(int descriptor) {
    try {
        Line line(descriptor, m_baud, m_stopping);
        // Ended is the only exception that stops here; any other would leave the thread and
        // terminate the program.
        m_device(line);
    } catch (const Line::Ended &) {
    }
}

}  // namespace simsite
