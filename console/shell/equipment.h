#pragma once

#include <QString>

class QWidget;

namespace console {

/// The windows for tank gauges, pumps and fuel providers.
class Equipment {
public:
    virtual ~Equipment() = default;

    virtual void showFuelProviders() = 0;                        // `frmFuelProvider`, the same each time
    virtual void showSiteGaugeData(const QString &caption) = 0;  // a new `frmSiteGaugeData` each time
    virtual void refreshSiteGaugeData() = 0;                     // readings have come or gone

    // The equipment of a site, for the record editor.
    virtual void editGauge(const QString &siteId, const QString &siteName, QWidget *owner) = 0;  // `frmGauge`
    virtual void editPumps(const QString &siteId, const QString &siteName,
                           QWidget *owner) = 0;  // `frmPumpConfiguration`
};

}  // namespace console
