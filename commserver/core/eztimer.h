#pragma once

#include "platform/system/error.h"

#include <QDeadlineTimer>

namespace commserver {

/// An interval that can be asked how much of it is left. It has expired until it is started, and
/// always when its duration is 0.
class clsEZTimer {
public:
    explicit clsEZTimer(int milliseconds = 0) { setDuration(milliseconds); }

    int Duration() const { return m_duration; }
    void setDuration(int milliseconds) {  // counts from the next start
        if (milliseconds < 0 || milliseconds > 3600000)
            throw Error(380, QStringLiteral("EZTimer Duration value out of range: %1").arg(milliseconds));
        m_duration = milliseconds;
    }
    void Start() { m_end.setRemainingTime(m_duration); }
    int RemainingTime() const { return m_duration == 0 ? 0 : int(m_end.remainingTime()); }
    bool Expired() const { return RemainingTime() == 0; }

private:
    int m_duration = 0;
    QDeadlineTimer m_end;
};

}  // namespace commserver
