#pragma once

#include "fueleconomy.h"
#include "platform/forms/layout.h"

namespace converter {

/// The pickers for the begin and the end of a period, which the export and the fuel economy both ask for.
class PeriodFields {
public:
    LayoutItem layout();

    void show(const Period &period);
    Period period() const;
    void setEnabled(bool enabled);

private:
    DateField *m_dates[2] = {}, *m_times[2] = {};
};

}  // namespace converter
