#pragma once

#include "domain/controllers.h"
#include "domain/reservedsite.h"
#include "platform/database/database.h"
#include "platform/system/texts.h"

struct SystemSettings;

namespace console {

struct Site {
    QString id, name;

    QString titled(const QString &window) const;  // the title of a window about it
};

/// The id with its three digits, or the text that tells what is wrong.
struct SiteIdEntry {
    QString id;
    TextEntry fault = {};
};
SiteIdEntry siteIdFrom(const QString &entry);

/// Gives a new site its communication settings, with the presets of the database.
void addSiteSettings(Database db, const QString &site);
/// Keeps a site's settings, employees, pumps, transactions, poll log and archived rows with it when it gets
/// another id. It belongs inside a transaction of the workspace.
void renumberSite(Workspace &workspace, Database db, const QString &site, const QString &id);
/// Removes what goes with a site. RelatedRecords while it has transactions, also incomplete or archived ones.
void removeSiteSettings(Database db, const QString &site);

/// Finds out which families of site controllers are in use, by the systems of all sites, and stores it.
/// Without a site all stays as it is.
void SiteUpdateSysSettings(Database db, SystemSettings &flags);

}  // namespace console
