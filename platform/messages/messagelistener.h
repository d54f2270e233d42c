#pragma once

#include <functional>
#include <memory>
#include <QLocalSocket>
#include <QSocketNotifier>

/// The socket file at which others connect to a message socket. Unlike QLocalServer it never blocks, so
/// callers can be accepted outside the event loop too.
class MessageListener {
public:
    /// Replaces what is at the path, or fails with an Error. The event loop calls `called` while callers
    /// wait.
    MessageListener(const QString &path, const std::function<void()> &called);
    ~MessageListener();  // removes the file

    std::unique_ptr<QLocalSocket> accept();  // null where nobody waits
    void pause();                            // `called` is not called before the next accept()

private:
    QByteArray m_path;
    int m_descriptor;
    QSocketNotifier m_callers;
};
