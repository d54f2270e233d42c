#include "devicework.h"

#include "domain/protocol.h"

namespace commserver {

DeviceWork::DeviceWork(DeviceLink &link) : m_link(link), m_thread([this] { loop(); }) {}

void DeviceWork::stop() {
    if (!m_thread.joinable()) return;
    Cancel();
    {
        const std::lock_guard lock(m_mutex);
        m_ending = true;
        m_change.notify_one();
    }
    m_link.setOpen(false);
    m_thread.join();
}

void DeviceWork::run(const QString &client, std::function<void()> work, Done done) {
    ++m_unfinished;
    const std::lock_guard lock(m_mutex);
    m_pieces.push_back({client, std::move(work), std::move(done)});
    m_change.notify_one();
}

void DeviceWork::Cancel(const QString &client) {
    const std::lock_guard lock(m_mutex);
    for (Piece &piece : m_pieces)
        if (client.isEmpty() || piece.client == client) piece.cancelled = true;
    if (!m_pieces.empty() && m_pieces.front().cancelled) m_link.setCancelled(true);
}

void DeviceWork::loop() {
    std::unique_lock lock(m_mutex);
    while (true) {
        m_change.wait(lock, [this] { return m_ending || !m_pieces.empty(); });
        if (m_pieces.empty()) return;
        Piece &piece = m_pieces.front();  // stays where it is while others are added
        m_link.setCancelled(piece.cancelled);
        lock.unlock();
        const std::optional<Error> error = carryOut(piece);
        lock.lock();
        QMetaObject::invokeMethod(
            this,
            [this, done = std::move(piece.done), error] {
                --m_unfinished;
                done(error);
                if (!Busy()) emit idle();
            },
            Qt::QueuedConnection);
        m_pieces.pop_front();
    }
}

std::optional<Error> DeviceWork::carryOut(const Piece &piece) {
    try {
        m_link.CheckCancelled("Start");
        piece.work();
        return {};
    } catch (const Error &error) {
        return error;
    } catch (const std::exception &exception) {
        return Error(ERR_INTERNAL, exception.what());
    }
}

}  // namespace commserver
