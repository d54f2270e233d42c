/*
 * Words the time left from the time spent and the part done, ever more coarsely the longer it is:
 * 30 seconds for a quarter leave 120 - 30 = 90.
 */
#include "remainingtime.h"

#include <cmath>

namespace converter {

QString RemainingTime::text(int elapsed, float done) {
    if (elapsed <= 5 || !(done > 0.07f)) return {};
    const int remaining = int(std::nearbyint(elapsed / done)) - elapsed;
    int minutes = remaining / 60, seconds = remaining % 60;
    if (minutes >= 5) {
        if (seconds >= 5) ++minutes;
        seconds = 0;
    } else if (seconds >= 5 || minutes == 0) {
        // To the nearest five: 58 becomes 60 and so another minute, and 2 becomes 0.
        seconds = int(std::nearbyint(seconds / 5.0)) * 5;
        if (seconds == 60) {
            ++minutes;
            seconds = 0;
        }
    } else {
        seconds = 0;
    }

    QString text;
    if (minutes > 0) text = QString("%1 minute%2 ").arg(minutes).arg(minutes > 1 ? "s" : "");
    if (seconds > 0) text += QString("%1 seconds ").arg(seconds);
    if (text.isEmpty()) return m_secondsShown ? "1 second remaining" : "";
    m_secondsShown = m_secondsShown || seconds > 0;
    return text + "remaining";
}

}  // namespace converter
