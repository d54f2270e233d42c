/*
 * Plays a modem for tests that need a real serial device. A worker thread reads the terminal's
 * master side and works in one of two modes, chosen by the state of its TCP socket: it answers
 * commands while there is no call and passes bytes both ways during one. Code under test opens the
 * name that device() returns.
 */
#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <QTcpSocket>
#include <QThread>

/// A modem on a pseudo-terminal that puts every call through to a port of this machine. It hangs up when
/// its serial port is closed.
class ScriptedModem {
public:
    explicit ScriptedModem(quint16 port) : m_thread(QThread::create([=, this] { serve(port); })) {
        // The terminal has to be granted and unlocked before its other side can be opened.
        grantpt(m_line);
        unlockpt(m_line);
        m_thread->start();
    }
    ~ScriptedModem() {
        m_stopping = true;
        // The thread still reads from the line, so it has to end before the descriptor is closed.
        m_thread->wait();
        close(m_line);
    }
    QString device() const { return ptsname(m_line); }

private:
    void say(const QByteArray &bytes) const {
        [[maybe_unused]] const auto written = write(m_line, bytes, bytes.size());
    }

    void serve(quint16 port) {
        // Created here so that the socket belongs to the worker thread, which has no event loop
        // and drives it by the waitFor calls.
        QTcpSocket call;
        QByteArray command;
        for (; !m_stopping; QThread::msleep(1)) {
            char bytes[4096];
            const ssize_t count = read(m_line, bytes, sizeof bytes);
            // On Linux the master side reports EIO while nobody has the other side open. That is
            // the hang-up. An idle line gives a different error and only counts as nothing heard.
            if (count < 0 && errno == EIO) call.abort();
            const QByteArray heard(bytes, std::max<ssize_t>(count, 0));
            if (call.state() == QTcpSocket::ConnectedState) {
                call.write(heard);
                call.waitForReadyRead(1);
                say(call.readAll());
            } else if ((command += heard).contains("ATDT") && command.endsWith('\r')) {
                // Commands may come in pieces and are gathered until they end. Dialling ends in CR
                // alone, while the other commands end in CR LF.
                command.clear();
                call.connectToHost(QHostAddress::LocalHost, port);
                say(call.waitForConnected() ? "\r\nCONNECT 9600\r\n" : "\r\nNO CARRIER\r\n");
            } else if (command.endsWith('\n') && std::exchange(command, {}).contains("AT")) {
                // A line without AT, such as the blank one before the first command, is dropped
                // unanswered.
                say("\r\nOK\r\n");
            }
        }
    }

    const int m_line = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    std::atomic_bool m_stopping = false;
    const std::unique_ptr<QThread> m_thread;
};
