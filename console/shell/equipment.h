#pragma once

#include <QString>

/// The windows for tank gauges and fuel providers that the View menu opens.
class Equipment {
public:
    virtual ~Equipment() = default;

    virtual void showFuelProviders() = 0;                        // `frmFuelProvider`, the same each time
    virtual void showSiteGaugeData(const QString &caption) = 0;  // a new `frmSiteGaugeData` each time
};
