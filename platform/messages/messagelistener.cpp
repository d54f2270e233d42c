/*
 * Listens at a Unix socket file and turns waiting connections into QLocalSocket objects. A
 * notifier calls back for as long as somebody waits, so the callback has to call accept() or
 * pause(), or it is called again at once. pause() silences the notifier and the next accept()
 * turns it on again.
 */
#include "messagelistener.h"

#include "platform/system/error.h"

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <QFile>
#include <QTimer>

namespace {
constexpr int mostWaiting = 80;

[[noreturn]] void failToListen(const QByteArray &path, int reason) {
    throw Error(reason, QFile::decodeName(path) + ": " + qt_error_string(reason));
}

int listenAt(const QByteArray &path) {
    sockaddr_un address = {};
    address.sun_family = AF_UNIX;
    // The path needs room for its closing zero, so one that fills sun_path exactly is too long
    // already.
    if (size_t(path.size()) >= sizeof address.sun_path) failToListen(path, ENAMETOOLONG);
    qstrcpy(address.sun_path, path);

    const int descriptor = ::socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (descriptor < 0) failToListen(path, errno);
    ::unlink(path);
    // The mode is set before listen(), as nobody can connect until then.
    if (::bind(descriptor, reinterpret_cast<const sockaddr *>(&address), sizeof address) == 0 &&
        ::chmod(path, S_IRWXU) == 0 && ::listen(descriptor, mostWaiting) == 0)
        return descriptor;
    // close() may overwrite errno, so the reason is saved first.
    const int reason = errno;
    ::close(descriptor);
    failToListen(path, reason);
}
}  // namespace

// The members are initialized in the order of their declaration: the descriptor needs the path,
// and the notifier needs the descriptor.
MessageListener::MessageListener(const QString &path, const std::function<void()> &called)
    : m_path(QFile::encodeName(path)),
      m_descriptor(listenAt(m_path)),
      m_callers(m_descriptor, QSocketNotifier::Read) {
    QObject::connect(&m_callers, &QSocketNotifier::activated, called);
}

MessageListener::~MessageListener() {
    // The notifier outlives this body, so it is switched off before its descriptor is closed.
    pause();
    ::unlink(m_path);
    ::close(m_descriptor);
}

std::unique_ptr<QLocalSocket> MessageListener::accept() {
    m_callers.setEnabled(true);
    const int descriptor = ::accept4(m_descriptor, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (descriptor >= 0) {
        auto caller = std::make_unique<QLocalSocket>();
        // The socket object owns the descriptor from here on and closes it.
        caller->setSocketDescriptor(descriptor);
        return caller;
    }
    if (errno != EAGAIN) {  // out of descriptors: the caller still waits, and the event loop would spin
        pause();
        // With the notifier as its context, the timer's call is dropped when the listener is
        // destroyed earlier.
        QTimer::singleShot(100, &m_callers, [this] { m_callers.setEnabled(true); });
    }
    return nullptr;
}

void MessageListener::pause() {
    m_callers.setEnabled(false);
}
