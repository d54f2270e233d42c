#pragma once

#include <atomic>
#include <mutex>
#include <QString>

/// What long work tells the window that shows it, and the wish to cancel that it hears from there.
/// The work and the window have threads of their own.
class Progress {
public:
    void start(qint64 maximum) {
        m_value = 0;
        m_maximum = maximum;
    }
    void advance(qint64 value) { m_value = value; }
    qint64 value() const { return m_value; }
    qint64 maximum() const { return m_maximum; }

    void setFromTo(const QString &text);  // the line that names source and target
    QString fromTo() const;

    void requestCancel() { m_cancelRequested = true; }
    bool cancelRequested() const { return m_cancelRequested; }

private:
    std::atomic<qint64> m_value = 0;
    std::atomic<qint64> m_maximum = 0;
    std::atomic<bool> m_cancelRequested = false;
    mutable std::mutex m_mutex;
    QString m_fromTo;
};
