#pragma once

#include "database.h"

#include <QElapsedTimer>
#include <QThread>

/// Long writing as a row of short transactions, between which other programs get their turn. What is
/// written after the last commit is rolled back unless finish() is called.
class Turns {
public:
    explicit Turns(Workspace &workspace) : m_workspace(workspace) { begin(); }

    /// Call it wherever the work may be interrupted: it ends a turn that has lasted long enough.
    void giveWay() {
        if (m_held.hasExpired(LongestTurn)) next();
    }
    /// Commits this turn, lets others write, and begins the next.
    void next() {
        finish();
        QThread::msleep(Pause);
        begin();
    }
    void finish() { m_transaction->commit(); }

private:
    static constexpr int LongestTurn = 1500, Pause = 15;  // ms; a waiting program retries within 10

    void begin() {
        m_transaction.emplace(m_workspace);
        m_held.start();
    }

    Workspace &m_workspace;
    std::optional<Transaction> m_transaction;
    QElapsedTimer m_held;
};
