#pragma once

#include "channel.h"

#include <deque>

namespace commclient {

/// The dialogue with the outside program that runs command files, one request after the other.
class CommandFileLink : public QObject {
    Q_OBJECT
public:
    explicit CommandFileLink(int second = 1000);  // the milliseconds that its time-out counts in

    void start(const Command &command);  // a close doesn't wait for the file that runs

signals:
    void loaded();
    void running(const QString &file);
    void fileEnded(bool success);
    void failed(const commclient::Command &command, const QString &reason);
    void closed();

private:
    void proceed();
    void take(int code, const QString &field);
    void giveUp(const Failure &failure);
    void fail(const Failure &failure);
    void end(bool success);
    bool closes() const;

    const int m_patience;
    Channel m_channel;
    std::deque<Command> m_commands;  // the first is under way
    bool m_loaded = false;
};

}  // namespace commclient
