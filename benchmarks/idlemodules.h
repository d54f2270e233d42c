/*
 * Supplies what a tab asks of its surroundings, with a server that is never loaded or busy and
 * commands that do nothing, so that only the tab's own work is timed.
 */
#pragma once

#include "console/config/configuration.h"
#include "console/editor/tabcontext.h"
#include "console/shell/equipment.h"
#include "console/shell/sitecommands.h"

/// Stands in for the console around a tab that is timed alone.
class IdleModules : console::SiteCommands, console::Equipment {
public:
    // The object goes in twice, once for each interface; the bases are private, so only a member
    // can do this. The news and the configuration are its own too, so keep it alive as long as the
    // tab.
    console::TabContext context(Workspace &workspace, const Database &db) {
        return {workspace, db, m_news, *this, *this, *m_configuration};
    }

private:
    bool isServerLoaded() const override { return false; }
    bool isServerBusy() const override { return false; }
    void leaveServer() override {}
    void RequestToGetTransFromTab(const QString &) override {}
    void exportTransactions(const QString &, bool) override {}
    void showFuelProviders() override {}
    void showSiteGaugeData(const QString &) override {}
    void refreshSiteGaugeData() override {}
    void editGauge(const QString &, const QString &, QWidget *) override {}
    void editPumps(const QString &, const QString &, QWidget *) override {}

    console::RecordNews m_news;
    const std::unique_ptr<console::Configuration> m_configuration = console::makeConfiguration();
};
