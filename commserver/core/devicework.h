#pragma once

#include "devicelink.h"
#include "platform/system/error.h"

#include <deque>
#include <QObject>
#include <thread>

namespace commserver {

/// Does what has to wait for the site, one piece of work after another on a thread of its own, so that
/// the server itself never waits.
class DeviceWork : public QObject {
    Q_OBJECT
public:
    /// Gives the error that ended the work, if one did.
    using Done = std::function<void(const std::optional<Error> &)>;

    explicit DeviceWork(DeviceLink &link);
    ~DeviceWork() override { stop(); }
    void stop();  // permanently; cancels the work that is left

    /// `done` is called on the server's thread. The work belongs to the client, if one is named.
    void run(const QString &client, std::function<void()> work, Done done);
    bool Busy() const { return m_unfinished > 0; }

    /// Has the work of a client, or all work, end with ERR_ABORTED.
    void Cancel(const QString &client = {});

signals:
    void idle();

private:
    struct Piece {
        QString client;
        std::function<void()> work;
        Done done;
        bool cancelled = false;
    };
    void loop();
    std::optional<Error> carryOut(const Piece &piece);

    DeviceLink &m_link;
    int m_unfinished = 0;

    std::mutex m_mutex;  // guards what follows
    std::condition_variable m_change;
    std::deque<Piece> m_pieces;  // the first is under way
    bool m_ending = false;

    std::thread m_thread;
};

}  // namespace commserver
