/*
 * Sorts odometer readings by how doubtful they look. Fill patterns are matched first, then a
 * leading '?', and last the tests that the settings switch on, which work on the plain number. The
 * first match decides the code.
 */
#include "odometer.h"

#include "numbers.h"

#include <cmath>

namespace converter {

namespace {
QString plainNumber(const QString &reading) {
    const double number = std::nearbyint(numberOf(reading.trimmed()));
    if (number > 2'147'483'647.0) throw Error(ErrorNumber::Overflow, "Odometer is too large: " + reading);
    return QString::number(qint64(number));
}

/// Every digit differs from the one before it by `step`.
bool steps(const QString &digits, int step) {
    // A single digit has no neighbour and would otherwise pass as a sequence of any step.
    if (digits.size() < 2) return false;
    for (qsizetype i = 1; i < digits.size(); ++i)
        if (digits[i].unicode() - digits[i - 1].unicode() != step) return false;
    return true;
}
}  // namespace

int GetBadOdometerReason(QString &reading, const SystemSettings &settings) {
    // The fill patterns return before plainNumber(), which would throw on them.
    if (reading == "<<<<<<") return 7;
    if (reading == "======" || reading == ">>>>>>") return 8;
    if (reading.startsWith('?')) {
        reading = plainNumber(reading.mid(1));
        return 1;
    }
    // Leading zeros go here: "0007" becomes "7" and can then count as a single digit.
    reading = plainNumber(reading);
    if (settings.BadOd_SingleDigit && reading.size() == 1) return 2;
    if (settings.BadOd_SameSeq && steps(reading, 0)) return 3;
    // 1234 and 4321 match, but 890 doesn't, as 9 to 0 is a step of -9.
    if (settings.BadOd_Incremental && (steps(reading, 1) || steps(reading, -1))) return 4;
    return 0;
}

}  // namespace converter
