#pragma once

#include "platform/forms/layout.h"

#include <memory>

namespace criteria {

struct RangeKind;

/// Some controls of the criteria dialog, and the criteria that they stand for.
class Part {
public:
    virtual ~Part() = default;

    virtual LayoutItem content() = 0;
    /// Starts from earlier criteria, and takes those that are its own off their front.
    virtual void preset(QStringList &earlier) = 0;
    virtual QStringList criteria() const = 0;

    virtual bool check() { return true; }                        // False: the focus is on the faulty entry
    virtual void limitDates(QDate /*first*/, QDate /*last*/) {}  // to what the chosen database can hold

protected:
    static QString take(QStringList &earlier) { return earlier.isEmpty() ? QString() : earlier.takeFirst(); }
};

/// From and To. A range that doesn't count is shown and checked, but is no criterion.
std::unique_ptr<Part> rangePart(const RangeKind &kind, const std::vector<ListEntry> &entries, bool counts);

enum class Period {
    None,
    Year,
    Month,
    Dates,          // any two
    DatesAndTimes,  // these and the following: or a relative period
    Days,           // the times are shown, but can't be chosen
    Reconciled      // whole days, and gross or net volumes
};
std::unique_ptr<Part> periodPart(Period period);

}  // namespace criteria
