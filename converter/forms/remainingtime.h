#pragma once

#include <QString>

namespace converter {

/// Estimates how long a conversion still takes, in words that don't flicker.
class RemainingTime {
public:
    /// After `elapsed` seconds in which the part `done` of the work was done; empty while it is too early to
    /// tell.
    QString text(int elapsed, float done);

private:
    bool m_secondsShown = false;
};

}  // namespace converter
